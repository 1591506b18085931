import { refused } from '../../shared/coded-error.ts';
import { radio } from '../../shared/contracts/page-bridge/service-families.ts';
import {
  isRadioToken,
  type RadioQuery,
  type RadioSearchCode,
  SEARCH_MAX_STATIONS,
} from '../../shared/contracts/radio.ts';
import { guarded } from '../../shared/guarded.ts';
import { hasExactly, isUuid, readMembers, text, whole } from '../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { RadioDirectoryFailure } from './directory/directory-requests.ts';
import type { RadioRuntime } from './radio-runtime.ts';
import { tunedPages } from './tuned-pages.ts';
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
  if (!hasExactly(asked, [], Object.keys(QUERY))) return null;
  const { limit, ...texts } = asked;
  const trimmed = Object.entries(texts).map(([name, value]) => [
    name,
    typeof value === 'string' ? value.trim() || undefined : value,
  ]);
  return readMembers({ ...Object.fromEntries(trimmed), limit }, {}, QUERY);
}

const ONE_LINE = /^\P{Cc}*$/u;
const QUERY = {
  name: text(100, { pattern: ONE_LINE }),
  country: text(60, { pattern: ONE_LINE }),
  tag: text(60, { pattern: ONE_LINE }),
  limit: whole(1, SEARCH_MAX_STATIONS),
};
