/*
 * Guards the two steps by which a page drags a file out. Staging runs the handler first and then
 * judges the path it answers; the page gets that path only if it lies in the stage folder, bears
 * the mark and no lock came meanwhile. Starting the drag checks the paths afresh, because they
 * come from the page and nothing is remembered from the staging.
 */
import { rm } from 'node:fs/promises';
import { FILE_CHANNELS } from '../../../shared/contracts/page-file-channels.ts';
import type { Log } from '../../../shared/guarded.ts';
import { isRecord } from '../../../shared/strict-read.ts';
import { DRAG_STAGE_DIR_NAME } from '../../files/drag/drag-stage.ts';
import type { InternetMark } from '../../utils/internet-mark.ts';
import { isAbsolutePath, isPathInside, pathRules } from '../../utils/path-rules.ts';
import type { ChannelRules } from './channel-rule.ts';

export interface DragOutPorts {
  readonly platform: NodeJS.Platform;
  readonly temporaryFolder: () => string;
  readonly writeLocalInternetMark: InternetMark;
  readonly log: Log;
}

/** Nothing leaves by a drag but a file that was staged for it and counts as a download. */
export function dragOutRules(ports: DragOutPorts): ChannelRules {
  const { platform, temporaryFolder, writeLocalInternetMark, log } = ports;

  function insideDragStage(path: unknown): path is string {
    const stage = pathRules(platform).join(temporaryFolder(), DRAG_STAGE_DIR_NAME);
    // Both paths must be absolute before they are compared, so a relative path from a page is
    // refused whatever it might resolve to.
    const areAbsolute = isAbsolutePath(stage, platform) && isAbsolutePath(path, platform);
    return areAbsolute && isPathInside(stage, path, platform);
  }

  return {
    requests: {
      async [FILE_CHANNELS.stageForDrag](call, run) {
        const staged = await run();
        if (typeof staged !== 'string') {
          log('local-files drag-out ended: not staged');
          return staged;
        }
        const isInside = insideDragStage(staged);
        // The place is checked first, so no mark is written to a file outside the stage.
        const isMarked = isInside && (await writeLocalInternetMark(staged));
        // What a lock has overtaken must not stay there for anybody to read.
        if (isMarked && !call.isOvertaken()) return staged;
        if (!isMarked) {
          log('local-shell file:stage-for-drag refused: LOCAL_DRAG_STAGE_MARK_NOT_WRITTEN');
        }
        // Only a path inside the stage is deleted. A failed removal is swallowed, and the page
        // gets null either way.
        if (isInside) await rm(staged, { force: true }).catch(() => {});
        return null;
      },
    },
    messages: {
      [FILE_CHANNELS.startDrag]({ values: [drag] }, run) {
        if (isRecord(drag) && insideDragStage(drag.filePath) && insideDragStage(drag.iconPath)) {
          log('local-files drag-out ended: started');
          return run();
        }
        log('local-shell file:start-drag refused: LOCAL_DRAG_NOT_STAGED');
      },
    },
  };
}
