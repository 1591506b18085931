import { succeeds } from '../../../../src/shared/guarded.ts';
import { ask } from '../desk/question.tsx';
import { filled, namesInRow, texts } from '../words.ts';
import type { KeptFiles } from './kept-files.ts';
import { nameToKeep } from './name-to-keep.ts';
import { tellKept } from './tell-kept.ts';

/** Brings files of the computer into the workspace; the person chooses them. */
export function chooseFiles(files: KeptFiles): void {
  const chooser = document.createElement('input');
  chooser.type = 'file';
  chooser.multiple = true;
  chooser.onchange = () => void addFiles(files, Array.from(chooser.files ?? []));
  chooser.click();
}

export async function addFiles(files: KeptFiles, given: readonly File[]): Promise<void> {
  const failed: string[] = [];
  const taken = new Set<string>();
  const chosen = given.map(file => {
    const name = nameToKeep(file.name, {
      isTaken: name => taken.has(name) || files.isTaken(name),
      nameless: texts.nameless,
    });
    taken.add(name);
    return { name, file };
  });
  async function addAll(reached: (count: number) => void) {
    for (const [at, { name, file }] of chosen.entries()) {
      if (await succeeds(files.begin(name)(file))) tellKept(name);
      else failed.push(file.name);
      reached(at + 1);
    }
  }
  await files.bring(
    chosen.map(({ name }) => name),
    addAll,
  );
  // A question stays until it is read: a notice would go under in those of the files that came.
  if (failed.length > 0) await ask(notAdded(failed));
}

function notAdded(names: readonly string[]) {
  const message = filled(texts.notAdded, { names: namesInRow(names) });
  return { message, answers: { close: texts.close }, escape: 'close' } as const;
}
