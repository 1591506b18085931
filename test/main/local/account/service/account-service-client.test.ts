/*
 * Drives the account service client against a running service, from the first sign-in to deletion,
 * and checks what each step allows or refuses. accountServiceForTest starts a service with
 * optional rules, clock and storage file; computer gives it a client and a device key, and
 * signedIn starts a session whose token the later calls pass along with that key. answered unwraps
 * a success or throws, while refused builds the expected refusal. Tests change the service midway
 * through rig.service.command, and many steps rely on the state left by the one before, so their
 * order matters.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readStatement } from '../../../../../programs/backend/account/statement.ts';
import { statementKeys } from '../../../../../programs/backend/account/statement-keys.ts';
import type { ServiceOutcome } from '../../../../../src/main/local/account/service/account-service.ts';
import { createAccountServiceClient } from '../../../../../src/main/local/account/service/account-service-client.ts';
import {
  buildDeviceProof,
  type ProvedRequest,
} from '../../../../../src/main/local/account/service/device-proof.ts';
import { LOCAL_LEGAL_DOCUMENTS } from '../../../../../src/main/local/documents/legal-documents.ts';
import { listenerList } from '../../../../../src/shared/listeners.ts';
import { fieldsOf } from '../../../../../src/shared/strict-read.ts';
import { systemClock } from '../../../../../src/shared/timers.ts';
import {
  ADA,
  accountServiceForTest,
  GRACE,
  newDeviceKey,
} from '../../../../support/account-service.ts';
import { manualClock } from '../../../../support/manual-clock.ts';
import { temporaryFolder } from '../../../../support/temporary-folder.ts';
import { keysAnswer, transportTo } from '../../../../support/transport-to.ts';

const DEVICE = { name: "Ada's laptop", platform: 'windows', appVersion: '0.1.0' } as const;
const ALAN = {
  ...ADA,
  subject: 'b4a7e2d9-1c3f-4086-9e5b-7f2d8c6a0b13',
  way: 'microsoft-work',
} as const;
const JKT = 'w'.repeat(43);

type Rig = Awaited<ReturnType<typeof accountServiceForTest>>;

/** A computer with its own key and client. */
function computer({ service: { origin } }: Rig, now = Date.now) {
  // The transport may reach this one service alone. The same now goes to the transport and to the
  // client's clock, so a computer with a wrong time is wrong in both.
  const transport = transportTo([origin], now);
  const client = createAccountServiceClient({
    origin,
    transport,
    timeoutMs: 20_000,
    clock: { ...systemClock, now },
  });
  // Each call makes a new key, so two computers on one rig count as two devices.
  return { key: newDeviceKey(), client };
}

/**
 * When the service runs on a manual clock, pass that clock's now here too, or the two sides
 * disagree about the time.
 */
async function signedIn(rig: Rig, person = ADA, now = Date.now) {
  const { key, client } = computer(rig, now);
  const session = answered(await client.startSession(key, rig.signIn(person, key), DEVICE));
  return { key, client, session, token: session.sessionToken };
}

function answered<Value>(outcome: ServiceOutcome<Value>): Value {
  // The outcome goes into the message, so a step that fails unexpectedly shows its refusal code or
  // failure reason.
  if (!outcome.ok) throw new Error(`Not answered: ${JSON.stringify(outcome)}`);
  return outcome.value;
}

/**
 * Compared with toMatchObject, so an outcome may carry further fields, such as a retry time, and
 * still match.
 */
const refused = (code: string) => ({ ok: false, kind: 'refused', code });

test('the life of an account on one computer', async () => {
  const rig = await accountServiceForTest();
  const { key, client, session, token } = await signedIn(rig);
  const { accountId, deviceId } = session;
  expect(session).toMatchObject({ provisional: true, signupCompletedVia: 'platform-email' });

  const window = { accountId, deviceId, windowJkt: JKT, requestId: 'r'.repeat(43) };
  // The audience is needed to issue a statement but is no part of window, which is what the reader
  // checks the statement against.
  const workspace = { ...window, audience: 'vimra-local' };
  const issued = answered(await client.issueStatement(key, token, workspace));
  expect(issued.person?.email?.asText()).toBe(ADA.email);
  const heard = listenerList<[unknown]>();
  // The key lookup asks by message and hears by listener. Here post fetches the service's keys and
  // heard.tell passes them to the listener added through onMessage, which closes the circle
  // without a real message channel.
  const keyOfIssuer = statementKeys({
    post: ask => void keysAnswer(fieldsOf(ask)).then(heard.tell),
    onMessage: heard.add,
  });
  const keyOf = (kid: string) => keyOfIssuer(client.origin, kid);
  expect(await readStatement(issued.statement, client.origin, window, keyOf)).toMatchObject({
    accountId,
    deviceId,
  });
  // The same request is made twice around confirmDevice: a provisional account is refused a
  // statement for this audience, though the earlier one was issued, and a confirmed account gets
  // it.
  const partner = { ...window, audience: 'sagemoor', requestId: null };
  expect(await client.issueStatement(key, token, partner)).toMatchObject(
    refused('account-not-confirmed'),
  );
  expect(answered(await client.confirmDevice(key, token, deviceId))).toBe(true);
  expect(answered(await client.issueStatement(key, token, partner)).authTime).toBeUndefined();

  // A name outside ASCII has to survive the request body, the proof over that body and the
  // service's own check, and come back unchanged in the list.
  expect(answered(await client.renameDevice(key, token, deviceId, 'מחשב'))).toBe(true);
  const { devices, maxDevices } = answered(await client.listDevices(key, token));
  expect(devices).toMatchObject([{ deviceId, name: 'מחשב', current: true }]);
  expect(maxDevices).toBe(5);

  // The version is read from the local documents, so publishing a new one does not break this
  // test.
  const { version } = LOCAL_LEGAL_DOCUMENTS.documents.terms;
  expect(answered(await client.acceptDocument(key, token, 'terms', version))).toBe(true);
  expect(await client.acceptDocument(key, token, 'terms', 'never')).toMatchObject(
    refused('document-not-published'),
  );

  const waiting = answered(await client.deleteAccount(key, token));
  // Asking again returns the same waiting state, so a repeated request cannot move the due time.
  expect(answered(await client.deleteAccount(key, token))).toEqual(waiting);
  // The account stays readable while its deletion waits. The && is there to narrow the type: in
  // any other state it would yield false, and the comparison would fail.
  expect(answered(await client.readAccount(key, token))).toMatchObject({
    email: ADA.email,
    documents: [{ document: 'terms', version }],
    deletion: { dueAt: waiting.state === 'waiting' && waiting.dueAt },
  });
  const kept = await client.keepAccount(key, token, deviceId, null);
  expect(answered(kept)).toEqual({ kept: true, removed: false });

  const copy = answered(await client.exportAccount(key, token));
  expect(copy.accountId).toBe(accountId);
  expect(JSON.parse(copy.text)).toMatchObject({ account: { email: ADA.email } });

  // Ending the session also ends its renewal handle, as the two refusals below show, so this has
  // to come last.
  expect(answered(await client.endSession(key, token))).toBe(true);
  expect(await client.readAccount(key, token)).toMatchObject(refused('session-refused'));
  expect(await client.renewSession(key, session.renewalHandle)).toMatchObject(
    refused('renewal-refused'),
  );
});

test('a stolen sign-in, handle or session is worth nothing with another key', async () => {
  const rig = await accountServiceForTest();
  const { client, session, token } = await signedIn(rig);
  const thief = newDeviceKey();
  // The sign-in was made for one new key and is presented with another. The client is the same in
  // all three attempts, so the key is what causes the refusals.
  const signIn = rig.signIn(GRACE, newDeviceKey());
  expect(await client.startSession(thief, signIn, DEVICE)).toMatchObject(
    refused('sign-in-refused'),
  );
  expect(await client.renewSession(thief, session.renewalHandle)).toMatchObject(
    refused('renewal-refused'),
  );
  expect(await client.readAccount(thief, token)).toMatchObject(refused('session-refused'));
});

test('the service takes a proof once, and for its own request alone', async () => {
  const { key, client, session, token } = await signedIn(await accountServiceForTest());
  const url = `${client.origin}/v1/devices/${session.deviceId}`;
  const body = Buffer.from('{"name":"Desk"}');
  // This request carries no proof and its status does not matter; it is made for the nonce that
  // the service puts in the answer's header.
  const { headers } = await fetch(url);
  const right = {
    method: 'PATCH',
    url,
    body,
    nonce: headers.get('dpop-nonce'),
    sessionToken: token,
    nowSeconds: Math.floor(Date.now() / 1000),
  };
  // Goes around the client, which would build a proof of its own. The request stays the same each
  // time, and only the proof varies.
  const send = async (dpop: string) => {
    const authorization = `DPoP ${token}`;
    const type = { 'content-type': 'application/json' };
    const answer = await fetch(url, {
      method: 'PATCH',
      headers: { dpop, authorization, ...type },
      body,
    });
    return answer.json();
  };
  // Each entry changes one field of an otherwise right proof: the method, the address, the body, a
  // session left out, another session, and a time 120 seconds back. As the request itself does not
  // change, each one is a mismatch that the service must notice.
  const spoils: readonly Partial<ProvedRequest>[] = [
    { method: 'DELETE' },
    { url: client.origin },
    { body: Buffer.from('{"name":"Door"}') },
    { sessionToken: null },
    { sessionToken: `ses_${JKT}` },
    { nowSeconds: right.nowSeconds - 120 },
  ];
  for (const spoil of spoils) {
    const answer = await send(buildDeviceProof(key, { ...right, ...spoil }));
    expect(answer, JSON.stringify(spoil)).toEqual({ code: 'proof-refused' });
  }
  // A wrong nonce has a code of its own, because the sender can recover from it by taking a
  // current nonce and proving again.
  expect(await send(buildDeviceProof(key, { ...right, nonce: 'guessed' }))).toEqual({
    code: 'use-dpop-nonce',
  });
  // The proof works although many refused ones used the same nonce before it, so refusals do not
  // spend the nonce. Sent a second time, byte for byte the same, it is refused as already used.
  const proof = buildDeviceProof(key, right);
  expect(await send(proof)).toEqual({ renamed: true });
  expect(await send(proof)).toEqual({ code: 'proof-refused' });
});

test('a renewal whose answer was lost may be asked again, but not for long', async () => {
  const clock = manualClock();
  const rig = await accountServiceForTest({ now: clock.now });
  const { key, client, session } = await signedIn(rig, ADA, clock.now);
  // The service carries out the renewal but its answer is lost, so the client can say only that
  // the request was sent, not whether it worked.
  rig.service.command({ do: 'lose-answer', route: 'renewSession' });
  expect(await client.renewSession(key, session.renewalHandle)).toMatchObject({
    kind: 'failed',
    reason: 'connection-lost',
    sent: true,
  });

  // Within the repeat window the old handle is accepted once more and leads to a working session
  // of the same account.
  const next = answered(await client.renewSession(key, session.renewalHandle));
  expect(answered(await client.readAccount(key, next.sessionToken)).accountId).toBe(
    session.accountId,
  );
  // One second past the window, in milliseconds for the clock. From here on the old handle counts
  // as copied.
  await clock.advance((session.renewalRepeatSeconds + 1) * 1000);
  expect(await client.renewSession(key, session.renewalHandle)).toMatchObject(
    refused('renewal-refused'),
  );
  // A handle that was copied ends the whole chain.
  expect(await client.renewSession(key, next.renewalHandle)).toMatchObject(
    refused('renewal-refused'),
  );
});

test('a full account takes a new computer in the place of an old one, which learns of it', async () => {
  // With room for one device and a day that counts as recent, the first computer both fills the
  // account and cannot be replaced yet.
  const rig = await accountServiceForTest({ rules: { maxDevices: 1, recentHours: 24 } });
  const old = await signedIn(rig);
  const { key, client } = computer(rig);
  const signIn = rig.signIn(ADA, key);
  expect(await client.startSession(key, signIn, DEVICE)).toMatchObject(
    refused('device-limit-reached'),
  );
  // The refused computer has no session, so it asks with the access token of its sign-in.
  const [only] = answered(await client.listRecoveryDevices(key, signIn.accessToken));
  expect(only).toMatchObject({ deviceId: old.session.deviceId, removable: false });
  // The same sign-in serves the refused start, the refused way back and the one that succeeds, so
  // a refusal must not use it up.
  const wayBack = () => client.recoverySession(key, signIn, DEVICE, old.session.deviceId);
  expect(await wayBack()).toMatchObject(refused('device-recently-active'));

  // Zero hours ends the recent period at once, without moving a clock.
  rig.service.command({ do: 'set-rules', rules: { recentHours: 0 } });
  const started = answered(await wayBack());
  // The old computer is told that it was removed, both for its session and for its handle, and not
  // merely that they are invalid.
  expect(await old.client.readAccount(old.key, old.token)).toMatchObject(refused('device-removed'));
  expect(await old.client.renewSession(old.key, old.session.renewalHandle)).toMatchObject(
    refused('device-removed'),
  );
  // Not even that the old one had once been added.
  expect(answered(await client.listNotices(key, started.sessionToken))).toEqual([]);
});

test('Microsoft signs in with a nonce for this key, and with an invitation where one is asked', async () => {
  const rig = await accountServiceForTest({ rules: { invitationCodes: ['welcome'] } });
  const { key, client } = computer(rig);
  // The nonce must be fetched first, since it goes into the identity token and ties that token to
  // the key it was issued for.
  const { nonce } = answered(await client.issueSignInNonce(key));
  const idToken = rig.microsoftSignIn(ALAN, nonce);
  const start = (code?: string, by = key) =>
    client.startMicrosoftSession(by, idToken, DEVICE, code);

  // Token and invitation are both right here; the key alone is wrong.
  expect(await start('welcome', newDeviceKey())).toMatchObject(refused('sign-in-refused'));
  expect(await client.listMicrosoftRecoveryDevices(key, idToken)).toMatchObject(
    refused('not-found'),
  );
  // A missing code and a wrong one have separate refusals. Neither spends the nonce, as the same
  // token succeeds in the third attempt.
  expect(await start()).toMatchObject(refused('signup-code-required'));
  expect(await start('guess')).toMatchObject(refused('signup-code-refused'));
  expect(answered(await start('welcome')).signupCompletedVia).toBe('microsoft-work');
  // The nonce is spent, and so is whatever else Microsoft signs for it.
  const more = rig.microsoftSignIn(ALAN, nonce);
  expect(await client.startMicrosoftSession(key, more, DEVICE)).toMatchObject(
    refused('sign-in-refused'),
  );

  rig.service.command({ do: 'set-rules', rules: { microsoftOffered: false } });
  expect(await client.issueSignInNonce(key)).toMatchObject(refused('not-found'));
});

test('a suspended account can still be ended, by the computer alone', async () => {
  // With no days to wait, a deletion is carried out at once and answers deleted instead of
  // waiting.
  const rig = await accountServiceForTest({ rules: { deletionWaitDays: 0 } });
  const { key, client, session, token } = await signedIn(rig);
  // This call takes the key and no session token, because a suspended account refuses its
  // sessions. For an account that is not suspended it is no way round the ordinary deletion.
  expect(await client.deleteAccountByDevice(key)).toMatchObject(refused('account-not-suspended'));
  rig.service.command({ do: 'suspend', account: ADA.email });
  expect(await client.readAccount(key, token)).toMatchObject(refused('account-suspended'));
  expect(answered(await client.deleteAccountByDevice(key))).toEqual({ state: 'deleted' });
  // The key is still recognised after the deletion, so the computer learns that the account is
  // gone.
  expect(await client.deleteAccountByDevice(key)).toMatchObject(refused('account-deleted'));
  expect(await client.renewSession(key, session.renewalHandle)).toMatchObject(
    refused('account-deleted'),
  );
});

test('a removal goes only downwards in time, and asks for a fresh sign-in where the owner does', async () => {
  const clock = manualClock();
  const rig = await accountServiceForTest({ now: clock.now, rules: { freshSignInRequired: true } });
  const first = await signedIn(rig, ADA, clock.now);
  // After this hour the first session is no longer accepted, and the second computer signs in
  // later than the first. Both facts are used below.
  await clock.advance(3_600_000);
  const second = await signedIn(rig, ADA, clock.now);
  expect(
    await first.client.removeDevice(first.key, first.token, second.session.deviceId),
  ).toMatchObject(refused('session-refused'));
  // Renewal gives the first computer a valid session again but does not make its sign-in any
  // newer, so it still may not remove the later one.
  const renewed = answered(await first.client.renewSession(first.key, first.session.renewalHandle));
  const byFirst = (id: string) => first.client.removeDevice(first.key, renewed.sessionToken, id);
  expect(await byFirst(second.session.deviceId)).toMatchObject(refused('device-signed-in-later'));

  // Now the second computer's sign-in is too old for a removal, while its session still holds: the
  // refusal asks for a fresh sign-in and does not reject the session.
  await clock.advance(700_000);
  const { key, client, token } = second;
  const bySecond = () => client.removeDevice(key, token, first.session.deviceId);
  expect(await bySecond()).toMatchObject(refused('fresh-sign-in-required'));
  // Signing in again with the same key keeps the same device and only refreshes the sign-in.
  const fresh = answered(await client.startSession(key, rig.signIn(ADA, key), DEVICE));
  expect(fresh.deviceId).toBe(second.session.deviceId);
  const removed = await client.removeDevice(key, fresh.sessionToken, first.session.deviceId);
  expect(answered(removed)).toBe(true);
});

test('a computer whose clock is wrong is heard all the same, also when it goes wrong later', async () => {
  const rig = await accountServiceForTest();
  // The computer runs 86,400,000 milliseconds, one day, behind. The first call must succeed all
  // the same, so the client has to learn the service's time from its answers.
  const { key, client } = computer(rig, () => Date.now() - 86_400_000);
  answered(await client.issueSignInNonce(key));
  // Moving the service two hours ahead makes what the client has learned wrong too, so the next
  // call shows that it learns again.
  rig.service.command({ do: 'set-clock', offsetSeconds: 7200 });
  const { issuedAtSeconds } = answered(await client.issueSignInNonce(key));
  // serviceTimeMs has to follow the service and not the local clock: a client that kept its first
  // correction would be 7200 seconds off, far over the 60 allowed.
  expect(Math.abs(client.serviceTimeMs() / 1000 - issuedAtSeconds)).toBeLessThan(60);
});

test('accounts outlive the service', async () => {
  const file = join(await temporaryFolder(), 'accounts.json');
  const rig = await accountServiceForTest({ file });
  const { key, session } = await signedIn(rig);
  // Closed before the next service opens the same file, so the two never hold it together.
  await rig.service.close();
  const again = await accountServiceForTest({ file });
  // A new client for the new service. Its own key is ignored, because the renewal handle belongs
  // to the key from before.
  const { client } = computer(again);
  const renewed = answered(await client.renewSession(key, session.renewalHandle));
  expect(answered(await client.readAccount(key, renewed.sessionToken)).email).toBe(ADA.email);
});

test('a developer has the service refuse, fall silent or lose an answer by a posted word', async () => {
  const rig = await accountServiceForTest();
  const { key, client, token } = await signedIn(rig);
  const post = (command: object, type = 'application/json') =>
    fetch(`${client.origin}/development`, {
      method: 'POST',
      headers: { 'content-type': type },
      body: JSON.stringify(command),
    }).then(({ status }) => status);

  const refuse = { do: 'refuse', route: 'readAccount', code: 'rate-limited', retryAfterSeconds: 9 };
  expect(await post(refuse)).toBe(200);
  expect(await client.readAccount(key, token)).toMatchObject({
    ...refused('rate-limited'),
    retryAfterSeconds: 9,
  });
  // The posted refusal held for one call; the next read succeeds without any reset.
  expect(answered(await client.readAccount(key, token)).email).toBe(ADA.email);
  // A misspelt route is rejected, so a developer does not wait for a refusal that would never
  // come.
  expect(await post({ ...refuse, route: 'readAcount' })).toBe(400);
  // Any page in a browser could send this one.
  expect(await post(refuse, 'text/plain')).toBe(415);
});
