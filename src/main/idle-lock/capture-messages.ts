import { distinctListOf, oneOf, readRecord, whole } from '../../shared/strict-read.ts';

/** What a page can record, in the order in which it is always named. */
const IDLE_LOCK_KINDS = Object.freeze([
  'dictation',
  'meeting',
  'voice-memo',
  'screen-recorder',
  'screen-narration',
] as const);
const SCREEN_KINDS: readonly CaptureKind[] = ['screen-recorder', 'screen-narration'];
const IDLE_LOCK_OUTCOME_MAX = 5;

export type CaptureKind = (typeof IDLE_LOCK_KINDS)[number];

const REPORT = { kinds: distinctListOf(oneOf(IDLE_LOCK_KINDS), IDLE_LOCK_KINDS.length) };
const OUTCOME = { failed: whole(0, IDLE_LOCK_OUTCOME_MAX) };

/** Null: it is no report. An empty one says that nothing is recorded any more. */
export function readIdleLockReport(value: unknown): readonly CaptureKind[] | null {
  const kinds = readRecord(value, REPORT)?.kinds;
  return kinds ? IDLE_LOCK_KINDS.filter(kind => kinds.includes(kind)) : null;
}

/** How many recordings the page could not save; null: it does not say. */
export function readIdleLockOutcome(value: unknown): number | null {
  return readRecord(value, OUTCOME)?.failed ?? null;
}

export function recordsSound(kinds: readonly CaptureKind[]): boolean {
  return kinds.some(kind => !SCREEN_KINDS.includes(kind));
}

/** Behind a cover only sound is worth recording: the screen shows the cover. */
export function goesOnCovered(kinds: readonly CaptureKind[]): boolean {
  return recordsSound(kinds) && !kinds.some(kind => SCREEN_KINDS.includes(kind));
}
