import type { Window } from '../../../platform/windows.ts';
import { SAVE_TO_COMPUTER_FILE_TYPES } from '../../../shared/contracts/save-to-computer.ts';
import { safely } from '../../../shared/guarded.ts';
import type { PageDesktop } from '../../local/shell-profile/doors/page-desktop.ts';
import { pathRules } from '../../utils/path-rules.ts';
import type { Disk } from '../placing/disk.ts';
import { type PlacementRefusal, refusal } from '../placing/refusal.ts';
import type { SuggestedName } from './file-names.ts';

export interface AskWherePorts {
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
  const folder = (await trueFolder('downloads', ports)) ?? (await trueFolder('home', ports));
  if (folder === null) return refusal('write_failed', 'no default folder is available');
  const { filterName } = SAVE_TO_COMPUTER_FILE_TYPES[extension];
  try {
    const { filePath } = await dialogs.showSaveDialog(
      {
        defaultPath: pathRules(application.platform).join(folder, filename),
        filters: [{ name: filterName, extensions: [extension] }],
      },
      window,
    );
    return { ok: true, path: filePath };
  } catch {
    return refusal('write_failed', 'the Save dialog failed');
  }
}

async function trueFolder(
  name: 'downloads' | 'home',
  { desktop: { application }, disk }: AskWherePorts,
): Promise<string | null> {
  const path = safely(() => application.folder(name), '');
  if (!pathRules(application.platform).isAbsolute(path)) return null;
  try {
    const canonical = await disk.realpath(path);
    return (await disk.stat(canonical)).isDirectory() ? canonical : null;
  } catch {
    return null;
  }
}
