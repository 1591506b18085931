/*
 * Searches the station directory and looks up single stations by id, through mirrors that share
 * one request counter. A search hands its caller the descriptive half of each station and keeps
 * the tunable half, with the stream address, in a bounded map. A later lookup is answered from
 * that map first and asks the directory only for an id it lacks.
 */
import { type RadioQuery, SEARCH_MAX_STATIONS } from '../../../shared/contracts/radio.ts';
import { isUuid } from '../../../shared/strict-read.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import { keepNewest } from '../../utils/keep-newest.ts';
import { refuse, throwIfAborted } from '../radio-failure.ts';
import type { HopPolicy } from '../requests/hop-policy.ts';
import type { RadioRequest } from '../requests/radio-request.ts';
import { directoryRequests } from './directory-requests.ts';
import { directoryMirrors } from './mirrors.ts';
import {
  type DirectoryStation,
  isCountryCode,
  normalizeDirectoryStation,
  type TunableStation,
} from './station-rows.ts';

/**
 * 'unknown' means that the directory answered without a usable row for the id; 'unreachable' means
 * that no usable answer came, so asking again later may help.
 */
type StationLookup =
  | { readonly kind: 'found'; readonly station: TunableStation }
  | { readonly kind: 'unknown' }
  | { readonly kind: 'unreachable' };

export type RadioDirectory = ReturnType<typeof createRadioDirectory>;

/** The public list of radio stations, kept by volunteers on several mirrors. */
export function createRadioDirectory({
  request,
  policy,
  random = Math.random,
  clock = systemClock,
}: {
  readonly request: RadioRequest;
  readonly policy: HopPolicy;
  /** From 0 up to but not including 1. */
  readonly random?: (() => number) | undefined;
  readonly clock?: Clock | undefined;
}) {
  // The mirrors must use this same object: watch() in searchStations counts the host names that
  // their requests resolve.
  const requests = directoryRequests({ request, policy, clock });
  const mirrors = directoryMirrors({ requests, random, clock });
  /** Looked up without a question to the directory; the least recently used first. */
  const known = new Map<string, TunableStation>();

  function remember(station: TunableStation) {
    // Setting an existing key would keep its old position in the map; deleting it first moves the
    // station to the newest end.
    known.delete(station.id);
    known.set(station.id, station);
    keepNewest(known, KNOWN_STATIONS_MAX);
  }

  async function askFor(id: string, signal: AbortSignal): Promise<StationLookup> {
    try {
      const answer = await mirrors.getJson(`/json/stations/byuuid/${id}`, signal);
      const station = readStations(answer).find(({ tunable }) => tunable.id === id)?.tunable;
      return station ? { kind: 'found', station } : { kind: 'unknown' };
    } catch {
      // A caller who gave up gets the abort as an error, not a claim that the directory is
      // unreachable.
      throwIfAborted(signal);
      return { kind: 'unreachable' };
    }
  }

  return Object.freeze({
    /** Fails with a `RadioDirectoryFailure` alone. */
    async searchStations(query: RadioQuery, signal: AbortSignal) {
      // Taken before the request, because it notes the count of resolved names. If that goes from
      // 4 to 5, a failure is the directory's; if it stays at 4, the network's, unless a site
      // filter blocked it.
      const failureOf = requests.watch();
      try {
        const answer = await mirrors.getJson(searchPath(query), signal, SEARCH_DEADLINE_MS);
        // Segmented stations are dropped after the directory has applied the limit, so 30 rows
        // with 4 of them give 26 stations.
        const found = readStations(answer)
          .filter(({ tunable }) => !tunable.hls)
          .slice(0, query.limit ?? SEARCH_DEFAULT_LIMIT);
        for (const { tunable } of found) remember(tunable);
        return found.map(({ station }) => station);
      } catch (error) {
        throw failureOf(error);
      }
    },

    /** Fails only when the signal fires, which is also what bounds it. */
    async lookupStation(id: string, signal: AbortSignal): Promise<StationLookup> {
      // The id goes into the request path unescaped, so anything but a UUID stops here.
      if (!isUuid(id)) return { kind: 'unknown' };
      const station = known.get(id);
      const looked = station ? ({ kind: 'found', station } as const) : await askFor(id, signal);
      // Also done for a station that was already known, which renews its place among the recently
      // used.
      if (looked.kind === 'found') remember(looked.station);
      return looked;
    },

    dispose() {
      mirrors.dispose();
      known.clear();
    },
  });
}

function searchPath({ name, country, tag, limit = SEARCH_DEFAULT_LIMIT }: RadioQuery): string {
  // Two letters count as a code: 'de' is sent as countrycode=DE, while 'Germany' is sent as
  // country=Germany.
  const isCode = country !== undefined && isCountryCode(country);
  const asked = new URLSearchParams({
    ...(name !== undefined && { name }),
    ...(country !== undefined && (isCode ? { countrycode: country.toUpperCase() } : { country })),
    ...(tag !== undefined && { tag }),
    hidebroken: 'true',
    is_https: 'true',
    order: 'clickcount',
    reverse: 'true',
    offset: '0',
    limit: String(limit),
  });
  return `/json/stations/search?${asked}`;
}

function readStations(answer: unknown): readonly DirectoryStation[] {
  if (!Array.isArray(answer)) refuse('network', 'directory answer is not a list');
  return answer
    .slice(0, MAX_ROWS_EXAMINED)
    .map(normalizeDirectoryStation)
    .filter(station => station !== null);
}

/**
 * Covers finding the mirrors as well as asking them. With the list at hand and silent mirrors, the
 * three are asked at about 0, 2 and 4 seconds, which leaves the last one 6.
 */
const SEARCH_DEADLINE_MS = 10_000;
const SEARCH_DEFAULT_LIMIT = 30;
const MAX_ROWS_EXAMINED = 2 * SEARCH_MAX_STATIONS;
const KNOWN_STATIONS_MAX = 1000;
