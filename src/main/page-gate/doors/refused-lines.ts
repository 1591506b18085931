/*
 * Turns the channel of a refused page call into log text, by lookup in two frozen tables filled
 * once as the module loads. The gate's refusals go through a function, because their line ends in
 * a varying code; the other table holds finished lines. Both take their keys from the shared
 * contracts, so a renamed channel needs no change here.
 */
import { files } from '../../../shared/contracts/page-bridge/file-families.ts';
import { KELVORA_LOCAL } from '../../../shared/contracts/page-bridge/local-shell-bridge.ts';
import { autoStart } from '../../../shared/contracts/page-bridge/service-families.ts';

/**
 * Renamed to `copies` because `files` is already the imported family.
 */
const { idleLock, setShellLanguage, files: copies } = KELVORA_LOCAL;
const COPY = copies.copyToThisComputer.channel;

/** The roads on which files leave a page, and how the log calls them. */
const SAVE_ROAD_CHANNELS: Readonly<Record<string, string>> = Object.freeze({
  [files.saveToComputer.channel]: 'save-to-computer',
  [files.openSavedToComputer.channel]: 'open-saved-to-computer',
  [files.saveFile.channel]: 'save-into-kelvora',
  [files.stageForDrag.channel]: 'stage-for-drag',
  [files.startDrag.channel]: 'drag-out',
  [COPY]: 'copy-to-this-computer',
});

/** What the log says of a call that the gate refused; null: nothing. */
export function gateLine(channel: string, code: string | null): string | null {
  // A channel without a row gives undefined, hence null. The drag channel with LOCAL_GATE_COVERED
  // gives "local-files drag-out refused by the gate: LOCAL_GATE_COVERED".
  const road = SAVE_ROAD_CHANNELS[channel];
  return road === undefined ? null : `local-files ${road} refused by the gate: ${code}`;
}

/** The same of a page that may not make the call. */
export const OTHERS_LINES: Readonly<Record<string, string>> = Object.freeze({
  [files.saveToComputer.channel]: 'local-files save-to-computer ended: write_failed',
  [files.openSavedToComputer.channel]:
    'local-files open-saved-to-computer ended: refused (not a copy this window saved)',
  [files.saveFile.channel]: 'local-files save-into-kelvora ended: refused',
  [files.stageForDrag.channel]: 'local-files drag-out ended: not staged',
  [files.startDrag.channel]:
    `local-shell ${files.startDrag.channel} refused: LOCAL_DRAG_NOT_STAGED`,
  [COPY]: 'local-files copy ended: write_failed (untrusted sender, before the first file)',
  [autoStart.setAutoStart.channel]: ignored('auto-start'),
  [setShellLanguage.channel]: ignored('set-shell-language'),
  [idleLock.report.channel]: ignored('idle-lock report'),
  [idleLock.outcome.channel]: ignored('idle-lock outcome'),
});

/**
 * Must stay a hoisted function declaration: the table above calls it while the module loads, and a
 * const here would throw.
 */
function ignored(what: string) {
  return `local-shell ${what} ignored: LOCAL_SHELL_CALL_REFUSED`;
}
