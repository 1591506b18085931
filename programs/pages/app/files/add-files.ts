import { INTERNAL_SAVE_MAX_BYTES } from '../../../../src/shared/contracts/page-file-channels.ts';
import { withoutDirectionMarks } from '../../../../src/shared/direction-marks.ts';
import { ask } from '../desk/question.tsx';
import { isMainWindow, kelvora } from '../program.ts';
import { filled, texts } from '../words.ts';
import type { KeptFiles } from './kept-files.ts';
import { tellKept } from './tell-kept.ts';

/** Brings files of the computer into the workspace; the person chooses them. */
export function chooseFiles(files: KeptFiles): void {
  const chooser = document.createElement('input');
  chooser.type = 'file';
  chooser.multiple = true;
  chooser.onchange = async () => {
    const failed: string[] = [];
    async function addAll() {
      for (const file of chooser.files ?? []) {
        await add(file, files).catch(() => failed.push(file.name));
      }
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

async function add(file: File, files: KeptFiles): Promise<void> {
  // The program hands it back under a clean name, as it does with a download.
  const isTaken = isMainWindow && file.size > 0 && file.size <= INTERNAL_SAVE_MAX_BYTES;
  const answer = isTaken ? await kelvora?.saveFile(file.name, await file.arrayBuffer()) : undefined;
  if (answer?.saved) return;
  await files.add(file.name, file);
  tellKept(file.name);
}
