/*
 * Turns the person's answer to a dialog into a root folder and, for a single file, a name.
 * choosePlace has askPath open the dialog, checks the answer, resolves the folder through trueRoot
 * and compares its free space with the summed sizes. A refusal is thrown as a CopyEnded, whose
 * code the caller hands on to the page.
 */
import type { Window } from '../../../platform/windows.ts';
import { codeOf } from '../../../shared/coded-error.ts';
import type { CopyToThisComputerInput } from '../../../shared/contracts/copy-to-this-computer.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { isAbsolutePath, pathRules } from '../../utils/path-rules.ts';
import { defaultFolder } from '../placing/default-folder.ts';
import { readFailureCode } from '../placing/disk-failures.ts';
import type { CopyDisk } from './copy-disk.ts';
import { CopyEnded, diskStep } from './copy-ended.ts';
import { safeCopyName } from './copy-names.ts';

interface ChoosePlacePorts {
  readonly desktop: Pick<PageDesktop, 'application' | 'dialogs'>;
  readonly disk: CopyDisk;
  /** Where the files before these went: very many come in several parts, each with its own question. */
  readonly partsFolder: string | null;
}

export type ChosenPlace = Awaited<ReturnType<typeof choosePlace>>;

/**
 * Asks the person where to, and looks whether all of it can stand there. No link is left in the root;
 * the name is for a copy of one file, as the person wrote it.
 */
export async function choosePlace(
  ports: ChoosePlacePorts,
  window: Window | null,
  input: CopyToThisComputerInput,
  /** Closes the dialog: a lock leaves no name on the screen. */
  stopped: AbortSignal,
) {
  const { platform } = ports.desktop.application;
  const { basename, dirname } = pathRules(platform);
  const [item] = input.items;
  // One item gets a save dialog, in which the person can rename it. With several, this is null:
  // the dialog picks a folder and each item keeps a name of its own.
  const single = input.items.length === 1 && item ? safeCopyName(item.name) : null;
  const path = await askPath(ports, window, { input, single, stopped });
  if (!isAbsolutePath(path, platform)) {
    throw new CopyEnded('write_failed', 'the dialog answered no usable path');
  }
  const name = single === null ? null : basename(path);
  // A name that safeCopyName would change is refused, not mended, or the file would stand under
  // another name than the person chose. So `a?.txt`, which would become `a_.txt`, ends the copy
  // here.
  if (name !== null && safeCopyName(name) !== name) {
    throw new CopyEnded('invalid_chosen_name', 'the chosen name is not safe');
  }
  const root = await trueRoot(ports.disk, name === null ? path : dirname(path));
  const free = await ports.disk.freeBytes(root);
  const needed = input.items.reduce((sum, { size }) => sum + size, 0);
  // Free space that is not known (null) does not hold the copy up. An exact fit passes: 500 bytes
  // free are enough for 500 bytes of files.
  if (free !== null && free < needed) throw new CopyEnded('disk_full', 'too little free space');
  return { root, name };
}

async function askPath(
  ports: ChoosePlacePorts,
  window: Window | null,
  {
    input,
    single,
    stopped: signal,
  }: {
    readonly input: CopyToThisComputerInput;
    readonly single: string | null;
    readonly stopped: AbortSignal;
  },
): Promise<string> {
  const { application, dialogs } = ports.desktop;
  const folder = ports.partsFolder ?? (await defaultFolder(ports));
  if (window === null || window.isDestroyed() || folder === null) {
    throw new CopyEnded('write_failed', 'there is nowhere to ask');
  }
  const { join } = pathRules(application.platform);
  const chosen =
    single === null
      ? await dialogs.showOpenDialog(
          { title: input.suggestedName, defaultPath: folder, folder: true, signal },
          window,
        )
      : await dialogs.showSaveDialog({ defaultPath: join(folder, single), signal }, window);
  const path = 'filePath' in chosen ? chosen.filePath : chosen.filePaths[0];
  // A folder dialog that answers an empty list gives undefined here, which counts as cancelled
  // like an empty path.
  if (chosen.canceled || !path) throw new CopyEnded('cancelled', 'the person chose nothing');
  return path;
}

async function trueRoot(disk: CopyDisk, folder: string): Promise<string> {
  const codeFor = (error: unknown) =>
    codeOf(error, null) === 'ENOENT' ? 'location_refused' : readFailureCode(error);
  const found = await diskStep('the folder cannot be read', codeFor, () => disk.lstat(folder));
  // lstat does not follow a link in the last part of the path, so a link to a folder is no
  // directory here and is refused. Links further up are allowed, and realpath below resolves them.
  if (!found.isDirectory()) {
    throw new CopyEnded('location_refused', 'the chosen folder is a link or not a folder');
  }
  return diskStep('the folder cannot be resolved', codeFor, () => disk.realpath(folder));
}
