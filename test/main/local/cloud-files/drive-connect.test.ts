/*
 * Runs the OneDrive connect and the Google pick from start to finish against played providers and
 * a played browser, and checks the record or the refusal that comes out. A case is written as an
 * `Attempt`; `options` turns it into the surroundings of one run by queueing provider commands,
 * rewriting answers in the transport or replacing what the browser brings back. `connect` and
 * `pick` hand these surroundings to the code under test. The last test sends nothing: it compares
 * the address of the picker character by character.
 */
import { expect, test, vi } from 'vitest';
import type { ProviderCommand } from '../../../../development/providers/commands.ts';
import type {
  AccountHttpTransport,
  TransportOutcome,
} from '../../../../src/main/local/account/service/account-http.ts';
import type { FilesConnectGrant } from '../../../../src/main/local/cloud-files/files-channel-protocol.ts';
import { resolveFilesSettings } from '../../../../src/main/local/cloud-files/files-provider-settings.ts';
import {
  googlePickerAddress,
  runGooglePick,
} from '../../../../src/main/local/cloud-files/google-pick.ts';
import { runOneDriveConnect } from '../../../../src/main/local/cloud-files/onedrive-connect.ts';
import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../../src/shared/contracts/connection-providers.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { browse } from '../../../support/browse.ts';
import { browserChoosing, driveProvidersForTest, NOA } from '../../../support/providers.ts';

/**
 * Expected in the record of a person who signs in the default way, and handed in as the known
 * directory for a shared grant.
 */
const WORK_DIRECTORY = '4be1c7d2-93f5-4a60-8e2b-7d0c5a9f1e38';

/**
 * What one case changes about a run. An empty attempt is the run that succeeds, so a refusal in a
 * table comes from the members given there.
 */
interface Attempt {
  readonly person?: Readonly<Record<string, string>>;
  readonly commands?: readonly ProviderCommand[];
  /** What the answers of this address say instead; undefined leaves a member out. */
  readonly instead?: { readonly at: string; readonly members: Readonly<Record<string, unknown>> };
  /** What the browser brings back beside the code. */
  readonly also?: string;
}

/**
 * Sets up new providers at every call, so faults queued for one run never reach the next. `person`
 * is spread after `who` and therefore wins: a case can replace the e-mail of the default person
 * alone.
 */
async function options({ person = {}, commands = [], instead, also }: Attempt, who: object) {
  const { providers, settings, transport } = await driveProvidersForTest();
  // Queued before the run begins, because the requests of the run are what meets these commands.
  for (const command of commands) providers.command(command);
  const { openExternal } = browserChoosing({ ...who, ...person });
  const log = vi.fn();
  return {
    settings,
    // A function rather than a list, since the log is still empty when `options` returns; call it
    // after the run. An entry with a code is shown by its code, so `profile-refused` may stand
    // where others show their event.
    events: () => log.mock.calls.map(([{ event, code }]) => code ?? event),
    options: {
      deadlineAtMs: performance.now() + 60_000,
      signal: new AbortController().signal,
      transport: instead ? saying(transport, instead) : transport,
      openExternal: also === undefined ? openExternal : returningWith(also, { ...who, ...person }),
      timing: settings.timing,
      log,
    },
  };
}

/**
 * Wraps a transport so that the request still reaches the provider and just the JSON body of the
 * answer changes; status and other members of the outcome stay as they were.
 */
function saying(
  transport: AccountHttpTransport,
  { at, members }: NonNullable<Attempt['instead']>,
): AccountHttpTransport {
  return {
    async send(request): Promise<TransportOutcome> {
      const outcome = await transport.send(request);
      // A failed outcome is passed on before its body is touched. The address is matched by
      // substring, so `/me` stands for any request whose URL contains it.
      if (outcome.kind === 'failed' || !request.url.includes(at)) return outcome;
      // Members of the case win over those of the answer. JSON.stringify leaves out undefined
      // ones, so `{ refresh_token: undefined }` removes the token, while `mail: null` is sent as
      // null.
      const body = { ...JSON.parse(Buffer.from(outcome.body).toString()), ...members };
      return { ...outcome, body: Buffer.from(JSON.stringify(body)) };
    },
  };
}

/**
 * Plays the browser in two steps: it submits the choice at the provider, takes the redirect
 * address from the answer, and visits that address with the list of picked files exchanged.
 */
function returningWith(also: string, choice: Readonly<Record<string, string>>) {
  return async (address: string) => {
    const { location = '' } = await browse(address, { form: choice });
    // Takes out the provider's own list first, so that the address carries the list of the case
    // and not two of them.
    const back = location.replace(/&?picked_file_ids=[^&]*/, '');
    // An empty `also` leaves the parameter out altogether, which differs from an empty id within a
    // list. The commas go in unencoded.
    await browse(also === '' ? back : `${back}&picked_file_ids=${also}`);
  };
}

async function connect(grant: FilesConnectGrant, attempt: Attempt = {}) {
  const { settings, events, options: given } = await options(attempt, NOA.microsoft);
  // The own grant starts without a directory, so the one found in its record has to come from the
  // sign-in. The shared grant is told which directory it extends.
  const directoryId = grant === 'shared' ? WORK_DIRECTORY : null;
  const result = await runOneDriveConnect(settings.microsoft, { grant, directoryId }, given);
  return { result, events: events() };
}

test('a computer whose clock is hours ahead connects by the clock of the provider', async () => {
  const { settings, options: given } = await options({}, NOA.microsoft);
  // Adds 3 × 3,600,000 ms, three hours. The other members of the system clock stay, so timers run
  // at normal speed while the time of day is wrong.
  const now = () => Date.now() + 3 * 3_600_000;
  const step = { grant: 'own', directoryId: null } as const;
  const result = await runOneDriveConnect(settings.microsoft, step, {
    ...given,
    clock: { ...systemClock, now },
  });
  expect(result.ok).toBe(true);
});

async function pick(attempt: Attempt = {}, mimeTypes: readonly string[] = []) {
  const { settings, options: given } = await options(attempt, NOA.google);
  return runGooglePick(settings.google, { ...given, mimeTypes });
}

/**
 * Order counts here: toMatchObject ignores extra members of an object but compares arrays element
 * by element and in full.
 */
const OWN = ['openid', 'profile', 'offline_access', 'User.Read', 'Files.ReadWrite'];
const PERSONAL = { way: 'microsoft-personal' };

// The same request for own files yields the work directory or the fixed directory of personal
// accounts, depending on how the person signs in. The shared case adds one scope to the end of the
// own ones.
test.each([
  ['own', {}, WORK_DIRECTORY, OWN],
  ['own', { person: PERSONAL }, MICROSOFT_PERSONAL_DIRECTORY_ID, OWN],
  ['shared', {}, WORK_DIRECTORY, [...OWN, 'Files.Read.All']],
] as const)(
  'OneDrive is connected for %s files: %#',
  async (grant, attempt, directoryId, scopes) => {
    const { result, events } = await connect(grant, attempt);
    expect(result).toMatchObject({
      ok: true,
      value: {
        record: {
          directoryId,
          address: 'noa@example.org',
          displayName: 'Noa Levi',
          grantedScopes: scopes,
          state: 'connected',
        },
      },
    });
    // Exact equality, so a run in which all goes well logs these two events and nothing about the
    // profile.
    expect(events).toEqual(['connect-browser-opened', 'connect-returned']);
  },
);

// The profile route answers 503, yet the connect succeeds and the address is known, so it cannot
// have come from the profile. The refusal is merely logged as the last event.
test('OneDrive needs no profile, and no address either', async () => {
  const commands = [{ do: 'overload', route: 'profile', status: 503 }] as const;
  const { result, events } = await connect('own', { commands });
  expect(result).toMatchObject({ value: { record: { address: 'noa@example.org' } } });
  expect(events.at(-1)).toBe('profile-refused');
  // An e-mail with a semicolon is not taken as an address. With no profile to fall back on, the
  // record holds null instead of the connect failing.
  const nameless = await connect('own', { commands, person: { email: 'noa@work;place' } });
  expect(nameless.result).toMatchObject({ value: { record: { address: null } } });
});

test("OneDrive shows its person's sign-in name for want of a mailbox, and a name with marks", async () => {
  // With `mail` null, the sign-in name becomes the address. Both right-to-left marks (U+200F) must
  // vanish from the name while the space between its words stays.
  const members = {
    mail: null,
    userPrincipalName: 'noa@home.example',
    displayName: '\u200fנועה\u200f לוי',
  };
  const { result } = await connect('own', { instead: { at: '/me', members } });
  expect(result).toMatchObject({
    value: { record: { address: 'noa@home.example', displayName: 'נועה לוי' } },
  });
});

/**
 * `as const` keeps `do` and `route` as literal types; without it they would widen to string and no
 * longer fit ProviderCommand.
 */
const refuse = (error: 'consent_required' | 'admin_policy_enforced' | 'invalid_grant') => ({
  commands: [{ do: 'refuse', route: 'token', error } as const],
});
const without = (scope: string) => ({ person: { without: scope } });

// The last column holds the code without its `LOCAL_FILES_` prefix, then the reason. An error
// named by the provider is kept as the reason, even where the code is the general FAILED, as for
// `invalid_grant`. Missing scopes and a missing refresh token get reasons of the connect's own.
test.each<[string, FilesConnectGrant, Attempt, readonly [string, string]]>([
  [
    'declining',
    'own',
    { person: { error: 'access_denied' } },
    ['CONNECT_CANCELLED', 'access_denied'],
  ],
  [
    'an administrator',
    'own',
    refuse('consent_required'),
    ['ADMIN_APPROVAL_REQUIRED', 'consent_required'],
  ],
  [
    'a policy',
    'own',
    refuse('admin_policy_enforced'),
    ['BLOCKED_BY_ORGANISATION', 'admin_policy_enforced'],
  ],
  ['a worthless code', 'own', refuse('invalid_grant'), ['FAILED', 'invalid_grant']],
  [
    'no leave for files',
    'own',
    without('Files.ReadWrite'),
    ['SCOPES_MISSING', 'files-scopes-missing'],
  ],
  [
    'none for shared ones',
    'shared',
    without('Files.Read.All'),
    ['SCOPES_MISSING', 'files-scopes-missing'],
  ],
  [
    'no refresh token',
    'own',
    { instead: { at: '/token', members: { refresh_token: undefined } } },
    ['SCOPES_MISSING', 'no-refresh-token'],
  ],
])('%s ends a connect of OneDrive', async (_, grant, attempt, [code, reason]) => {
  const { result } = await connect(grant, attempt);
  expect(result).toEqual({ ok: false, code: `LOCAL_FILES_${code}`, reason });
});

/**
 * Starts at 100,000 so that the ids are distinct and equally long: `ids(150)` runs from
 * `file-100000` to `file-100149`.
 */
const ids = (count: number) => Array.from({ length: count }, (_, index) => `file-${1e5 + index}`);

// At most 100 ids are kept, in their order, and the rest is counted: 150 give 100 and 50, 5,000
// give 100 and 4,900. A repeated id is kept once and does not count as left over. Picking nothing
// still connects the account.
test.each([
  ['one file', { person: { file: 'played-contract' } }, ['played-contract'], 0],
  ['no file', { also: '' }, [], 0],
  ['a file twice', { also: 'played-contract,played-contract' }, ['played-contract'], 0],
  ['more than can be told', { also: ids(150).join(',') }, ids(100), 50],
  ['as many as an address holds', { also: ids(5_000).join(',') }, ids(100), 4_900],
])(
  'Google Drive is connected with %s',
  async (_, attempt, pickedFileIds, pickedFileIdsOverLimit) => {
    // `count` is the number of ids that were kept; those over the limit are not in it.
    expect(await pick(attempt)).toMatchObject({
      ok: true,
      value: {
        record: {
          directoryId: null,
          address: 'noa@example.org',
          displayName: 'Noa Levi',
          grantedScopes: ['https://www.googleapis.com/auth/drive.file'],
        },
        pickedFileIds,
        pickedFileIdsOverLimit,
        count: pickedFileIds.length,
      },
    });
  },
);

/**
 * The address of the wide scope is also the beginning of the narrow one, `${DRIVE}.file`, so these
 * cases fail if scopes are compared by prefix instead of as whole words.
 */
const DRIVE = 'https://www.googleapis.com/auth/drive';
const answers = (at: string, members: Readonly<Record<string, unknown>>) => ({
  instead: { at, members },
});

// One bad id refuses the whole pick, even beside a good one. The granted scope must be exactly the
// narrow one: with a second scope, or with none stated, the pick is FAILED; with the narrow one
// absent from a stated scope it is SCOPES_MISSING. A missing refresh token is FAILED here, unlike
// at OneDrive.
test.each<[string, Attempt, string, string]>([
  ['an id that is none', { also: 'played-contract,short' }, 'FAILED', 'picked-ids-refused'],
  ['an empty id', { also: 'played-contract,' }, 'FAILED', 'picked-ids-refused'],
  [
    'another scope beside',
    answers('/token', { scope: `${DRIVE}.file ${DRIVE}` }),
    'FAILED',
    'scope-not-drive-file',
  ],
  [
    'no word of the scope',
    answers('/token', { scope: undefined }),
    'FAILED',
    'scope-not-drive-file',
  ],
  [
    'another scope instead',
    answers('/token', { scope: DRIVE }),
    'SCOPES_MISSING',
    'files-scopes-missing',
  ],
  [
    'no refresh token',
    answers('/token', { refresh_token: undefined }),
    'FAILED',
    'no-refresh-token',
  ],
  ['nobody whose drive it is', answers('/about', { user: {} }), 'FAILED', 'about-refused'],
  [
    'a provider with too much to do',
    { commands: [{ do: 'overload', route: 'profile', status: 429 }] },
    'PROVIDER_UNAVAILABLE',
    'about-refused',
  ],
])('%s ends a pick at Google', async (_, attempt, code, reason) => {
  expect(await pick(attempt)).toEqual({ ok: false, code: `LOCAL_FILES_${code}`, reason });
});

test('the picker is asked in the order and with the words that Google knows', () => {
  const { google } = resolveFilesSettings();
  const values = { redirectUri: 'http://127.0.0.1:4711', state: 'S', codeChallenge: 'C' };
  // Compared as one string, so the order of the parameters and their percent-encoding are both
  // fixed; a reordering that means the same to a URL parser fails here.
  const plain = `https://accounts.google.com/o/oauth2/v2/auth?client_id=${google.clientId}&redirect_uri=http%3A%2F%2F127.0.0.1%3A4711&response_type=code&scope=https%3A%2F%2Fwww.googleapis.com%2Fauth%2Fdrive.file&code_challenge=C&code_challenge_method=S256&state=S&prompt=consent&access_type=offline&trigger_onepick=true&allow_multiple=true`;
  expect(googlePickerAddress(google, { ...values, mimeTypes: [] })).toBe(plain);
  // The types are joined by a comma and encoded as one value, `%2F` for the slash and `%2C` for
  // the comma. An empty list leaves the parameter out, as the first comparison shows.
  const mimeTypes = ['text/plain', 'image/png'];
  expect(googlePickerAddress(google, { ...values, mimeTypes })).toBe(
    `${plain}&mimetypes=text%2Fplain%2Cimage%2Fpng`,
  );
});
