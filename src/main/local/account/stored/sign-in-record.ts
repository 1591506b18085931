import {
  isBoolean,
  isRecord,
  isUuid,
  nullable,
  parseJson,
  type Read,
  readRecord,
  text,
  whole,
} from '../../../../shared/strict-read.ts';
import { isRenewalHandle, isServiceInstant } from '../service/text-forms.ts';

/** The longest that a handle may be presented again, in seconds. */
export const MAX_RECORD_REPEAT_SECONDS = 3600;

const LATEST_INSTANT_MS = 8_640_000_000_000_000;
const isTime = whole(0, LATEST_INSTANT_MS);

/** The members in the order in which they are written. */
const MEMBERS = {
  accountId: isUuid,
  /** This computer's entry at the service. */
  deviceId: isUuid,
  /** The origin of the service that issued the sign-in. */
  issuer: text(300, { pattern: /^https?:\/\/[^/?#\s]+$/ }),
  /** How the account was made ("platform-email", "google"...), or empty. */
  signupCompletedVia: text(40, { least: 0, pattern: /^[a-z0-9-]*$/ }),
  /** When this chain of sessions began, by the service's clock. */
  signedInAtMs: isTime,
  /** What is presented for the next session. */
  renewalHandle: isRenewalHandle,
  /** The handle was sent, and no answer has told yet whether it is spent. */
  presenting: isBoolean,
  presentingSinceMs: nullable(isTime),
  renewalRepeatSeconds: whole(0, MAX_RECORD_REPEAT_SECONDS),
  /** The person signed out here, and the service has not been told. */
  signOutPending: isBoolean,
  deletionDueAt: nullable(isServiceInstant),
  /** The chain began right after the person had proved who they are. */
  chainStartFresh: isBoolean,
  /** The account waits for the person's yes. */
  chainStartProvisional: isBoolean,
};

/** What the computer keeps of its sign-in between two runs. */
export type AccountRecord = Read<typeof MEMBERS>;

/** What each version after the first has added, and what it means where it is missing. */
const ADDED: readonly Partial<AccountRecord>[] = [
  { presentingSinceMs: null, renewalRepeatSeconds: 0 },
  { deletionDueAt: null },
  { chainStartFresh: false },
  { chainStartProvisional: false },
];
const VERSION = ADDED.length + 1;
const isVersion = whole(1, VERSION);

export function encodeAccountRecord(record: AccountRecord): Buffer {
  return Buffer.from(JSON.stringify({ v: VERSION, ...record }, ['v', ...Object.keys(MEMBERS)]));
}

/** Reads the record of any version, or null on any doubt. */
export function decodeAccountRecord(bytes: Uint8Array): AccountRecord | null {
  const value = parseJson(bytes);
  if (!isRecord(value)) return null;
  const { v, ...members } = value;
  if (!isVersion(v)) return null;
  const missing: Partial<AccountRecord> = Object.assign({}, ...ADDED.slice(v - 1));
  if (Object.keys(missing).some(name => Object.hasOwn(members, name))) return null;
  const record = readRecord({ ...members, ...missing }, MEMBERS);
  return record?.presenting || record?.presentingSinceMs === null ? record : null;
}
