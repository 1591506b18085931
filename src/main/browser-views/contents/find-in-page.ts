import type { FoundInPage } from '../../../platform/pages.ts';
import type { Fields } from '../../../shared/strict-read.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

/** Searches the pages of views. */
export type FindInPage = ReturnType<typeof findInPage>;

/** The engine sometimes keeps a result to itself; then the text is counted instead. */
const FALLBACK_AFTER_MS = 750;

export function findInPage({
  registry,
  clock,
}: {
  readonly registry: Pick<ViewRegistry, 'sendRecordEvent' | 'onReleased'>;
  readonly clock: Clock;
}) {
  /** What stands in for the result of a view's last search, and ends once that is known. */
  const fallbacks = new WeakMap<ViewRecord, { readonly search: number; cancel(): void }>();

  function cancelFallback(record: ViewRecord) {
    fallbacks.get(record)?.cancel();
    fallbacks.delete(record);
  }

  function scheduleFallback(record: ViewRecord, search: number, script: string) {
    cancelFallback(record);
    const { page } = record.view;
    const { generation } = record;
    const url = page.url();
    const isWaited = () =>
      fallbacks.get(record) === fallback && record.generation === generation && page.url() === url;
    const cancel = clock.after(FALLBACK_AFTER_MS, async () => {
      if (!isWaited()) return;
      const counted = await page.value(script, { apart: true }).catch(() => null);
      // The engine's own result may have come meanwhile, or the person looks for the next place.
      if (counted === null || !isWaited()) return;
      const matches = Number.isFinite(counted) ? Number(counted) : 0;
      tell(record, { search, active: matches > 0 ? 1 : 0, matches });
    });
    const fallback = { search, cancel };
    fallbacks.set(record, fallback);
  }

  function tell(record: ViewRecord, { search, active, matches }: FoundInPage) {
    registry.sendRecordEvent(record, {
      type: 'found-in-page',
      requestId: search,
      activeMatchOrdinal: active,
      matches,
      finalUpdate: true,
    });
  }

  registry.onReleased(cancelFallback);
  return Object.freeze({
    /** Answers the number that its results bear. */
    find(record: ViewRecord, text: string, options: Fields) {
      const { page } = record.view;
      const matchCase = options.matchCase === true;
      const search = page.find(text, { forward: options.forward !== false, matchCase });
      scheduleFallback(record, search, countingScript(text, matchCase));
      return search;
    },
    stop(record: ViewRecord, then: 'clear' | 'keep' | 'activate') {
      cancelFallback(record);
      record.view.page.endFind(then);
    },
    found(record: ViewRecord, result: FoundInPage) {
      if (fallbacks.get(record)?.search === result.search) cancelFallback(record);
      tell(record, result);
    },
    /** Its page goes elsewhere, or the view does. */
    cancelFallback,
  });
}

/** Counts what does not overlap. The text comes as data: no page's text becomes a script. */
function countingScript(text: string, matchCase: boolean): string {
  return `(() => {
    const root = document.body ?? document.documentElement;
    const same = text => ${matchCase ? 'text' : 'text.toLocaleLowerCase()'};
    const needle = same(${JSON.stringify(text)});
    return same(root?.innerText ?? root?.textContent ?? '').split(needle).length - 1;
  })()`;
}
