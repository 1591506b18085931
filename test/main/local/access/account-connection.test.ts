/*
 * Checks how a workspace that the PIN has already opened gains, loses and remembers its account
 * connection, and for which audiences it hands out statements. A test steers the fakes through
 * `refusals`, `beSignedInBy`, `browser.wait` or `account.end`, calls `access`, and then reads the
 * snapshot, the account and, where the workspace itself must not move, `standing`. Reports of the
 * account client arrive asynchronously, so `settled()` comes before the notices are read. A
 * restart is played by stopping the first access and building a second rig on the same `pins`,
 * which brings the first rig's `store` along.
 */
import { describe, expect, it } from 'vitest';
import type { AccountChangeReason } from '../../../../src/main/local/account/account-client.ts';
import { settled } from '../../../support/manual-clock.ts';
import { ACCOUNT, OTHER_ACCOUNT, PIN, rigIn, standing } from './rig.ts';

/**
 * Compared with `toEqual`, so a second session, a lost cookie or a covered front fails a test just
 * as a closed workspace does.
 */
const OPEN = { open: true, state: 'unlocked', frontLocked: false, cookie: 'live', sessions: 1 };

describe('signing in again', () => {
  it('ties the open workspace to its account and changes nothing else', async () => {
    const made = await rigIn('unlocked');
    const { access, account } = made;
    expect(access.snapshot().notices).toEqual(['sign-in-needed']);
    expect(await access.signInAgain(PIN)).toMatchObject({ ok: true });
    expect(account.current()?.accountId).toBe(ACCOUNT);
    expect(access.snapshot()).toMatchObject({
      notices: ['previous-device'],
      previousDeviceId: 'earlier',
    });
    expect(standing(made)).toEqual(OPEN);

    // While the list still holds 'earlier', the offer to remove it stands. An offline answer
    // leaves it standing, so the same call can be made again.
    access.accountHas(['earlier', 'this']);
    made.refusals.set('account.removeDevice', 'offline');
    expect(await access.removePreviousDevice()).toMatchObject({ code: 'offline' });
    // Another computer of the account removed it meanwhile.
    made.refusals.set('account.removeDevice', 'not-found');
    expect(await access.removePreviousDevice()).toMatchObject({ ok: true });
    expect(access.snapshot()).toMatchObject({ notices: [], previousDeviceId: null });
    // The account is connected by now, so even the right PIN gets the not-now answer.
    expect(await access.signInAgain(PIN)).toMatchObject({ code: 'LOCAL_ACCESS_NOT_NOW' });
  });

  it('offers to remove no earlier registration that the account has no more', async () => {
    const { access } = await rigIn('unlocked');
    await access.signInAgain(PIN);
    // The list without 'earlier' is enough to withdraw both the notice and the id; no removal has
    // to be requested.
    access.accountHas(['this']);
    expect(access.snapshot()).toMatchObject({ notices: [], previousDeviceId: null });
  });

  // Columns are the call that refuses, the code it refuses with, and the code that the caller
  // gets. Codes pass through unchanged except 'device-key-in-use', which is answered as the
  // other-account code.
  it.each([
    ['pins.verify', 'LOCAL_PIN_WRONG', 'LOCAL_PIN_WRONG'],
    ['account.signIn', 'sign-in-cancelled', 'sign-in-cancelled'],
    ['account.signIn', 'device-key-in-use', 'LOCAL_ACCOUNT_OTHER_ACCOUNT'],
    ['channel.challenge', 'LOCAL_ACCOUNT_TIMEOUT', 'LOCAL_ACCOUNT_TIMEOUT'],
    ['account.requestStatement', 'offline', 'offline'],
    ['channel.signIn', 'LOCAL_ACCOUNT_ISSUER_CHANGED', 'LOCAL_ACCOUNT_ISSUER_CHANGED'],
  ])('refused by %s with %s leaves nobody signed in', async (call, code, answered) => {
    const made = await rigIn('unlocked');
    made.refusals.set(call, code);
    expect(await made.access.signInAgain(PIN)).toMatchObject({ ok: false, code: answered });
    // Rows that fail after `account.signIn` already had an account signed in, so this also checks
    // that a half-finished sign-in is undone.
    expect(made.account.current()).toBeNull();
    expect(made.access.snapshot().notices).toEqual(['sign-in-needed']);
    expect(standing(made)).toEqual(OPEN);
  });

  it('of another account removes that account from this computer, without a loss', async () => {
    const lost: string[] = [];
    const made = await rigIn('unlocked', { onConnectionLost: reason => lost.push(reason) });
    const { access, account, asked } = made;
    account.beSignedInBy({ accountId: OTHER_ACCOUNT });
    expect(await access.signInAgain(PIN)).toMatchObject({ code: 'LOCAL_ACCOUNT_OTHER_ACCOUNT' });
    await settled();
    // Exactly one removal is asked for. Access drops the foreign account by its own decision, so
    // `onConnectionLost` stays silent, while the reason joins the standing 'sign-in-needed'
    // notice.
    expect(asked.filter(call => call === 'account.removeDevice')).toHaveLength(1);
    expect(account.current()).toBeNull();
    expect(access.snapshot().notices).toEqual(['sign-in-needed', 'LOCAL_ACCOUNT_OTHER_ACCOUNT']);
    expect(lost).toEqual([]);
    expect(standing(made)).toEqual(OPEN);
  });

  it('tells as soon as the PIN is right, before the browser answers', async () => {
    const { access, browser } = await rigIn('unlocked');
    // With the browser held, the sign-in cannot complete, so a call of `onProved` can only come
    // from the PIN check.
    browser.wait = true;
    let proved = 0;
    const onProved = () => void proved++;
    // The wrong PIN ends the operation by itself and can be awaited; the right one below goes on
    // into the held browser and must not be.
    await access.signInAgain('000000', undefined, onProved);
    expect(proved).toBe(0);
    void access.signInAgain(PIN, undefined, onProved);
    await settled();
    expect(proved).toBe(1);
    await access.lock('os-lock');
  });

  it('does not outlive a lock in the browser', async () => {
    const made = await rigIn('unlocked');
    made.browser.wait = true;
    // Not awaited here, because the browser gives no answer and only the lock settles this
    // promise.
    const waiting = made.access.signInAgain(PIN);
    await settled();
    await made.access.lock('os-lock');
    expect(await waiting).toMatchObject({ code: 'LOCAL_ACCESS_LOCKED_MEANWHILE' });
    expect(made.account.current()).toBeNull();
  });
});

describe('what the account client reports', () => {
  // The boolean says whether the reason counts as a loss. Signing out does not, so it leaves a
  // notice but does not reach `onConnectionLost`.
  it.each([
    ['signed-out', false],
    ['sign-in-needed', true],
    ['device-removed', true],
    ['account-suspended', true],
    ['account-deleted', true],
  ] as [Exclude<AccountChangeReason, 'signed-in'>, boolean][])(
    '"%s" is noted, told once if it is a loss, and leaves the workspace open',
    async (reason, isLoss) => {
      const lost: string[] = [];
      const made = await rigIn('unlocked', { onConnectionLost: told => lost.push(told) });
      await made.account.signIn();
      await settled();
      made.account.end(reason);
      // The same end reported twice must add neither a second notice nor a second call.
      made.account.end(reason);
      await settled();
      expect(made.access.snapshot().notices).toEqual([reason]);
      expect(lost).toEqual(isLoss ? [reason] : []);
      expect(standing(made)).toEqual(OPEN);
    },
  );

  it('says once in a run that the computer is not signed in', async () => {
    const { access, account } = await rigIn('unlocked');
    await account.signIn();
    await settled();
    account.end('account-deleted');
    await settled();
    await access.lock('sleep');
    await access.unlock(PIN);
    // The unlock after the lock must not put 'sign-in-needed' beside the more exact reason.
    expect(access.snapshot().notices).toEqual(['account-deleted']);
  });

  it('remembers over restarts that its account was deleted, and of no other account', async () => {
    const first = await rigIn('unlocked');
    await first.account.signIn();
    await settled();
    first.account.end('account-deleted');
    await settled();
    await first.access.stop();

    const { access } = await rigIn('unlocked', { pins: first.pins });
    expect(access.snapshot().notices).toEqual(['account-deleted']);
    // The store keeps the id of the deleted account. When that id is not the bound one, the note
    // is ignored and the general notice returns.
    first.store.deleted = OTHER_ACCOUNT;
    const ofOther = await rigIn('unlocked', { pins: first.pins });
    expect(ofOther.access.snapshot().notices).toEqual(['sign-in-needed']);
  });

  it('remembers over restarts with which address to sign in again, and of no other account', async () => {
    const first = await rigIn('unlocked');
    expect(first.access.snapshot().boundEmail).toBeNull();
    await first.access.signInAgain(PIN);
    const { boundEmail } = first.access.snapshot();
    // The snapshot gives the address only in masked form, with dots before the @.
    expect(boundEmail).toMatch(/•••@/);
    first.account.end('account-suspended');
    await settled();
    await first.access.stop();

    const { access, account } = await rigIn('unlocked', { pins: first.pins });
    account.beSignedInBy({ accountId: OTHER_ACCOUNT, maskedEmail: 'x•••@example.net' });
    await access.signInAgain(PIN);
    // The sign-in with the other account was refused, so its address must not replace the
    // remembered one.
    expect(access.snapshot().boundEmail).toBe(boundEmail);
    // The address is stored together with its account id; under a foreign id it is not shown at
    // all.
    first.store.shown = { accountId: OTHER_ACCOUNT, maskedEmail: 'x•••@example.net' };
    const ofOther = await rigIn('unlocked', { pins: first.pins });
    expect(ofOther.access.snapshot().boundEmail).toBeNull();
  });

  it('remembers a suspension over a restart until the service vouches for the account', async () => {
    const first = await rigIn('unlocked');
    first.account.end('account-suspended');
    // Read before the clock can move, so it equals the moment at which the suspension was seen.
    const seenAt = first.clock.now();
    // A single microtask turn instead of `settled()`: the stop follows almost at once, and the
    // moment must still be in the store when it resolves.
    await Promise.resolve();
    await first.access.stop();
    expect(first.store.standing).toBe(seenAt);

    const { access } = await rigIn('unlocked', { pins: first.pins });
    expect(access.snapshot()).toMatchObject({
      accountSuspendedSeenAtMs: seenAt,
      notices: ['account-suspended'],
    });
    expect(await access.signInAgain(PIN)).toMatchObject({ ok: true });
    expect(access.snapshot().accountSuspendedSeenAtMs).toBeNull();
    // A successful sign-in clears the stored moment as well as the shown one; otherwise the next
    // restart would bring the suspension back.
    expect(first.store.standing).toBeNull();
  });
});

describe('a hosted statement', () => {
  it.each([
    ['vimra-local', 'LOCAL_ACCESS_AUDIENCE_REFUSED'],
    ['elsewhere', 'LOCAL_ACCESS_AUDIENCE_REFUSED'],
    ['sagemoor', null],
  ])('for "%s" answers %s', async (audience, code) => {
    // 'vimra-local' is listed and still refused, so being on the list is not enough for that name.
    // 'elsewhere' is refused for not being listed.
    const hostedAudiences = ['sagemoor', 'vimra-local'];
    const { access, account } = await rigIn('unlocked', { hostedAudiences });
    await account.signIn();
    const answer = await access.requestHostedStatement(audience, 'jkt');
    expect(answer.ok ? null : answer.code).toBe(code);
  });

  it('is asked for by nobody but the bound account', async () => {
    const { access, account } = await rigIn('unlocked');
    expect(await access.requestHostedStatement('sagemoor', 'jkt')).toEqual({
      ok: false,
      code: 'sign-in-needed',
    });
    // Signing in on the client directly goes round the checks of `signInAgain`, so the refusal has
    // to come from the request for the statement itself.
    account.beSignedInBy({ accountId: OTHER_ACCOUNT });
    await account.signIn();
    expect(await access.requestHostedStatement('sagemoor', 'jkt')).toEqual({
      ok: false,
      code: 'LOCAL_ACCOUNT_OTHER_ACCOUNT',
    });
  });
});
