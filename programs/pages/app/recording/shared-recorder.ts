import { listenerList } from '../../../../src/shared/listeners.ts';
import { isFiniteNumber, oneOf, readMembers } from '../../../../src/shared/strict-read.ts';
import type { Clock } from '../../../../src/shared/timers.ts';
import type { Recorder, RecorderState } from './recorder.ts';

const CHANNEL = 'recording';
const TOLD = {
  is: oneOf(['idle', 'starting', 'saving', 'no-microphone', 'recording']),
  /** Each page counts its time from its own beginning. */
  ranMs: isFiniteNumber,
};

/** The workspace's page records for its other windows too, so that a recording outlives each of them. */
export function shareRecorder(recorder: Recorder, clock: Clock): void {
  const channel = new BroadcastChannel(CHANNEL);
  function tell() {
    const state = recorder.state();
    const ranMs = state.is === 'recording' ? clock.elapsed() - state.since : 0;
    channel.postMessage({ is: state.is, ranMs });
  }
  recorder.onChange(tell);
  channel.onmessage = ({ data }) => {
    if (data === 'start') void recorder.start();
    else if (data === 'stop') void recorder.stop();
    else if (data === 'tell') tell();
  };
}

/** The recorder of the workspace's page, as another window has it. */
export function remoteRecorder(clock: Clock): Recorder {
  const channel = new BroadcastChannel(CHANNEL);
  const changed = listenerList();
  let state: RecorderState = { is: 'idle' };
  channel.onmessage = ({ data }) => {
    const told = readMembers(data, TOLD);
    if (told === null) return;
    const { is, ranMs } = told;
    state = is === 'recording' ? { is, since: clock.elapsed() - ranMs } : { is };
    changed.tell();
  };
  channel.postMessage('tell');
  return Object.freeze({
    state: () => state,
    onChange: changed.add,
    start: async () => channel.postMessage('start'),
    stop: async () => channel.postMessage('stop'),
  });
}
