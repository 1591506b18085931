import type { Page } from '../../platform/pages.ts';
import { refused } from '../../shared/coded-error.ts';
import { radio } from '../../shared/contracts/page-bridge/service-families.ts';
import {
  isRadioToken,
  RADIO_QUERY,
  type RadioNowPlaying,
  type RadioQuery,
  type RadioSearchCode,
} from '../../shared/contracts/radio.ts';
import { guarded } from '../../shared/guarded.ts';
import { hasExactly, isUuid, readMembers } from '../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { onDocumentReplaced } from '../utils/document-end.ts';
import { tellPage } from '../utils/tell-page.ts';
import { RadioDirectoryFailure } from './directory/directory-requests.ts';
import type { RadioRuntime } from './radio-runtime.ts';
import type { EmitNowPlaying } from './tuner/radio-tuner.ts';

/** Lets pages find and play stations. Where there is no radio, they are told so. */
export function registerRadioIpc(
  { desktop: { channels } }: PageModuleGround,
  createRuntime: (emitNowPlaying: EmitNowPlaying) => RadioRuntime,
): PageModule {
  const pages = tunedPages(id => runtime?.tuner.releaseOwner(id));
  let runtime = guarded(
    console.warn,
    '[radio] tuner setup',
    () => createRuntime(pages.tell),
    'radio stays unavailable',
  );
  /** The latest search of each page. */
  const searches = new Map<number, AbortController>();

  channels.answer(radio.isAvailable, () =>
    runtime ? { available: true } : { available: false, reason: 'disabled' },
  );

  channels.answer(radio.searchStations, async ({ sender: { id } }, asked) => {
    if (!runtime) return refused('radio-unavailable');
    const query = readRadioQuery(asked);
    if (query === null) return refused('invalid-query');
    const search = new AbortController();
    searches.get(id)?.abort();
    searches.set(id, search);
    try {
      return { ok: true, stations: await runtime.directory.searchStations(query, search.signal) };
    } catch (error) {
      // The person has typed on, and waits for what the newer search finds.
      if (search.signal.aborted) return { ok: true, stations: [] };
      return refused(radioSearchErrorCode(error));
    } finally {
      if (searches.get(id) === search) searches.delete(id);
    }
  });

  channels.answer(radio.tune, async ({ sender }, asked) => {
    if (!runtime) return refused('radio-unavailable');
    const station = typeof asked === 'string' ? asked.trim().toLowerCase() : null;
    if (!isUuid(station)) return refused('station-unknown');
    pages.add(sender);
    return runtime.tuner.tune(station, sender.id);
  });

  channels.answer(radio.stop, ({ sender }, token) => {
    if (isRadioToken(token)) runtime?.tuner.stop(token, sender.id);
  });

  return Object.freeze<PageModule>({
    name: 'radio',
    forget: pages.releaseAll,
    dispose() {
      runtime?.dispose();
      runtime = undefined;
    },
  });
}

/** What a page learns of a search that failed. */
function radioSearchErrorCode(error: unknown): RadioSearchCode {
  return error instanceof RadioDirectoryFailure ? error.reason : 'directory-unavailable';
}

/** Null for what is no query. Blanks around a text do not count, and blanks alone ask for nothing. */
function readRadioQuery(asked: unknown = null): RadioQuery | null {
  if (asked === null) return {};
  if (!hasExactly(asked, [], Object.keys(RADIO_QUERY))) return null;
  const { limit, ...texts } = asked;
  const trimmed = Object.entries(texts).map(([name, value]) => [
    name,
    typeof value === 'string' ? value.trim() || undefined : value,
  ]);
  return readMembers({ ...Object.fromEntries(trimmed), limit }, {}, RADIO_QUERY);
}

/**
 * The pages that have tuned a station. One that is closed, lost or loaded anew has forgotten its
 * tokens, so what they stand for is released.
 */
function tunedPages(release: (pageId: number) => void) {
  const pages = new Map<number, { readonly page: Page; readonly stopWatching: () => void }>();

  function end(id: number) {
    pages.get(id)?.stopWatching();
    pages.delete(id);
    guarded(console.warn, "[radio] releasing a closed window's streams", () => release(id));
  }

  return Object.freeze({
    add(page: Page) {
      const { id } = page;
      if (pages.has(id)) return;
      pages.set(id, { page, stopWatching: onDocumentReplaced(page, () => end(id)) });
    },
    tell(id: number, news: RadioNowPlaying) {
      const tuned = pages.get(id);
      if (tuned) tellPage(tuned.page, radio.onNowPlaying, news);
    },
    releaseAll() {
      for (const id of pages.keys()) end(id);
    },
  });
}
