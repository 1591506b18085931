import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { RadioTuneCode, RadioTuneResult } from '../../../../src/shared/contracts/radio.ts';
import { together } from '../../../../src/shared/queues.ts';
import { type Clock, settledStep, wait } from '../../../../src/shared/timers.ts';
import { shownValue } from '../shown-value.ts';
import type { PlayStream, StreamNews } from './play-stream.ts';
import {
  LASTING,
  type PlayedStation,
  type PlayerProblem,
  type PlayerState,
} from './player-state.ts';

interface PlayerPorts {
  readonly radio: Pick<PageBridge['radio'], 'tune' | 'stop' | 'onNowPlaying'>;
  readonly playStream: PlayStream;
  readonly isOnline: () => boolean;
  readonly clock: Clock;
}

type TunedStation = Extract<RadioTuneResult, { readonly ok: true }>;

export type Player = ReturnType<typeof openPlayer>;

/** A station of the lowest quality needs most of this to fill what the engine reads first. */
const FIRST_SILENCE_MS = 15_000;
/** The engine does not tell when a stream breaks off: it waits, and asks in vain for the rest. */
const LATER_SILENCE_MS = 5_000;
/** Before each further try for a station that was heard: the computer's own network may be changing. */
const PAUSES_MS = [0, 3_000, 10_000];
/** A station that was heard for so long without a gap is worth as many tries again. */
const STEADY_MS = 60_000;

/** Plays one station at a time; none is ever paused, since a live stream does not wait. */
export function openPlayer({ radio, playStream, isOnline, clock }: PlayerPorts) {
  const state = shownValue<PlayerState>({ is: 'off' });
  let leave = () => {};
  /** Those that are left; null until the station is heard. */
  let pauses: readonly number[] | null = null;

  async function tune(station: PlayedStation, pause = 0) {
    leave();
    const left = new AbortController();
    leave = () => left.abort();
    state.become({ is: 'tuning', station });
    if (pause > 0 && !(await wait(clock, pause, left.signal))) return;
    const answer = await radio.tune(station.id).catch(() => undefined);
    if (answer?.ok) listen(station, answer, left.signal);
    else if (!left.signal.aborted) lose(station, problemOf(answer?.code));
  }

  function listen(station: PlayedStation, { token, streamUrl }: TunedStation, left: AbortSignal) {
    const release = () => void radio.stop(token).catch(() => {});
    if (left.aborted) return release();
    let title: string | null = null;
    let wasHeard = false;
    const showPlaying = () => state.become({ is: 'playing', station, title });
    const silence = settledStep(clock, FIRST_SILENCE_MS, () => lose(station, 'silent'));
    const steady = settledStep(clock, STEADY_MS, () => {
      pauses = PAUSES_MS;
    });
    const hear: Readonly<Record<StreamNews, () => void>> = {
      sounding() {
        silence.cancel();
        steady.later();
        wasHeard = true;
        pauses ??= PAUSES_MS;
        showPlaying();
      },
      waiting() {
        steady.cancel();
        silence.later(wasHeard ? LATER_SILENCE_MS : FIRST_SILENCE_MS);
        state.become({ is: 'tuning', station });
      },
      ended: () => lose(station, wasHeard ? 'broken-off' : 'unsupported-format'),
      stopped: stop,
    };
    silence.later();
    const end = together([
      silence.cancel,
      steady.cancel,
      radio.onNowPlaying(told => {
        if (told.token !== token) return;
        title = told.title;
        if (state.now().is === 'playing') showPlaying();
      }),
      playStream(streamUrl, news => left.aborted || hear[news]()),
      release,
    ]);
    left.addEventListener('abort', end);
  }

  function problemOf(code: RadioTuneCode = 'radio-unavailable'): PlayerProblem {
    if (code !== 'network') return code;
    // The station's server may be at fault as well.
    return isOnline() ? 'silent' : 'offline';
  }

  function lose(station: PlayedStation, problem: PlayerProblem) {
    const [pause, ...later] = pauses ?? [];
    if (pause === undefined || LASTING.includes(problem)) return fail(station, problem);
    pauses = later;
    void tune(station, pause);
  }

  function fail(station: PlayedStation, problem: PlayerProblem) {
    leave();
    state.become({ is: 'failed', station, problem });
  }

  function stop() {
    const now = state.now();
    if (now.is === 'off' || now.is === 'stopped') return;
    leave();
    state.become(now.is === 'failed' ? { is: 'off' } : { is: 'stopped', station: now.station });
  }

  return Object.freeze({
    state: state.now,
    onChange: state.onChange,
    play({ id, name }: PlayedStation) {
      pauses = null;
      void tune({ id, name });
    },
    stop,
  });
}
