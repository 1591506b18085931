import type { AcceptedManifest } from './update-state.ts';

/** How far ahead of this computer's clock the feed's may be. */
export const MAX_FUTURE_SKEW_MS = 3_600_000;
const FEED_SILENT_NOTICE_MS = 604_800_000;

/**
 * Whether the feed can be held to what was accepted of it: not under other keys, and not once the
 * clock was set back behind it, else no update would come for as long as that.
 */
export function usableRecord(
  record: AcceptedManifest | null | undefined,
  keySetDigest: string,
  nowMs: number,
): record is AcceptedManifest {
  if (record?.keySetDigest !== keySetDigest) return false;
  const { manifestIssuedAtMs, timestampIssuedAtMs } = record;
  return Math.max(manifestIssuedAtMs, timestampIssuedAtMs ?? 0) <= nowMs + MAX_FUTURE_SKEW_MS;
}

/** Whether no check was accepted for so long that the person should know. */
export function feedSilentTooLong(
  record: AcceptedManifest | null,
  countFromMs: number,
  nowMs: number,
): boolean {
  return nowMs - (record?.acceptedAtMs ?? countFromMs) >= FEED_SILENT_NOTICE_MS;
}
