/*
 * Joins the session policy with the front that serves the workspace. The policy puts its hooks
 * into a memory session, and `load` sends what they return over a TLS connection to the front, so
 * both sides have to agree on certificate and secret.
 */
import { expect, test } from 'vitest';
import { applyLocalSessionPolicy } from '../../../../src/main/local/session/session-policy.ts';
import { spkiPinOf } from '../../../../src/main/local/vault/certificate/installation-certificate.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';
import { memorySession } from '../../../support/memory-session.ts';
import { frontRig, MATERIAL, requestHead, textOf } from '../front/front-rig.ts';

test('the workspace reaches its programs, and no other page in the same session does', async () => {
  const { connect, front, pages } = await frontRig();
  const { session, installed } = memorySession();
  const { requestSecret, publicKey } = MATERIAL;
  const defaultSession = memorySession().session;
  applyLocalSessionPolicy(
    session,
    { pin: spkiPinOf(publicKey), requestSecret },
    { defaultSession },
  );

  /** What the engine does with the session's hooks for one request. */
  async function load(url: string, initiatorOrigin?: string): Promise<string> {
    // The socket itself takes any certificate, because the session's own check judges it below by
    // the pin.
    const socket = await connect({ rejectUnauthorized: false });
    const data = socket.getPeerX509Certificate()?.toString() ?? '';
    expect(installed.judge?.({ hostname: LOCAL_HOST, certificate: { data } })).toBe(true);
    const headers = installed.headerRule?.({
      url,
      method: 'GET',
      type: 'other',
      ...(initiatorOrigin && { initiatorOrigin }),
    });
    const { pathname } = new URL(url);
    // Both headers start as null, so they carry a value only if the header rule gave one.
    const secret = { 'x-kelvora-local-secret': null, 'sec-fetch-site': null, ...headers };
    socket.write(requestHead(`GET ${pathname} HTTP/1.1`, secret));
    return (await textOf(socket)).split('\r\n')[0] ?? '';
  }

  expect(await load(`${LOCAL_ORIGIN}/desktop`)).toBe('HTTP/1.1 200 OK');
  expect(await load(`${LOCAL_ORIGIN}/a.js`, LOCAL_ORIGIN)).toBe('HTTP/1.1 200 OK');
  expect(await load(`${LOCAL_ORIGIN}/stolen`, 'https://example.org')).toBe(
    'HTTP/1.1 403 Forbidden',
  );
  // The third request never reached a page: without the secret the front turned it away and
  // counted it once.
  expect(pages.seen).toEqual(['GET /desktop', 'GET /a.js']);
  expect(front.counters()).toEqual({ 'refused:secret': 1 });
});
