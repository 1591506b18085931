import { ask } from '../desk/question.tsx';
import { filled, namesInRow, texts } from '../words.ts';
import type { Arrivals } from './arrivals.ts';
import type { KeptFiles } from './kept-files.ts';
import { nameToKeep } from './name-to-keep.ts';
import { tellAllKept } from './tell-kept.ts';

export interface AddingPorts {
  readonly files: KeptFiles;
  readonly arrivals: Arrivals;
}

/** Brings files of the computer into the workspace; the person chooses them. */
export function chooseFiles(ports: AddingPorts): void {
  const chooser = document.createElement('input');
  chooser.type = 'file';
  chooser.multiple = true;
  chooser.onchange = () => void addFiles(ports, Array.from(chooser.files ?? []));
  chooser.click();
}

export async function addFiles(
  { files, arrivals }: AddingPorts,
  given: readonly File[],
): Promise<void> {
  const taken = new Set<string>();
  const named = given.map(content => {
    const name = nameToKeep(content.name, {
      isTaken: name => taken.has(name) || files.isTaken(name),
      nameless: texts.nameless,
    });
    taken.add(name);
    return { name, content };
  });
  const { kept, failed } = await arrivals.bring(named);
  tellAllKept(kept);
  // A question stays until it is read: a notice would go under in those of the files that came.
  if (failed.length > 0) await ask(notAdded(failed));
}

function notAdded(names: readonly string[]) {
  const message = filled(texts.notAdded, { names: namesInRow(names) });
  return { message, answers: { close: texts.close }, escape: 'close' } as const;
}
