import type { MenuEntry } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { ask } from '../desk/question.tsx';
import { kelvora } from '../program.ts';
import { filled, texts } from '../words.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';
import { isDocument, saveCopy, savedCopies } from './saved-copies.ts';

/** What the person may do with a file, what they want most first. */
export function fileActs(file: KeptFile, files: KeptFiles): readonly MenuEntry[] {
  const copy = savedCopies.pathOf(file);
  return [
    { name: texts.saveCopy, act: () => void saveCopy(file, files) },
    ...(copy !== null && isDocument(copy)
      ? [{ name: texts.copyPath, act: () => kelvora?.copyPath(copy) }]
      : []),
    { name: texts.deleteFile, act: () => void remove(file, files) },
  ];
}

async function remove({ id, name }: KeptFile, files: KeptFiles) {
  const message = filled(texts.deleteFileQuestion, { name });
  const answers = { keep: texts.keepFile, delete: texts.deleteFile };
  if ((await ask({ message, answers, escape: 'keep' })) === 'keep') return;
  await files.remove(id).catch(() => tell(texts.notDone));
}
