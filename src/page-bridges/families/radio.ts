import type { RadioBridge } from '../../shared/contracts/page-bridge/service-families.ts';
import {
  type RadioSearchResult,
  readNowPlaying,
  SEARCH_ERROR_CODES,
  SEARCH_MAX_STATIONS,
  STATION_MEMBERS,
} from '../../shared/contracts/radio.ts';
import { RADIO_CHANNELS } from '../../shared/contracts/shell-service-channels.ts';
import { recordOf } from '../../shared/record-of.ts';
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
  const stations = answer.stations
    .slice(0, SEARCH_MAX_STATIONS)
    .filter(isRecord)
    .map(station => recordOf(STATION_MEMBERS, name => station[name]));
  return { ok: true, stations };
}
