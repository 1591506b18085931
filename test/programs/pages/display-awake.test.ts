/*
 * Drives `keepDisplayAwake` with a played program, recorder and presentation, and reads the
 * outcome from one flag that the program's two calls set. The flag starts out true, so the first
 * expectation proves that sleep is allowed as soon as nothing needs the display.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { keepDisplayAwake } from '../../../programs/pages/app/display-awake.ts';
import type { RecorderState } from '../../../programs/pages/app/recording/recorder.ts';
import { shownValue } from '../../../programs/pages/app/shown-value.ts';

test('the display stays on until neither a recording nor a presentation needs it', () => {
  const page = new EventTarget();
  // Listeners land on this target, so the test can send the window's `focus` itself.
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  onTestFinished(() => void vi.unstubAllGlobals());
  const recorded = shownValue<RecorderState>({ is: 'idle' });
  const presenting = shownValue(false);
  let isAwake = true;
  keepDisplayAwake({
    program: {
      preventSleep: () => {
        isAwake = true;
      },
      allowSleep: () => {
        isAwake = false;
      },
    },
    recorder: { state: recorded.now, onChange: recorded.onChange },
    elsewhere: { isPresenting: presenting.now, onChange: presenting.onChange },
  });
  const recording = { is: 'recording', hearsVoice: true, since: 0 } as const;
  expect(isAwake).toBe(false);
  recorded.become({ ...recording, what: 'voice' });
  expect(isAwake).toBe(false);
  recorded.become({ ...recording, what: 'screen' });
  expect(isAwake).toBe(true);
  // The workspace was covered for a while, and the program let the display go.
  isAwake = false;
  page.dispatchEvent(new Event('focus'));
  expect(isAwake).toBe(true);
  // The presentation begins before the recording ends, so one need takes over from the other, and
  // sleep is allowed when the second one ends too.
  presenting.become(true);
  recorded.become({ is: 'saving' });
  expect(isAwake).toBe(true);
  presenting.become(false);
  expect(isAwake).toBe(false);
});
