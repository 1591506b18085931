import type { FilesBridge } from '../../../../src/shared/contracts/page-bridge/file-families.ts';
import {
  OPEN_SAVED_TO_COMPUTER_EXTENSIONS,
  SAVE_TO_COMPUTER_FILE_TYPES,
  SAVE_TO_COMPUTER_MAX_BYTES,
  type SaveToComputerFailure,
} from '../../../../src/shared/contracts/save-to-computer.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { isMainWindow, kelvora } from '../program.ts';
import type { Tasks } from '../tasks.ts';
import { filled, texts } from '../words.ts';
import type { Copies } from './copies.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';
import { nameInText } from './name-parts.ts';

export async function saveCopy(
  file: KeptFile,
  files: KeptFiles,
  copies: Copies | undefined,
): Promise<void> {
  // Of any kind and size, since it does not pass through the page.
  if (copies && !isSavedWhole(file)) return void copies.copy([file]);
  const content = await files.open(file.id).catch(() => null);
  if (!content) return tell(texts.notDone);
  const path = await saveToComputer(file.name, content, files.tasks);
  if (path !== null && !copies?.showSaved(path)) tell(savedAt(path));
}

/** The person may have given it another name. */
export function savedAt(path: string): string {
  return filled(texts.copySaved, { name: nameInText(/[^\\/]*$/.exec(path)?.[0] ?? path) });
}

/** The program asks the person where. Null: it lies nowhere, or the download that follows says where. */
export async function saveToComputer(
  name: string,
  content: Blob,
  tasks: Tasks,
): Promise<string | null> {
  const program = kelvora;
  const ending = endingOf(name);
  if (!program || !isDocument(ending)) {
    download(name, content);
    return null;
  }
  const answer = await tasks.during('copy', [name], () => program.saveToComputer(name, content));
  if (answer.ok) return answer.path;
  if (answer.code === 'invalid_name' || answer.code === 'too_large') {
    // A download takes every size, and mends the name.
    download(name, content);
  } else if (answer.code !== 'cancelled') {
    tell(filled(FAILURES[answer.code] ?? texts.notDone, { ending }));
  }
  return null;
}

/** What the person most likely wants of the copy next. */
export function copyActs(path: string, program: FilesBridge): readonly MenuEntry[] {
  const show = { name: texts.showCopy, act: () => program.revealInFolder(path) };
  if (!OPEN_SAVED_TO_COMPUTER_EXTENSIONS.includes(endingOf(path))) return [show];
  return [
    { name: texts.openCopy, act: () => void openCopy(path, program) },
    show,
    ...(isMainWindow ? [{ name: texts.copyPath, act: () => program.copyPath(path) }] : []),
  ];
}

async function openCopy(path: string, program: FilesBridge): Promise<void> {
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

function isSavedWhole({ name, size }: KeptFile): boolean {
  return isDocument(endingOf(name)) && size <= SAVE_TO_COMPUTER_MAX_BYTES;
}

function isDocument(ending: string): boolean {
  return Object.hasOwn(SAVE_TO_COMPUTER_FILE_TYPES, ending.slice(1));
}

function endingOf(name: string): string {
  return /\.[^.]*$/.exec(name.toLowerCase())?.[0] ?? '';
}

function download(name: string, content: Blob) {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = name;
  link.click();
  systemClock.after(60_000, () => URL.revokeObjectURL(link.href));
}
