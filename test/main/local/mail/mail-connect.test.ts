/*
 * Runs the Microsoft and Google connect flows against played providers and compares the result,
 * the opened addresses and the logged events. Almost every test goes through `connect`, which
 * commands the faults, builds the options, runs one flow to its end and returns all three. The
 * tables describe each circumstance as an `Attempt`, whose fields either steer that helper or
 * replace options of the flow. The last test runs no flow and compares the authorization addresses
 * as text.
 */
import { expect, test, vi } from 'vitest';
import type { ProviderCommand } from '../../../../development/providers/commands.ts';
import type { AccountHttpTransport } from '../../../../src/main/local/account/service/account-http.ts';
import {
  googleAuthorizationAddress,
  runGoogleConnect,
} from '../../../../src/main/local/mail/google-connect.ts';
import {
  LOCAL_MAIL_SCOPES,
  type MailPurpose,
  scopesFor,
} from '../../../../src/main/local/mail/mail-channel-protocol.ts';
import type { MailConnectOptions } from '../../../../src/main/local/mail/mail-connect.ts';
import { resolveMailSettings } from '../../../../src/main/local/mail/mail-provider-settings.ts';
import {
  microsoftAuthorizationAddress,
  runMicrosoftConnect,
} from '../../../../src/main/local/mail/microsoft-connect.ts';
import type { ConnectionProvider } from '../../../../src/shared/contracts/connection-providers.ts';
import { browserChoosing, mailProvidersForTest, NOA } from '../../../support/providers.ts';

const WORK_DIRECTORY = '4be1c7d2-93f5-4a60-8e2b-7d0c5a9f1e38';

/**
 * The helper's own settings together with the options of the flow. `asked` and `deadlineAtMs` are
 * taken out because `connect` works them out from `purposes` and `leftMs`; the other options
 * replace its defaults.
 */
interface Attempt extends Partial<Omit<MailConnectOptions, 'asked' | 'deadlineAtMs'>> {
  readonly purposes?: readonly MailPurpose[];
  /**
   * Milliseconds from the building of the options to the deadline, 60 000 when left out.
   */
  readonly leftMs?: number;
  /**
   * Laid over the provider's entry in `NOA`, so a row names only the answers that differ.
   */
  readonly person?: Readonly<Record<string, string>>;
  readonly commands?: readonly ProviderCommand[];
  /** A member that the token endpoint leaves out. */
  readonly lacking?: string;
  /** Ends the attempt once the commanded faults were met. */
  readonly abortsAtFault?: boolean;
  readonly abortsAfterMs?: number;
}

/** One attempt of a person at the played providers, and what it logged. */
async function connect(provider: ConnectionProvider, attempt: Attempt = {}) {
  // Taking the helper's fields out in two steps leaves only options of the flow in `changes`. A
  // new helper field has to be taken out here too, or it would be handed to the flow.
  const { purposes = ['mail', 'calendar'], person = {}, commands = [], ...more } = attempt;
  const { leftMs = 60_000, lacking, abortsAtFault, abortsAfterMs, ...changes } = more;
  const { providers, settings, transport } = await mailProvidersForTest();
  // The faults are commanded before the flow starts, so they are in place for its first request.
  for (const command of commands) providers.command(command);
  const end = new AbortController();
  if (abortsAtFault) {
    // Not awaited, because only the flow started further down can use up the faults; waiting here
    // would hold up the very thing it waits for. The abort then falls after the last commanded
    // fault was met, whatever the speed of the machine.
    void expect
      .poll(providers.faultsLeft)
      .toBe(0)
      .then(() => end.abort());
  }
  if (abortsAfterMs !== undefined) setTimeout(() => end.abort(), abortsAfterMs);
  const { opened, openExternal } = browserChoosing({ ...NOA[provider], ...person });
  const log = vi.fn();
  // `changes` comes last, so a row can replace the signal, the browser or the held account. The
  // spread is shallow: a row with `timing: { requestTimeoutMs: 300 }` replaces the whole timing
  // object and not just that one value. A row with its own `openExternal` bypasses the recording
  // browser, so `opened` stays empty for it.
  const options = {
    asked: scopesFor(provider, purposes),
    workAccount: null,
    loginHint: null,
    deadlineAtMs: performance.now() + leftMs,
    signal: end.signal,
    transport: lacking === undefined ? transport : withoutMember(transport, lacking),
    openExternal,
    timing: settings.timing,
    log,
    ...changes,
  };
  const result =
    provider === 'microsoft'
      ? await runMicrosoftConnect(settings.microsoft, options)
      : await runGoogleConnect(settings.google, options);
  // An entry counts by its code where it has one and by its event name otherwise, so one list can
  // hold both kinds of word.
  const events = log.mock.calls.map(([{ event, code }]) => code ?? event);
  return { result, opened, events };
}

/**
 * Wraps a transport so that one top-level member is missing from its answers. It applies to every
 * request and not only to that for the token, and it parses each answer that did not fail, so
 * those bodies must be JSON.
 */
function withoutMember(transport: AccountHttpTransport, name: string): AccountHttpTransport {
  return {
    async send(request) {
      const outcome = await transport.send(request);
      // A failed outcome is handed on as it is, before anything tries to parse a body.
      if (outcome.kind === 'failed') return outcome;
      const { [name]: _, ...rest } = JSON.parse(Buffer.from(outcome.body).toString());
      return { ...outcome, body: Buffer.from(JSON.stringify(rest)) };
    },
  };
}

// Each provider fills one of the two organisation fields and leaves the other null: Microsoft
// gives a directory, Google a hosted domain.
test.each([
  ['microsoft', { directoryId: WORK_DIRECTORY, hostedDomain: null }],
  ['google', { directoryId: null, hostedDomain: 'example.org' }],
] as const)('a mailbox is connected at %s', async (provider, organisation) => {
  // Read before the connect starts, so the time the flow itself takes can only lengthen the
  // measured life and never shorten it.
  const before = Date.now();
  const { result, events } = await connect(provider);
  expect(result).toMatchObject({
    ok: true,
    value: {
      record: {
        provider,
        ...organisation,
        address: 'noa@example.org',
        displayName: 'Noa Levi',
        grantedScopes: scopesFor(provider, ['mail', 'calendar']),
        state: 'connected',
      },
    },
  });
  // A refused connect counts as a life of 0 and fails the bound below. The bound lies one second
  // under an hour: 3 600 000 - 1 000 = 3 599 000 ms.
  const lifeMs = result.ok ? result.value.expiresAtMs - before : 0;
  expect(lifeMs).toBeGreaterThanOrEqual(3_599_000);
  expect(events).toEqual(['connect-browser-opened', 'connect-returned']);
});

const { calendar, mail } = LOCAL_MAIL_SCOPES.microsoft;

test('services other than the mail may be left out', async () => {
  // The person withholds the calendar although it was asked for. The connect still succeeds, the
  // record lists only the scopes of the mail, and the last log entry tells what is missing.
  const { result, events } = await connect('microsoft', { person: { without: `${calendar}` } });
  expect(result).toMatchObject({
    value: { record: { grantedScopes: scopesFor('microsoft', ['mail']) } },
  });
  expect(events.at(-1)).toBe('calendar-not-granted');
});

/**
 * A work account that is already held. It serves the row with another directory and, further down,
 * a request that must not name such an account.
 */
const HELD = { directoryId: WORK_DIRECTORY, hostedDomain: null };
/**
 * `as const` keeps the words as literal types, so that the object fits `ProviderCommand`. Rows
 * with another error, such as `invalid_client`, write their command out.
 */
const refuse = (route: 'token' | 'authorize', error: 'consent_required' | 'invalid_grant') =>
  ({ do: 'refuse', route, error }) as const;

// Each row holds a name, a provider, an attempt and the exact refusal. The reason is the
// provider's own word where the flow knows it: `access_denied` is passed on, while `strange`
// becomes `error-unknown`. A `retryAfter` of '40' comes back as the number 40. The same
// `consent_required` must give the same refusal from either route.
test.each<[string, ConnectionProvider, Attempt, object]>([
  [
    'declining',
    'google',
    { person: { error: 'access_denied' } },
    { code: 'LOCAL_MAIL_CONNECT_CANCELLED', reason: 'access_denied' },
  ],
  [
    'an administrator who must consent',
    'microsoft',
    { commands: [refuse('authorize', 'consent_required')] },
    { code: 'LOCAL_MAIL_ADMIN_APPROVAL_REQUIRED', reason: 'consent_required' },
  ],
  [
    'the same, said by the token endpoint',
    'microsoft',
    { commands: [refuse('token', 'consent_required')] },
    { code: 'LOCAL_MAIL_ADMIN_APPROVAL_REQUIRED', reason: 'consent_required' },
  ],
  [
    'an administrator who forbids it',
    'google',
    { person: { error: 'admin_policy_enforced' } },
    { code: 'LOCAL_MAIL_ADMIN_APPROVAL_REQUIRED', reason: 'admin_policy_enforced' },
  ],
  [
    'an error that nobody knows',
    'google',
    { person: { error: 'strange' } },
    { code: 'LOCAL_MAIL_FAILED', reason: 'error-unknown' },
  ],
  [
    'a client that Google does not take',
    'google',
    { commands: [{ do: 'refuse', route: 'token', error: 'invalid_client' }] },
    { code: 'LOCAL_MAIL_NOT_READY', reason: 'invalid_client' },
  ],
  [
    'a code that is worth nothing',
    'google',
    { commands: [refuse('token', 'invalid_grant')] },
    { code: 'LOCAL_MAIL_CONNECT_REFUSED', reason: 'invalid_grant' },
  ],
  [
    'a provider with too much to do',
    'microsoft',
    { commands: [{ do: 'overload', route: 'token', status: 503, retryAfter: '40' }] },
    { code: 'LOCAL_MAIL_PROVIDER_UNAVAILABLE', reason: 'other', retryAfterSeconds: 40 },
  ],
  [
    'an endless answer',
    'google',
    { commands: [{ do: 'answer-endlessly', route: 'token' }] },
    { code: 'LOCAL_MAIL_PROVIDER_UNAVAILABLE', reason: 'other' },
  ],
  [
    'a provider that says nothing',
    'google',
    { commands: [{ do: 'stay-silent', route: 'token' }], timing: { requestTimeoutMs: 300 } },
    { code: 'LOCAL_MAIL_PROVIDER_UNAVAILABLE', reason: 'other' },
  ],
  [
    'a page of the network that answers instead',
    'microsoft',
    { commands: [{ do: 'answer-wrongly', route: 'token' }] },
    { code: 'LOCAL_MAIL_CONNECT_REFUSED', reason: 'other' },
  ],
  [
    'no leave for the mail itself',
    'microsoft',
    { person: { without: `${mail[1]}` } },
    { code: 'LOCAL_MAIL_SCOPES_MISSING', reason: 'mail-scopes-missing' },
  ],
  [
    'no refresh token',
    'microsoft',
    { lacking: 'refresh_token' },
    { code: 'LOCAL_MAIL_SCOPES_MISSING', reason: 'no-refresh-token' },
  ],
  [
    'no identity token',
    'google',
    { lacking: 'id_token' },
    { code: 'LOCAL_MAIL_CONNECT_REFUSED', reason: 'id-token-refused' },
  ],
  [
    'another organisation than that of the held work account',
    'microsoft',
    {
      purposes: ['mail', 'colleagues'],
      workAccount: HELD,
      person: { way: 'microsoft-personal' },
    },
    { code: 'LOCAL_MAIL_OTHER_ACCOUNT', reason: 'other-directory' },
  ],
  [
    'another domain than that of the held work account',
    'google',
    {
      purposes: ['mail', 'colleagues'],
      workAccount: { directoryId: null, hostedDomain: 'example.com' },
    },
    { code: 'LOCAL_MAIL_OTHER_ACCOUNT', reason: 'other-domain' },
  ],
  [
    'a browser that does not open',
    'google',
    { openExternal: () => Promise.reject(new Error('none')) },
    { code: 'LOCAL_MAIL_FAILED', reason: 'browser-unavailable' },
  ],
  [
    'a person who takes too long',
    'google',
    { openExternal: async () => {}, leftMs: 1_100 },
    { code: 'LOCAL_MAIL_CONNECT_TIMEOUT', reason: 'timeout' },
  ],
])('%s ends the connect', async (_, provider, attempt, refusal) => {
  // `toEqual` compares the whole refusal, so a `retryAfterSeconds` in a row that does not list it
  // would fail.
  const { result } = await connect(provider, attempt);
  expect(result).toEqual({ ok: false, ...refusal });
});

/**
 * An unanswered request stays open, which gives the abort a moment to fall into while that route
 * is being asked.
 */
const silence = (route: 'token' | 'profile') => [{ do: 'stay-silent', route } as const];
/**
 * A promise that never settles, so a flow waiting for the browser can be ended only from outside.
 */
const never = () => new Promise<never>(() => {});

// The rows follow the flow from its start to the reading of the profile. The first replaces the
// helper's signal by one that is already aborted. The two browser rows abort by a timer, as no
// fault marks their moment; the last two wait until the silent route was met.
test.each<[string, Attempt]>([
  ['before it began', { signal: AbortSignal.abort() }],
  ['while the browser opens', { openExternal: never, abortsAfterMs: 100 }],
  ['while the person is there', { openExternal: async () => {}, abortsAfterMs: 100 }],
  ['while the code is exchanged', { commands: silence('token'), abortsAtFault: true }],
  ['while the profile is read', { commands: silence('profile'), abortsAtFault: true }],
])('given up %s, a connect ends at once and listens no more', async (_, attempt) => {
  const addresses: string[] = [];
  const { openExternal } = attempt;
  // A row with its own `openExternal` gets it wrapped here to note the address. Without one,
  // `watched` is undefined, spreading it adds nothing, and the helper's browser fills `opened`
  // instead.
  const watched = openExternal && {
    openExternal(address: string) {
      addresses.push(address);
      return openExternal(address);
    },
  };
  const { result, opened } = await connect('microsoft', { ...attempt, ...watched });
  expect(result).toEqual({ ok: false, code: 'LOCAL_MAIL_CONNECT_CANCELLED', reason: 'cancelled' });
  for (const address of [...addresses, ...opened]) {
    const back = new URL(address).searchParams.get('redirect_uri') ?? '';
    // `fetch` rejects only when no response comes at all; an error status would still resolve. A
    // listener left behind would therefore fail the test even if it answered with 404.
    await expect(fetch(back)).rejects.toThrow();
  }
});

// Colleagues and a held work account belong together. The second attempt asks for colleagues
// without an account, the third names an account while the default purposes hold no colleagues,
// and both are refused as invalid. The first has 1000 ms left, 100 fewer than the row of the
// person who takes too long.
test('too little time, or no right to ask, opens no browser', async () => {
  const refusals = [
    await connect('google', { leftMs: 1000 }),
    await connect('google', { purposes: ['mail', 'colleagues'] }),
    await connect('microsoft', { workAccount: HELD }),
  ];
  expect(refusals.map(({ result, opened }) => [!result.ok && result.code, opened])).toEqual([
    ['LOCAL_MAIL_CONNECT_TIMEOUT', []],
    ['LOCAL_MAIL_REQUEST_INVALID', []],
    ['LOCAL_MAIL_REQUEST_INVALID', []],
  ]);
});

test('without a profile the mailbox has the address of the identity token', async () => {
  const fault = { do: 'overload', route: 'profile', status: 503 } as const;
  const { result } = await connect('microsoft', { commands: [fault] });
  expect(result).toMatchObject({ value: { record: { address: 'noa@example.org' } } });
  // The address in the identity token is a substitute only when it is acceptable. This one has a
  // semicolon in it, so no address is left and the failed profile ends the connect.
  const nameless = await connect('microsoft', {
    commands: [fault],
    person: { email: 'noa@work;place' },
  });
  expect(nameless.result).toMatchObject({
    code: 'LOCAL_MAIL_PROVIDER_UNAVAILABLE',
    reason: 'profile-refused',
  });
});

// Whole strings are compared, so the order of the parameters and their encoding count as much as
// their values: the blank between two scopes must appear as `+`.
test('the addresses ask in the order and with the words that the providers know', () => {
  const { microsoft, google } = resolveMailSettings();
  const values = {
    redirectUri: 'http://127.0.0.1:4711',
    state: 'S',
    nonce: 'N',
    codeChallenge: 'C',
    asked: ['openid', 'Mail.Send'],
  };
  const back = 'http%3A%2F%2F127.0.0.1%3A4711';
  const proof = 'code_challenge=C&code_challenge_method=S256';
  // Returns only what follows the nonce, the part that changes with the hint. At Microsoft an
  // accepted hint takes the place of `prompt=select_account`.
  const atMicrosoft = (loginHint: string | null) =>
    microsoftAuthorizationAddress(microsoft, { ...values, loginHint }).split('&nonce=N&')[1];
  expect(microsoftAuthorizationAddress(microsoft, { ...values, loginHint: null })).toBe(
    `https://login.microsoftonline.com/common/oauth2/v2.0/authorize?client_id=${microsoft.clientId}&response_type=code&response_mode=query&redirect_uri=${back}&scope=openid+Mail.Send&state=S&nonce=N&${proof}&prompt=select_account`,
  );
  expect(atMicrosoft('noa@example.org')).toBe(`${proof}&login_hint=noa%40example.org`);
  // An address that could show as another is no hint.
  expect(atMicrosoft('noa@example\u202e.org')).toBe(`${proof}&prompt=select_account`);
  // Google, unlike Microsoft, keeps its `prompt` beside the hint, and the hosted domain travels as
  // `hd`.
  const hinted = { ...values, loginHint: 'noa@example.org', hostedDomain: 'example.org' };
  expect(googleAuthorizationAddress(google, hinted)).toBe(
    `https://accounts.google.com/o/oauth2/v2/auth?client_id=${google.clientId}&redirect_uri=${back}&response_type=code&scope=openid+Mail.Send&${proof}&state=S&nonce=N&prompt=select_account+consent&hd=example.org&login_hint=noa%40example.org`,
  );
});
