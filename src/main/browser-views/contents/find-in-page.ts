import type { FoundInPage } from '../../../platform/pages.ts';
import { safely } from '../../../shared/guarded.ts';
import type { Fields } from '../../../shared/strict-read.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

/** Searches the pages of views. */
export interface FindInPage {
  /** Answers the number that its results bear. */
  find(record: ViewRecord, text: string, options: Fields): number;
  stop(record: ViewRecord, then: 'clear' | 'keep' | 'activate'): void;
  found(record: ViewRecord, result: FoundInPage): void;
  /** Its page goes elsewhere, or the view does. */
  cancelFallbacks(record: ViewRecord): void;
}

/** The engine sometimes keeps a result to itself; then the text is counted instead. */
const FALLBACK_AFTER_MS = 750;

export function findInPage({
  registry,
  clock,
}: {
  readonly registry: Pick<ViewRegistry, 'sendRecordEvent' | 'onReleased'>;
  readonly clock: Clock;
}): FindInPage {
  /** What waits for a result, by its view and search. */
  const fallbacks = new WeakMap<ViewRecord, Map<number, () => void>>();
  const fallbacksOf = (record: ViewRecord) =>
    fallbacks.get(record) ?? new Map<number, () => void>();

  function cancelFallbacks(record: ViewRecord) {
    for (const cancel of fallbacksOf(record).values()) cancel();
    fallbacks.delete(record);
  }

  function scheduleFindFallback(record: ViewRecord, search: number, script: string) {
    const { page } = record.view;
    const [url, { generation }] = [page.url(), record];
    const isSame = () => record.generation === generation && safely(page.url, '') === url;
    const waiting = fallbacksOf(record);
    fallbacks.set(record, waiting);
    const cancel = clock.after(FALLBACK_AFTER_MS, async () => {
      waiting.delete(search);
      if (!isSame() || page.isDestroyed()) return;
      const counted = await page.value(script, { apart: true }).catch(() => null);
      if (counted === null || !isSame()) return;
      const matches = Number.isFinite(counted) ? Number(counted) : 0;
      tell(record, { search, active: matches > 0 ? 1 : 0, matches });
    });
    waiting.set(search, cancel);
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

  registry.onReleased(cancelFallbacks);
  return Object.freeze<FindInPage>({
    find(record, text, options) {
      const { page } = record.view;
      const matchCase = options.matchCase === true;
      const search = page.find(text, { forward: options.forward !== false, matchCase });
      scheduleFindFallback(record, search, countingScript(text, matchCase));
      return search;
    },
    stop(record, then) {
      cancelFallbacks(record);
      record.view.page.endFind(then);
    },
    found(record, result) {
      const waiting = fallbacksOf(record);
      waiting.get(result.search)?.();
      waiting.delete(result.search);
      tell(record, result);
    },
    cancelFallbacks,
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
