/*
 * Supplies the shell members that reshape what crosses: downloads joined from their slices, a
 * missing answer turned into null, and a quit message whose workResolved is true only for true
 * itself.
 */
import type { Shaped } from '../../shared/contracts/page-bridge/page-call.ts';
import { shell } from '../../shared/contracts/page-bridge/shell-families.ts';
import type { MainSide } from '../main-side.ts';
import { joinedDownloads } from './joined-downloads.ts';

export function createShellBridge(main: MainSide): Shaped<typeof shell> {
  return {
    onDownloadForInternalSave: joinedDownloads(main),
    goOnWithDownload: async id =>
      (await main.request<string | null>(shell.goOnWithDownload, id)) ?? null,
    logoutQuit: options =>
      main.send(shell.logoutQuit, { workResolved: options?.workResolved === true }),
  };
}
