/*
 * Registers the page's calls for files and bundles their clean-up into one page module. Bytes to
 * be saved inside are checked and passed on to the main window's page; revealing and copying a
 * path go ahead only once the path is found among the allowed folders or the saved copies. Saving
 * and dragging register calls of their own and hand back what forget and dispose need to clear
 * their state.
 */
import type { Page } from '../../platform/pages.ts';
import { errorName } from '../../shared/coded-error.ts';
import { files } from '../../shared/contracts/page-bridge/file-families.ts';
import type { PageCall } from '../../shared/contracts/page-bridge/page-call.ts';
import { shell } from '../../shared/contracts/page-bridge/shell-families.ts';
import { INTERNAL_SAVE_MAX_BYTES } from '../../shared/contracts/whole-files.ts';
import { sanitizeIpcFilename } from '../../shared/safe-file-name.ts';
import { isRecord } from '../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { tellPage } from '../utils/tell-page.ts';
import { canonicalAllowedExistingPath } from './drag/allowed-paths.ts';
import { registerDragIpc } from './drag/drag-calls.ts';
import { givenBytes } from './given-bytes.ts';
import { registerSaveToComputerIpc } from './saving/save-calls.ts';
import { wholeBuffer } from './whole-buffer.ts';

/** How one file leaves the workspace's page for the computer, and comes back. */
export function registerFileIpc(ground: PageModuleGround): PageModule {
  const { desktop, workspacePage, log } = ground;
  const { application, channels, clipboard, outside } = desktop;
  const warn = ({ channel }: PageCall, words: string) => console.warn(`[${channel}] ${words}`);
  const saving = registerSaveToComputerIpc(ground);
  const clearDragStage = registerDragIpc(ground);
  const allowed = (path: unknown) => canonicalAllowedExistingPath(path, application);

  // The page gets no answer and no error from these calls. A rejection ends here as a warning that
  // bears only the error's name; uncaught, it would be an unhandled rejection.
  function hear(
    call: PageCall<(path: string) => void, number>,
    act: (page: Page, path: unknown) => Promise<unknown>,
  ) {
    channels.answer(call, ({ sender }, path) => {
      act(sender, path).catch(error => warn(call, `failed: ${errorName(error)}`));
    });
  }

  channels.answer(files.saveFile, (_, value) => {
    // Saved means only that the main window's page was sent the bytes. Whether it kept them is not
    // known here.
    const answer = keep(value);
    const how = answer.saved ? 'handed to the page' : 'refused';
    log(`local-files save-into-kelvora ended: ${how}`);
    return answer;
  });

  // Each refusal returns before anything is sent. The name and the window are settled before the
  // bytes are looked at.
  function keep(value: unknown) {
    const refuse = (error: string) => ({ saved: false, error });
    if (!isRecord(value)) return refuse('Invalid payload');
    const name = sanitizeIpcFilename(value.filename);
    if (!name.ok) {
      // The warning gives the reason and the length, so the refused name itself stays out of the
      // console.
      const length = typeof value.filename === 'string' ? value.filename.length : 'n/a';
      const words = `rejected unsafe filename: ${name.reason} — input length ${length}`;
      warn(files.saveFile, words);
      return refuse(`Invalid filename: ${name.reason}`);
    }
    const window = workspacePage.getMainWindow();
    if (!window) return refuse('No window');
    const data = givenBytes(value, INTERNAL_SAVE_MAX_BYTES);
    if (data === null) return refuse('Invalid file data');
    tellPage(window.page, shell.onDownloadForInternalSave, {
      filename: name.filename,
      mimeType: 'application/octet-stream',
      data: wholeBuffer(data),
      fileSize: data.length,
    });
    return { saved: true };
  }

  hear(files.revealInFolder, async (page, value) => {
    // Only the main window's page knows the folders themselves.
    const isMain = page === workspacePage.getMainWindow()?.page;
    // For any other page the first half is null at once, so a path in the downloads folder is
    // refused there unless saving knows it for that page's id. The main window's page falls back
    // to the same question when its path lies outside the allowed folders.
    const path =
      (isMain ? await allowed(value) : null) ?? (await saving.savedPathForReveal(page.id, value));
    if (path === null) return warn(files.revealInFolder, 'blocked path outside allowed dirs');
    await outside.showInFolder(path);
  });

  // What reaches the clipboard is the path as the check answered it. For an allowed folder that is
  // the one without links, which may differ from what the page sent.
  hear(files.copyPath, async (page, value) => {
    // A copy may lie wherever the person wanted it.
    const path = (await allowed(value)) ?? (await saving.savedPathForOpen(page.id, value));
    if (path === null) return warn(files.copyPath, 'blocked path outside allowed dirs');
    await clipboard.write([{ type: 'text/plain', text: path }]);
  });

  return Object.freeze<PageModule>({
    name: 'files to the computer',
    // The calls stay registered and go on answering afterwards. A path staged earlier can no
    // longer be dragged, and one saved elsewhere is no longer known.
    forget() {
      saving.forgetSavedPaths();
      clearDragStage();
    },
    dispose: saving.abortAllSync,
  });
}
