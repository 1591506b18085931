import { type AccountRecord, MAX_RECORD_REPEAT_SECONDS } from '../stored/sign-in-record.ts';

const MAX_REPEAT_HORIZON_MS = 300_000;
const MAX_MARGIN_MS = 10_000;

/**
 * Until when a handle without an answer may be presented again: somewhat earlier than the service
 * allows, since a handle sent too late ends the sign-in. Null when it may not be at all.
 */
export function repeatDeadlineMs(record: AccountRecord): number | null {
  const { presenting, presentingSinceMs, renewalRepeatSeconds } = record;
  if (!presenting || presentingSinceMs === null || renewalRepeatSeconds <= 0) return null;
  const allowed = Math.min(renewalRepeatSeconds, MAX_RECORD_REPEAT_SECONDS) * 1000;
  const horizon = Math.min(allowed, MAX_REPEAT_HORIZON_MS);
  return presentingSinceMs + horizon - Math.min(MAX_MARGIN_MS, horizon / 4);
}

export function mayPresentAgain(record: AccountRecord, now: number): boolean {
  const deadline = repeatDeadlineMs(record);
  return deadline !== null && now >= (record.presentingSinceMs ?? 0) && now < deadline;
}
