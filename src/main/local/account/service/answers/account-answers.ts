/*
 * Reads the service's answers about the account itself: its state, its deletion, the keeping of it
 * and its export. Each parser takes an unknown body and gives a typed value, or null if the body
 * does not fit, and leaves it to the caller what null means. parseExport builds on parseAccount
 * and on the parsers for computers and notices.
 */
import { DOCUMENT_KINDS } from '../../../../../shared/contracts/documents-view.ts';
import { deepFreeze } from '../../../../../shared/deep-freeze.ts';
import {
  type Guard,
  type Guarded,
  isAnything,
  isBoolean,
  isUuid,
  listOf,
  nullable,
  oneOf,
  type Read,
  readRecord,
  record,
  text,
} from '../../../../../shared/strict-read.ts';
import { isAccountWayText } from '../account-ways.ts';
import { isServiceInstant } from '../text-forms.ts';
import { parseDevices } from './computer-answers.ts';
import { parseNoticeEntries } from './notice-answers.ts';

export const isDocumentKind = oneOf(DOCUMENT_KINDS);

const isTimes = record({ requestedAt: isServiceInstant, dueAt: isServiceInstant });
export type WaitingDeletion = Guarded<typeof isTimes>;
/**
 * isTimes must come first, as it ensures that both members are instants before they are parsed. A
 * deletion due at the very moment of its request still passes.
 */
const isWaitingDeletion: Guard<WaitingDeletion> = (value): value is WaitingDeletion =>
  isTimes(value) && Date.parse(value.dueAt) >= Date.parse(value.requestedAt);

const ACCOUNT = {
  accountId: isUuid,
  state: oneOf(['active', 'suspended', 'deleted']),
  signupCompletedVia: nullable(isAccountWayText),
  email: nullable(text(320)),
  emailVerified: isBoolean,
  displayName: nullable(text(256)),
  createdAt: isServiceInstant,
  documents: listOf(
    record({
      document: isDocumentKind,
      version: text(32, { pattern: /^[A-Za-z0-9._-]+$/ }),
      acceptedAt: isServiceInstant,
    }),
    100,
  ),
  deletion: nullable(isWaitingDeletion),
};

/** An account that does not say whether it asks for fresh sign-ins can still be shown. */
export type Account = Read<typeof ACCOUNT, { freshSignInRequired: typeof isBoolean }>;

export function parseAccount(body: unknown): Account | null {
  // Read as anything at first, so that a value of the wrong type does not refuse the whole
  // account; it is then dropped, and the result lacks the member.
  const read = readRecord(body, ACCOUNT, { freshSignInRequired: isAnything });
  if (read === null) return null;
  const { freshSignInRequired, ...account } = read;
  return deepFreeze(isBoolean(freshSignInRequired) ? { ...account, freshSignInRequired } : account);
}

export type Deletion =
  { readonly state: 'deleted' } | ({ readonly state: 'waiting' } & WaitingDeletion);

/** 200 says that the account has ended, any other success that its deletion waits. */
export function parseDeletionAnswer(body: unknown, status: number): Deletion | null {
  // The status chooses the shape: a body with deleted: true under 202 is read as a waiting
  // deletion, and gives null without the two times.
  if (status === 200) return exactlyTrue('deleted')(body) && Object.freeze({ state: 'deleted' });
  const waiting = readRecord(body, { deletion: isWaitingDeletion });
  return waiting && Object.freeze({ state: 'waiting', ...waiting.deletion });
}

export type Kept = NonNullable<ReturnType<typeof parseKept>>;

/**
 * A kept of false is no answer in shape and gives null, while removed may be either; keepAccount
 * compares it with what it asked.
 */
export function parseKept(body: unknown) {
  return readRecord(body, { kept: oneOf([true]), removed: isBoolean });
}

/** Reads the answer that only says that it was done. */
export function exactlyTrue(member: string): (body: unknown) => true | null {
  // The final "&& true" reduces the record to a bare true; a member that is missing or false gives
  // null.
  return body => readRecord(body, { [member]: oneOf([true]) }) && true;
}

export function readDeviceRemovedAnswer(body: unknown): true | null {
  // The result is true whether or not the answer says that the account went too, so a caller
  // cannot tell the two apart.
  return readRecord(body, { removed: oneOf([true]) }, { accountRemoved: oneOf([true]) }) && true;
}

/** The person's copy is the whole answer, written for people to read. */
export function parseExport(body: unknown) {
  const read = readRecord(body, {
    format: oneOf(['vimra-account-export/v1']),
    exportedAt: isServiceInstant,
    account: isAnything,
    devices: isAnything,
    notices: isAnything,
  });
  // With read null this parses undefined, which gives null as well; the test below then covers
  // both.
  const account = parseAccount(read?.account);
  if (!read || !account || !parseDevices(read.devices) || !parseNoticeEntries(read.notices)) {
    return null;
  }
  const { exportedAt } = read;
  // Written from the body as it came, not from the parsed parts, so members that the parsers leave
  // out still reach the person's copy.
  const text = `${JSON.stringify(body, null, 2)}\n`;
  return Object.freeze({ accountId: account.accountId, exportedAt, text });
}
