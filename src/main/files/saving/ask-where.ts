/*
 * Opens the Save dialog on the suggested name inside the default folder, and passes on the path it
 * answers without checking it. A missing folder or a failing dialog becomes a refusal, not an
 * exception.
 */
import type { Window } from '../../../platform/windows.ts';
import { SAVE_TO_COMPUTER_FILE_TYPES } from '../../../shared/contracts/save-to-computer.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { pathRules } from '../../utils/path-rules.ts';
import { type PlacementRefusal, unsaved } from '../placing/check-target.ts';
import { defaultFolder } from '../placing/default-folder.ts';
import type { Disk } from '../placing/disk.ts';
import type { SuggestedName } from './file-names.ts';

interface AskWherePorts {
  readonly desktop: Pick<PageDesktop, 'application' | 'dialogs'>;
  readonly disk: Pick<Disk, 'realpath' | 'stat'>;
}

/** The person's choice, "" when they made none; the dialog itself asks before replacing a file. */
export async function askWhere(
  { filename, extension }: SuggestedName,
  window: Window,
  ports: AskWherePorts,
): Promise<{ readonly ok: true; readonly path: string } | PlacementRefusal> {
  const { application, dialogs } = ports.desktop;
  const folder = await defaultFolder(ports);
  // Without a folder the dialog is never shown; this refusal and the one below carry the default
  // code, write_failed.
  if (folder === null) return unsaved('no default folder is available');
  const { filterName } = SAVE_TO_COMPUTER_FILE_TYPES[extension];
  try {
    const { filePath } = await dialogs.showSaveDialog(
      {
        defaultPath: pathRules(application.platform).join(folder, filename),
        filters: [{ name: filterName, extensions: [extension] }],
      },
      window,
    );
    // Here ok means only that the dialog answered: the caller still has to tell a choice from none
    // and check the name.
    return { ok: true, path: filePath };
  } catch {
    return unsaved('the Save dialog failed');
  }
}
