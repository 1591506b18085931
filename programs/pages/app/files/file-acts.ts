import type { MenuEntry } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { ask } from '../desk/question.tsx';
import { filled, texts } from '../words.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';
import { saveCopy } from './saved-copies.ts';

/** What the person may do with a file, what they want most first. */
export function fileActs(file: KeptFile, files: KeptFiles): readonly MenuEntry[] {
  return [
    { name: texts.saveCopy, act: () => void saveCopy(file, files) },
    { name: texts.deleteFile, act: () => void remove(file, files) },
  ];
}

async function remove({ id, name }: KeptFile, files: KeptFiles) {
  const message = filled(texts.deleteFileQuestion, { name });
  const answers = { keep: texts.keepFile, delete: texts.deleteFile };
  if ((await ask({ message, answers, escape: 'keep' })) === 'keep') return;
  await files.remove(id).catch(() => tell(texts.notDone));
}
