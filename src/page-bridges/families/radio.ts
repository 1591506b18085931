import type { RadioBridge } from '../../shared/contracts/page-bridge/service-families.ts';
import {
  type RadioSearchResult,
  type RadioStation,
  readNowPlaying,
  SEARCH_ERROR_CODES,
  SEARCH_MAX_STATIONS,
} from '../../shared/contracts/radio.ts';
import { RADIO_CHANNELS } from '../../shared/contracts/shell-service-channels.ts';
import { isRecord } from '../../shared/strict-read.ts';
import { type MainSide, readEvent } from '../main-side.ts';
import { closedFailure, isSuccess } from './closed-answers.ts';

export function createRadioBridge({ request, event }: MainSide): RadioBridge {
  return {
    radio: {
      isAvailable: () => request(RADIO_CHANNELS.isAvailable),
      async searchStations(query) {
        const { name, country, tag, limit } = query ?? {};
        const asked = { name, country, tag, limit };
        return toRadioSearchResult(
          await request(RADIO_CHANNELS.searchStations, asked).catch(() => null),
        );
      },
      tune: stationId => request(RADIO_CHANNELS.tune, stationId),
      stop: token => request(RADIO_CHANNELS.stop, token),
      onNowPlaying: readEvent(event(RADIO_CHANNELS.nowPlaying), readNowPlaying),
    },
  };
}

function toRadioSearchResult(answer: unknown): RadioSearchResult {
  if (!isSuccess(answer) || !Array.isArray(answer.stations)) {
    return closedFailure(answer, SEARCH_ERROR_CODES, 'radio-unavailable');
  }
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
