import type { Clock } from '../../../shared/timers.ts';
import { parseIcyMetaint } from '../formats/icy-metadata.ts';
import { classifyStationResponse, contentTypeEssence } from '../formats/media-types.ts';
import { parseStationPlaylist, type StationPlaylist } from '../formats/station-playlist.ts';
import { refuse, type StepLimits } from '../radio-failure.ts';
import {
  assertRadioHopAllowed,
  type HopPolicy,
  RADIO_DNS_TIMEOUT_MS,
} from '../requests/hop-policy.ts';
import { type HopResponse, openRadioHop } from '../requests/open-hop.ts';
import { headerValue, type RadioRequest, type RadioResponse } from '../requests/radio-request.ts';
import { readRadioBodyCapped } from '../requests/read-body.ts';

export const RADIO_RESOLVE_DEADLINE_MS = 15_000;

/** A station that has begun to send; whoever holds it ends its `hop`. */
export interface OpenedStation {
  readonly hop: HopResponse;
  readonly contentType: string;
  /** How many bytes of music lie between two titles; 0 when the station tells none. */
  readonly metaint: number;
  /** Every address on the way to the music, the listed one first. */
  readonly chain: readonly string[];
}

export interface StationPorts {
  readonly request: RadioRequest;
  readonly policy: HopPolicy;
  readonly clock: Clock;
}

/** Follows a station's listed address to its music. The deadline counts in the clock's elapsed time. */
export async function openStation(
  listedUrl: string,
  { request, policy, clock }: StationPorts,
  { signal, deadline }: { readonly signal: AbortSignal; readonly deadline: number },
): Promise<OpenedStation> {
  /** For a step that may take so long, and no longer than what is left for all. */
  const limits = (most = Number.POSITIVE_INFINITY): StepLimits => {
    const left = deadline - clock.elapsed();
    if (left <= 0) refuse('network', 'the station did not answer in time');
    return { signal, clock, timeoutMs: Math.min(most, left) };
  };
  const chain: string[] = [];
  let playlistWasRead = false;
  let next = listedUrl;

  for (let followed = 0; followed <= RADIO_MAX_REDIRECTS; followed += 1) {
    const admitted = await assertRadioHopAllowed(next, policy, limits(RADIO_DNS_TIMEOUT_MS));
    const { url } = admitted;
    chain.push(url.href);
    const answer = await openRadioHop(request, {
      ...admitted,
      accept: STATION_ACCEPT,
      icyMetadata: true,
      ...limits(RADIO_HOP_TIMEOUT_MS),
    });
    if (answer.kind === 'redirect') {
      next = resolveLocation(answer.location, url);
      continue;
    }
    try {
      const head = readHead(answer.response, url);
      if (head !== 'playlist') return { hop: answer, chain, ...head };
      if (playlistWasRead) refuse('unsupported-format', 'nested playlist');
      playlistWasRead = true;
      const body = await readRadioBodyCapped(answer, {
        maxBytes: PLAYLIST_MAX_BYTES,
        tooLargeCode: 'unsupported-format',
        ...limits(),
      });
      next = chooseStream(parseStationPlaylist(new TextDecoder().decode(body), url));
    } catch (error) {
      answer.abort();
      throw error;
    }
  }
  return refuse('network', 'too many redirects');
}

/** Whether the rules in force now still allow every address on the way to the music. */
export function isChainAllowed({ chain }: Pick<OpenedStation, 'chain'>, policy: HopPolicy) {
  return chain.every(url => policy.evaluateUrl(url) !== 'blocked');
}

function resolveLocation(location: string, from: URL): string {
  // The runtime reads headers as Latin-1; their bytes go back as they came, whatever letters they are.
  const text = location.replace(/[\u0080-\u00ff]/g, byte => `%${byte.charCodeAt(0).toString(16)}`);
  if (!URL.canParse(text, from)) refuse('blocked-by-site-filter', 'unparseable redirect');
  return new URL(text, from).href;
}

/** What an answer says that it sends. */
function readHead(
  { statusCode, headers }: RadioResponse,
  url: URL,
): 'playlist' | Pick<OpenedStation, 'contentType' | 'metaint'> {
  if (statusCode !== 200) refuse('network', `station answered ${statusCode}`);
  const contentType = contentTypeEssence(headerValue(headers, 'content-type'));
  const kind = classifyStationResponse(contentType, url);
  if (kind === 'playlist') return kind;
  if (kind === 'unsupported') {
    refuse('unsupported-format', `content type ${contentType || 'missing'}`);
  }
  const interval = parseIcyMetaint(headerValue(headers, 'icy-metaint'));
  if (interval.kind === 'invalid') refuse('unsupported-format', 'unusable icy-metaint');
  return { contentType, metaint: interval.kind === 'interval' ? interval.bytes : 0 };
}

function chooseStream({ entries, hls }: StationPlaylist): string {
  if (hls) refuse('unsupported-format', 'HLS playlist');
  const secure = entries.find(({ protocol }) => protocol === 'https:');
  if (secure) return secure.href;
  return entries.length > 0
    ? refuse('insecure-station-blocked', 'the playlist lists only http streams')
    : refuse('unsupported-format', 'the playlist lists no stream');
}

const STATION_ACCEPT =
  'audio/*, application/ogg, audio/x-mpegurl, audio/x-scpls, application/pls+xml, */*;q=0.1';
const PLAYLIST_MAX_BYTES = 65_536;
const RADIO_MAX_REDIRECTS = 5;
const RADIO_HOP_TIMEOUT_MS = 8000;
