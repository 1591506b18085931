/*
 * Checks the messages between the backend program and the mail channel: how asks are parsed, how
 * answers are read in the light of their ask, how refusals are worded and which scopes belong to a
 * purpose. Valid samples are declared once and the cases spread them with one member changed, so
 * each case fails for that member. Asks that are wrong come back as a refusal, with their id where
 * it is usable, while wrong answers come back as null.
 */
import { describe, expect, it } from 'vitest';
import type { AccountFacts } from '../../../../src/main/local/connections/channel/account-facts.ts';
import {
  MAIL_PROTOCOL,
  type MailAsk,
} from '../../../../src/main/local/mail/mail-channel-messages.ts';
import {
  grantedPurposes,
  LOCAL_MAIL_SCOPES,
  scopesFor,
} from '../../../../src/main/local/mail/mail-channel-protocol.ts';

const { parseAsk, readAnswer, refusalMessage } = MAIL_PROTOCOL;
const UUID = '0b0e7c52-37c5-4f4e-9d1c-0a4f6e0c7c11';
/**
 * Microsoft's directory for personal accounts. The list test pairs it with the colleagues scope,
 * which an account there may not hold.
 */
const PERSONAL = '9188040d-6c67-4c5b-b112-36a304b66dad';
const GOOGLE_MAIL = scopesFor('google', ['mail']);
const MICROSOFT_MAIL = scopesFor('microsoft', ['mail']);

const CONNECT = { op: 'connect', provider: 'google', connectId: UUID, purposes: ['mail'] } as const;
const TOKEN = {
  op: 'access-token',
  provider: 'google',
  accountId: '1048.57_6-x',
  purpose: 'mail',
  minValidityMs: 60_000,
} as const;
const DISCONNECT = {
  op: 'disconnect',
  provider: 'google',
  accountId: '1',
  revokeAtProvider: true,
} as const;
const MICROSOFT = { provider: 'microsoft', accountId: UUID };

describe('an ask', () => {
  // The members are spread last, so a case can replace the id 7 with its own.
  const read = (members: object) => parseAsk({ type: 'kelvora-local/mail-ask', id: 7, ...members });

  it.each<object>([
    { op: 'list' },
    CONNECT,
    { op: 'cancel-connect', connectId: UUID },
    TOKEN,
    { ...TOKEN, minValidityMs: 1_800_000 },
    DISCONNECT,
    { ...DISCONNECT, ...MICROSOFT, revokeAtProvider: false },
  ])('is read in its exact form: %o', ask => {
    expect(read(ask)).toEqual({ ok: true, ask: { id: 7, ...ask } });
    // One unknown member spoils the ask, even with the value null.
    expect(read({ ...ask, more: null })).toEqual({ ok: false, id: 7 });
  });

  // Several cases sit just beyond a limit: validity runs from 60,000 to 1,800,000 ms, so 59,999
  // and 1,800,001 fail. "toString" is a name that plain objects inherit, and it must not pass for
  // an operation. Capitals in a UUID, a repeated purpose and a revocation asked of Microsoft are
  // refused too.
  it.each<object>([
    { op: 'toString' },
    { op: 'cancel-connect' },
    { ...CONNECT, connectId: UUID.toUpperCase() },
    { ...CONNECT, purposes: ['calendar'] },
    { ...CONNECT, purposes: ['mail', 'mail'] },
    { ...CONNECT, purposes: ['mail', 'calendar', 'contacts', 'colleagues', 'mail'] },
    { ...TOKEN, minValidityMs: 59_999 },
    { ...TOKEN, minValidityMs: 1_800_001 },
    { ...TOKEN, accountId: 'a+b' },
    { ...TOKEN, accountId: 'a'.repeat(256) },
    { ...TOKEN, ...MICROSOFT, accountId: UUID.toUpperCase() },
    { ...DISCONNECT, ...MICROSOFT },
  ])('that is wrong in anything is refused with its id: %o', ask => {
    // The id survives the refusal, so the sender can still be told which ask was wrong.
    expect(read(ask)).toEqual({ ok: false, id: 7 });
  });

  // An id must be a positive safe integer; 2 ** 53 is the first whole number past that range.
  it.each([0, -1, 1.5, 2 ** 53, '1', null])('with the id %o is refused without one', id => {
    expect(read({ op: 'list', id })).toEqual({ ok: false, id: null });
  });

  it('has its purposes put in order', () => {
    expect(read({ ...CONNECT, purposes: ['colleagues', 'mail'] })).toMatchObject({
      ask: { purposes: ['mail', 'colleagues'] },
    });
  });
});

describe('an answer', () => {
  // The reader is given this moment as its present, so the expiry limits can be tested to the
  // millisecond.
  const NOW = Date.UTC(2026, 0, 1);
  const HOUR = 3_600_000;
  const ask = (members: object) => ({ id: 7, ...members }) as MailAsk;
  const read = (asked: object, members: object) =>
    readAnswer(ask(asked), { type: 'kelvora-local/mail-answer', id: 7, ...members }, NOW);

  const google: AccountFacts = {
    provider: 'google',
    accountId: '1',
    directoryId: null,
    address: 'noa@example.com',
    displayName: null,
    grantedScopes: GOOGLE_MAIL,
    connectedAt: '2026-01-01T00:00:00.000Z',
    state: 'connected',
  };
  const microsoft: AccountFacts = {
    ...google,
    provider: 'microsoft',
    accountId: UUID,
    directoryId: UUID,
    grantedScopes: MICROSOFT_MAIL,
  };
  // Thirteen characters, which the reader finds too short; the 18 of the next sample pass. All
  // else in the two is the same.
  const token = {
    accessToken: 'ya29.a0_~+/-=',
    expiresAt: NOW + 60_000,
    grantedScopes: GOOGLE_MAIL,
  };
  const accessToken = { ...token, accessToken: 'ya29.a0_~+/-abcd==' };

  // The validity limits are inclusive: the token sample ends exactly the 60,000 ms ahead that its
  // ask demands, and the next one exactly 24 hours ahead. One millisecond beyond either limit is
  // refused further down.
  it.each<[object, object]>([
    [{ op: 'list' }, { accounts: [] }],
    [{ op: 'list' }, { accounts: [google, { ...microsoft, state: 'needs-reconnect' }] }],
    [CONNECT, { account: google }],
    [{ op: 'cancel-connect', connectId: UUID }, {}],
    [TOKEN, accessToken],
    [TOKEN, { ...accessToken, expiresAt: NOW + 24 * HOUR }],
    [DISCONNECT, {}],
  ])('to %o is read in its exact form', (asked, members) => {
    // The type is gone from what is read, and the rest comes back unchanged. An extra member, an
    // `ok` that is merely truthy or the id of another ask each make it null.
    expect(read(asked, { ok: true, ...members })).toEqual({ id: 7, ok: true, ...members });
    expect(read(asked, { ok: true, ...members, more: 1 })).toBeNull();
    expect(read(asked, { ok: 1, ...members })).toBeNull();
    expect(read(asked, { ok: true, ...members, id: 8 })).toBeNull();
  });

  // One bad account spoils the whole list. 30 February has the right shape, so a check of the
  // pattern alone would let it through. Cutting the last Microsoft scope takes away Mail.Send,
  // without which the account does not count as one for mail.
  it.each<[string, object]>([
    ['two of one provider', { accounts: [google, google] }],
    ['three accounts', { accounts: [google, microsoft, google] }],
    ['a directory at Google', { accounts: [{ ...google, directoryId: UUID }] }],
    ['none at Microsoft', { accounts: [{ ...microsoft, directoryId: null }] }],
    ['a blank name', { accounts: [{ ...google, displayName: ' \u3000' }] }],
    ['a name that turns its neighbours', { accounts: [{ ...google, displayName: 'a\u202eb' }] }],
    ['an address of two', { accounts: [{ ...google, address: 'a@b, c@d' }] }],
    [
      'a day that never was',
      { accounts: [{ ...google, connectedAt: '2026-02-30T00:00:00.000Z' }] },
    ],
    ['no mail scope', { accounts: [{ ...microsoft, grantedScopes: MICROSOFT_MAIL.slice(0, -1) }] }],
    [
      'colleagues of a personal account',
      {
        accounts: [
          {
            ...microsoft,
            directoryId: PERSONAL,
            grantedScopes: [...MICROSOFT_MAIL, 'User.ReadBasic.All'],
          },
        ],
      },
    ],
  ])('whose list holds %s is none', (_, members) => {
    expect(read({ op: 'list' }, { ok: true, ...members })).toBeNull();
  });

  // These answers are judged against their ask. The account that needs a reconnect would do in a
  // list, but cannot be the outcome of a connect; the last token carries mail scopes alone and so
  // does not serve the calendar.
  it.each<[string, object, object]>([
    ['another provider', CONNECT, { account: microsoft }],
    ['a lost connection', CONNECT, { account: { ...google, state: 'needs-reconnect' } }],
    [
      'more than was asked',
      CONNECT,
      { account: { ...google, grantedScopes: LOCAL_MAIL_SCOPES.google.requested } },
    ],
    ['a token that ends too soon', TOKEN, { ...accessToken, expiresAt: NOW + 59_999 }],
    ['one for longer than a day', TOKEN, { ...accessToken, expiresAt: NOW + 24 * HOUR + 1 }],
    ['one too short', TOKEN, token],
    ['one for another purpose', { ...TOKEN, purpose: 'calendar' }, accessToken],
  ])('that brings %s is none', (_, asked, members) => {
    expect(read(asked, { ok: true, ...members })).toBeNull();
  });

  const UNAVAILABLE = 'LOCAL_MAIL_PROVIDER_UNAVAILABLE';
  // A wait may be named with the unavailable code alone, in the range from 1 to 3,600 seconds. The
  // timeout code is not among those the reader accepts.
  it.each<[object, boolean]>([
    [{ code: 'LOCAL_MAIL_FAILED' }, true],
    [{ code: UNAVAILABLE }, true],
    [{ code: UNAVAILABLE, retryAfterSeconds: 3_600 }, true],
    [{ code: UNAVAILABLE, retryAfterSeconds: 0 }, false],
    [{ code: UNAVAILABLE, retryAfterSeconds: 3_601 }, false],
    [{ code: 'LOCAL_MAIL_FAILED', retryAfterSeconds: 5 }, false],
    [{ code: 'LOCAL_MAIL_TIMEOUT' }, false],
    [{}, false],
  ])('that refuses with %o is read: %s', (members, isRead) => {
    const refusal = { id: 7, ok: false, ...members };
    expect(read(DISCONNECT, refusal)).toEqual(isRead ? refusal : null);
  });

  it('tells a wait only where the provider is unavailable', () => {
    expect(refusalMessage(7, 'LOCAL_MAIL_FAILED', 5)).not.toHaveProperty('retryAfterSeconds');
    expect(refusalMessage(7, UNAVAILABLE, 5)).toMatchObject({ retryAfterSeconds: 5 });
    // The writer leaves out a wait it may not send and still makes the refusal, where the reader
    // would turn down the whole message.
    expect(refusalMessage(7, UNAVAILABLE, 0.5)).not.toHaveProperty('retryAfterSeconds');
  });
});

it('asks for the scopes of the purposes alone, and knows what a grant covers', () => {
  // Takes what follows "/auth/", which keeps the expected lists short; a scope without that part,
  // such as "openid", stays whole.
  const short = (scopes: readonly string[]) => scopes.map(scope => scope.split('/auth/').at(-1));
  expect(MICROSOFT_MAIL).toEqual([
    'openid',
    'profile',
    'email',
    'offline_access',
    'User.Read',
    'Mail.ReadWrite',
    'Mail.Send',
  ]);
  const contacts = scopesFor('google', ['mail', 'contacts']);
  expect(short(contacts)).toEqual([
    'openid',
    'userinfo.email',
    'gmail.modify',
    'contacts',
    'contacts.other.readonly',
  ]);
  // The cut removes contacts.other.readonly, and contacts still counts as granted: that scope is
  // asked for but not required.
  expect(grantedPurposes('google', contacts.slice(0, -1))).toEqual({
    mail: true,
    calendar: false,
    contacts: true,
    colleagues: false,
  });
});
