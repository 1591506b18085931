/*
 * Feeds hand-written bodies to the parsers of the service's answers and checks that each is read
 * completely or refused with null. The constants are valid bodies built from one another, and the
 * tests spread a changed field over them, so a refusal can be traced to that change. Some
 * departures are tolerated on purpose: certain missing or unusable fields get a default, and a
 * notice of an unknown kind is reduced to what can be understood.
 */
import { expect, test } from 'vitest';
import {
  parseAccount,
  parseDeletionAnswer,
  parseExport,
  readDeviceRemovedAnswer,
} from '../../../../../src/main/local/account/service/answers/account-answers.ts';
import {
  parseComputers,
  parseWayBackDevices,
} from '../../../../../src/main/local/account/service/answers/computer-answers.ts';
import { parseNotices } from '../../../../../src/main/local/account/service/answers/notice-answers.ts';
import {
  parseCredentials,
  parseSignInNonce,
  parseStartedSession,
} from '../../../../../src/main/local/account/service/answers/session-answers.ts';
import type { Fields } from '../../../../../src/shared/strict-read.ts';

const ID = '6f1c2a4e-0d6b-4f5a-9c3e-1b7a8d2f4e60';
const OTHER = '0d9e7c31-5b2a-4e86-b7f4-3c1a9d5e2f08';
const AT = '2026-01-05T08:00:00Z';

/**
 * The expiry has nine decimals, more than a Date can hold. It must be accepted and passed on as
 * the same string.
 */
const credentials = {
  sessionToken: `ses_${'a'.repeat(43)}`,
  sessionExpiresIn: 900,
  renewalHandle: `ren_${'b'.repeat(43)}`,
  renewalExpiresAt: '2026-04-05T08:00:00.123456789Z',
};
const started = { ...credentials, accountId: ID, deviceId: OTHER, deletionDueAt: null };
const registered = {
  deviceId: ID,
  name: 'Laptop',
  platform: 'macos',
  appVersion: '1.0',
  createdAt: AT,
  lastSeenAt: AT,
};
/**
 * Only the ordinary list has current; the list for the way back has removable in its place and
 * refuses this shape.
 */
const computer = { ...registered, current: true };
const account = {
  accountId: ID,
  state: 'active',
  signupCompletedVia: null,
  email: 'ada@example.org',
  emailVerified: true,
  displayName: null,
  createdAt: AT,
  documents: [{ document: 'terms', version: 'local-1-0', acceptedAt: AT }],
  deletion: null,
};
const added = {
  id: ID,
  kind: 'device-added',
  createdAt: AT,
  removedDevice: null,
  newDevice: { deviceId: ID, name: null, platform: 'macos' },
  actingDevice: null,
};

test('what an older service leaves out has its safe value', () => {
  // A service that does not mention a repeat window promises none, so the value is 0.
  expect(parseCredentials(credentials)).toEqual({ ...credentials, renewalRepeatSeconds: 0 });
  expect(parseStartedSession(started)).toMatchObject({
    provisional: false,
    signupCompletedVia: null,
  });
  expect(parseComputers({ devices: [computer] })).toEqual({
    devices: [computer],
    maxDevices: null,
  });
  // An unusable limit becomes null and does not spoil the list of devices that came with it.
  for (const maxDevices of [0, 51, '10', null]) {
    expect(parseComputers({ devices: [computer], maxDevices })?.maxDevices).toBeNull();
  }
  // Only a real true counts. The text yes is neither taken as true nor a reason to refuse the
  // account.
  expect(parseAccount({ ...account, freshSignInRequired: 'yes' })).toEqual(account);
  expect(parseAccount({ ...account, freshSignInRequired: true })?.freshSignInRequired).toBe(true);
});

// Each row holds a name, a parser, a good body and changes that are merged into it one at a time.
// Unknown fields are refused, as with more: 1, and so is a handle in the place of a session token.
// Two computers may not both be current, yet the good row has the same computer twice with one
// current. A deletion may fall due at the moment it was requested, but not one second earlier.
test.each<[string, (body: Fields) => unknown, Fields, readonly Fields[]]>([
  [
    'credentials',
    parseCredentials,
    credentials,
    [
      { renewalRepeatSeconds: 3601 },
      { accountId: ID },
      { sessionExpiresIn: 0 },
      { sessionToken: credentials.renewalHandle },
      { renewalExpiresAt: '2026-13-05T08:00:00Z' },
    ],
  ],
  [
    'a session start',
    parseStartedSession,
    started,
    [{ provisional: 'yes' }, { accountId: ID.toUpperCase() }, { deletionDueAt: undefined }],
  ],
  [
    'computers',
    parseComputers,
    { devices: [computer, { ...computer, current: false }] },
    [{ devices: [computer, computer] }, { devices: [{ ...computer, name: 'a\u202eb' }] }],
  ],
  [
    'computers of the way back',
    parseWayBackDevices,
    { devices: [{ ...registered, removable: true }] },
    [{ devices: Array(2).fill({ ...registered, removable: true }) }, { devices: [computer] }],
  ],
  [
    'an account',
    parseAccount,
    { ...account, deletion: { requestedAt: AT, dueAt: AT } },
    [
      { deletion: { requestedAt: AT, dueAt: '2026-01-05T07:59:59Z' } },
      { documents: [{ document: 'cookies', version: '1', acceptedAt: AT }] },
      { email: '' },
      { more: 1 },
    ],
  ],
  ['a removal', readDeviceRemovedAnswer, { removed: true }, [{ accountRemoved: false }]],
  [
    'an export',
    parseExport,
    {
      format: 'vimra-account-export/v1',
      exportedAt: AT,
      account,
      devices: [computer],
      notices: [added],
    },
    [{ format: 'vimra-account-export/v2' }, { devices: [account] }, { notices: [{ kind: 'A' }] }],
  ],
  [
    'notices',
    parseNotices,
    { notices: [added] },
    [
      {
        notices: [
          { ...added, removedDevice: { deviceId: ID, platform: null, registeredAt: null } },
        ],
      },
      { notices: [{ ...added, newDevice: null }] },
      { notices: [{ ...added, kind: 'Device-added' }] },
      { notices: [{ ...added, id: 'x' }] },
    ],
  ],
])('%s: exactly in shape or not at all', (_, parse, good, spoils) => {
  // Checked first, because a parser that refused everything would pass the loop below.
  expect(parse(good)).not.toBeNull();
  // The spoil is the label of a failure. JSON leaves out undefined, so a field spoiled that way
  // shows as an empty object.
  for (const spoil of spoils)
    expect(parse({ ...good, ...spoil }), JSON.stringify(spoil)).toBeNull();
});

test('a notice of a kind to come is kept by its time, or left out', () => {
  // A well-formed notice of an unknown kind keeps its id and time, loses the extra field and gets
  // kind null. With a bad id it is skipped and the rest stay, unlike a malformed notice of a known
  // kind, which spoils the whole answer.
  const later = { id: OTHER, kind: 'account-moved', createdAt: AT, where: 1 };
  const notices = [later, { ...later, id: 'x' }, added];
  expect(parseNotices({ notices })).toEqual([{ id: OTHER, kind: null, createdAt: AT }, added]);
});

test('a deletion is said by the status that belongs to it', () => {
  // The status and the body must agree: 200 goes with deleted and 202 with a waiting deletion.
  // Swapped, each body is refused although its own shape is right.
  const deletion = { requestedAt: AT, dueAt: AT };
  expect(parseDeletionAnswer({ deleted: true }, 200)).toEqual({ state: 'deleted' });
  expect(parseDeletionAnswer({ deletion }, 202)).toEqual({ state: 'waiting', ...deletion });
  expect(parseDeletionAnswer({ deletion }, 200)).toBeNull();
  expect(parseDeletionAnswer({ deleted: true }, 202)).toBeNull();
});

test('the person takes their copy home as the service wrote it', () => {
  // The fields stand in an unusual order on purpose: the text must keep the order received, with
  // two spaces of indent and a final newline, and not be rebuilt from the parsed values.
  const body = {
    notices: [],
    devices: [],
    account,
    exportedAt: AT,
    format: 'vimra-account-export/v1',
  };
  expect(parseExport(body)).toEqual({
    accountId: ID,
    exportedAt: AT,
    text: `${JSON.stringify(body, null, 2)}\n`,
  });
});

test('a sign-in nonce tells when it was made', () => {
  // The time of issue is read from the second part of the nonce and returned as a number.
  const nonce = (seconds: string) => `v1.${seconds}.${'r'.repeat(22)}.${'s'.repeat(43)}`;
  expect(parseSignInNonce({ nonce: nonce('1767225600'), expiresIn: 600 })?.issuedAtSeconds).toBe(
    1767225600,
  );
  // A leading zero would give the same number a second spelling, so it is refused. In the next
  // case the time is fine, and the lifetime of 601 is what exceeds the limit.
  expect(parseSignInNonce({ nonce: nonce('01'), expiresIn: 600 })).toBeNull();
  expect(parseSignInNonce({ nonce: nonce('1'), expiresIn: 601 })).toBeNull();
});
