import { codeOf } from '../../../shared/coded-error.ts';
import { RadioFailure } from '../radio-failure.ts';
import { nowPlaying } from './now-playing.ts';
import {
  isChainAllowed,
  type OpenedStation,
  openStation,
  RADIO_RESOLVE_DEADLINE_MS,
  type StationPorts,
} from './open-station.ts';
import { type ServedStation, serveStation } from './served-station.ts';

interface StreamedMusic {
  readonly status: 200;
  readonly headers: Readonly<Record<string, string>>;
  /** Whoever leaves it before its end calls the iterator's `return`, which ends the station too. */
  readonly body: AsyncIterable<Uint8Array>;
}

interface StreamRefusal {
  readonly status: 403 | 502 | 503;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: null;
}

type StreamAnswer = StreamedMusic | StreamRefusal;

/** What a token holds, one thing at a time. Leaving a state ends what it held. */
type TokenState =
  /** The tune left the station open for the page's first request. */
  | { readonly is: 'primed'; readonly opened: OpenedStation }
  | { readonly is: 'reopening'; readonly controller: AbortController }
  | { readonly is: 'playing'; readonly opened: OpenedStation; readonly stream: ServedStation }
  | { readonly is: 'idle' }
  /** For good. */
  | { readonly is: 'revoked' };

export type StreamToken = ReturnType<typeof streamToken>;

interface StreamTokenPorts extends StationPorts {
  /** The station's own address, which no page learns. */
  readonly listedUrl: string;
  /** Whether one more stream may play beside those of other tokens. */
  readonly hasRoom: () => boolean;
  readonly onTitle: (title: string | null) => void;
  readonly onRevoked: () => void;
}

/** The life of one tuned station, from the tune to the end of its token. */
export function streamToken(primed: OpenedStation, ports: StreamTokenPorts) {
  const { clock, policy, listedUrl, hasRoom, onTitle, onRevoked } = ports;
  const titles = nowPlaying(clock, onTitle);
  let openedAt = clock.elapsed();
  let state: TokenState = { is: 'primed', opened: primed };
  let stopWaiting = clock.after(RADIO_TOKEN_IDLE_MS, revoke);

  function enter(next: TokenState) {
    const left = state;
    state = next;
    stopWaiting();
    if (next.is === 'idle') stopWaiting = clock.after(RADIO_TOKEN_IDLE_MS, revoke);
    if (left.is === 'primed') left.opened.hop.abort();
    if (left.is === 'reopening') left.controller.abort();
    if (left.is === 'playing') left.stream.stop();
  }

  function revoke() {
    if (state.is === 'revoked') return;
    enter({ is: 'revoked' });
    titles.end();
    onRevoked();
  }

  /** The station passes to whoever takes it, so nothing ends here. */
  function takePrimed(): OpenedStation | null {
    if (state.is !== 'primed') return null;
    const { opened } = state;
    state = { is: 'idle' };
    return opened;
  }

  async function reopen(): Promise<StreamAnswer> {
    enter({ is: 'idle' });
    const now = clock.elapsed();
    if (now - openedAt < RADIO_RECONNECT_MIN_INTERVAL_MS || !hasRoom()) return refuseStream(503);
    openedAt = now;
    const controller = new AbortController();
    const reopening: TokenState = { is: 'reopening', controller };
    enter(reopening);
    try {
      const deadline = now + RADIO_RESOLVE_DEADLINE_MS;
      const opened = await openStation(listedUrl, ports, { signal: controller.signal, deadline });
      if (state === reopening) return serve(opened);
      opened.hop.abort();
    } catch (error) {
      if (state === reopening) {
        enter({ is: 'idle' });
        return refuseStream(codeOf(error, null) === 'blocked-by-site-filter' ? 403 : 502);
      }
    }
    // The token was revoked meanwhile, or a newer request has come.
    return refuseStream(403);
  }

  function serve(opened: OpenedStation): StreamAnswer {
    const isAllowed = isChainAllowed(opened, policy);
    if (!isAllowed || !hasRoom()) {
      opened.hop.abort();
      enter({ is: 'idle' });
      return refuseStream(isAllowed ? 503 : 403);
    }
    const stream = serveStation(opened, {
      clock,
      onMetadata: titles.hear,
      onEnd() {
        if (state === playing) enter({ is: 'idle' });
      },
    });
    const playing: TokenState = { is: 'playing', opened, stream };
    enter(playing);
    return {
      status: 200,
      headers: {
        'Content-Type': opened.contentType,
        ...NOT_STORED,
        'X-Content-Type-Options': 'nosniff',
      },
      body: stream.body,
    };
  }

  return {
    get isPlaying() {
      return state.is === 'playing';
    },
    /** Plays the station to whoever asks last. */
    async play() {
      const opened = takePrimed();
      return opened ? serve(opened) : reopen();
    },
    /** Ends what the rules no longer allow; the token lives on, and each request is judged anew. */
    revalidate() {
      if (state.is !== 'primed' && state.is !== 'playing') return;
      if (isChainAllowed(state.opened, policy)) return;
      const detail = 'the policy no longer allows this station';
      if (state.is === 'primed') takePrimed()?.hop.abort();
      else state.stream.fail(new RadioFailure('blocked-by-site-filter', detail));
    },
    revoke,
  };
}

export function refuseStream(status: StreamRefusal['status']): StreamRefusal {
  return { status, headers: NOT_STORED, body: null };
}

const NOT_STORED = { 'Cache-Control': 'no-store' };
const RADIO_TOKEN_IDLE_MS = 60_000;
const RADIO_RECONNECT_MIN_INTERVAL_MS = 1000;
