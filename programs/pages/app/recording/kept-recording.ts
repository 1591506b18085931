import type { Clock } from '../../../../src/shared/timers.ts';
import { inform } from '../desk/question.tsx';
import type { KeptFiles } from '../files/kept-files.ts';
import { nameToKeep } from '../files/name-to-keep.ts';
import { tellKept } from '../files/tell-kept.ts';
import { momentInName, texts } from '../words.ts';
import type { Recorded, Recording } from './recorder.ts';

/** Each recording is a file of the workspace from its first moment on. */
export function keptRecording(files: KeptFiles, clock: Clock) {
  return (what: Recorded): Recording => {
    const name = what === 'screen' ? texts.screenRecording : texts.recording;
    const given = `${name} ${momentInName(clock.now())}.webm`;
    const file = nameToKeep(given, { isTaken: files.isTaken, nameless: texts.nameless });
    const task = files.tasks.begin('recording', [file]);
    return {
      keep: files.begin(file),
      onSilence: () => void inform(texts.voiceIsGone),
      onEnd(isKept) {
        if (isKept) {
          // A lock may have ended it, and takes this page with all that it says.
          task.come();
          tellKept(file);
        } else {
          task.end();
          void inform(texts.recordingNotKept);
        }
      },
    };
  };
}
