/*
 * Supplies the file members that do more than pass their arguments on: pairs of values are packed
 * into one object with named fields, saving goes through slices, and the answer to opening a saved
 * file is cut down to whether it worked, a rejection counting as no.
 */
import { files } from '../../shared/contracts/page-bridge/file-families.ts';
import type { Shaped } from '../../shared/contracts/page-bridge/page-call.ts';
import type { MainSide } from '../main-side.ts';
import { isSuccess } from './closed-answers.ts';
import { saveToComputer } from './save-to-computer.ts';

export function createFilesBridge(main: MainSide): Shaped<typeof files> {
  const { request, send } = main;
  return {
    saveFile: (filename, data) => request(files.saveFile, { filename, data }),
    saveToComputer: saveToComputer(main),
    startDrag: (filePath, iconPath) => send(files.startDrag, { filePath, iconPath }),
    stageForDrag: (filename, data) => request(files.stageForDrag, { filename, data }),
    openSavedToComputer: filePath =>
      request(files.openSavedToComputer, filePath).then(
        answer => ({ ok: isSuccess(answer) }),
        () => ({ ok: false }),
      ),
  };
}
