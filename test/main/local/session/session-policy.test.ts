/*
 * Checks the policy of the session that talks to the private host: which certificate it accepts,
 * which requests carry the secret, which other session may join, and which proxy answer counts as
 * direct. A played session records the functions the policy installs, and the tests call those
 * directly. The policy module remembers the session it was applied to, so it is loaded anew for
 * each test, while the keys, the pin and the secret are shared.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import {
  generateCertificateKeyPair,
  issueInstallationCertificate,
  issueSelfSignedCertificate,
  spkiPinOf,
} from '../../../../src/main/local/vault/certificate/installation-certificate.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';
import { memorySession } from '../../../support/memory-session.ts';

// The policy holds for one session of a process, so every test begins a new one.
let policy: typeof import('../../../../src/main/local/session/session-policy.ts');
// Without the reset the import would hand back the module already loaded, and a session applied in
// one test would make the next test fail with LOCAL_SESSION_ALREADY_APPLIED.
beforeEach(async () => {
  vi.resetModules();
  policy = await import('../../../../src/main/local/session/session-policy.ts');
});

const keys = generateCertificateKeyPair();
const pin = spkiPinOf(keys.publicKey);
const requestSecret = Buffer.alloc(32, 7);
const context = { defaultSession: memorySession().session };
const dates = { notBefore: new Date(0), notAfter: new Date(1e12) };

test('trusts the pinned certificate for the private host and no other', () => {
  const { session, installed } = memorySession();
  policy.applyLocalSessionPolicy(session, { pin, requestSecret }, context);
  const judge = (hostname: string, data: string) =>
    installed.judge?.({ hostname, certificate: { data } });
  const ours = issueInstallationCertificate(keys, Date.now());
  const otherKey = issueInstallationCertificate(generateCertificateKeyPair(), Date.now());
  const otherName = issueSelfSignedCertificate({ ...keys, ...dates, host: 'example.org' });
  const wildcard = issueSelfSignedCertificate({ ...keys, ...dates, host: '*.kelvora.internal' });

  expect(judge(LOCAL_HOST, ours)).toBe(true);
  // The first three are real certificates with another key, another name, and a wildcard name. The
  // last two hold no certificate and must give false, not an exception.
  for (const pem of [otherKey, otherName, wildcard, '', 'no certificate']) {
    expect(judge(LOCAL_HOST, pem)).toBe(false);
  }
  expect(judge('example.org', ours)).toBe(false);
  // Changes the first character only, so the pin keeps its length and surely differs: "A…" becomes
  // "B…", and whatever else it starts with becomes "A…". The shortened pin below covers unequal
  // lengths, which must also give false without throwing.
  const otherPin = (pin.startsWith('A') ? 'B' : 'A') + pin.slice(1);
  expect(policy.certificateMatchesPin(ours, otherPin)).toBe(false);
  expect(policy.certificateMatchesPin(ours, pin.slice(0, -1))).toBe(false);
});

// A request without an initiator is accepted for the private host. Port 443 is the default for
// https, so it names the same origin, while 8443 does not. An initiator has to match as an origin:
// with a trailing slash it no longer does.
test.each<[string, string | undefined, boolean]>([
  [`${LOCAL_ORIGIN}/desktop`, undefined, true],
  [`${LOCAL_ORIGIN}:443/desktop`, LOCAL_ORIGIN, true],
  [`wss://${LOCAL_HOST}/ws/`, LOCAL_ORIGIN, true],
  [`${LOCAL_ORIGIN}/`, 'https://example.org', false],
  [`${LOCAL_ORIGIN}/`, 'null', false],
  [`${LOCAL_ORIGIN}/`, `${LOCAL_ORIGIN}/`, false],
  [`${LOCAL_ORIGIN}:8443/`, LOCAL_ORIGIN, false],
  [`https://user@${LOCAL_HOST}/`, LOCAL_ORIGIN, false],
  [`http://${LOCAL_HOST}/`, LOCAL_ORIGIN, false],
  [`https://${LOCAL_HOST}.example.org/`, LOCAL_ORIGIN, false],
  ['not an address', undefined, false],
])('a request to %s from %s carries the secret: %s', (url, initiatorOrigin, carries) => {
  const request = { url, ...(initiatorOrigin && { initiatorOrigin }) };
  expect(policy.localRequestHeaders(request, 'secret')).toEqual({
    'x-kelvora-local-secret': carries ? 'secret' : '',
    'x-kelvora-local-hop': '',
  });
});

test("lets the pages that show files connect to the front, but not before the workspace's own pages", () => {
  const files = memorySession();
  // A refused call leaves nothing behind: the same session is admitted below, once the workspace's
  // own session has its policy.
  expect(() => policy.admitFilePagesToFront(files.session)).toThrow('no session yet');
  const own = memorySession();
  policy.applyLocalSessionPolicy(own.session, { pin, requestSecret }, context);
  policy.admitFilePagesToFront(files.session);
  const request = { url: `${LOCAL_ORIGIN}/file`, method: 'GET', type: 'main-frame' } as const;
  expect(files.installed.headerRule?.(request)).toEqual(own.installed.headerRule?.(request));
  expect(files.installed.judge).toBe(own.installed.judge);
});

test('holds for one dedicated session', () => {
  const own = memorySession().session;
  const apply = (session: typeof own | null, secret: Uint8Array = requestSecret, ownPin = pin) =>
    policy.applyLocalSessionPolicy(session, { pin: ownPin, requestSecret: secret }, context);
  const code = (value: string) => expect.objectContaining({ code: value });

  expect(() => apply(null)).toThrow(code('LOCAL_SESSION_NOT_DEDICATED'));
  expect(() => apply(context.defaultSession)).toThrow(code('LOCAL_SESSION_NOT_DEDICATED'));
  expect(() => apply(own, Buffer.alloc(32))).toThrow('a wiped one is refused');
  expect(() => apply(own, requestSecret, '')).toThrow('A certificate pin is required.');
  // The refused calls above must not have taken the one place, or this call would throw. Applying
  // to the same session again is allowed; another session is not.
  apply(own);
  apply(own);
  expect(() => apply(memorySession().session)).toThrow(code('LOCAL_SESSION_ALREADY_APPLIED'));
});

// The answer is trimmed and compared without regard to case. When the lookup itself fails, the
// result is "unknown" and not direct, although the played proxy would have said DIRECT.
test.each([
  [' direct ', [], true, 'direct'],
  ['PROXY 10.0.0.1:8080', [], false, 'PROXY 10.0.0.1:8080'],
  ['DIRECT', ['resolveProxy'], false, 'unknown'],
])('the proxy decision %j', async (proxy, failing, direct, decision) => {
  const { session } = memorySession({ proxy, failing });
  expect(await policy.localAddressProxyDecision(session)).toEqual({ direct, decision });
});
