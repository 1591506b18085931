/*
 * Checks how resolveAccountSettings turns partial input into full, frozen settings or refuses it.
 * The resolve helper fills in a valid service origin, so a test names just the setting it is
 * about. Accepted input is checked by the addresses derived from it, and refused input by the
 * setting that the error names.
 */
import { expect, test } from 'vitest';
import {
  type AccountSettingsInput,
  resolveAccountSettings,
} from '../../../../src/main/local/account/account-settings.ts';

const serviceOrigin = 'https://accounts.example';
const TENANT = '11111111-2222-4333-8444-555555555555';
const CLIENT = 'aaaaaaaa-bbbb-4ccc-8ddd-eeeeeeeeeeee';
const OTHER = 'ffffffff-bbbb-4ccc-8ddd-eeeeeeeeeeee';

function resolve(input: Partial<AccountSettingsInput>, allowLoopbackHttp = true) {
  // The input is spread last, so a test can replace the service origin as well.
  return resolveAccountSettings({ serviceOrigin, ...input }, { allowLoopbackHttp });
}

test.each([
  ['https://accounts.example', false, true],
  ['https://accounts.example/', true, false],
  ['https://accounts.example/service', true, false],
  ['https://Accounts.example', true, false],
  ['https://accounts.example:443', true, false],
  ['https://me@accounts.example', true, false],
  ['http://127.0.0.1:4711', true, true],
  ['http://127.0.0.1:4711', false, false],
  ['http://localhost:4711', true, false],
  ['http://accounts.example', true, false],
  ['accounts.example', true, false],
  ['', true, false],
])('the service %j (loopback HTTP: %s) is taken: %s', (given, allowLoopbackHttp, taken) => {
  const resolved = () => resolve({ serviceOrigin: given }, allowLoopbackHttp);
  if (taken) expect(resolved().serviceOrigin).toBe(given);
  else expect(resolved).toThrow('"serviceOrigin"');
});

test('without further settings every way but Apple is open, at the pinned addresses', () => {
  const { authority, doorF, doorM, ...settings } = resolve({}, false);
  expect(settings).toMatchObject({ prompt: 'select_account', returnAddressHost: 'localhost' });
  // The authorize address is built on the authority, so the two cannot point at different
  // directories.
  expect(settings.authorizeUrl).toBe(`${authority}/oauth2/v2.0/authorize`);
  expect(doorF).toMatchObject({ google: { way: 'google' }, apple: null });
  expect(doorM).toMatchObject({
    tokenUrl: 'https://login.microsoftonline.com/common/oauth2/v2.0/token',
    scopes: ['openid', 'profile', 'email'],
  });
  // The nested objects are checked as well, because freezing an object in JavaScript does not
  // freeze what it holds.
  expect(Object.isFrozen(settings.scopes) && Object.isFrozen(doorF.google)).toBe(true);
});

test('a development run may sign in at directories on this computer', () => {
  const settings = resolve({
    tenantId: TENANT,
    authorityHost: '127.0.0.1:4712',
    authority: `http://127.0.0.1:4712/${TENANT}`,
    platformIssuer: `https://directory.example/${TENANT}/v2.0`,
    doorM: { loginOrigin: 'http://127.0.0.1:4713' },
  });
  expect(settings.tokenUrl).toBe(`http://127.0.0.1:4712/${TENANT}/oauth2/v2.0/token`);
  // One login origin yields both the host and the full authorize address, with the common path
  // kept.
  expect(settings.doorM).toMatchObject({
    authorityHost: '127.0.0.1:4713',
    authorizeUrl: 'http://127.0.0.1:4713/common/oauth2/v2.0/authorize',
  });
});

test('an empty client turns a way off', () => {
  // An empty string is a choice and differs from leaving the setting out, which keeps the default.
  const { doorF, doorM } = resolve({
    doorF: { google: '', apple: CLIENT },
    doorM: { clientId: '' },
  });
  expect(doorF).toMatchObject({ google: null, apple: { clientId: CLIENT } });
  expect(doorM).toBeNull();
});

const openid = ['openid', 'profile'];
const session = 'api://x/session.start';

// Each row breaks one rule and expects the name of the setting at fault. The tenant has no letters
// to capitalise, so its first 1 is replaced by an A. A base backoff of 10,000 ms above a cap of
// 5,000 ms concerns two fields, so the error names timing as a whole. A client id used for two
// ways is refused at the later one, as with google and apple.
test.each<[string, object]>([
  ['tenantId', { tenantId: TENANT.toUpperCase().replace('1', 'A') }],
  ['clientId', { clientId: 'me' }],
  ['authorityHost', { authorityHost: 'Sign-in.example' }],
  ['authority', { authorityHost: 'sign-in.example' }],
  ['authority', { authority: `https://sign-in.example/${TENANT}/` }],
  ['platformIssuer', { platformIssuer: 'https://sign-in.example/v2.0' }],
  ['platformIssuer', { platformIssuer: `http://127.0.0.1:4712/${TENANT}` }],
  ['scopes', { scopes: openid }],
  ['scopes', { scopes: ['openid', session] }],
  ['scopes', { scopes: [...openid, session, 'a b'] }],
  ['scopes', { scopes: [...openid, ...Array.from({ length: 9 }, () => session)] }],
  ['returnAddressHost', { returnAddressHost: '::1' }],
  ['prompt', { prompt: 'none' }],
  ['timing.patience', { timing: { patience: 1 } }],
  ['timing.signInTimeoutMs', { timing: { signInTimeoutMs: 4_999 } }],
  ['timing.requestTimeoutMs', { timing: { requestTimeoutMs: Number.NaN } }],
  ['timing', { timing: { backoffBaseMs: 10_000, backoffCapMs: 5_000 } }],
  ['doorF', { doorF: { microsoft: CLIENT } }],
  ['doorF.google', { clientId: CLIENT, doorF: { google: CLIENT } }],
  ['doorF.apple', { doorF: { google: CLIENT, apple: CLIENT } }],
  ['doorM', { doorM: { tenant: TENANT } }],
  ['doorM.clientId', { doorF: { google: CLIENT }, doorM: { clientId: CLIENT } }],
  ['doorM.loginOrigin', { doorM: { clientId: OTHER, loginOrigin: 'https://login.example' } }],
  ['doorM.loginOrigin', { doorM: { loginOrigin: 'http://127.0.0.1:4713/' } }],
])('refuses %s out of form and never tells its value: %j', (setting, input) => {
  expect(() => resolve(input)).toThrow(
    `The Vimra account setting "${setting}" is missing or not in the expected form.`,
  );
});
