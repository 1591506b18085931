import {
  isBoolean,
  isFiniteNumber,
  oneOf,
  readMembers,
} from '../../../../src/shared/strict-read.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import { remoteState, shareState } from '../shared-state.ts';
import { RECORDED, type Recorder, type RecorderState } from './recorder.ts';

const CHANNEL = 'recording';
const TOLD = {
  is: oneOf([
    ...(['idle', 'starting', 'saving', 'recording'] as const),
    ...(['no-microphone', 'microphone-refused', 'screen-refused', 'not-kept'] as const),
  ]),
  what: oneOf(RECORDED),
  hearsVoice: isBoolean,
  /** Each page counts its time from its own beginning. */
  ranMs: isFiniteNumber,
};

/** The workspace's page records for its other windows too, so that a recording outlives each of them. */
export function shareRecorder(recorder: Recorder, clock: Clock): void {
  const { state, onChange, start, stop, openSettings } = recorder;
  const none = () => ({ what: 'voice', hearsVoice: true, since: clock.elapsed() }) as const;
  function now() {
    const shown = state();
    const { what, hearsVoice, since } = shown.is === 'recording' ? shown : none();
    return { is: shown.is, what, hearsVoice, ranMs: clock.elapsed() - since };
  }
  shareState(CHANNEL, { now, onChange }, asked => {
    if (asked === 'start') void start('voice');
    else if (asked === 'stop') void stop();
    else if (asked === 'settings') openSettings();
  });
}

/** The recorder of the workspace's page, as another window has it. */
export function remoteRecorder(clock: Clock): Recorder {
  function read(value: unknown): RecorderState | null {
    const told = readMembers(value, TOLD);
    if (told === null) return null;
    const { is, what, hearsVoice, ranMs } = told;
    return is === 'recording' ? { is, what, hearsVoice, since: clock.elapsed() - ranMs } : { is };
  }
  const { now, onChange, ask } = remoteState<RecorderState>(CHANNEL, read, { is: 'idle' });
  return Object.freeze({
    state: now,
    onChange,
    /** The screen can be asked for in the workspace's own window alone. */
    start: async () => ask('start'),
    stop: async () => ask('stop'),
    openSettings: () => ask('settings'),
  });
}
