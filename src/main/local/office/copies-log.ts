/*
 * Binds a log to two fixed word lists, so that what happens to working copies is written as
 * `working-copies` event lines.
 */
import type { Log } from '../../../shared/guarded.ts';
import { eventLine } from '../log/event-line.ts';
import { eventVocabulary, knownOrOther } from '../log/event-vocabulary.ts';

/**
 * The cover state of a notice is logged as the event itself, so `covered` and `uncovered` must
 * match those states.
 */
const COPIES_LOG_EVENTS = Object.freeze([
  'opened',
  'open-refused',
  'no-program',
  'probe-refused',
  'quarantine-not-set',
  'backup-not-excluded',
  'root-not-private',
  'watching',
  'watch-ended',
  'told',
  'paused',
  'resumed',
  'list-unreadable',
  'list-not-written',
  'attachment-check',
  'covered',
  'uncovered',
  'not-told',
] as const);

/**
 * Gathers words made elsewhere: path proof failures, reasons for being closed, attachment
 * verdicts. `refuse` in the opening passes a plain string, so the compiler reports no word
 * forgotten here.
 */
const COPIES_LOG_CODES = Object.freeze([
  'shape',
  'root-missing',
  'root-refused',
  'folder-missing',
  'folder-refused',
  'copy-missing',
  'copy-refused',
  'replaced',
  'launch-refused',
  'locked',
  'stopped',
  'too-many',
  'late',
  'failed',
  'saved',
  'released',
  'gone',
  'held',
  'accepted',
  'not-checked',
  'refused',
  'refused-by-settings',
  'not-accepted',
  'covered',
] as const);

const vocabulary = eventVocabulary(COPIES_LOG_EVENTS, knownOrOther(COPIES_LOG_CODES));

/** The one road of the working copies to the log: no name and no path can take it. */
export function copiesLog(log: Log) {
  return vocabulary(event => log(eventLine('working-copies', event)));
}
export type CopiesLog = ReturnType<typeof copiesLog>;
