/*
 * Puts a copy of a kept file on the person's computer by one of three ways. `saveCopy` hands a
 * file to `copies` when its ending or size rules out a save in one piece; otherwise it reads the
 * whole content and passes it to `saveToComputer`. That one asks the program to save it, or starts
 * a download where the program is absent or refuses the name or size. A path comes back only from
 * a save by the program, and only then does `saveCopy` tell where the copy lies.
 */
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import {
  OPEN_SAVED_TO_COMPUTER_EXTENSIONS,
  SAVE_TO_COMPUTER_FILE_TYPES,
  SAVE_TO_COMPUTER_MAX_BYTES,
} from '../../../../src/shared/contracts/save-to-computer.ts';
import { documentName, nameOutside } from '../../../../src/shared/safe-file-name.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import type { MenuEntry } from '../desk/menu.tsx';
import { tell } from '../desk/notices.tsx';
import { isMainWindow, kelvora } from '../program.ts';
import type { Tasks } from '../tasks/tasks.ts';
import { filled, texts } from '../words.ts';
import { COPY_FAILURES, type Copies, savedAt } from './copies.ts';
import type { KeptFile, KeptFiles } from './kept-files.ts';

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
  // Null needs no notice here: `saveToComputer` has told of a failure itself, has begun a
  // download, or the person cancelled.
  if (path === null || !kelvora) return;
  if (copies) copies.tellSaved(path, copyActs(path, kelvora));
  else tell(savedAt(path));
}

/** How a download ended that stands in for a save. */
export function tellDownloaded(path: string | null): void {
  tell(path === null ? texts.notWritten : savedAt(path));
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
  const answer = await tasks.during('copy', [name], () =>
    program.saveToComputer(documentName(name), content),
  );
  if (answer.ok) {
    tasks.madeGood('copy', [name]);
    return answer.path;
  }
  if (answer.code === 'invalid_name' || answer.code === 'too_large') {
    // A download takes every size, and whatever is left of the name.
    download(name, content);
  } else if (answer.code !== 'cancelled') {
    const isMisnamed = answer.code === 'invalid_chosen_name';
    tell(isMisnamed ? filled(texts.wrongEnding, { ending }) : COPY_FAILURES[answer.code]);
  }
  return null;
}

/** What the person most likely wants of the copy next. */
function copyActs(path: string, program: PageBridge): readonly MenuEntry[] {
  const show = { name: texts.showCopy, act: () => program.revealInFolder(path) };
  // Goes by the ending of the saved path, since the person may have chosen another name than the
  // file's own.
  if (!OPEN_SAVED_TO_COMPUTER_EXTENSIONS.includes(endingOf(path))) return [show];
  return [
    { name: texts.openFile, act: () => void openCopy(path, program) },
    show,
    ...(isMainWindow ? [{ name: texts.copyPath, act: () => program.copyPath(path) }] : []),
  ];
}

async function openCopy(path: string, program: PageBridge): Promise<void> {
  const { ok } = await program.openSavedToComputer(path);
  if (!ok) tell(texts.copyNotOpened);
}

/**
 * Without `copies` this is not asked, so a file above the limit can still reach `saveToComputer`,
 * where `too_large` turns it into a download.
 */
function isSavedWhole({ name, size }: KeptFile): boolean {
  return isDocument(endingOf(name)) && size <= SAVE_TO_COMPUTER_MAX_BYTES;
}

/**
 * The table's keys have no dot: "Report.PDF" gives ".pdf", looked up as "pdf". `hasOwn` keeps an
 * ending such as ".constructor" from matching an inherited property.
 */
function isDocument(ending: string): boolean {
  return Object.hasOwn(SAVE_TO_COMPUTER_FILE_TYPES, ending.slice(1));
}

/**
 * In lower case and with its dot, from the last dot on: "a.tar.GZ" gives ".gz", "README" gives ''.
 */
function endingOf(name: string): string {
  return /\.[^.]*$/.exec(name.toLowerCase())?.[0] ?? '';
}

function download(name: string, content: Blob) {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = nameOutside(name);
  link.click();
  // The click only starts the download, so the address stays valid for a minute; until it is
  // revoked, it keeps the content alive.
  systemClock.after(60_000, () => URL.revokeObjectURL(link.href));
}
