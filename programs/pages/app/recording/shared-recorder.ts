import {
  isBoolean,
  isFiniteNumber,
  oneOf,
  readMembers,
} from '../../../../src/shared/strict-read.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import { shownValue } from '../shown-value.ts';
import { RECORDED, type Recorder, type RecorderState } from './recorder.ts';

const CHANNEL = 'recording';
const TOLD = {
  is: oneOf(['idle', 'starting', 'saving', 'no-microphone', 'not-kept', 'recording']),
  what: oneOf(RECORDED),
  hearsVoice: isBoolean,
  /** Each page counts its time from its own beginning. */
  ranMs: isFiniteNumber,
};

/** The workspace's page records for its other windows too, so that a recording outlives each of them. */
export function shareRecorder(recorder: Recorder, clock: Clock): void {
  const channel = new BroadcastChannel(CHANNEL);
  const none = () => ({ what: 'voice', hearsVoice: true, since: clock.elapsed() }) as const;
  function tell() {
    const state = recorder.state();
    const { what, hearsVoice, since } = state.is === 'recording' ? state : none();
    channel.postMessage({ is: state.is, what, hearsVoice, ranMs: clock.elapsed() - since });
  }
  recorder.onChange(tell);
  channel.onmessage = ({ data }) => {
    if (data === 'start') void recorder.start('voice');
    else if (data === 'stop') void recorder.stop();
    else if (data === 'tell') tell();
  };
  // What the page recorded before it was loaded anew has ended.
  tell();
}

/** The recorder of the workspace's page, as another window has it. */
export function remoteRecorder(clock: Clock): Recorder {
  const channel = new BroadcastChannel(CHANNEL);
  const state = shownValue<RecorderState>({ is: 'idle' });
  channel.onmessage = ({ data }) => {
    const told = readMembers(data, TOLD);
    if (told === null) return;
    const { is, what, hearsVoice, ranMs } = told;
    const since = clock.elapsed() - ranMs;
    state.become(is === 'recording' ? { is, what, hearsVoice, since } : { is });
  };
  channel.postMessage('tell');
  return Object.freeze({
    state: state.now,
    onChange: state.onChange,
    /** The screen can be asked for in the workspace's own window alone. */
    start: async () => channel.postMessage('start'),
    stop: async () => channel.postMessage('stop'),
  });
}
