/*
 * Connects the page's two requests, saving a document and opening a saved one, to the save
 * service. Registration creates the journal, starts a sweep of leftover temporary files, and hands
 * the same journal to the service. Each save that yields a path is then remembered for its page
 * and marked as a download before the page gets its answer. The service decides what may be
 * opened; the memory kept here only chooses the words of the log.
 */
import { join } from 'node:path';
import type { Page } from '../../../platform/pages.ts';
import { errorName } from '../../../shared/coded-error.ts';
import { files } from '../../../shared/contracts/page-bridge/file-families.ts';
import { isRecord, oneOf } from '../../../shared/strict-read.ts';
import type { PageModuleGround } from '../../page-gate/page-modules.ts';
import { keepNewest } from '../../utils/keep-newest.ts';
import { pathKey } from '../../utils/path-rules.ts';
import { sweepAbandonedTemps } from '../placing/sweep-temps.ts';
import {
  createFileSaveToComputerJournal,
  SAVE_TO_COMPUTER_JOURNAL_FILE,
} from '../placing/temps-journal.ts';
import { createSaveToComputerService } from './save-service.ts';

const PLACED_KEPT_PER_WINDOW = 32;
/**
 * A failure line names only these steps; another value that a page sends as op is left out of the
 * log.
 */
const isUnfinishedStep = oneOf(['begin', 'chunk', 'commit']);

/**
 * How a page saves a document to the computer and opens it there. What it saves counts as a
 * download, and the log tells how each road ended.
 */
export function registerSaveToComputerIpc(ground: PageModuleGround) {
  const { desktop, clock, log } = ground;
  const { application, channels, outside, markAsDownload } = desktop;
  const { platform } = application;
  const warn = (line: string) => console.warn(`[save-to-computer] ${line}`);
  const journal = createFileSaveToComputerJournal(
    join(application.folder('userData'), SAVE_TO_COMPUTER_JOURNAL_FILE),
    warn,
  );
  // Not awaited, so registration goes on at once. The sweep copies the journal's list before it
  // first waits, so paths that later saves add are not swept as leftovers.
  void sweepAbandonedTemps({ platform, journal, clock, warn });
  const saving = createSaveToComputerService({ desktop, journal, clock, warn });

  /** For the log alone: also what was saved before a lock, and can no longer be opened. */
  const placedBy = new WeakMap<Page, Set<string>>();
  const ended = (road: string, how: string) => log(`local-files ${road} ended: ${how}`);

  channels.answer(files.saveToComputer, async ({ sender }, request) => {
    const answer = await saving.handle(sender, request);
    const step = isRecord(request) ? request.op : null;
    // An abort is logged as stopped whatever the answer was. A step that succeeds without a path
    // logs nothing, as the save has not ended.
    if (step === 'abort') ended('save-to-computer', 'stopped');
    else if (!answer.ok) {
      const at = isUnfinishedStep(step) ? ` (at ${step})` : '';
      ended('save-to-computer', `${answer.code}${at}`);
    } else if (answer.path !== undefined) {
      remember(sender, answer.path);
      ended('save-to-computer', `saved${await markNote(answer.path)}`);
    }
    return answer;
  });

  function remember(page: Page, path: string) {
    const placed = placedBy.get(page) ?? new Set();
    const key = pathKey(path, platform);
    // A Set keeps a key it already holds at its old place, so the key is deleted first to make a
    // file that is saved again the newest.
    placed.delete(key);
    placed.add(key);
    keepNewest(placed, PLACED_KEPT_PER_WINDOW);
    placedBy.set(page, placed);
  }

  /** The save stands without the mark too. */
  async function markNote(path: string): Promise<string> {
    // A missing mark is logged but does not change the answer: the file is already in place.
    if (await markAsDownload(path)) return '';
    log(`local-shell ${files.saveToComputer.channel}: LOCAL_SAVE_TO_COMPUTER_MARK_NOT_WRITTEN`);
    return ' (the mark was not written)';
  }

  channels.answer(files.openSavedToComputer, async ({ sender }, value) => {
    const isOpened = await open(sender, value);
    // Worked out after the attempt and used for the log alone; it must not become the permission
    // to open.
    const isOwn =
      typeof value === 'string' && placedBy.get(sender)?.has(pathKey(value, platform)) === true;
    const refusal = isOwn ? 'not opened by the computer' : 'refused (not a copy this window saved)';
    ended('open-saved-to-computer', isOpened ? 'opened' : refusal);
    return { ok: isOpened };
  });

  async function open(page: Page, value: unknown): Promise<boolean> {
    // The service looks the value up for this page, and what gets opened is the path it returns,
    // not the value the page sent.
    const path = await saving.savedPathForOpen(page.id, value);
    if (path !== null) return (await outside.openFile(path).catch(errorName)) === '';
    const words = 'refused a path this window did not save as a document';
    console.warn(`[${files.openSavedToComputer.channel}] ${words}`);
    return false;
  }

  return saving;
}
