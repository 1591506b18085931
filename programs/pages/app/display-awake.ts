import type { PowerBridge } from '../../../src/shared/contracts/page-bridge/service-families.ts';
import type { Elsewhere } from './panels/elsewhere.ts';
import type { Recorder } from './recording/recorder.ts';

export interface DisplayAwakePorts {
  readonly program: PowerBridge;
  readonly recorder: Pick<Recorder, 'state' | 'onChange'>;
  readonly elsewhere: Pick<Elsewhere, 'isPresenting' | 'onChange'>;
}

/** A screen that others look at, or that is being recorded, stays on though nobody touches anything. */
export function keepDisplayAwake({ program, recorder, elsewhere }: DisplayAwakePorts): void {
  // What this page asked for before it was loaded anew still holds.
  let isAwake = true;
  function look() {
    const state = recorder.state();
    const isRecorded = state.is === 'recording' && state.what === 'screen';
    const isWanted = isRecorded || elsewhere.isPresenting();
    if (isWanted === isAwake) return;
    isAwake = isWanted;
    if (isWanted) program.preventSleep();
    else program.allowSleep();
  }
  recorder.onChange(look);
  elsewhere.onChange(look);
  look();
}
