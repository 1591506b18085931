/*
 * Signs people in against development services running on this computer, with browse in place of a
 * real browser. All tests share one set of services, opened before the first and closed after the
 * last. computerOf drives the whole account client, while codeFor makes the authorize and token
 * requests by hand, to try single values that the directory must refuse.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type DevelopmentServices, openDevelopmentServices } from '../../development/services.ts';
import { resolveAccountSettings } from '../../src/main/local/account/account-settings.ts';
import { challengeOf } from '../../src/main/local/account/browser/pkce-pair.ts';
import { createVimraAccountClient } from '../../src/main/local/account/client/create-account-client.ts';
import { browse } from '../support/browse.ts';
import { memoryKeyStore } from '../support/memory-key-store.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { transportTo } from '../support/transport-to.ts';

let services: DevelopmentServices;
beforeAll(async () => {
  services = await openDevelopmentServices();
});
afterAll(() => services.close());

type Choice = Readonly<Record<string, string>>;

const NOA = { name: 'Noa Levi', email: 'noa@example.org' };

/** A computer whose person does on each page that opens what comes next. */
async function computerOf(choices: readonly Choice[]) {
  const { account, microsoftOrigin: loginOrigin } = services;
  // A copy, since each opened page takes the next choice off the front; the caller's list stays
  // whole. A page beyond the last choice gets an empty form.
  const left = [...choices];
  return createVimraAccountClient({
    settings: resolveAccountSettings(
      { ...account, doorM: { loginOrigin } },
      { allowLoopbackHttp: true },
    ),
    directory: await temporaryFolder(),
    installationId: '5f0c1a7e-3b2d-4c8f-9a61-7d4e2b0c8f13',
    keyStore: memoryKeyStore(),
    transportTo,
    async openExternal(address) {
      // The first browse fills in the page and yields the address it leads back to; the second
      // goes there, as a browser would, and has to be answered with 200.
      const { location = '' } = await browse(address, { form: left.shift() ?? {} });
      expect((await browse(location)).status).toBe(200);
    },
    appVersion: '0.1.0',
    platform: 'linux',
    registerAs: 'windows',
    network: { isOnline: () => true },
    power: { onSuspend: () => () => {}, onResume: () => () => {} },
    log: () => {},
    onDoorSignedIn: () => {},
  });
}

// Microsoft stands here twice because the person asks for the same way, and the form decides
// whether a personal or a work account comes back.
test.each([
  ['email', 'platform-email'],
  ['google', 'google'],
  ['microsoft', 'microsoft-personal'],
  ['microsoft', 'microsoft-work'],
] as const)('somebody new signs up by %s, at directory and service (%s)', async (way, made) => {
  const person = { way: made, name: 'Omar Haddad', email: `${made}@example.org` };
  // The first page returns login_required, so the sign-in succeeds only if the client then opens a
  // second page, where the new person is filled in.
  const client = await computerOf([{ error: 'login_required' }, person]);
  await client.start();
  const result = await client.signIn({ way });
  expect(result).toMatchObject({ ok: true, signIn: { signupCompletedVia: made } });
  await client.stop();
});

test('the same person is known again, on another computer too', async () => {
  const accounts: string[] = [];
  for (const _ of ['one', 'other']) {
    // Each round has its own folder and key store, so only the services can connect the second
    // sign-in with the first.
    const client = await computerOf([{ way: 'platform-email', ...NOA }]);
    await client.start();
    const result = await client.signIn();
    if (result.ok) accounts.push(result.signIn.accountId);
    await client.stop();
  }
  // Without this count, two failed sign-ins would leave both entries undefined, and the comparison
  // below would pass.
  expect(accounts).toHaveLength(2);
  expect(accounts[0]).toBe(accounts[1]);
});

const VERIFIER = 'v'.repeat(43);

/**
 * Asks for a code with a complete request in which the changes win over the defaults. The exchange
 * it returns reuses that request and can be called repeatedly with the same code.
 */
async function codeFor(changes: Choice = {}) {
  const { authority = '' } = services.account;
  const { scopes, clientId } = resolveAccountSettings(services.account, {
    allowLoopbackHttp: true,
  });
  const asked = {
    client_id: clientId,
    redirect_uri: 'http://localhost:4711',
    response_type: 'code',
    response_mode: 'query',
    scope: scopes.join(' '),
    state: 's',
    nonce: 'n',
    code_challenge: challengeOf(VERIFIER),
    code_challenge_method: 'S256',
    prompt: 'select_account',
    ...changes,
  };
  const page = `${authority}/oauth2/v2.0/authorize?${new URLSearchParams(asked)}`;
  const answer = await browse(page, { form: { way: 'platform-email', ...NOA } });
  // Null means the directory sent the browser nowhere, which is different from being sent back
  // with an error.
  const back = answer.location === undefined ? null : new URL(answer.location).searchParams;
  const exchange = (more: Choice = {}) =>
    browse(`${authority}/oauth2/v2.0/token`, {
      form: {
        grant_type: 'authorization_code',
        client_id: asked.client_id,
        redirect_uri: asked.redirect_uri,
        scope: asked.scope,
        code: back?.get('code') ?? '',
        code_verifier: VERIFIER,
        ...more,
      },
    });
  return { answer, back, exchange };
}

test('a code is good once, and only for the program that proves it asked for it', async () => {
  const { exchange } = await codeFor();
  expect((await exchange()).status).toBe(200);
  expect((await exchange()).status).toBe(400);
  // Each wrong value gets a fresh code. A spent one would be answered with 400 anyway and prove
  // nothing about the value.
  for (const wrong of [
    { code_verifier: 'w'.repeat(43) },
    { redirect_uri: 'http://localhost:4712' },
    { client_id: 'x' },
  ])
    expect((await (await codeFor()).exchange(wrong)).status).toBe(400);
});

test('a browser is sent only to this computer, and only for a complete request', async () => {
  // With an unknown program or return address the answer stays on the page: 400 and no location.
  // Even a path added to the accepted localhost address is refused.
  for (const strange of [
    { redirect_uri: 'https://example.org' },
    { redirect_uri: 'http://localhost:4711/return' },
    { client_id: 'x' },
  ]) {
    const { answer } = await codeFor(strange);
    expect(answer).toMatchObject({ status: 400, location: undefined });
  }
  // Here program and return address are right, so the refusal travels back to that address as an
  // error the program can read.
  for (const incomplete of [
    { code_challenge_method: 'plain' },
    { nonce: '' },
    { scope: 'openid all' },
  ]) {
    const { back } = await codeFor(incomplete);
    expect(back?.get('error')).toBe('invalid_request');
  }
});
