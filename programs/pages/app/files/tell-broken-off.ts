/*
 * Tells the person when a task on their files breaks off, and takes the notice back once no
 * broken-off task is left. `howItBrokeOff` words it by the kind of task, for other views too.
 */
import type { PageText } from '../../../../src/shared/texts/page-texts.ts';
import { takeBack, tell } from '../desk/notices.tsx';
import type { Task } from '../tasks.ts';
import { someNames, texts } from '../words.ts';
import { followBrokenOff, missingOf } from './broken-off.ts';
import type { KeptFiles } from './kept-files.ts';

const BROKEN_OFF: Readonly<Record<Task['kind'], PageText>> = {
  adding: 'addingBrokeOff',
  download: 'interrupted',
  copy: 'copyBrokeOff',
  recording: 'recordingBrokeOff',
};

export const howItBrokeOff = ({ kind }: Task): string => texts[BROKEN_OFF[kind]];

/** The person goes on with something else by then: the notice leads there, and waits for them. */
export function tellBrokenOff(files: KeptFiles, showFiles: () => void): void {
  const { tasks } = files;
  // Kept as the exact text shown, because `takeBack` finds the notice by it.
  let told = '';
  followBrokenOff(files, task => {
    told = `${howItBrokeOff(task)} ${someNames(missingOf(task, files))}`;
    tell(told, showFiles);
  });
  tasks.onChange(() => {
    if (told && tasks.brokenOff().length === 0) takeBack(told);
  });
}
