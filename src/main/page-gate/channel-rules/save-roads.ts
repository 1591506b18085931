/*
 * Wraps the handlers for saving files and opening saved ones, and logs how each ended. Answers and
 * errors pass through unchanged. A finished save to the computer is also remembered for its page
 * and marked as a download. That memory only chooses the log's words when the page later opens a
 * saved file; it does not decide whether the file opens.
 */
import type { Page } from '../../../platform/pages.ts';
import { errorName } from '../../../shared/coded-error.ts';
import { LOCAL_FILES_CHANNELS } from '../../../shared/contracts/local-shell-contract.ts';
import { FILE_CHANNELS } from '../../../shared/contracts/page-file-channels.ts';
import { SAVE_TO_COMPUTER_FAILURE_CODES } from '../../../shared/contracts/save-to-computer.ts';
import type { Log } from '../../../shared/guarded.ts';
import { type Fields, isRecord, oneOf } from '../../../shared/strict-read.ts';
import type { InternetMark } from '../../utils/internet-mark.ts';
import { keepNewest } from '../../utils/keep-newest.ts';
import { isAbsolutePath, pathKey } from '../../utils/path-rules.ts';
import type { ChannelRules } from './channel-rule.ts';

/** The roads on which files leave a page, and how the log calls them. */
export const SAVE_ROAD_CHANNELS: Readonly<Record<string, string>> = Object.freeze({
  [FILE_CHANNELS.saveToComputer]: 'save-to-computer',
  [FILE_CHANNELS.openSavedToComputer]: 'open-saved-to-computer',
  [FILE_CHANNELS.save]: 'save-into-kelvora',
  [FILE_CHANNELS.stageForDrag]: 'stage-for-drag',
  [FILE_CHANNELS.startDrag]: 'drag-out',
  [LOCAL_FILES_CHANNELS.copyToThisComputer]: 'copy-to-this-computer',
});

/** The codes that the log repeats; any other may hold something from outside. */
const isLineWord = oneOf(['saved', 'stopped', ...SAVE_TO_COMPUTER_FAILURE_CODES]);
/**
 * A commit belongs here too, since a failed one has saved nothing that the log could call
 * finished.
 */
const isUnfinishedStep = oneOf(['begin', 'chunk', 'commit']);
const PLACED_KEPT_PER_WINDOW = 32;

export interface SaveRoadPorts {
  readonly platform: NodeJS.Platform;
  readonly writeLocalInternetMark: InternetMark;
  readonly log: Log;
}

/** Marks what pages save to the computer as downloads, and tells in the log how each road ended. */
export function saveRoadRules(ports: SaveRoadPorts): ChannelRules {
  const { platform, writeLocalInternetMark, log } = ports;
  // Keyed weakly by page, so the remembered paths go when the page does.
  const placedBy = new WeakMap<Page, Set<string>>();
  const ended = (road: string, how: string) => log(`local-files ${road} ended: ${how}`);

  function remember(page: Page, path: string) {
    const placed = placedBy.get(page) ?? new Set();
    const key = pathKey(path, platform);
    // A Set leaves a key it already holds in its old place. Deleting it first moves a path that is
    // saved again to the newest end, so it is not the next to be dropped.
    placed.delete(key);
    placed.add(key);
    keepNewest(placed, PLACED_KEPT_PER_WINDOW);
    placedBy.set(page, placed);
  }

  /** Answers what the log says of the mark: a save stands without it too. */
  async function placed(page: Page, path: unknown): Promise<string> {
    // Without an absolute path nothing is remembered or marked, and the log says just 'saved'.
    if (!isAbsolutePath(path, platform)) return '';
    remember(page, path);
    if (await writeLocalInternetMark(path)) return '';
    log('local-shell file:save-to-computer: LOCAL_SAVE_TO_COMPUTER_MARK_NOT_WRITTEN');
    return ' (the mark was not written)';
  }

  return {
    requests: {
      async [FILE_CHANNELS.saveToComputer]({ event, values: [request] }, run) {
        const step = isRecord(request) ? request.op : null;
        const answer = await run().catch(error => {
          ended('save-to-computer', `write_failed (${errorName(error)})`);
          throw error;
        });
        // An abort counts as stopped whatever the handler answered. Otherwise a failure is logged
        // at any step, but success only at the commit: a begin and three chunks that go well leave
        // no line, and the commit then writes one.
        if (step === 'abort') ended('save-to-computer', 'stopped');
        else if (!isDone(answer, 'ok')) ended('save-to-computer', failureWords(answer, step));
        else if (step === 'commit') {
          ended('save-to-computer', `saved${await placed(event.sender, answer.path)}`);
        }
        return answer;
      },
      async [FILE_CHANNELS.openSavedToComputer]({ event, values: [path] }, run) {
        // Looked up before the handler runs, so a save that finishes meanwhile does not change the
        // wording. `pathKey` must be used here as in `remember`, or the same file would not be
        // found.
        const isOwn =
          typeof path === 'string' &&
          placedBy.get(event.sender)?.has(pathKey(path, platform)) === true;
        const answer = await run();
        const refusal = isOwn
          ? 'not opened by the computer'
          : 'refused (not a copy this window saved)';
        ended('open-saved-to-computer', isDone(answer, 'ok') ? 'opened' : refusal);
        return answer;
      },
      async [FILE_CHANNELS.save](_call, run) {
        const answer = await run();
        ended('save-into-kelvora', isDone(answer, 'saved') ? 'handed to the page' : 'refused');
        return answer;
      },
    },
  };
}

function isDone(answer: unknown, member: 'ok' | 'saved'): answer is Fields {
  return isRecord(answer) && answer[member] === true;
}

/**
 * A code that is not on the list becomes 'write_failed', so at the step 'chunk' the log reads
 * 'write_failed (at chunk)'. A step that is not on the list is left out, because it comes from the
 * page.
 */
function failureWords(answer: unknown, step: unknown): string {
  const code = isRecord(answer) && isLineWord(answer.code) ? answer.code : 'write_failed';
  return isUnfinishedStep(step) ? `${code} (at ${step})` : code;
}
