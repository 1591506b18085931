/*
 * Takes a running backend through the life of a local account: first sign-in, checks on signed
 * statements, reconnecting, proofs, locks and malformed requests. A sign-in first asks the backend
 * for a challenge, has the test service sign a statement over it, and sends that back with a
 * purpose. With nobody bound the result is pending until it is confirmed; afterwards the purpose
 * decides the answer. Each test gets its own backend and service, and backend.engine lets it look
 * at what is kept or make keeping fail.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { SignInPurpose } from '../../../src/shared/contracts/account-messages.ts';
import { ACCOUNT, accountService, DEVICE } from './account-service.ts';
import { runningBackend } from './running-backend.ts';

let backend: Awaited<ReturnType<typeof runningBackend>>;
let service: Awaited<ReturnType<typeof accountService>>;
beforeEach(async () => {
  backend = await runningBackend();
  service = await accountService();
});
afterEach(async () => {
  await backend.close();
  await service.close();
});

/**
 * Uses service as a type alone, so it doesn't matter that the variable gets its value later, in
 * beforeEach.
 */
type Asked = Parameters<typeof service.statement>[0];

/**
 * Fetches a new challenge on each call, so that a refusal comes from the changed claims or header
 * and not from a challenge used before.
 */
async function signIn(purpose: SignInPurpose, claims: object = {}, header: object = {}) {
  const asked = (await backend.ask('challenge', {})) as unknown as Asked;
  const statement = service.statement(asked, claims, header);
  return backend.ask('sign-in', { statement, issuer: service.issuer, loopbackHttp: true, purpose });
}

/**
 * Does both steps of a first sign-in. The confirmation also opens a session, which the counts of
 * revoked sessions below include.
 */
async function bind() {
  const { pendingId } = await signIn('sign-in');
  return backend.ask('confirm', { pendingId: String(pendingId), language: 'he' });
}

const session = {
  token: expect.stringMatching(/^[\w-]+\.[\w-]+\.[\w-]+$/),
  expiresAt: expect.any(String),
};
const refusal = (code: string) => ({ ok: false, code });

describe('the first sign-in', () => {
  test('creates the person only once they said yes', async () => {
    const pending = await signIn('sign-in');
    const pendingId = String(pending.pendingId);
    expect(pending).toEqual({
      ok: true,
      outcome: 'pending',
      pendingId: expect.stringMatching(/^[\w-]{43}$/),
      accountId: ACCOUNT,
      deviceId: DEVICE,
      expiresInSeconds: 600,
    });
    // The pending sign-in must leave no trace: the status still names nobody, and there is no one
    // to unlock.
    expect(await backend.ask('status', {})).toEqual({ ok: true, person: 'none' });
    expect(await backend.ask('unlock', { method: 'pin' })).toEqual(
      refusal('LOCAL_ACCOUNT_NO_PERSON'),
    );

    expect(await backend.ask('confirm', { pendingId, language: 'he' })).toEqual({
      ok: true,
      outcome: 'created',
      accountId: ACCOUNT,
      deviceId: DEVICE,
      previousDeviceId: null,
      session,
    });
    expect(backend.engine.person).toMatchObject({ accountId: ACCOUNT, language: 'he' });
    const bound = { ok: true, person: 'bound', accountId: ACCOUNT, issuer: service.issuer };
    expect(await backend.ask('status', {})).toEqual(bound);
    // The same status after a restart shows that the person was kept and not just held in memory.
    await backend.restart();
    expect(await backend.ask('status', {})).toEqual(bound);
  });

  // Both ends discard the pending sign-in, so its id is refused afterwards just like an invalid
  // one.
  test.each(['cancel', 'lock'] as const)('is gone after a %s', async end => {
    const pendingId = String((await signIn('sign-in')).pendingId);
    if (end === 'cancel') await backend.ask('cancel', { pendingId });
    else await backend.ask('lock', { reason: 'idle' });
    expect(await backend.ask('confirm', { pendingId, language: null })).toEqual(
      refusal('LOCAL_ACCOUNT_CONFIRMATION_INVALID'),
    );
  });

  test('that cannot be kept makes nobody', async () => {
    const pendingId = String((await signIn('sign-in')).pendingId);
    // Makes keeping fail at the moment of the confirmation. The person must not exist then, not
    // even in memory, which the status below checks.
    backend.engine.failing = true;
    expect(await backend.ask('confirm', { pendingId, language: null })).toEqual(
      refusal('LOCAL_ACCOUNT_FAILED'),
    );
    expect(await backend.ask('status', {})).toEqual({ ok: true, person: 'none' });
  });
});

describe('a statement', () => {
  const iat = Math.floor(Date.now() / 1000);
  // Each row spoils one thing in an otherwise valid statement. The lifetime row, for example, asks
  // for 61 seconds where the service's default is 60. All rows get the same code, so the answer
  // doesn't tell which check failed.
  test.each<[string, object, object?]>([
    ['for another application', { aud: 'sagemoor' }],
    ['of another service', { iss: 'https://account.example' }],
    ['for another challenge', { nonce: 'A'.repeat(43) }],
    ['for another window', { cnf: { jkt: 'A'.repeat(43) } }],
    ['without its challenge', { nonce: undefined }],
    ['with a claim nobody knows', { admin: true }],
    ['that lives too long', { iat, exp: iat + 61 }],
    ['without a signature', {}, { alg: 'none' }],
    ['under a key the service does not have', {}, { kid: 'k2' }],
  ])('%s is refused', async (_, claims, header) => {
    expect(await signIn('sign-in', claims, header)).toEqual(
      refusal('LOCAL_ACCOUNT_STATEMENT_REFUSED'),
    );
  });

  test('counts once, and only as it was signed', async () => {
    const asked = (await backend.ask('challenge', {})) as unknown as Asked;
    // Head and signature come from one statement and the body from another for the same challenge,
    // differing in its account. Both bodies were truly signed, but this signature doesn't cover
    // the second one.
    const [head, , signature] = service.statement(asked).split('.');
    const [, otherBody] = service.statement(asked, { sub: randomUUID() }).split('.');
    const send = (statement: string) =>
      backend.ask('sign-in', {
        statement,
        issuer: service.issuer,
        loopbackHttp: true,
        purpose: 'sign-in',
      });
    const refused = refusal('LOCAL_ACCOUNT_STATEMENT_REFUSED');
    expect(await send(`${head}.${otherBody}.${signature}`)).toEqual(refused);
    // This statement is valid by itself. It is refused because the forged attempt before it has
    // already used up the challenge.
    expect(await send(service.statement(asked))).toEqual(refused);
  });

  test.each([
    ['a service that is away', 'http://127.0.0.1:9', true, 'LOCAL_ACCOUNT_KEYS_UNAVAILABLE'],
    [
      'plain HTTP that is not allowed',
      'http://127.0.0.1:9',
      false,
      'LOCAL_ACCOUNT_REQUEST_INVALID',
    ],
    ['plain HTTP to elsewhere', 'http://10.0.0.1', true, 'LOCAL_ACCOUNT_REQUEST_INVALID'],
    ['an address with a path', 'https://a.example/x', true, 'LOCAL_ACCOUNT_REQUEST_INVALID'],
  ])('from %s', async (_, issuer, loopbackHttp, code) => {
    const asked = (await backend.ask('challenge', {})) as unknown as Asked;
    // The statement names the same issuer as the request, so the two agree and the address itself
    // decides the answer. Loopback over plain HTTP gets as far as fetching keys only when
    // loopbackHttp is true; the other addresses are refused as requests even with it.
    const statement = service.statement(asked, { iss: issuer });
    const purpose = 'sign-in';
    expect(await backend.ask('sign-in', { statement, issuer, loopbackHttp, purpose })).toEqual(
      refusal(code),
    );
  });
});

describe('the bound account', () => {
  // Runs after the outer beforeEach, which has by then started the backend and the service that
  // bind needs.
  beforeEach(bind);

  // A plain sign-in is refused once an account is bound. A proof for the PIN needs a recent
  // auth_time: 301 seconds ago is too old, and a missing time counts as stale too.
  test.each<[SignInPurpose, object, object]>([
    ['sign-in', {}, refusal('LOCAL_ACCOUNT_PURPOSE_REFUSED')],
    ['reconnect', { sub: randomUUID() }, refusal('LOCAL_ACCOUNT_OTHER_ACCOUNT')],
    ['pin-proof', { auth_time: iatBefore(301) }, refusal('LOCAL_ACCOUNT_PROOF_STALE')],
    ['pin-proof', { auth_time: undefined }, refusal('LOCAL_ACCOUNT_PROOF_STALE')],
    ['pin-proof', {}, { ok: true, outcome: 'signed-in', previousDeviceId: null, session }],
    ['reconnect', {}, { ok: true, outcome: 'reconnected', previousDeviceId: null }],
  ])('with the purpose %s and %j', async (purpose, claims, answer) => {
    expect(await signIn(purpose, claims)).toMatchObject(answer);
  });

  // bind registered DEVICE, so the first reconnect under a new id names DEVICE as the earlier one.
  // By the second reconnect the new id is the registered one, and nothing earlier is left to name.
  test('names the earlier registration of this computer once', async () => {
    const deviceId = randomUUID();
    expect(await signIn('reconnect', { deviceId })).toEqual({
      ok: true,
      outcome: 'reconnected',
      accountId: ACCOUNT,
      deviceId,
      previousDeviceId: DEVICE,
    });
    expect(await signIn('reconnect', { deviceId })).toMatchObject({ previousDeviceId: null });
  });

  test('a lock ends every session, and says so only when that is kept', async () => {
    await backend.ask('unlock', { method: 'recovery-key' });
    backend.engine.failing = true;
    expect(await backend.ask('lock', { reason: 'sleep' })).toEqual(refusal('LOCAL_ACCOUNT_FAILED'));
    backend.engine.failing = false;
    await backend.restart();
    // The failed lock left both sessions in what is kept, one from the confirmation and one from
    // the unlock. After the restart they are found again and revoked, hence 2, and then 0.
    expect(await backend.ask('lock', { reason: 'sleep' })).toEqual({ ok: true, revoked: 2 });
    expect(await backend.ask('lock', { reason: 'sleep' })).toEqual({ ok: true, revoked: 0 });
  });

  test('a lock that overtakes an unlock leaves no session', async () => {
    // Neither request is awaited before the other is sent, so the lock arrives while the unlock is
    // under way. The unlock has to notice this and give up its session.
    const unlocking = backend.ask('unlock', { method: 'pin' });
    const locking = backend.ask('lock', { reason: 'request' });
    expect(await unlocking).toEqual(refusal('LOCAL_ACCOUNT_LOCKED_MEANWHILE'));
    expect(await locking).toEqual({ ok: true, revoked: 2 });
    expect(backend.engine.person).toMatchObject({ sessions: [] });
  });
});

test('requests of another form are refused, other types belong to others', async () => {
  const request = { type: 'kelvora-local/account', id: 1, op: 'unlock' };
  const invalid = {
    type: 'kelvora-local/account-answer',
    id: 1,
    ...refusal('LOCAL_ACCOUNT_REQUEST_INVALID'),
  };
  expect(await backend.tell({ ...request, method: 'finger' })).toEqual(invalid);
  // Every plain object inherits a toString, so looking the operation up by name alone would find a
  // function here.
  expect(await backend.tell({ ...request, op: 'toString' })).toEqual(invalid);
  const unheard = backend.tell({ type: 'kelvora-local/mail-ask', id: 2 });
  const heard = backend.ask('status', {});
  // The foreign message was sent first, so an answer to it would be likely to win the race. The
  // status winning shows that it was left alone.
  expect(await Promise.race([unheard, heard])).toEqual({ ok: true, person: 'none' });
});

/**
 * A function declaration is hoisted, so the table of cases above can call it while the tests are
 * still being collected.
 */
function iatBefore(seconds: number): number {
  return Math.floor(Date.now() / 1000) - seconds;
}
