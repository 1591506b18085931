import { succeeds } from '../../../../src/shared/guarded.ts';
import { takeBack, tell } from '../desk/notices.tsx';
import { inform } from '../desk/question.tsx';
import { kelvora } from '../program.ts';
import { filled, texts } from '../words.ts';
import type { KeptFiles } from './kept-files.ts';
import { nameInText } from './name-parts.ts';
import { nameToKeep } from './name-to-keep.ts';

/** Nobody waits to hear how it went, so the person is told either way. */
export async function addAndTell(files: KeptFiles, given: string, content: Blob): Promise<boolean> {
  const name = nameToKeep(given, { isTaken: files.isTaken, nameless: texts.nameless });
  const isKept = await succeeds(files.add(name, content));
  if (isKept) tellKept(name);
  else void inform(filled(texts.notAdded, { names: nameInText(name) }));
  return isKept;
}

/** Whoever records, or adds a film, is in another room by then, and loses it where they lock first. */
export function tellFullDisk({ state, onChange }: KeptFiles, showFiles: () => void): void {
  let wasFull = false;
  onChange(() => {
    const isFull = state() === 'noRoom';
    if (isFull && !wasFull) tell(texts.noRoom, showFiles);
    if (wasFull && !isFull) takeBack(texts.noRoom);
    wasFull = isFull;
  });
}

export function tellKept(name: string): void {
  tellAllKept([name]);
}

/** It may take long enough for the person to have gone to another program. */
export function tellAllKept(names: readonly string[]): void {
  const [name, ...others] = names.map(nameInText);
  if (name === undefined) return;
  const body =
    others.length > 0
      ? filled(texts.filesKept, { count: names.length })
      : filled(texts.fileKept, { name });
  tell(body);
  if (document.hasFocus()) return;
  kelvora?.showNotification({ title: texts.files, body, type: 'download', link: '/files' });
}
