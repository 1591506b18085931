/*
 * Answers the two calls of a drag: stageForDrag writes the page's bytes to a temporary copy and
 * answers its path, and startDrag hands such copies to the system. Both share one stage, and
 * startDrag accepts only paths that it still holds, so the file and its icon must each be staged
 * first. The returned function empties the stage.
 */
import type { Page } from '../../../platform/pages.ts';
import { errorName } from '../../../shared/coded-error.ts';
import { files } from '../../../shared/contracts/page-bridge/file-families.ts';
import { DRAG_STAGE_MAX_BYTES } from '../../../shared/contracts/whole-files.ts';
import { guardedAsync } from '../../../shared/guarded.ts';
import { sanitizeIpcFilename } from '../../../shared/safe-file-name.ts';
import { type Fields, isRecord } from '../../../shared/strict-read.ts';
import type { PageModuleGround } from '../../page-gate/page-modules.ts';
import { givenBytes } from '../given-bytes.ts';
import { canonicalAllowedExistingPath } from './allowed-paths.ts';
import { createDragStage } from './drag-stage.ts';

const stageForDrag = files.stageForDrag.channel;
const startDrag = files.startDrag.channel;

/**
 * How the person drags a file out of the workspace's page. Nothing leaves that way but a file that
 * was staged for it and counts as a download. Answers how to take away all that is staged.
 */
export function registerDragIpc(ground: PageModuleGround): () => void {
  const { desktop, gate, clock, log } = ground;
  const { application, channels, markAsDownload } = desktop;
  const warn = (words: string) => console.warn(`[${stageForDrag}] ${words}`);
  const stage = createDragStage({ application, clock });

  channels.answer(files.stageForDrag, async (_, value) => {
    // Read before the first await: writing and marking take time in which the workspace may lock,
    // and the comparison below needs the value from the start.
    const epoch = gate.pageGateEpoch();
    const path = isRecord(value) ? await staged(value) : null;
    if (path === null) {
      log('local-files drag-out ended: not staged');
      return null;
    }
    // A copy without the mark would not count as a download, so it is removed and the page gets
    // null.
    const isMarked = await markAsDownload(path);
    if (!isMarked) log(`local-shell ${stageForDrag} refused: LOCAL_DRAG_STAGE_MARK_NOT_WRITTEN`);
    // What a lock has overtaken must not stay there for anybody to read.
    if (isMarked && gate.pageGateEpoch() === epoch) return path;
    stage.remove(path);
    return null;
  });

  // An unsafe name, unusable bytes and a failed write all end in null; the page cannot tell them
  // apart.
  async function staged(value: Fields): Promise<string | null> {
    const name = sanitizeIpcFilename(value.filename);
    if (!name.ok) {
      warn(`rejected unsafe filename: ${name.reason}`);
      return null;
    }
    const bytes = givenBytes(value, DRAG_STAGE_MAX_BYTES);
    if (bytes === null) return null;
    try {
      return await stage.stage(name.filename, bytes);
    } catch (error) {
      warn(`failed to stage temp file: ${errorName(error)}`);
      return null;
    }
  }

  channels.answer(files.startDrag, ({ sender }, value) => {
    const { filePath, iconPath }: Fields = isRecord(value) ? value : {};
    // Both must be the very strings that staging answered. The check also narrows them from
    // unknown to string.
    if (!stage.holds(filePath) || !stage.holds(iconPath)) {
      log(`local-shell ${startDrag} refused: LOCAL_DRAG_NOT_STAGED`);
      return;
    }
    log('local-files drag-out ended: started');
    void guardedAsync(console.warn, `[${startDrag}]`, () => drag(sender, filePath, iconPath));
  });

  async function drag(page: Page, filePath: string, iconPath: string) {
    const blocked = (what: string) =>
      console.warn(`[Security] Blocked ${startDrag}${what} outside allowed dirs`);
    // The stage knows only the string it gave out; this asks the disk where the file truly lies,
    // and the drag gets that path.
    const file = await canonicalAllowedExistingPath(filePath, application);
    if (file === null) return blocked('');
    const icon = await canonicalAllowedExistingPath(iconPath, application);
    if (icon === null) return blocked(' icon');
    try {
      await page.drag(file, icon);
    } finally {
      // The stage is keyed by the path as it was given out, which can differ from the resolved
      // one. A copy dragged after 2 minutes goes at about 3 instead of 15, even if the drag
      // failed. The icon's own time is untouched.
      stage.dragged(filePath);
    }
  }

  return stage.clearAllDragStages;
}
