import type { RadioBridge } from '../../../../src/shared/contracts/page-bridge/service-families.ts';
import type { RadioTuneCode, RadioTuneResult } from '../../../../src/shared/contracts/radio.ts';
import {
  type Guard,
  type Guarded,
  isUuid,
  nullable,
  oneOf,
  record,
  text,
} from '../../../../src/shared/strict-read.ts';
import { type Clock, settledStep } from '../../../../src/shared/timers.ts';
import { shownValue } from '../shown-value.ts';
import type { PlayStream, StreamNews } from './play-stream.ts';

export const isPlayedStation = record({ id: isUuid, name: text(400) });
export type PlayedStation = Guarded<typeof isPlayedStation>;

const PROBLEMS = [
  'offline',
  'gone',
  'silent',
  'unplayable',
  'insecure',
  'blocked',
  'unavailable',
  'broken-off',
] as const;
export type PlayerProblem = (typeof PROBLEMS)[number];

const isOff = record({ is: oneOf(['off']) });
const isOn = record({
  is: oneOf(['tuning', 'playing']),
  station: isPlayedStation,
  /** What the station says that it plays now. */
  title: nullable(text(Number.POSITIVE_INFINITY, { least: 0 })),
});
const hasFailed = record({
  is: oneOf(['failed']),
  station: isPlayedStation,
  problem: oneOf(PROBLEMS),
});

export type PlayerState = Guarded<typeof isOff | typeof isOn | typeof hasFailed>;
export const isPlayerState: Guard<PlayerState> = (value): value is PlayerState =>
  isOff(value) || isOn(value) || hasFailed(value);

export interface PlayerPorts {
  readonly radio: Pick<RadioBridge['radio'], 'tune' | 'stop' | 'onNowPlaying'>;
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
/** A stream that breaks again so soon would go on breaking. */
const STEADY_MS = 60_000;

/** Plays one station at a time; none is ever paused, since a live stream does not wait. */
export function openPlayer({ radio, playStream, isOnline, clock }: PlayerPorts) {
  const state = shownValue<PlayerState>({ is: 'off' });
  let leave = () => {};
  let triedAgainAt = Number.NEGATIVE_INFINITY;

  async function tune(station: PlayedStation) {
    leave();
    const left = new AbortController();
    leave = () => left.abort();
    state.become({ is: 'tuning', station, title: null });
    const answer = await radio.tune(station.id).catch(() => undefined);
    if (answer?.ok) listen(station, answer, left.signal);
    else if (!left.signal.aborted) fail(station, problemOf(answer?.code));
  }

  function listen(station: PlayedStation, { token, streamUrl }: TunedStation, left: AbortSignal) {
    const release = () => void radio.stop(token).catch(() => {});
    if (left.aborted) return release();
    let now: Pick<Guarded<typeof isOn>, 'is' | 'title'> = { is: 'tuning', title: null };
    let wasHeard = false;
    const show = (change: Partial<typeof now>) => {
      now = { ...now, ...change };
      state.become({ ...now, station });
    };
    const lose = (problem: PlayerProblem) => {
      if (!wasHeard) return fail(station, problem);
      if (clock.elapsed() - triedAgainAt < STEADY_MS) return fail(station, 'broken-off');
      triedAgainAt = clock.elapsed();
      void tune(station);
    };
    const silence = settledStep(clock, FIRST_SILENCE_MS, () => lose('silent'));
    const hear: Readonly<Record<StreamNews, () => void>> = {
      sounding() {
        silence.cancel();
        wasHeard = true;
        show({ is: 'playing' });
      },
      waiting() {
        silence.later(wasHeard ? LATER_SILENCE_MS : FIRST_SILENCE_MS);
        show({ is: 'tuning' });
      },
      ended: () => lose('unplayable'),
      stopped: stop,
    };
    silence.later();
    const ends = [
      silence.cancel,
      radio.onNowPlaying(told => told.token === token && show({ title: told.title })),
      playStream(streamUrl, news => left.aborted || hear[news]()),
      release,
    ];
    left.addEventListener('abort', () => {
      for (const end of ends) end();
    });
  }

  function problemOf(code: RadioTuneCode = 'radio-unavailable'): PlayerProblem {
    if (code !== 'network') return PROBLEM_OF[code];
    // The station's server may be at fault as well.
    return isOnline() ? 'silent' : 'offline';
  }

  function fail(station: PlayedStation, problem: PlayerProblem) {
    leave();
    state.become({ is: 'failed', station, problem });
  }

  function stop() {
    if (state.now().is === 'off') return;
    leave();
    state.become({ is: 'off' });
  }

  return Object.freeze({
    state: state.now,
    onChange: state.onChange,
    play({ id, name }: PlayedStation) {
      const now = state.now();
      // A double click means the same as one.
      if ((now.is === 'tuning' || now.is === 'playing') && now.station.id === id) return;
      triedAgainAt = Number.NEGATIVE_INFINITY;
      void tune({ id, name });
    },
    stop,
  });
}

const PROBLEM_OF: Readonly<Record<Exclude<RadioTuneCode, 'network'>, PlayerProblem>> = {
  'radio-unavailable': 'unavailable',
  'station-unknown': 'gone',
  'unsupported-format': 'unplayable',
  'insecure-station-blocked': 'insecure',
  'blocked-by-site-filter': 'blocked',
};
