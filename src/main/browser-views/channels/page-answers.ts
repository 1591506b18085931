/*
 * Carries out what a window asks of a page already shown in a view: moving through history,
 * loading, downloading, printing, searching and clearing stored data. Each request first passes
 * own or ownUnlessEditor, which supply the record, and options are read through fieldsOf because
 * their shape is not known. Work that the engine may fail at runs inside answered, which turns a
 * rejection into a refusal. Clearing site data also looks at the other records of the registry,
 * since views can share a partition.
 */
import type { StorageKind } from '../../../platform/sessions.ts';
import { type Fields, fieldsOf, text } from '../../../shared/strict-read.ts';
import { parseWebUrl } from '../../web-safety/addresses.ts';
import { WHATSAPP_PARTITION } from '../../web-safety/browser-partitions.ts';
import type { FindInPage } from '../contents/find-in-page.ts';
import { sanitizePdfOptions } from '../contents/print-options.ts';
import type { PrintView } from '../contents/print-view.ts';
import type { ViewLoads } from '../contents/view-loads.ts';
import { loadableUrl, siteUrl } from '../loadable-url.ts';
import { isWordEditor, type ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';
import {
  type Answers,
  EDITOR_FIRST,
  ownViews,
  type RecordAnswer,
  refuse,
  SUCCESS,
} from './answer-forms.ts';

interface PageAnswerPorts {
  readonly registry: ViewRegistry;
  readonly loads: Pick<ViewLoads, 'load'>;
  readonly find: FindInPage;
  readonly print: PrintView;
}

type PageRequest =
  | ('navigate' | 'back' | 'forward' | 'reload' | 'stop' | 'downloadUrl')
  | ('picture' | 'print' | 'printToPDF' | 'findInPage' | 'stopFindInPage' | 'clearSiteData');

const isSearchText = text(512);
/**
 * Keyed by unknown so that whatever the window sent can be looked up as it is. A value that is not
 * listed gives undefined and is refused, where a plain object would also find inherited names such
 * as toString.
 */
const FIND_ENDS: ReadonlyMap<unknown, Parameters<FindInPage['stop']>[1]> = new Map([
  ['clearSelection', 'clear'],
  ['keepSelection', 'keep'],
  ['activateSelection', 'activate'],
] as const);

/** What a browser's buttons and menus do with the page that they stand around. */
export function pageAnswers({
  registry,
  loads,
  find,
  print,
}: PageAnswerPorts): Answers<PageRequest> {
  const { own, ownUnlessEditor } = ownViews(registry);
  /** The messaging site has a search of its own. */
  const searched = (answer: RecordAnswer) =>
    own((record, ...values) =>
      record.partition === WHATSAPP_PARTITION ? refuse('Invalid view') : answer(record, ...values),
    );

  return {
    navigate: own(async (record, asked) => {
      const url = loadableUrl(asked);
      if (url === null) return refuse('Invalid navigation');
      if (isWordEditor(record)) return EDITOR_FIRST;
      // The load comes back either refused, with its reason, or under way. Success is answered
      // only once the loaded promise is fulfilled.
      const load = loads.load(record, url, 'navigate');
      if ('refused' in load) return refuse(load.refused);
      await load.loaded;
      return SUCCESS;
    }, 'Invalid navigation'),
    back: ownUnlessEditor(({ view: { page } }) => {
      if (!page.canGoBack()) return refuse('No back history');
      page.back();
      return SUCCESS;
    }),
    forward: ownUnlessEditor(({ view: { page } }) => {
      if (!page.canGoForward()) return refuse('No forward history');
      page.forward();
      return SUCCESS;
    }),
    reload: ownUnlessEditor(({ view: { page } }, options) => {
      page.reload({ ignoringCache: fieldsOf(options).ignoreCache === true });
      return SUCCESS;
    }),
    stop: own(({ view: { page } }) => {
      page.stop();
      return SUCCESS;
    }),
    downloadUrl: own(({ view: { page } }, asked) => {
      // Without an address, or with one of nothing but spaces, the page's own address is
      // downloaded. Either way siteUrl has to accept it.
      const isGiven = typeof asked === 'string' && asked.trim() !== '';
      const url = siteUrl(isGiven ? asked : page.url());
      if (url === null) return refuse('Invalid download URL');
      page.download(url);
      return SUCCESS;
    }),

    picture: own(({ view: { page } }) =>
      answered('No picture', async () => ({ success: true, data: await page.capture('JPEG') })),
    ),
    print: own((record, options) =>
      answered('Print failed', async () => {
        await print(record, fieldsOf(options));
        return SUCCESS;
      }),
    ),
    printToPDF: own(({ view: { page } }, options) =>
      answered('PDF generation failed', async () => {
        const data = await page.printToPdf(sanitizePdfOptions(fieldsOf(options)));
        return { success: true, data };
      }),
    ),
    findInPage: searched((record, text, options) =>
      isSearchText(text)
        ? { success: true, requestId: find.find(record, text, fieldsOf(options)) }
        : refuse('Invalid search text'),
    ),
    stopFindInPage: searched((record, options) => {
      // A missing action means clearSelection; an unknown one is refused and leaves the search
      // running.
      const then = FIND_ENDS.get(fieldsOf(options).action ?? 'clearSelection');
      if (then === undefined) return refuse('Invalid find action');
      find.stop(record, then);
      return SUCCESS;
    }),
    clearSiteData: own((record, options) => {
      const { partition } = record;
      // One open word editor anywhere in the partition holds this up, even when only the current
      // origin is to be cleared, and even if the editor is not the view that was asked about.
      const hasEditor = registry
        .records()
        .some(other => isWordEditor(other) && other.partition === partition);
      if (hasEditor) return EDITOR_FIRST;
      return answered('Site data clear failed', async () => {
        const refusal = await clearSiteData(registry, record, fieldsOf(options));
        return refusal === null ? SUCCESS : refuse(refusal);
      });
    }),
  };
}

/** What the engine could not do is an answer too. */
async function answered(failure: string, run: () => Promise<unknown>): Promise<unknown> {
  try {
    // The await matters: returning the bare promise would let its rejection pass by the catch
    // below.
    return await run();
  } catch (error) {
    // An error with an empty message, or a thrown value that is no Error, falls back to the given
    // failure text.
    return refuse((error instanceof Error && error.message) || failure);
  }
}

const ALL_BUT_COOKIES: readonly StorageKind[] = ['local', 'databases', 'workers', 'caches'];

/** Forgets what one site, or every site of the partition, has stored; answers why it did not. */
async function clearSiteData(
  registry: Pick<ViewRegistry, 'sendRecordEvent'>,
  record: ViewRecord,
  { scope: asked, includeCookies }: Fields,
): Promise<string | null> {
  const { page } = record.view;
  const url = page.url();
  // Anything but the exact word 'partition' means the narrower scope.
  const scope = asked === 'partition' ? 'partition' : 'current-origin';
  // Three outcomes: undefined stands for every origin, a string for one, and null for a page that
  // has no web origin. The null case returns before anything is deleted.
  const origin = scope === 'partition' ? undefined : (parseWebUrl(url)?.origin ?? null);
  if (origin === null) return 'No clearable site origin';
  // Cookies go too unless includeCookies is exactly false; leaving the option out clears them.
  const kinds: readonly StorageKind[] =
    includeCookies === false ? ALL_BUT_COOKIES : ['cookies', ...ALL_BUT_COOKIES];
  await page.session.clearStored(kinds, origin);
  // The cache is cleared for the whole partition only, and a failure there does not undo the
  // success. A failure of clearStored above does reject, and then no event is sent.
  if (scope === 'partition') await page.session.clearCache().catch(() => {});
  registry.sendRecordEvent(record, {
    type: 'site-data-cleared',
    url,
    action: 'allowed',
    signal: 'security',
    reason: scope,
  });
  return null;
}
