/*
 * Checks how messages of the files protocol are read and written, without a channel between them:
 * asks by themselves, answers against the ask they belong to, refusals, and notices. The `read`
 * helpers add the envelope, so a row names just the members it is about. Most rows spread a valid
 * sample and change a detail, which ties the refusal to that detail. Forms are exact, so an added
 * member makes a message unreadable.
 */
import { describe, expect, it } from 'vitest';
import {
  FILES_PROTOCOL,
  type FilesAsk,
} from '../../../../src/main/local/cloud-files/files-channel-messages.ts';
import {
  type FilesAccountFacts,
  LOCAL_FILES_SCOPES,
} from '../../../../src/main/local/cloud-files/files-channel-protocol.ts';
import { parseLocalFilesNotice } from '../../../../src/main/local/cloud-files/files-notices.ts';

const { parseAsk, readAnswer, refusalMessage } = FILES_PROTOCOL;
const UUID = '0b0e7c52-37c5-4f4e-9d1c-0a4f6e0c7c11';
/**
 * The scope lists that go with each grant. An account's grants and its scopes have to agree, so
 * the sample accounts below take theirs from here.
 */
const { own, shared } = LOCAL_FILES_SCOPES.microsoft.steps;
const { picked } = LOCAL_FILES_SCOPES.google.steps;

const CONNECT = { op: 'connect', provider: 'microsoft', grant: 'own', connectId: UUID } as const;
const PICK = { op: 'pick', provider: 'google', connectId: UUID, mimeTypes: [] } as const;
/**
 * Sits on two edges: 60,000 ms is the shortest validity that may be asked for, and the id shows
 * that `_` and `-` are allowed, whereas the dot in `10.48` is refused below.
 */
const TOKEN = {
  op: 'access-token',
  provider: 'google',
  accountId: '0485_7-x',
  minValidityMs: 60_000,
} as const;
/**
 * Asking for revocation is accepted for Google. The same ask for Microsoft is read with
 * `revokeAtProvider: false` and refused with true.
 */
const DISCONNECT = {
  op: 'disconnect',
  provider: 'google',
  accountId: '1',
  revokeAtProvider: true,
} as const;
const OPEN = {
  op: 'open-working-copy',
  copyId: UUID,
  relativePath: 'abcdefgh/Plan.docx',
} as const;
const PROBE = { ...OPEN, op: 'probe-working-copy' } as const;
const CLOSE = { op: 'close-working-copy', copyId: UUID } as const;
/**
 * Spread over a Google sample to change provider and account id together, since an id such as `1`
 * is not accepted for a Microsoft account.
 */
const MICROSOFT = { provider: 'microsoft', accountId: UUID };
const types = (count: number) => Array.from({ length: count }, (_, at) => `text/x-${at}`);

describe('an ask', () => {
  // `members` is spread last, so a row can replace even the id.
  const read = (members: object) =>
    parseAsk({ type: 'kelvora-local/files-ask', id: 7, ...members });

  // Includes the upper edges: 20 media types, and a validity of 1,800,000 ms, which is 30 minutes.
  it.each<object>([
    { op: 'list' },
    CONNECT,
    { ...CONNECT, grant: 'shared' },
    PICK,
    { ...PICK, mimeTypes: types(20) },
    { op: 'cancel-connect', connectId: UUID },
    TOKEN,
    { ...TOKEN, minValidityMs: 1_800_000 },
    DISCONNECT,
    { ...DISCONNECT, ...MICROSOFT, revokeAtProvider: false },
    OPEN,
    PROBE,
    CLOSE,
  ])('is read in its exact form: %o', ask => {
    expect(read(ask)).toEqual({ ok: true, ask: { id: 7, ...ask } });
    // An unknown member spoils the ask even when its value is null. The id is still given back, so
    // the refusal can be matched to its ask.
    expect(read({ ...ask, more: null })).toEqual({ ok: false, id: 7 });
  });

  // `toString` is a name that every plain object inherits, so looking up the operation must not
  // find inherited members. Other rows step just past a limit, such as 21 types or 59,999 ms, or
  // break a form: a repeated or capitalised type, a path that climbs out, a copy id in capitals.
  it.each<object>([
    { op: 'toString' },
    { ...CONNECT, provider: 'google' },
    { ...CONNECT, grant: 'picked' },
    { ...PICK, provider: 'microsoft' },
    { ...PICK, mimeTypes: types(21) },
    { ...PICK, mimeTypes: ['text/plain', 'text/plain'] },
    { ...PICK, mimeTypes: ['text/Plain'] },
    { ...PICK, mimeTypes: ['text/plain/x'] },
    { ...PICK, mimeTypes: [`text/${'a'.repeat(128)}`] },
    { ...TOKEN, minValidityMs: 59_999 },
    { ...TOKEN, minValidityMs: 1_800_001 },
    { ...TOKEN, accountId: '10.48' },
    { ...DISCONNECT, ...MICROSOFT },
    { ...OPEN, relativePath: '../../Plan.docx' },
    { ...PROBE, copyId: UUID.toUpperCase() },
  ])('that is wrong in anything is refused with its id: %o', ask => {
    expect(read(ask)).toEqual({ ok: false, id: 7 });
  });

  // An id is a positive safe integer. 2 ** 53 is one more than the largest of these, and the text
  // '1' is not converted. Without a usable id there is nothing to address a refusal to, hence
  // null.
  it.each([0, -1, 1.5, 2 ** 53, '1'])('with the id %o is refused without one', id => {
    expect(read({ op: 'list', id })).toEqual({ ok: false, id: null });
  });
});

describe('an answer', () => {
  // A fixed time handed to the reader, so the limits on a token's expiry can be tested to the
  // millisecond.
  const NOW = Date.UTC(2026, 0, 1);
  const DAY = 86_400_000;
  // An answer is judged together with its ask, because the operation decides which members it may
  // have. Again `members` comes last, which lets a row send another id.
  const read = (asked: object, members: object) =>
    readAnswer(
      { id: 7, ...asked } as FilesAsk,
      { type: 'kelvora-local/files-answer', id: 7, ...members },
      NOW,
    );

  // The barest account that is accepted: address and name may be null, and for Google the
  // directory has to be.
  const google: FilesAccountFacts = {
    provider: 'google',
    accountId: '1',
    directoryId: null,
    address: null,
    displayName: null,
    grants: ['picked'],
    grantedScopes: picked,
    connectedAt: '2026-01-01T00:00:00.000Z',
    state: 'connected',
  };
  // `provider` is repeated after the spread because MICROSOFT is not `as const`: its provider is
  // typed as string and would not fit the union.
  const microsoft: FilesAccountFacts = {
    ...google,
    ...MICROSOFT,
    provider: 'microsoft',
    directoryId: UUID,
    address: 'noa@example.com',
    grants: ['own'],
    grantedScopes: own,
  };
  const withShared: FilesAccountFacts = {
    ...microsoft,
    grants: ['own', 'shared'],
    grantedScopes: shared,
  };
  const ids = (count: number) => Array.from({ length: count }, (_, at) => `file-id-${at + 100}`);
  // Ends exactly 60,000 ms after NOW, the validity that TOKEN asks for, and is accepted; one
  // millisecond less is refused below.
  const token = {
    accessToken: 'ya29.a0_~+/-abcd==',
    expiresAt: NOW + 60_000,
    grantedScopes: picked,
  };
  // A rest may be told only when the list is full: 100 ids with 1 left over are read, while 99
  // with a rest, or a rest of 0, are not.
  const full = { account: google, pickedFileIds: ids(100), pickedFileIdsOverLimit: 1 };

  it.each<[object, object]>([
    [{ op: 'list' }, { accounts: [] }],
    [{ op: 'list' }, { accounts: [google, { ...withShared, state: 'needs-reconnect' }] }],
    [CONNECT, { account: microsoft }],
    [{ ...CONNECT, grant: 'shared' }, { account: withShared }],
    [PICK, { account: google, pickedFileIds: ids(3) }],
    [PICK, full],
    [TOKEN, token],
    [TOKEN, { ...token, expiresAt: NOW + DAY }],
    [DISCONNECT, {}],
    [OPEN, { opened: true }],
    [OPEN, { opened: true, backupExcluded: null }],
    [PROBE, { held: null }],
    [CLOSE, {}],
  ])('to %o is read in its exact form', (asked, members) => {
    // The reader drops the type of the envelope and keeps all else. The next lines show that an
    // added member, an `ok` that is merely truthy and the id of another ask each give null.
    expect(read(asked, { ok: true, ...members })).toEqual({ id: 7, ok: true, ...members });
    expect(read(asked, { ok: true, ...members, more: 1 })).toBeNull();
    expect(read(asked, { ok: 1, ...members })).toBeNull();
    expect(read(asked, { ok: true, ...members, id: 8 })).toBeNull();
  });

  // The account contradicts itself or breaks a form. Grants follow a fixed order and must match
  // the scopes, so the shared scopes with the own grant alone are refused. 30 February has the
  // right form but is no day.
  it.each<[string, object]>([
    ['a directory at Google', { ...google, directoryId: UUID }],
    ['grants in another order', { ...withShared, grants: ['shared', 'own'] }],
    ['fewer grants than its scopes give', { ...withShared, grants: ['own'] }],
    ['no grant', { ...microsoft, grants: [], grantedScopes: ['Files.Read.All'] }],
    ['a scope twice', { ...google, grantedScopes: [...picked, ...picked] }],
    ['a name that turns its neighbours', { ...google, displayName: 'a\u200fb' }],
    ['a day that never was', { ...google, connectedAt: '2026-02-30T00:00:00.000Z' }],
  ])('whose account has %s is none', (_, account) => {
    expect(read({ op: 'list' }, { ok: true, accounts: [account] })).toBeNull();
  });

  // The accounts here are valid by themselves, but not as an answer to this ask. A connect must
  // bring exactly the grants it leads to, and a pick a connected account. A token may last up to
  // 86,400,000 ms from NOW, and not one more.
  it.each<[string, object, object]>([
    ['two accounts of one provider', { op: 'list' }, { accounts: [google, google] }],
    ['another provider', CONNECT, { account: google }],
    ['more than was asked', CONNECT, { account: withShared }],
    ['less than was asked', { ...CONNECT, grant: 'shared' }, { account: microsoft }],
    ['a lost connection', PICK, { ...full, account: { ...google, state: 'needs-reconnect' } }],
    ['an uncounted rest', PICK, { ...full, pickedFileIdsOverLimit: 0 }],
    ['a rest though there is room', PICK, { ...full, pickedFileIds: ids(99) }],
    ['a file twice', PICK, { account: google, pickedFileIds: [...ids(1), ...ids(1)] }],
    ['a token that ends too soon', TOKEN, { ...token, expiresAt: NOW + 59_999 }],
    ['one for longer than a day', TOKEN, { ...token, expiresAt: NOW + DAY + 1 }],
    ['one that opens nothing', TOKEN, { ...token, grantedScopes: [] }],
  ])('that brings %s is none', (_, asked, members) => {
    expect(read(asked, { ok: true, ...members })).toBeNull();
  });

  const UNAVAILABLE = 'LOCAL_FILES_PROVIDER_UNAVAILABLE';
  // The codes allowed depend on the operation: NO_PROGRAM fits opening a copy but not probing one.
  // A wait is read beside PROVIDER_UNAVAILABLE alone, up to and including 3,600 seconds.
  it.each<[object, object, boolean]>([
    [OPEN, { code: 'LOCAL_FILES_NO_PROGRAM' }, true],
    [PROBE, { code: 'LOCAL_FILES_NO_PROGRAM' }, false],
    [DISCONNECT, { code: UNAVAILABLE }, true],
    [DISCONNECT, { code: UNAVAILABLE, retryAfterSeconds: 3_600 }, true],
    [DISCONNECT, { code: UNAVAILABLE, retryAfterSeconds: 3_601 }, false],
    [DISCONNECT, { code: 'LOCAL_FILES_FAILED', retryAfterSeconds: 5 }, false],
    [PROBE, { code: UNAVAILABLE, retryAfterSeconds: 5 }, false],
    [DISCONNECT, { code: 'LOCAL_FILES_TIMEOUT' }, false],
  ])('to %o that refuses with %o is read: %s', (asked, members, isRead) => {
    const refusal = { id: 7, ok: false, ...members };
    expect(read(asked, refusal)).toEqual(isRead ? refusal : null);
  });

  // The writer drops a wait that the reader would refuse beside its code, and also a wait of 0, so
  // callers may pass what they have.
  it('tells a wait only where the provider is unavailable', () => {
    const refusal = { type: 'kelvora-local/files-answer', id: 7, ok: false };
    expect(refusalMessage(7, 'LOCAL_FILES_FAILED', 5)).toEqual({
      ...refusal,
      code: 'LOCAL_FILES_FAILED',
    });
    expect(refusalMessage(7, UNAVAILABLE, 0)).toEqual({ ...refusal, code: UNAVAILABLE });
  });
});

// Each kind has its own members, and one borrowed from another kind spoils the notice. The id `1`
// passes for Google and not for Microsoft, and `connected` is no state that a change may tell.
it.each<[object, boolean]>([
  [{ kind: 'changed', provider: 'google', accountId: '1', state: 'removed' }, true],
  [{ kind: 'changed', provider: 'google', accountId: '1', state: 'connected' }, false],
  [{ kind: 'changed', provider: 'microsoft', accountId: '1', state: 'removed' }, false],
  [{ kind: 'working-copy-saved', copyId: UUID }, true],
  [{ kind: 'working-copy-saved', copyId: UUID, state: 'covered' }, false],
  [{ kind: 'workspace-cover', state: 'covered' }, true],
  [{ kind: 'workspace-cover', copyId: UUID }, false],
])('reads the notice %o: %s', (notice, isRead) => {
  const raw = { type: 'kelvora-local/files-notice', ...notice };
  expect(parseLocalFilesNotice(raw)).toEqual(isRead ? notice : null);
});
