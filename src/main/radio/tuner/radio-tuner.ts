/*
 * Turns a station's id into a token that a page can play, and answers the stream requests that
 * carry it. A tune looks the station up, opens it, checks it once more and mints a token that
 * takes over the open connection; a later GET for the token's address plays it. Tunes under way
 * and minted tokens are kept apart: a tune leaves its set when it settles or is ended, a token
 * leaves its map when its stream reports that it was revoked.
 */
import { refused } from '../../../shared/coded-error.ts';
import type {
  RadioNowPlaying,
  RadioTuneCode,
  RadioTuneResult,
} from '../../../shared/contracts/radio.ts';
import { guarded } from '../../../shared/guarded.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import type { RadioDirectory } from '../directory/radio-directory.ts';
import { RadioFailure, raceRadioAbort, refuse, throwIfAborted } from '../radio-failure.ts';
import type { HopPolicy } from '../requests/hop-policy.ts';
import type { RadioRequest } from '../requests/radio-request.ts';
import {
  isChainAllowed,
  type OpenedStation,
  openStation,
  RADIO_RESOLVE_DEADLINE_MS,
  type StationPorts,
} from './open-station.ts';
import { buildRadioStreamUrl, createRadioToken, parseRadioStreamUrl } from './stream-address.ts';
import { refuseStream, type StreamToken, streamToken } from './stream-token.ts';

export type RadioTuner = ReturnType<typeof createRadioTuner>;

export type EmitNowPlaying = (ownerId: number, news: RadioNowPlaying) => void;

export interface RadioTunerPorts {
  readonly request: RadioRequest;
  readonly policy: HopPolicy;
  readonly lookupStation: RadioDirectory['lookupStation'];
  readonly emitNowPlaying: EmitNowPlaying;
  readonly randomToken?: (() => string) | undefined;
  readonly clock?: Clock | undefined;
}

interface OwnedToken {
  readonly ownerId: number;
  readonly stream: StreamToken;
}

/** One that is still looking for its station's music. */
interface Tune {
  readonly ownerId: number;
  readonly controller: AbortController;
}

/** Lets a page hear a station whose address it never learns. */
export function createRadioTuner({
  request,
  policy,
  lookupStation,
  emitNowPlaying,
  randomToken = createRadioToken,
  clock = systemClock,
}: RadioTunerPorts) {
  const stationPorts: StationPorts = { request, policy, clock };
  /** The oldest first. */
  const tokens = new Map<string, OwnedToken>();
  const tunes = new Set<Tune>();
  let disposed = false;

  // A copy in the map's order, so the first is the page's oldest, and revoking while looping over
  // it is harmless.
  const tokensOf = (ownerId: number) =>
    [...tokens.values()].filter(token => token.ownerId === ownerId);
  const countPlaying = () => [...tokens.values()].filter(({ stream }) => stream.isPlaying).length;

  /** When there are too many, a page's newer tune ends its older one, never another page's. */
  function beginTune(ownerId: number): Tune | null {
    // With two tunes under way, both of page 7, a third from page 7 aborts its older one; one from
    // page 8 gets null, which `tune` answers as `network`.
    if (tunes.size >= RADIO_MAX_TUNES_IN_FLIGHT) {
      const older = [...tunes].find(tune => tune.ownerId === ownerId);
      if (older === undefined) return null;
      endTune(older);
    }
    const tune = { ownerId, controller: new AbortController() };
    tunes.add(tune);
    return tune;
  }

  function endTune(tune: Tune) {
    // Gives the place free at once, without waiting for the aborted tune to settle; that `tune`
    // deletes it again does no harm.
    tunes.delete(tune);
    tune.controller.abort();
  }

  async function openFor({ ownerId, controller }: Tune, stationId: string) {
    const { signal } = controller;
    // One deadline for lookup and opening together: a lookup of 4 seconds leaves `openStation` 11.
    const deadline = clock.elapsed() + RADIO_RESOLVE_DEADLINE_MS;
    const looked = await raceRadioAbort(lookupStation(stationId, signal), signal);
    if (looked.kind === 'unknown') return refused('station-unknown');
    if (looked.kind === 'unreachable') return refused('network');
    const { streamUrl: listedUrl, hls } = looked.station;
    if (hls) return refused('unsupported-format');
    const opened = await openStation(listedUrl, stationPorts, { signal, deadline });
    // From here the open connection belongs to this function until `mint` has handed it to a
    // token, so whatever throws before that must abort it.
    try {
      // All of this may have changed while the station opened.
      throwIfAborted(signal);
      if (clock.elapsed() >= deadline) refuse('network', 'the station did not answer in time');
      if (!isChainAllowed(opened, policy)) refuse('blocked-by-site-filter', 'site filter');
      return mint(opened, listedUrl, ownerId);
    } catch (error) {
      opened.hop.abort();
      throw error;
    }
  }

  function mint(opened: OpenedStation, listedUrl: string, ownerId: number): RadioTuneResult {
    const owned = tokensOf(ownerId);
    // Revoking takes the token out of the map through `onRevoked` before the new one goes in, so a
    // page holds at most two.
    if (owned.length >= RADIO_MAX_TOKENS_PER_OWNER) owned[0]?.stream.revoke();
    const token = randomToken();
    const answer = Object.freeze({ ok: true, token, streamUrl: buildRadioStreamUrl(token) });
    // Checked before `streamToken` takes the connection and starts its idle timer; a refusal here
    // still reaches the `catch` in `openFor`.
    if (tokens.has(token)) refuse('network', 'token generation failed');
    const stream = streamToken(opened, {
      ...stationPorts,
      listedUrl,
      // A token asks this while it is not itself playing, so only other streams count: with one
      // playing there is room, with two there is none.
      hasRoom: () => countPlaying() < RADIO_MAX_ACTIVE_STREAMS,
      // Titles turn up while the stream is being read, where an error thrown by the listener would
      // otherwise end the music.
      onTitle: title =>
        guarded(console.warn, '[radio] now-playing delivery', () =>
          emitNowPlaying(ownerId, { token, title }),
        ),
      onRevoked: () => tokens.delete(token),
    });
    tokens.set(token, { ownerId, stream });
    return answer;
  }

  return Object.freeze({
    /** Finds the station's music; the owner is the page that may play it. */
    async tune(stationId: string, ownerId: number): Promise<RadioTuneResult> {
      if (disposed) return refused('radio-unavailable');
      const tune = beginTune(ownerId);
      if (tune === null) return refused('network');
      // The lookup is given only the signal and no deadline, so this timer is what ends one that
      // hangs.
      const stopWaiting = clock.after(RADIO_RESOLVE_DEADLINE_MS, () => endTune(tune));
      try {
        // Without `await`, the `finally` would stop the timer and free the place while the tune
        // still ran, and a rejection would slip past the `catch`.
        return await openFor(tune, stationId);
      } catch (error) {
        return refused(tuneCodeOf(error));
      } finally {
        stopWaiting();
        tunes.delete(tune);
      }
    },
    stop(token: string, ownerId: number) {
      const owned = tokens.get(token);
      // An unknown token, or one of another page, is passed over silently.
      if (owned?.ownerId === ownerId) owned.stream.revoke();
    },
    /** The page is gone. */
    releaseOwner(ownerId: number) {
      for (const { stream } of tokensOf(ownerId)) stream.revoke();
      for (const tune of tunes) if (tune.ownerId === ownerId) endTune(tune);
    },
    /** The rules for addresses have changed. */
    revalidate() {
      for (const { stream } of tokens.values()) stream.revalidate();
    },
    async handleStreamRequest({ method, url }: { readonly method: string; readonly url: string }) {
      const owned = tokens.get(parseRadioStreamUrl(url) ?? '');
      // A revoked token and one that never existed get the same 403.
      return method === 'GET' && owned ? owned.stream.play() : refuseStream(403);
    },
    getStatus: () => ({
      liveTokens: tokens.size,
      activeStreams: countPlaying(),
      tunesInFlight: tunes.size,
    }),
    dispose() {
      // Set first, so no new tune can begin; those under way are aborted below, and `openFor`
      // checks the signal before it mints.
      disposed = true;
      for (const { stream } of tokens.values()) stream.revoke();
      for (const tune of tunes) endTune(tune);
    },
  });
}

/** An abort is nothing that a page could act on. */
function tuneCodeOf(error: unknown): RadioTuneCode {
  return error instanceof RadioFailure && error.code !== 'aborted' ? error.code : 'network';
}

const RADIO_MAX_ACTIVE_STREAMS = 2;
const RADIO_MAX_TOKENS_PER_OWNER = 2;
const RADIO_MAX_TUNES_IN_FLIGHT = 2;
