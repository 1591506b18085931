/*
 * Checks how the token keeper renews access tokens for drives, and what becomes of a connection
 * when a renewal goes wrong. The function keeperRig puts a record behind played ports and returns
 * an ask function; a test sets the provider's answer, asks, and then looks at the requests, the
 * stored record, the log and the list of lost connections. Some tests ask twice, because the
 * second answer depends on what the first one left behind.
 */
import { expect, test } from 'vitest';
import { DRIVES } from '../../../../src/main/local/cloud-files/drives.ts';
import { resolveFilesSettings } from '../../../../src/main/local/cloud-files/files-provider-settings.ts';
import type { StoredAccount } from '../../../../src/main/local/connections/stored/stored-account.ts';
import { createTokenKeeper } from '../../../../src/main/local/connections/tokens/token-keeper.ts';
import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../../../src/shared/contracts/connection-providers.ts';
import { accessToken, answered, keeperPorts, tokens } from '../connections/tokens/keeper-ports.ts';
import { filesRecord } from './files-records.ts';

const GOOGLE_CLIENT = { googleDriveDesktopClientSecret: 'its-second-value' };
const DRIVE_FILE = 'https://www.googleapis.com/auth/drive.file';

function keeperRig(record: StoredAccount, overrides: object = GOOGLE_CLIENT) {
  const { ports, ...rig } = keeperPorts(record);
  const settings = resolveFilesSettings(overrides, { allowLoopbackHttp: true });
  const keeper = createTokenKeeper(DRIVES, { settings, ...ports });
  const { provider, accountId } = record;
  const ask = { provider, accountId, minValidityMs: 60_000 };
  // The second argument lies 20 seconds ahead on the rig's own clock and is worked out anew at
  // each ask, so a second ask does not inherit the time of the first.
  return { ...rig, ask: () => keeper.accessToken(ask, rig.clock.elapsed() + 20_000) };
}

test('a personal account is renewed in its own directory, for the files that it can have', async () => {
  const grantedScopes = ['openid', 'offline_access', 'Files.ReadWrite'];
  const directoryId = MICROSOFT_PERSONAL_DIRECTORY_ID;
  const { ask, requests } = keeperRig(filesRecord('microsoft', { directoryId, grantedScopes }));
  expect(await ask()).toMatchObject({ ok: true, accessToken: accessToken(1), grantedScopes });
  const [request] = requests;
  // The directory id stands in the path of the token address, and the scopes sent are those
  // granted to this account, not the longer list that a work account requests.
  expect(request?.url).toContain(`/${directoryId}/oauth2/v2.0/token`);
  expect(request?.form.scope).toBe(grantedScopes.join(' '));
});

const refused = (error: string) => answered(400, { error });
// The last row is a successful answer, not a refusal: its scopes read shared files but do not
// cover the drive's own, so it ends the connection just as an error does.
test.each([
  ['invalid_grant', refused('invalid_grant'), 'RECONNECT_REQUIRED'],
  ['consent_required', refused('consent_required'), 'ADMIN_APPROVAL_REQUIRED'],
  ['admin_policy_enforced', refused('admin_policy_enforced'), 'BLOCKED_BY_ORGANISATION'],
  ['files-scopes-missing', tokens({ scope: 'openid Files.Read.All' }), 'SCOPES_MISSING'],
])('a grant that ended with %s is told so, and the drive needs reconnecting', async (...row) => {
  const [reason, answer, code] = row;
  const { ask, play, disk, log, lost } = keeperRig(filesRecord());
  play.answer = () => answer;
  expect(await ask()).toEqual({ ok: false, code: `LOCAL_FILES_${code}` });
  expect(disk.get('microsoft')?.state).toBe('needs-reconnect');
  expect(log).toContain(`needs-reconnect microsoft ${reason}`);
  expect(lost).toHaveLength(1);
  // The exact reason is told once. By now the stored state is needs-reconnect, so a second ask
  // gets the general code whatever the first one said.
  expect(await ask()).toEqual({ ok: false, code: 'LOCAL_FILES_RECONNECT_REQUIRED' });
});

// A wider scope spoils the answer even beside drive.file, as the third row shows: the grant must
// not reach further than the files it was meant for.
test.each([
  [undefined, true],
  [DRIVE_FILE, true],
  [`${DRIVE_FILE} https://www.googleapis.com/auth/drive`, false],
  ['https://www.googleapis.com/auth/drive', false],
  ['', false],
])('a renewal at Google that names the scope "%s" serves a token: %s', async (scope, serves) => {
  const { ask, play, disk, log, requests } = keeperRig(filesRecord('google'));
  play.answer = () => tokens(scope === undefined ? {} : { scope });
  expect((await ask()).ok).toBe(serves);
  // Unlike an ended grant, a wrong scope counts as a failed renewal, so the connection stays and
  // the user need not reconnect.
  expect(disk.get('google')?.state).toBe('connected');
  if (serves) return;
  expect(log).toEqual(['renewal-failed google scope-not-drive-file']);
  expect(await ask()).toMatchObject({ code: 'LOCAL_FILES_PROVIDER_UNAVAILABLE' });
  // The second ask was answered from the remembered failure, without another request to Google.
  expect(requests).toHaveLength(1);
});

test('where a drive is not offered, its tokens are not either', async () => {
  // These overrides take the place of GOOGLE_CLIENT. The refusal must come before any request,
  // although the stored record itself is in order.
  const { ask, requests } = keeperRig(filesRecord(), { onedriveOffered: false });
  expect(await ask()).toEqual({ ok: false, code: 'LOCAL_FILES_NOT_READY' });
  expect(requests).toEqual([]);
});
