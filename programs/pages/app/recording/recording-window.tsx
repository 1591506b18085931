/*
 * Shows the recorder's state and turns presses into its starts and stops. One button changes
 * between recording the voice and stopping whatever is recorded; a second one, for the screen, is
 * there only in the main window and while nothing is recorded. The recorder tells each change, and
 * only the elapsed time redraws by itself.
 */
import { useEffect, useReducer, useRef } from 'preact/hooks';
import { every, systemClock } from '../../../../src/shared/timers.ts';
import { Act } from '../desk/acts.tsx';
import { useKeptKeyboard } from '../desk/kept-keyboard.ts';
import { isMainWindow } from '../program.ts';
import { useChanges } from '../use-changes.ts';
import { texts } from '../words.ts';
import type { Recorder, RecorderState } from './recorder.ts';

export function RecordingWindow({ recorder }: { readonly recorder: Recorder }) {
  useChanges(recorder.onChange);
  const state = recorder.state();
  const isRecording = state.is === 'recording';
  // Starting and saving take no presses: the recorder would return from another start without
  // doing anything.
  const isBusy = state.is === 'starting' || state.is === 'saving';
  const room = useRef<HTMLDivElement>(null);
  useKeptKeyboard(room, state.is);
  return (
    <div ref={room} class={`recording-room ${state.is}`} tabIndex={-1}>
      <p>{wordsOf(state)}</p>
      {isRecording && <Elapsed since={state.since} />}
      <div class="buttons">
        <Act
          look={isRecording ? 'danger' : 'primary'}
          isOff={isBusy}
          name={isRecording ? texts.stopRecording : texts.record}
          act={() => void (isRecording ? recorder.stop() : recorder.start('voice'))}
        />
        {!isRecording && isMainWindow && (
          <Act isOff={isBusy} name={texts.recordScreen} act={() => void recorder.start('screen')} />
        )}
      </div>
      <p role="status">{SAID[state.is]}</p>
      {(state.is === 'microphone-refused' || state.is === 'screen-refused') && (
        <Act name={texts.openComputerSettings} act={recorder.openSettings} />
      )}
    </div>
  );
}

/**
 * States without an entry leave the status line empty but in place.
 */
const SAID: Readonly<Partial<Record<RecorderState['is'], string>>> = {
  saving: texts.keeping,
  'no-microphone': texts.noMicrophone,
  'microphone-refused': texts.microphoneRefused,
  'screen-refused': texts.screenRefused,
  'not-kept': texts.recordingNotKept,
};

function wordsOf(state: RecorderState): string {
  if (state.is !== 'recording' || state.what === 'voice') return texts.recordingIsKept;
  // This can change in the midst of a recording, when the microphone goes and the picture stays.
  return state.hearsVoice ? texts.screenIsRecorded : texts.screenAloneIsRecorded;
}

function Elapsed({ since }: { readonly since: number }) {
  const [, redraw] = useReducer<number, void>(count => count + 1, 0);
  useEffect(() => every(systemClock, 1_000, redraw), []);
  // Measured anew at each redraw, so late ticks do not add up. The start must come from a clock
  // that counts as this one does. After 3,725,400 ms it shows 62:05, since minutes run on past 59.
  const seconds = Math.floor((systemClock.elapsed() - since) / 1_000);
  const digits = (value: number) => String(value).padStart(2, '0');
  return (
    <output class="lamp elapsed" dir="ltr" aria-live="off">
      {digits(Math.floor(seconds / 60))}:{digits(seconds % 60)}
    </output>
  );
}
