import { ask } from '../desk/question.tsx';
import { filled, namesInRow, texts } from '../words.ts';
import type { Arrivals } from './arrivals.ts';
import { tellAllKept } from './tell-kept.ts';

/** Brings files of the computer into the workspace; the person chooses them. */
export function chooseFiles(arrivals: Arrivals): void {
  const chooser = document.createElement('input');
  chooser.type = 'file';
  chooser.multiple = true;
  chooser.onchange = () => void addFiles(arrivals, Array.from(chooser.files ?? []));
  chooser.click();
}

export async function addFiles(arrivals: Arrivals, given: readonly File[]): Promise<void> {
  const { kept, failed } = await arrivals.bring(given);
  tellAllKept(kept);
  // A question stays until it is read: a notice would go under in those of the files that came.
  if (failed.length > 0) await ask(notAdded(failed));
}

function notAdded(names: readonly string[]) {
  const message = filled(texts.notAdded, { names: namesInRow(names) });
  return { message, answers: { close: texts.close }, escape: 'close' } as const;
}
