import { succeeds } from '../../../../src/shared/guarded.ts';
import { type OutsideAct, opensOutside } from '../../../shared/outside-documents.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { ask } from '../desk/question.tsx';
import { filled, someNames, texts } from '../words.ts';
import type { Copies } from './copies.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';
import { saveCopy } from './save-copy.ts';

export interface FileActPorts {
  readonly files: KeptFiles;
  readonly copies: Copies | undefined;
  /** Shows the file of this id inside the workspace. */
  readonly show: (id: string) => void;
}

/** What the person may do with a file, what they want most first. */
export function fileActs(
  file: KeptFile,
  { files, copies, show }: FileActPorts,
): readonly MenuEntry[] {
  return [
    ...(opensOutside(file.name) ? [] : [{ name: texts.openFile, act: () => show(file.id) }]),
    ...outsideActs(file, files),
    { name: texts.saveCopy, act: () => void saveCopy(file, files, copies) },
    ...(isRecorded(file, files)
      ? []
      : [{ name: texts.deleteFile, act: () => void removeFiles([file], files) }]),
  ];
}

/** Just now: whatever is done to it, the next piece brings it back whole. */
export const isRecorded = ({ name }: KeptFile, { tasks }: Pick<KeptFiles, 'tasks'>) =>
  tasks.recorded().includes(name);

/** A document is there to be written on, in the program that the person has for it. */
function outsideActs({ id, name }: KeptFile, files: KeptFiles): readonly MenuEntry[] {
  const act = (what: OutsideAct) => () =>
    void files.askOutside(id, what).catch(() => tell(texts.notDone));
  const state = files.outside(id);
  // After a failure too: a slow program may have taken it all the same.
  const isOutside = state !== null && state !== 'opening' && state !== 'no-program';
  return [
    ...(opensOutside(name) ? [{ name: texts.openFile, act: act('open') }] : []),
    ...(isOutside ? [{ name: texts.closedOutside, act: act('release') }] : []),
  ];
}

/** After one question, however many they are. */
export async function removeFiles(all: readonly KeptFile[], files: KeptFiles) {
  const some = all.filter(file => !isRecorded(file, files));
  if (some.length === 0) return tell(texts.recordedNow);
  const names = some.map(({ name }) => name);
  const message = filled(texts.deleteFileQuestion, { name: someNames(names) });
  const answers = { keep: texts.keepFile, delete: texts.deleteFile };
  if ((await ask({ message, answers, escape: 'keep' })) === 'keep') return;
  const isDone = await succeeds(files.remove(some.map(({ id }) => id)));
  // A copy of them that broke off can be made no more.
  if (isDone) files.tasks.madeGood('copy', names);
  else tell(texts.notDone);
}
