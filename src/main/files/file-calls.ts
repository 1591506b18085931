import { join } from 'node:path';
import type { ChannelEvent } from '../../platform/channels.ts';
import type { Page } from '../../platform/pages.ts';
import { errorName, refused } from '../../shared/coded-error.ts';
import {
  DRAG_STAGE_MAX_BYTES,
  FILE_CHANNELS,
  INTERNAL_SAVE_MAX_BYTES,
} from '../../shared/contracts/page-file-channels.ts';
import { MAIN_WINDOW_EVENTS } from '../../shared/contracts/workspace-page-channels.ts';
import { sanitizeIpcFilename } from '../../shared/safe-file-name.ts';
import { type Fields, isRecord } from '../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { wholeBuffer } from '../utils/whole-buffer.ts';
import { canonicalAllowedExistingPath } from './drag/allowed-paths.ts';
import { createDragStage } from './drag/drag-stage.ts';
import { sweepAbandonedTemps } from './placing/sweep-temps.ts';
import {
  createFileSaveToComputerJournal,
  SAVE_TO_COMPUTER_JOURNAL_FILE,
} from './placing/temps-journal.ts';
import { createSaveToComputerService } from './saving/save-service.ts';

/** How one file leaves the workspace's page for the computer, and comes back. */
export function registerFileIpc(ground: PageModuleGround): PageModule {
  const { desktop, clock, workspacePage, isTrustedShellSender, isTrustedPageSender } = ground;
  const { application, channels, clipboard, outside } = desktop;
  const { platform } = application;
  const warn = (channel: string, words: string) => console.warn(`[${channel}] ${words}`);
  const warnOfSaves = (line: string) => warn('save-to-computer', line);

  const journal = createFileSaveToComputerJournal(
    join(application.folder('userData'), SAVE_TO_COMPUTER_JOURNAL_FILE),
    warnOfSaves,
  );
  void sweepAbandonedTemps({ platform, journal, clock, warn: warnOfSaves });
  const saving = createSaveToComputerService({ desktop, journal, clock, warn: warnOfSaves });
  const stage = createDragStage({ application, clock });
  stage.sweptAtStart.catch(error =>
    warn(FILE_CHANNELS.stageForDrag, `stale-stage sweep failed: ${errorName(error)}`),
  );

  const allowed = (path: unknown) => canonicalAllowedExistingPath(path, application);

  /** Answers only who may ask; a message of anybody else is not heard. */
  function on(
    channel: string,
    isTrusted: (event: ChannelEvent) => boolean,
    hear: (page: Page, value: unknown) => Promise<unknown>,
  ) {
    channels.on(channel, (event, value) => {
      if (!isTrusted(event)) return;
      hear(event.sender, value).catch(error => warn(channel, `failed: ${errorName(error)}`));
    });
  }

  channels.handle(FILE_CHANNELS.save, async (event, value) => {
    const refuse = (error: string) => ({ saved: false, error });
    if (!isTrustedShellSender(event)) return refuse('Untrusted sender');
    if (!isRecord(value)) return refuse('Invalid payload');
    const name = sanitizeIpcFilename(value.filename);
    if (!name.ok) {
      const length = typeof value.filename === 'string' ? value.filename.length : 'n/a';
      const words = `rejected unsafe filename: ${name.reason} — input length ${length}`;
      warn(FILE_CHANNELS.save, words);
      return refuse(`Invalid filename: ${name.reason}`);
    }
    const window = workspacePage.getMainWindow();
    if (!window) return refuse('No window');
    const data = bytesOf(value, INTERNAL_SAVE_MAX_BYTES);
    if (data === null) return refuse('Invalid file data');
    window.page.send(MAIN_WINDOW_EVENTS.downloadForInternalSave, {
      filename: name.filename,
      mimeType: 'application/octet-stream',
      data: wholeBuffer(data),
      fileSize: data.length,
    });
    return { saved: true };
  });

  channels.handle(FILE_CHANNELS.stageForDrag, async (event, value) => {
    if (!isTrustedShellSender(event) || !isRecord(value)) return null;
    const name = sanitizeIpcFilename(value.filename);
    if (!name.ok) {
      warn(FILE_CHANNELS.stageForDrag, `rejected unsafe filename: ${name.reason}`);
      return null;
    }
    const bytes = bytesOf(value, DRAG_STAGE_MAX_BYTES);
    if (bytes === null) return null;
    try {
      return await stage.stage(name.filename, bytes);
    } catch (error) {
      warn(FILE_CHANNELS.stageForDrag, `failed to stage temp file: ${errorName(error)}`);
      return null;
    }
  });

  on(FILE_CHANNELS.startDrag, isTrustedShellSender, async (page, value) => {
    if (!isRecord(value)) return;
    const blocked = (what: string) =>
      console.warn(`[Security] Blocked ${FILE_CHANNELS.startDrag}${what} outside allowed dirs`);
    const file = await allowed(value.filePath);
    if (file === null) return blocked('');
    const icon = await allowed(value.iconPath);
    if (icon === null) return blocked(' icon');
    try {
      await page.drag(file, icon);
    } finally {
      stage.dragged(file);
    }
  });

  channels.handle(FILE_CHANNELS.saveToComputer, async (event, request) =>
    isTrustedPageSender(event) ? saving.handle(event.sender, request) : refused('write_failed'),
  );

  channels.handle(FILE_CHANNELS.openSavedToComputer, async (event, value) => {
    if (!isTrustedPageSender(event)) return { ok: false };
    const path = await saving.savedPathForOpen(event.sender.id, value);
    if (path === null) {
      const words = 'refused a path this window did not save as a document';
      warn(FILE_CHANNELS.openSavedToComputer, words);
      return { ok: false };
    }
    return { ok: (await outside.openFile(path).catch(errorName)) === '' };
  });

  on(FILE_CHANNELS.revealInFolder, isTrustedPageSender, async (page, value) => {
    // Only the main window's page knows the folders themselves.
    const isMain = page === workspacePage.getMainWindow()?.page;
    const path =
      (isMain ? await allowed(value) : null) ?? (await saving.savedPathForReveal(page.id, value));
    if (path === null)
      return warn(FILE_CHANNELS.revealInFolder, 'blocked path outside allowed dirs');
    await outside.showInFolder(path);
  });

  on(FILE_CHANNELS.copyPath, isTrustedShellSender, async (page, value) => {
    // A copy may lie wherever the person wanted it.
    const path = (await allowed(value)) ?? (await saving.savedPathForOpen(page.id, value));
    if (path === null) return warn(FILE_CHANNELS.copyPath, 'blocked path outside allowed dirs');
    await clipboard.write([{ type: 'text/plain', text: path }]);
  });

  return Object.freeze<PageModule>({
    name: 'files to the computer',
    forget() {
      saving.forgetSavedPaths();
      stage.clearAllDragStages().catch(() => {});
    },
    dispose: saving.abortAllSync,
  });
}

/** A view counts its own bytes only. */
function bytesOf({ data }: Fields, most: number): Uint8Array | null {
  const bytes =
    data instanceof ArrayBuffer
      ? new Uint8Array(data)
      : ArrayBuffer.isView(data)
        ? new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
        : null;
  return bytes && bytes.length > 0 && bytes.length <= most ? bytes : null;
}
