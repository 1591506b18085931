/*
 * Lets a page search for radio stations and hear what is playing. A search resolves to a capped
 * list of stations or a coded refusal, and news of what is playing passes through readNowPlaying
 * on its way to the page.
 */
import type { Shaped } from '../../shared/contracts/page-bridge/page-call.ts';
import { radio } from '../../shared/contracts/page-bridge/service-families.ts';
import {
  type RadioSearchResult,
  type RadioStation,
  readNowPlaying,
  SEARCH_ERROR_CODES,
  SEARCH_MAX_STATIONS,
} from '../../shared/contracts/radio.ts';
import { isRecord } from '../../shared/strict-read.ts';
import { type MainSide, readEvent } from '../main-side.ts';
import { closedFailure, isSuccess } from './closed-answers.ts';

export function createRadioBridge(main: MainSide): Shaped<typeof radio> {
  return {
    async searchStations({ name, country, tag, limit } = {}) {
      const asked = { name, country, tag, limit };
      // A rejection becomes null, which is no success and carries no code, so the page gets
      // 'radio-unavailable' instead of a rejected promise.
      return toRadioSearchResult(await main.request(radio.searchStations, asked).catch(() => null));
    },
    onNowPlaying: readEvent(main.event(radio.onNowPlaying), readNowPlaying),
  };
}

function toRadioSearchResult(answer: unknown): RadioSearchResult {
  if (!isSuccess(answer) || !Array.isArray(answer.stations)) {
    return closedFailure(answer, SEARCH_ERROR_CODES, 'radio-unavailable');
  }
  // Cut first, filtered after: entries that are not records use up places. With a maximum of 3,
  // [a, null, b, c] gives a and b.
  const stations: readonly RadioStation[] = answer.stations.slice(0, SEARCH_MAX_STATIONS);
  return { ok: true, stations: stations.filter(isRecord).map(contractStation) };
}

/** Whatever else the main side knows of a station stays there. */
function contractStation({
  id,
  name,
  country,
  countryCode,
  tags,
  codec,
  bitrateKbps,
  homepage,
  secure,
}: RadioStation): RadioStation {
  return { id, name, country, countryCode, tags, codec, bitrateKbps, homepage, secure };
}
