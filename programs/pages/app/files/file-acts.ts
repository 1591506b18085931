import { systemClock } from '../../../../src/shared/timers.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { ask } from '../desk/question.tsx';
import { filled, texts } from '../words.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';

/** What the person may do with a file, what they want most first. */
export function fileActs(file: KeptFile, files: KeptFiles): readonly MenuEntry[] {
  return [
    { name: texts.saveCopy, act: () => void saveCopy(file, files) },
    { name: texts.deleteFile, act: () => void remove(file, files) },
  ];
}

/** The program asks the person where. */
async function saveCopy({ id, name }: KeptFile, files: KeptFiles) {
  const content = await files.open(id).catch(() => null);
  if (!content) return tell(texts.notDone);
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = name;
  link.click();
  systemClock.after(60_000, () => URL.revokeObjectURL(link.href));
}

async function remove({ id, name }: KeptFile, files: KeptFiles) {
  const message = filled(texts.deleteFileQuestion, { name });
  const answers = { keep: texts.keepFile, delete: texts.deleteFile };
  if ((await ask({ message, answers, escape: 'keep' })) === 'keep') return;
  await files.remove(id).catch(() => tell(texts.notDone));
}
