/*
 * Takes a computer without an account to an open workspace, and checks what is left when a step on
 * that way fails. `firstRun` signs in and shows the account, `confirmAccount` binds it, and
 * `setPin` opens the workspace; a refusal or an expired confirmation signs the account out again
 * and leads back to 'first-run'. Tests start in a named state and then refuse a call through
 * `refusals`, act inside a wait through `hooks.within`, or move the clock. The second block covers
 * a new sign-in as proof for somebody who forgot the PIN.
 */
import { describe, expect, it } from 'vitest';
import { settled } from '../../../support/manual-clock.ts';
import { ACCOUNT, PIN, RECOVERY_KEY, rigIn, standing } from './rig.ts';

describe('the first run', () => {
  it('shows who signed in, binds after the yes and opens with the first PIN', async () => {
    const made = await rigIn('first-run', { firstRunLanguage: () => 'ar' });
    const { access, account, backend, clock } = made;
    expect(await access.firstRun()).toMatchObject({ ok: true });
    // The deadline is set on `elapsed()`, 598,000 ms (9 minutes 58 seconds) ahead, and not on the
    // time of day.
    expect(access.snapshot().pendingAccount).toEqual({
      shownEmail: 'n•••@example.org',
      shownName: null,
      expiresAtMs: clock.elapsed() + 598_000,
    });
    expect(backend.person).toBeNull();

    // A computer that was off for long learns only now what time it is.
    clock.setNow(clock.now() + 3_600_000);
    // The time of day has just jumped by an hour, far more than the 598 seconds allowed, and the
    // yes still counts because the deadline does not follow `now()`.
    await access.confirmAccount();
    expect(backend).toMatchObject({ person: ACCOUNT, language: 'ar' });
    // Binding alone opens nothing: there is no cookie until the first PIN is set.
    expect(standing(made)).toMatchObject({ open: false, state: 'pin-setup', cookie: 'none' });

    await access.setPin(PIN);
    expect(standing(made)).toMatchObject({ open: true, cookie: 'live' });
    expect(account.current()?.accountId).toBe(ACCOUNT);
  });

  it('that a lock overtakes after the binding keeps the account, and asks for a proof', async () => {
    const { access, account, backend, hooks } = await rigIn('first-run');
    // Without the wait for a yes, the backend binds during `channel.signIn`, so a lock at its
    // answer falls after the binding.
    backend.waitsForYes = false;
    hooks.within = moment =>
      moment === 'channel.signIn answered' ? access.lock('sleep') : undefined;
    // The account is bound but has no PIN, so the state stays 'pin-setup'. The lock took away the
    // permission to choose one, which has to be earned again by a proof.
    expect(await access.firstRun()).toMatchObject({
      code: 'LOCAL_ACCESS_LOCKED_MEANWHILE',
      snapshot: { state: 'pin-setup', pinSetupAllowed: false },
    });
    expect(account.current()?.accountId).toBe(ACCOUNT);
  });

  it('ends with nobody signed in when the person says no', async () => {
    const { access, account, backend } = await rigIn('confirm-account');
    await access.refuseAccount();
    expect(access.snapshot()).toMatchObject({ state: 'first-run', notices: [] });
    expect(account.current()).toBeNull();
    // The backend was told once to drop the pending binding; the second refusal below finds
    // nothing left to refuse.
    expect(backend.cancelled).toBe(1);
    expect(await access.refuseAccount()).toMatchObject({ code: 'LOCAL_ACCESS_NOT_NOW' });
  });

  // Each row only brings the confirmation to its end; the shared body checks the result. Advancing
  // by exactly 598,000 ms shows that the deadline itself already counts as expired.
  it.each([
    ['the time', async ({ clock }) => clock.advance(598_000)],
    [
      'a late yes',
      async ({ clock, access, hooks }) => {
        // Time runs out while the service is being told of the yes, so a yes given in time can
        // still come too late for the binding.
        hooks.within = moment =>
          moment === 'account.confirmThisComputer asked' && clock.advance(598_000);
        expect(await access.confirmAccount()).toMatchObject({
          code: 'LOCAL_ACCESS_CONFIRMATION_EXPIRED',
        });
      },
    ],
    [
      'a restarted backend',
      async ({ backend }) => {
        // A backend that reports ready again no longer holds the pending confirmation.
        backend.tellReady();
        await settled();
      },
    ],
  ] as [string, (made: Awaited<ReturnType<typeof rigIn>>) => Promise<void>][])(
    'is begun anew when %s ended the confirmation',
    async (_cause, end) => {
      const made = await rigIn('confirm-account');
      await end(made);
      expect(made.access.snapshot()).toMatchObject({
        state: 'first-run',
        notices: ['confirmation-expired'],
      });
      expect(made.account.current()).toBeNull();
      await made.access.firstRun();
      // The new sign-in also clears the notice about the expired one.
      expect(made.access.snapshot().notices).toEqual([]);
    },
  );

  it.each([
    ['account.signIn', 'sign-in-failed', 'first-run'],
    ['channel.challenge', 'LOCAL_ACCOUNT_NOT_READY', 'first-run'],
    ['account.requestStatement', 'offline', 'first-run'],
    ['channel.signIn', 'LOCAL_ACCOUNT_STATEMENT_REFUSED', 'first-run'],
  ])('refused by %s lets the account go', async (call, code, state) => {
    const { access, account, refusals } = await rigIn('first-run');
    refusals.set(call, code);
    expect(await access.firstRun()).toMatchObject({ ok: false, code, snapshot: { state } });
    // In the rows after `account.signIn` an account was already signed in, so the failure has to
    // sign it out again.
    expect(account.current()).toBeNull();
  });

  it('keeps the shown account when the service cannot be told of the yes', async () => {
    const { access, refusals } = await rigIn('confirm-account');
    // Kept to compare the whole pending account afterwards, including its deadline: a failed yes
    // must not extend the time.
    const { pendingAccount } = access.snapshot();
    refusals.set('account.confirmThisComputer', 'offline');
    expect(await access.confirmAccount()).toMatchObject({ code: 'offline' });
    expect(access.snapshot()).toMatchObject({ state: 'confirm-account', pendingAccount });
  });

  it('leads back to the sign-in once the service has ended it', async () => {
    const { access, account, refusals, backend } = await rigIn('confirm-account');
    refusals.set('account.confirmThisComputer', 'account-deleted');
    // The client loses the account while the yes is under way, so there is nothing to retry,
    // unlike when offline. The answer becomes 'sign-in-failed' and the pending binding is
    // cancelled.
    account.end('account-deleted');
    expect(await access.confirmAccount()).toMatchObject({
      code: 'sign-in-failed',
      snapshot: { state: 'first-run', pendingAccount: null },
    });
    expect(backend.cancelled).toBe(1);
  });

  it('finds out where it stands when the backend refuses the yes', async () => {
    const { access, account, refusals } = await rigIn('confirm-account');
    // The refusal ends the same way as a deadline that has passed: back to 'first-run', with the
    // expiry notice and nobody signed in.
    refusals.set('channel.confirm', 'LOCAL_ACCOUNT_CONFIRMATION_INVALID');
    expect(await access.confirmAccount()).toMatchObject({ snapshot: { state: 'first-run' } });
    expect(access.snapshot().notices).toEqual(['confirmation-expired']);
    expect(account.current()).toBeNull();
  });

  // The name stands in only when there is no address. A name of 257 characters, a blank one and
  // one with U+202E are not shown; that character reverses the text after it, so 'elpmaxE' would
  // read as 'Example'.
  it.each([
    ['Noa Example', 'Noa Example'],
    ['x'.repeat(257), null],
    [' ', null],
    ['Noa\u202eelpmaxE', null],
    [null, null],
  ])('without an address shows the name %j as %j', async (displayName, shownName) => {
    const { access, account, backend } = await rigIn('first-run');
    account.beSignedInBy({ maskedEmail: null, displayName });
    const ended = await access.firstRun();
    if (shownName !== null) {
      expect(access.snapshot().pendingAccount).toMatchObject({ shownEmail: null, shownName });
      return;
    }
    // With neither address nor name, the person could not tell whom they confirm, so the run ends
    // and lets the account go.
    expect(ended).toMatchObject({ code: 'LOCAL_ACCESS_ACCOUNT_NOT_SHOWN' });
    expect(backend.cancelled).toBe(1);
    expect(account.current()).toBeNull();
  });
});

describe('a fresh sign-in for a forgotten PIN', () => {
  it('is switched off: nobody is asked and nobody signed out', async () => {
    const { access, asked } = await rigIn('locked');
    expect(access.snapshot().pinProofWays).toEqual(['recovery-key']);
    expect(await access.proveWithSignIn()).toMatchObject({ code: 'LOCAL_ACCESS_WAY_CLOSED' });
    // The refusal comes before a single call is recorded, so neither the browser nor the account
    // service is involved.
    expect(asked).toEqual([]);
  });

  it('where allowed, lets a new PIN be chosen', async () => {
    const made = await rigIn('locked', { pinResetBySignIn: true });
    await made.account.signIn();
    expect(made.access.snapshot().pinProofWays).toEqual(['recovery-key', 'sign-in']);
    expect(await made.access.proveWithSignIn()).toMatchObject({ ok: true });
    // The proof leads to choosing a PIN and does not open the workspace by itself.
    expect(standing(made)).toMatchObject({ open: false, state: 'pin-setup' });
    expect(await made.access.setPin('902174')).toMatchObject({ ok: true });
  });

  it.each(['google', 'microsoft-work'])('proves nothing for a %s account', async way => {
    const { access, account } = await rigIn('locked', { pinResetBySignIn: true });
    account.beSignedInBy({ signupCompletedVia: way });
    await account.signIn();
    // The option is on, but the way in which the account was signed up closes this path. The
    // account stays signed in, and the recovery key still works.
    expect(await access.proveWithSignIn()).toMatchObject({ code: 'LOCAL_ACCESS_WAY_CLOSED' });
    expect(account.current()).not.toBeNull();
    expect(await access.unlockWithRecoveryKey(RECOVERY_KEY)).toMatchObject({ ok: true });
  });
});
