import type { PageBridge } from '../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { Elsewhere } from './panels/elsewhere.ts';
import type { Recorder } from './recording/recorder.ts';

interface DisplayAwakePorts {
  readonly program: Pick<PageBridge, 'preventSleep' | 'allowSleep'>;
  readonly recorder: Pick<Recorder, 'state' | 'onChange'>;
  readonly elsewhere: Pick<Elsewhere, 'isPresenting' | 'onChange'>;
}

/** A screen that others look at, or that is being recorded, stays on though nobody touches anything. */
export function keepDisplayAwake({ program, recorder, elsewhere }: DisplayAwakePorts): void {
  function look() {
    const state = recorder.state();
    const isRecorded = state.is === 'recording' && state.what === 'screen';
    if (isRecorded || elsewhere.isPresenting()) program.preventSleep();
    else program.allowSleep();
  }
  recorder.onChange(look);
  elsewhere.onChange(look);
  // Whatever covered the workspace in between let the display go.
  addEventListener('focus', look);
  // What this page asked for before it was loaded anew still holds.
  look();
}
