/*
 * Runs the account client against a played service, browser, disk, network and clock, and checks
 * its answers, the calls that the service received and what was told to listeners. The signedIn
 * helper signs in and then empties these records, so its tests see only what they cause
 * themselves. Refusals are queued under the name of a call and used up one by one. The arriving
 * hook holds a call until its promise settles, which is where tests slip in a cancellation,
 * another sign-in or a silent service.
 */
import { describe, expect, it } from 'vitest';
import type { LocalVimraAccountClient } from '../../../../../src/main/local/account/account-client.ts';
import { signedInAfterDeletionAsked } from '../../../../../src/main/local/account/signed-in-after-deletion.ts';
import { settled } from '../../../../support/manual-clock.ts';
import { refusedBy } from '../session-rig.ts';
import { computer, said } from './client-rig.ts';
import { OTHER_COMPUTER, SOMEBODY_ELSE, THIS_COMPUTER } from './played-service.ts';

/**
 * The lists are emptied in place because the returned object shares them with the rig. New arrays
 * would leave the old calls in the rig's own lists.
 */
async function signedIn() {
  const of = computer();
  const client = of.run();
  await client.signIn();
  of.service.asked.length = 0;
  of.browser.opened.length = 0;
  of.heard.length = 0;
  return { ...of, client };
}

describe('a request to the signed-in account', () => {
  it('renews its session once, and answers a second refusal', async () => {
    const { client, service } = await signedIn();
    const ended = refusedBy('session-refused');
    // A single refusal hits session 1. The client renews, and the repeated call goes through with
    // session 2.
    service.refuse('listDevices', ended);
    expect(await client.listDevices()).toMatchObject({ ok: true, maxDevices: 3 });
    expect(service.asked).toEqual([
      'listDevices session 1',
      'renewSession',
      'listDevices session 2',
    ]);
    // Two refusals use up both the first call and its repeat, so the second one becomes the
    // caller's answer.
    service.refuse('listDevices', ended, ended);
    expect(said(await client.listDevices())).toBe('session-refused');
  });

  it('follows a new sign-in to the same account, which took its session away', async () => {
    const { client, service } = await signedIn();
    let chain: Promise<unknown> = Promise.resolve();
    service.arriving = async call => {
      if (call !== 'listDevices') return;
      // The hook takes itself away first, or the repeated listDevices would start yet another
      // sign-in.
      service.arriving = async () => {};
      chain = client.reauthenticate();
      // Waiting here makes the refusal reach the client only after the new sign-in has taken the
      // place of session 1.
      await chain;
    };
    service.refuse('listDevices', refusedBy('session-refused'));
    expect(said(await client.listDevices())).toBe('ok');
    // The repeat uses the session of the new sign-in.
    expect(service.asked.at(-1)).toBe('listDevices session 2');
  });

  it('never reaches the account of somebody who signed in meanwhile', async () => {
    const { client, service } = await signedIn();
    service.refuse('deleteAccount', refusedBy('session-refused'));
    service.arriving = async call => {
      if (call !== 'deleteAccount') return;
      service.arriving = async () => {};
      // Another account is signed in before the refusal of the first deletion comes back.
      await client.signOut();
      service.account = { ...service.account, accountId: SOMEBODY_ELSE };
      await client.signIn();
    };
    // A repeat with the current session would delete the account of SOMEBODY_ELSE, so the request
    // ends as cancelled instead.
    expect(said(await client.endAccount('delete-my-account'))).toBe('sign-in-cancelled');
    // Lets work that is still under way finish, so that a late second deletion would be counted.
    await settled();
    expect(service.asked.filter(one => one === 'deleteAccount')).toHaveLength(1);
  });

  it.each(['device-removed', 'account-suspended', 'account-deleted'] as const)(
    'ends the sign-in when the service says "%s"',
    async code => {
      // Unlike a refused session, these answers lead to no renewal that could save the sign-in:
      // the caller gets the code, listeners hear it, and both the current sign-in and its record
      // on disk are gone.
      const { client, service, disk, heard } = await signedIn();
      service.refuse('readAccount', refusedBy(code));
      expect(said(await client.readAccount())).toBe(code);
      await settled();
      expect(heard).toContain(`told: ${code}`);
      expect(client.current()).toBeNull();
      expect(disk.record).toBeNull();
    },
  );

  it('is not sent without a network', async () => {
    const { client, service, network } = await signedIn();
    network.online = false;
    const answers = [client.listNotices(), client.endAccountByDevice('delete-my-account')];
    expect((await Promise.all(answers)).map(said)).toEqual(['offline', 'offline']);
    // Being offline is found out before the service is called, so not even a renewal is tried.
    expect(service.asked).toEqual([]);
  });
});

describe('a change that needs a recent sign-in', () => {
  it('opens the browser once and asks once more', async () => {
    const { client, service, browser } = await signedIn();
    const stale = refusedBy('fresh-sign-in-required');
    // The first refusal opens the browser, the second is the answer to the repeat. Were it handled
    // like the first, the person would be sent to the browser again and again.
    service.refuse('removeDevice', stale, stale);
    expect(said(await client.removeDevice(OTHER_COMPUTER))).toBe('fresh-sign-in-required');
    expect(browser.opened).toEqual(['email fresh']);

    // When the sign-in itself fails, its code becomes the answer. Only one refusal is queued, so a
    // repeated export would have answered ok.
    browser.visit = async () => 'sign-in-timed-out';
    service.refuse('exportAccount', stale);
    expect(said(await client.exportAccount())).toBe('sign-in-timed-out');
  });

  it('ends where it was cancelled, whatever was under way', async () => {
    const { client, service, browser } = await signedIn();
    // Counts over the whole test, because the service's list is not emptied between the steps: 1
    // after the first removal, 2 after the second.
    const removals = () => service.asked.filter(call => call.startsWith('removeDevice')).length;
    const remove = async () => {
      service.refuse('removeDevice', refusedBy('fresh-sign-in-required'));
      return said(await client.removeDevice(OTHER_COMPUTER));
    };
    // Cancels while the first removal is still at the service, before its refusal can open the
    // browser.
    service.arriving = async call => {
      if (call === 'removeDevice') client.cancelSignIn();
    };
    expect(await remove()).toBe('sign-in-cancelled');
    await settled();
    expect([browser.opened, removals()]).toEqual([[], 1]);

    // The browser has just come back: the new session is kept, but nothing is changed with it.
    service.arriving = async call => {
      if (call === 'startSession') client.cancelSignIn();
    };
    expect(await remove()).toBe('sign-in-cancelled');
    await settled();
    // The browser was opened for the second removal, yet the count rose only from 1 to 2: the
    // removal was not repeated after the sign-in.
    expect([browser.opened, removals()]).toEqual([['email fresh'], 2]);
    // A silent service keeps nobody waiting who cancelled.
    service.arriving = call =>
      call === 'removeDevice' ? new Promise(() => {}) : Promise.resolve();
    const silent = remove();
    // The removal has to reach the service before the cancellation, or the test would not show
    // that a call under way is let go.
    await settled();
    client.cancelSignIn();
    expect(await silent).toBe('sign-in-cancelled');
  });

  it('stays as it is when nobody waits for it', async () => {
    const { client, service, browser } = await signedIn();
    service.refuse('removeDevice', refusedBy('fresh-sign-in-required'));
    // With quietly set, the refusal goes straight back to the caller and no browser opens.
    const answer = await client.removeDevice(THIS_COMPUTER, { quietly: true });
    expect([said(answer), browser.opened]).toEqual(['fresh-sign-in-required', []]);
  });
});

describe('what the person does with the account', () => {
  it('ends the sign-in here when this computer or the account goes', async () => {
    const cases: [string, (client: LocalVimraAccountClient) => Promise<unknown>][] = [
      ['device-removed', client => client.removeDevice(THIS_COMPUTER)],
      ['account-deleted', client => client.endAccount('delete-my-account')],
      ['account-deleted', client => client.endAccountByDevice('delete-my-account')],
    ];
    for (const [reason, act] of cases) {
      // Each case needs a computer of its own, since the action ends the sign-in that it starts
      // from.
      const { client, heard } = await signedIn();
      expect(await act(client)).toMatchObject({ ok: true });
      expect(client.current()).toBeNull();
      expect(heard).toContain(`told: ${reason}`);
    }
  });

  it('ends no account without the word for it', async () => {
    const { client, service } = await signedIn();
    expect(said(await client.endAccount('yes'))).toBe('invalid-request');
    expect(said(await client.endAccountByDevice('yes'))).toBe('invalid-request');
    // The word is checked before anything is sent, so a wrong one costs no request.
    expect(service.asked).toEqual([]);
  });

  it('keeps the account although the computer beside it may not be removed', async () => {
    const { client, service } = await signedIn();
    // Only the first keepAccount call is refused. The client asks a second time, which succeeds,
    // and reports the first refusal beside the result as removalRefused.
    service.refuse('keepAccount', refusedBy('device-signed-in-later'));
    expect(await client.keepAccount({ removeDeviceId: OTHER_COMPUTER })).toEqual({
      ok: true,
      value: { kept: true, removed: false, removalRefused: { code: 'device-signed-in-later' } },
    });
    // Both calls are refused here. The second refusal is the answer, with its wait of 9 seconds,
    // and the first is still reported as removalRefused.
    service.refuse('keepAccount', refusedBy('not-found'), refusedBy('service-unavailable', 9));
    expect(await client.keepAccount({ removeDeviceId: OTHER_COMPUTER })).toEqual({
      ok: false,
      code: 'service-unavailable',
      retryAfterSeconds: 9,
      removalRefused: { code: 'not-found' },
    });
    // The cast gets a number past the type checker, so that the check at run time is reached.
    const wrong = { removeDeviceId: 5 } as never;
    expect(said(await client.keepAccount(wrong))).toBe('invalid-request');
  });

  it('sends nothing more where no session for the keep could be had', async () => {
    const { client, service, clock } = await signedIn();
    // After these 15 minutes the client renews its session before it sends the keep.
    await clock.advance(900_000);
    service.refuse('renewSession', refusedBy('rate-limited', 30));
    const answer = await client.keepAccount({ removeDeviceId: OTHER_COMPUTER });
    expect(said(answer)).toBe('rate-limited');
    // A failed renewal is no refusal of the removal, so it must not set off the second keepAccount
    // call.
    expect(service.asked).toEqual(['renewSession']);
  });

  it("tells the person's yes to a new account once in a run", async () => {
    const { run, service } = computer();
    // Has to be set before the sign-in, which is why this test does not begin with signedIn.
    service.started = { provisional: true };
    const client = run();
    await client.signIn();
    // The first confirmation never gets an answer, so it must not count as told.
    service.arriving = () => new Promise(() => {});
    const silent = client.confirmThisComputer();
    await settled();
    client.cancelSignIn();
    expect(said(await silent)).toBe('sign-in-cancelled');

    service.arriving = async () => {};
    expect(said(await client.confirmThisComputer())).toBe('ok');
    expect(said(await client.confirmThisComputer())).toBe('ok');
    // The cancelled call and the next one reached the service. The third was answered ok without a
    // request.
    expect(service.asked.filter(one => one.startsWith('confirm'))).toHaveLength(2);
  });

  it('shows who is signed in, asking the service only after a new sign-in', async () => {
    const { client, service } = await signedIn();
    const who = await client.whoSignedIn();
    expect(who).toMatchObject({
      value: { maskedEmail: 'n•••@example.org', way: 'platform-email' },
    });
    expect(who.ok && who.value.displayName?.asText()).toBe('Noa Example');
    // The sign-in itself left enough to answer from.
    expect(service.asked).toEqual([]);
    await client.reauthenticate();
    await client.signedInAs();
    // The new sign-in makes the client read the account again, now with session 2.
    expect(service.asked).toEqual(['startSession', 'readAccount session 2']);
  });
});

describe('statements', () => {
  const ask = (client: LocalVimraAccountClient) =>
    client.requestStatement('vimra-local', 'k'.repeat(43));

  it('are asked no more than four at a time and twenty in a minute', async () => {
    const { client, service, clock } = await signedIn();
    let answer = () => {};
    // A promise runs its executor at once, so answer is already the real resolver when it is
    // called below.
    const answered = new Promise<void>(resolve => (answer = resolve));
    service.arriving = () => answered;
    const four = [1, 2, 3, 4].map(() => ask(client));
    const tooMany = { ok: false, code: 'rate-limited', rateLimit: 'short' };
    // Four requests are still open, so the fifth is turned away at once and told to wait one
    // second.
    expect(await ask(client)).toEqual({ ...tooMany, retryAfterSeconds: 1 });
    answer();
    expect((await Promise.all(four)).map(said)).toEqual(['ok', 'ok', 'ok', 'ok']);
    // The four answered requests count, so sixteen more make twenty. The one turned away does not
    // count, or the last of these would fail.
    for (let count = 4; count < 20; count++) expect(said(await ask(client))).toBe('ok');
    // Of the 60 seconds 39.5 are left, which is rounded up to 40. The next step of 39.5 seconds
    // ends the minute exactly.
    await clock.advance(20_500);
    expect(await ask(client)).toEqual({ ...tooMany, retryAfterSeconds: 40 });
    await clock.advance(39_500);
    expect(said(await ask(client))).toBe('ok');
  });
});

describe('a new sign-in to the same account', () => {
  it('takes the place of the earlier one, or leaves it as it was', async () => {
    const { client, service, heard, clock, browser } = await signedIn();
    const before = client.current();
    // The service starts session 2 for another account. The client ends that session again and
    // keeps the earlier sign-in untouched.
    service.started = { accountId: SOMEBODY_ELSE };
    expect(said(await client.reauthenticate())).toBe('service-answer-invalid');
    expect(service.asked).toEqual(['startSession', 'endSession session 2']);
    expect(client.current()).toEqual(before);

    // The right account is not enough: a session for another computer is turned down as well.
    service.started = { deviceId: OTHER_COMPUTER };
    expect(said(await client.reauthenticate())).toBe('service-answer-invalid');
    expect(client.current()).toEqual(before);

    service.started = {};
    browser.authTime = 1_700_000_000;
    // Moves the clock so that the new signedInAtMs differs from the earlier one. It is the only
    // field of the sign-in that may change.
    await clock.advance(1000);
    const result = await client.reauthenticate({ authentication: 'fresh' });
    const signIn = { ...before, signedInAtMs: clock.now() };
    expect(result).toMatchObject({ ok: true, signIn, authentication: { requested: 'fresh' } });
    expect(client.chainStart()).toEqual({ ok: true, value: { deletionDueAt: null, fresh: true } });
    // The same account stays signed in, so listeners are told nothing.
    expect(heard.filter(line => line.startsWith('told'))).toEqual([]);
  });

  it('ends the sign-in when it cannot be kept', async () => {
    const { client, service, disk, heard } = await signedIn();
    service.arriving = async call => {
      // The disk fails only once the new session is being started, so it is the storing of that
      // session that goes wrong.
      if (call === 'startSession') disk.fault = new Error('The disk is full.');
    };
    expect(said(await client.reauthenticate())).toBe('storage-failed');
    // The session that could not be stored is ended at the service. The earlier sign-in is not
    // brought back, so the person has to sign in again.
    expect(service.asked.at(-1)).toBe('endSession session 2');
    expect(client.current()).toBeNull();
    expect(heard).toContain('told: sign-in-needed');
  });

  it('opens no browser for a proof that the account cannot give', async () => {
    const { run, service, browser } = computer();
    service.account = { ...service.account, signupCompletedVia: 'google' };
    const client = run();
    await client.signIn({ way: 'google' });
    const fresh = await client.reauthenticate({ authentication: 'fresh' });
    expect(said(fresh)).toBe('sign-in-cannot-be-fresh');
    // The one entry is the first sign-in. The request for a fresh one was refused before a browser
    // opened.
    expect(browser.opened).toEqual(['google']);
  });
});

it('knows whether a computer signed in after the deletion was asked for', () => {
  const chain = { deletionDueAt: '2026-02-01T00:00:00.000Z', fresh: false };
  // The same due time as in the chain, written without milliseconds, so the two have to be
  // compared as times and not as text.
  const deletion = { requestedAt: '2026-01-01T00:00:00Z', dueAt: '2026-02-01T00:00:00Z' };
  const later = { ...deletion, dueAt: '2026-02-02T00:00:00Z' };
  expect(signedInAfterDeletionAsked(chain, deletion, false)).toBe(true);
  expect(signedInAfterDeletionAsked(chain, deletion, true)).toBe(false);
  // A fresh chain gives true even where the third argument alone had turned the answer to false.
  expect(signedInAfterDeletionAsked({ ...chain, fresh: true }, deletion, true)).toBe(true);
  // The due time is a day later than the one in the chain, so the chain does not belong to this
  // deletion.
  expect(signedInAfterDeletionAsked(chain, later, undefined)).toBe(false);
  expect(signedInAfterDeletionAsked(chain, null, undefined)).toBe(false);
});
