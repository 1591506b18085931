import type { ChannelEvent } from '../../platform/channels.ts';
import { refused } from '../../shared/coded-error.ts';
import {
  isRadioToken,
  type RadioAvailability,
  type RadioSearchCode,
  type RadioSearchResult,
  type RadioTuneResult,
} from '../../shared/contracts/radio.ts';
import { RADIO_CHANNELS } from '../../shared/contracts/shell-service-channels.ts';
import { guarded } from '../../shared/guarded.ts';
import { isUuid } from '../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { RadioDirectoryFailure } from './directory/directory-failure.ts';
import { readRadioQuery } from './radio-query.ts';
import type { RadioRuntime } from './radio-runtime.ts';
import { tunedPages } from './tuned-pages.ts';
import type { EmitNowPlaying } from './tuner/radio-tuner.ts';

/** Lets pages find and play stations. Where there is no radio, they are told so. */
export function registerRadioIpc(
  { desktop: { channels }, isTrustedPageSender }: PageModuleGround,
  createRuntime: (emitNowPlaying: EmitNowPlaying) => RadioRuntime,
): PageModule {
  const pages = tunedPages(id => runtime?.tuner.releaseOwner(id));
  let runtime = guarded(
    console.warn,
    '[radio] tuner setup',
    () => createRuntime(pages.tell),
    'radio stays unavailable',
  );
  const radioFor = (event: ChannelEvent) => (isTrustedPageSender(event) ? runtime : undefined);
  /** The latest search of each page. */
  const searches = new Map<number, AbortController>();

  channels.handle(
    RADIO_CHANNELS.isAvailable,
    (event): RadioAvailability =>
      radioFor(event) ? { available: true } : { available: false, reason: 'disabled' },
  );

  channels.handle(
    RADIO_CHANNELS.searchStations,
    async (event, asked): Promise<RadioSearchResult> => {
      const radio = radioFor(event);
      if (!radio) return refused('radio-unavailable');
      const query = readRadioQuery(asked);
      if (query === null) return refused('invalid-query');
      const { id } = event.sender;
      const search = new AbortController();
      searches.get(id)?.abort();
      searches.set(id, search);
      try {
        return { ok: true, stations: await radio.directory.searchStations(query, search.signal) };
      } catch (error) {
        // The person has typed on, and waits for what the newer search finds.
        if (search.signal.aborted) return { ok: true, stations: [] };
        return refused(radioSearchErrorCode(error));
      } finally {
        if (searches.get(id) === search) searches.delete(id);
      }
    },
  );

  channels.handle(RADIO_CHANNELS.tune, async (event, asked): Promise<RadioTuneResult> => {
    const radio = radioFor(event);
    if (!radio) return refused('radio-unavailable');
    const station = typeof asked === 'string' ? asked.trim().toLowerCase() : null;
    if (!isUuid(station)) return refused('station-unknown');
    pages.add(event.sender);
    return radio.tuner.tune(station, event.sender.id);
  });

  channels.handle(RADIO_CHANNELS.stop, (event, token) => {
    if (isRadioToken(token)) radioFor(event)?.tuner.stop(token, event.sender.id);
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
