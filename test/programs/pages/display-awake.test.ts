import { expect, test } from 'vitest';
import { keepDisplayAwake } from '../../../programs/pages/app/display-awake.ts';
import type { RecorderState } from '../../../programs/pages/app/recording/recorder.ts';
import { shownValue } from '../../../programs/pages/app/shown-value.ts';

test('the display stays on until neither a recording nor a presentation needs it', () => {
  const recorded = shownValue<RecorderState>({ is: 'idle' });
  const presenting = shownValue(false);
  const said: string[] = [];
  keepDisplayAwake({
    program: { preventSleep: () => said.push('on'), allowSleep: () => said.push('free') },
    recorder: { state: recorded.now, onChange: recorded.onChange },
    elsewhere: { isPresenting: presenting.now, onChange: presenting.onChange },
  });
  const recording = { is: 'recording', hearsVoice: true, since: 0 } as const;
  expect(said.splice(0)).toEqual(['free']);
  recorded.become({ ...recording, what: 'voice' });
  expect(said).toEqual([]);
  recorded.become({ ...recording, what: 'screen' });
  presenting.become(true);
  recorded.become({ is: 'saving' });
  expect(said).toEqual(['on']);
  presenting.become(false);
  expect(said).toEqual(['on', 'free']);
});
