import { withoutDirectionMarks } from '../../../../src/shared/direction-marks.ts';
import { ask } from '../desk/question.tsx';
import { filled, texts } from '../words.ts';
import type { KeptFiles } from './kept-files.ts';
import { nameToKeep } from './name-to-keep.ts';
import { tellKept } from './tell-kept.ts';

/** Brings files of the computer into the workspace; the person chooses them. */
export function chooseFiles(files: KeptFiles): void {
  const chooser = document.createElement('input');
  chooser.type = 'file';
  chooser.multiple = true;
  chooser.onchange = async () => {
    const failed: string[] = [];
    // The workspace may tell of them later than the next one comes.
    const added = new Set<string>();
    const isTaken = (name: string) =>
      added.has(name) || files.all()?.some(file => file.name === name) === true;
    async function add(file: File) {
      const name = nameToKeep(file.name, { isTaken, nameless: texts.nameless });
      await files.add(name, file);
      added.add(name);
      tellKept(name);
    }
    async function addAll() {
      for (const file of chooser.files ?? []) await add(file).catch(() => failed.push(file.name));
    }
    await files.during(addAll());
    // A question stays until it is read: a notice would go under in those of the files that came.
    if (failed.length > 0) await ask(notAdded(failed));
  };
  chooser.click();
}

function notAdded(names: readonly string[]) {
  // Each keeps its own direction.
  const shown = names.map(name => `\u2068${withoutDirectionMarks(name)}\u2069`);
  const message = filled(texts.notAdded, { names: shown.join(', ') });
  return { message, answers: { close: texts.close }, escape: 'close' } as const;
}
