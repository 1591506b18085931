/*
 * Wraps a set of dialogs so that each message box logs one line when asked and one when answered
 * or failed, joined by a running number. The answer or error passes through unchanged, and a log
 * that throws cannot disturb the box.
 */
import type { Dialogs, MessageBoxOptions } from '../../../platform/dialogs.ts';
import type { Window } from '../../../platform/windows.ts';
import { type Log, safely } from '../../../shared/guarded.ts';
import { windowFacts } from '../../utils/window-facts.ts';

const MESSAGE_BOX_RECORD_PREFIX = 'local-dev message box';
const RECORD_NUMBER_MAX = 99;

/**
 * The same dialogs, with a line for each message box and its answer: for development runs, in which
 * nobody may be there to see them. No line holds a word of the box.
 */
export function recordMessageBoxes(dialogs: Dialogs, log: Log): Dialogs {
  let asked = 0;

  async function showMessageBox(options: MessageBoxOptions, window?: Window) {
    asked += 1;
    // Copied because the counter moves on while a box is open: if box 2 is asked before box 1 is
    // answered, the first answer still says 1.
    const box = asked;
    const tell = (what: string) =>
      safely(() => log(`${MESSAGE_BOX_RECORD_PREFIX} ${box} ${what}`), undefined);
    tell(`asked ${messageBoxFacts(options, window)}`);
    try {
      const answer = await dialogs.showMessageBox(options, window);
      const response = `response=${smallNumber(answer.response)}`;
      // An aborted signal goes before the response, which then need not be anybody's choice.
      tell(`answered ${options.signal?.aborted ? 'by-signal' : response}`);
      return answer;
    } catch (error) {
      tell('failed');
      throw error;
    }
  }
  return Object.freeze({ ...dialogs, showMessageBox });
}

function messageBoxFacts(options: MessageBoxOptions, window: Window | undefined): string {
  const { type = 'none', buttons = [], signal } = options;
  return [
    `type=${type}`,
    `buttons=${smallNumber(buttons.length)}`,
    safely(() => ownerFacts(window), 'window=unread'),
    `signal=${signal ? 'yes' : 'no'}`,
  ].join(' ');
}

function ownerFacts(window: Window | undefined): string {
  if (window === undefined) return 'window=no';
  return window.isDestroyed() ? 'window=destroyed' : `window=yes ${windowFacts(window)}`;
}

function smallNumber(value: number): string {
  // 0 to 99 are written as they are; 100, -1 and 1.5 all become 'other'.
  return Number.isInteger(value) && value >= 0 && value <= RECORD_NUMBER_MAX
    ? String(value)
    : 'other';
}
