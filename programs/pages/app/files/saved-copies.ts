/*
 * Saves a copy of a kept file outside the program. `saveCopy` reads the content, hands it to the
 * program if that accepts the file's ending, and otherwise downloads it as a browser would. A path
 * that the program answers goes into a map shared by the whole page, and listeners are told, so
 * that `pathOf` can lead to `openCopy`.
 */
import type { FilesBridge } from '../../../../src/shared/contracts/page-bridge/file-families.ts';
import {
  OPEN_SAVED_TO_COMPUTER_EXTENSIONS,
  SAVE_TO_COMPUTER_FILE_TYPES,
  type SaveToComputerFailure,
} from '../../../../src/shared/contracts/save-to-computer.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { tell } from '../desk/notices.tsx';
import { kelvora } from '../program.ts';
import { filled, texts } from '../words.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';

/** Where the last copy of each file was saved; the program too forgets them when the page goes. */
const paths = new Map<string, string>();
const changed = listenerList();

export const savedCopies = Object.freeze({
  onChange: changed.add,
  // Null also after a download, since that path never becomes known here.
  pathOf: (file: KeptFile) => paths.get(file.id) ?? null,
});

/** The program asks the person where. */
export async function saveCopy(file: KeptFile, files: KeptFiles): Promise<void> {
  const content = await files.open(file.id).catch(() => null);
  if (!content) return tell(texts.notDone);
  const ending = endingOf(file.name);
  // `Plan.PDF` has the ending `.pdf` and is looked up as `pdf`. `Object.hasOwn` keeps inherited
  // names such as `constructor` from passing as a file type.
  if (!kelvora || !Object.hasOwn(SAVE_TO_COMPUTER_FILE_TYPES, ending.slice(1))) {
    return download(file.name, content);
  }
  const answer = await kelvora.saveToComputer(file.name, content);
  if (answer.ok) {
    // Stored before the listeners are told, because they may ask `pathOf` at once.
    paths.set(file.id, answer.path);
    changed.tell();
  } else if (answer.code === 'invalid_name' || answer.code === 'too_large') {
    // A download takes every size, and mends the name.
    download(file.name, content);
  } else if (answer.code !== 'cancelled') {
    tell(filled(FAILURES[answer.code] ?? texts.notDone, { ending }));
  }
}

/** Whether other programs can do something with the copy. */
export function isDocument(path: string): boolean {
  return OPEN_SAVED_TO_COMPUTER_EXTENSIONS.includes(endingOf(path));
}

export async function openCopy(path: string, program: FilesBridge): Promise<void> {
  const { ok } = await program.openSavedToComputer(path);
  if (!ok) tell(texts.copyNotOpened);
}

const FAILURES: Readonly<Partial<Record<SaveToComputerFailure, string>>> = {
  busy: texts.busy,
  disk_full: texts.diskFull,
  in_use: texts.fileInUse,
  invalid_chosen_name: texts.wrongEnding,
  location_refused: texts.placeRefused,
};

function endingOf(name: string): string {
  // Takes the last dot and what follows, in small letters: `a.tar.GZ` gives `.gz`, and a name
  // without a dot gives an empty string.
  return /\.[^.]*$/.exec(name.toLowerCase())?.[0] ?? '';
}

function download(name: string, content: Blob) {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = name;
  link.click();
  // The click returns before the content has been read, so the URL has to outlive it.
  systemClock.after(60_000, () => URL.revokeObjectURL(link.href));
}
