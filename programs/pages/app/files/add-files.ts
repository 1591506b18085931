import { INTERNAL_SAVE_MAX_BYTES } from '../../../../src/shared/contracts/page-file-channels.ts';
import { tell } from '../desk/notices.tsx';
import { isMainWindow, kelvora } from '../program.ts';
import { texts } from '../words.ts';
import type { KeptFiles } from './kept-files.ts';
import { tellKept } from './tell-kept.ts';

/** Brings files of the computer into the workspace; the person chooses them. */
export function chooseFiles(files: KeptFiles): void {
  const chooser = document.createElement('input');
  chooser.type = 'file';
  chooser.multiple = true;
  chooser.onchange = async () => {
    for (const file of chooser.files ?? []) {
      await add(file, files).catch(() => tell(texts.notDone));
    }
  };
  chooser.click();
}

async function add(file: File, files: KeptFiles): Promise<void> {
  // The program hands it back under a clean name, as it does with a download.
  const isTaken = isMainWindow && file.size > 0 && file.size <= INTERNAL_SAVE_MAX_BYTES;
  const answer = isTaken ? await kelvora?.saveFile(file.name, await file.arrayBuffer()) : undefined;
  if (answer?.saved) return;
  await files.add(file.name, file);
  tellKept(file.name);
}
