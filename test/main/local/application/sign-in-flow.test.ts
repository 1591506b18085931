/*
 * Drives the sign-in flow over a played account, the real state store and a small access that
 * knows only the steps of the first run. An operation signs in at the account, then asks the
 * access to go on; the outcome comes back through `afterAccess`, and `take` merges the flow's own
 * patch into the store. Refusals are queued on the account beforehand, and one that carries `held`
 * leaves a sign-in waiting for a code or for a computer to be removed. Such a hold ends by
 * success, by being dropped, by its time running out or by the first run ending.
 */
import { describe, expect, it } from 'vitest';
import type {
  LocalAccessOutcome,
  LocalAccessSnapshot,
} from '../../../../src/main/local/access/access-snapshot.ts';
import type { LocalWorkspaceAccess } from '../../../../src/main/local/access/workspace-access.ts';
import type { SignInRefusal } from '../../../../src/main/local/account/account-client.ts';
import { createSignInFlow } from '../../../../src/main/local/application/sign-in/sign-in-flow.ts';
import { createStateStore } from '../../../../src/main/local/application/state-store.ts';
import { accessSnapshot } from '../../../support/application-state.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';
import { playedAccount } from '../../../support/played-account.ts';

/** The flow over a played account, with an access that only moves through the first run. */
function make({ ways = ['email', 'google', 'microsoft'] as const, incomplete = false } = {}) {
  const clock = manualClock();
  const account = playedAccount({ ways, clock });
  const store = createStateStore({ language: 'en', folderRoad: false, clock });
  const pendingAccount = { shownEmail: 'n•••@example.org', shownName: null, expiresAtMs: 0 };
  // The single state of the fake access. `become` builds a new snapshot from the given changes
  // alone, so anything set earlier is gone unless it is named again.
  let snapshot = accessSnapshot({ state: 'first-run' });
  const calls: string[] = [];

  const become = (changes: Partial<LocalAccessSnapshot>) => {
    snapshot = accessSnapshot(changes);
    return { ok: true, snapshot } as const;
  };
  const access = {
    snapshot: () => snapshot,
    async firstRun(): Promise<LocalAccessOutcome> {
      calls.push('firstRun');
      // The snapshot stays as it was, so the access is still in "first-run" after this refusal.
      if (incomplete) return { ok: false, code: 'signup-incomplete', snapshot };
      return become({ state: 'confirm-account', pendingAccount });
    },
    async releaseFirstRunSignIn() {
      // Recorded, because the tests tell a reused sign-in from a replaced one by whether "release"
      // stands in `calls`.
      calls.push('release');
      await account.signOut();
      return { ok: true, snapshot } as const;
    },
    async refuseAccount() {
      await account.signOut();
      return become({ state: 'first-run' });
    },
  } as unknown as LocalWorkspaceAccess;

  // The flow's patch goes into the store together with the new access, so no state pairs the new
  // access with old sign-in steps. The reads start only afterwards and are not awaited, which is
  // why tests call `settled` before they look at what was read.
  function take(next: LocalAccessSnapshot) {
    const { patch, reads } = flow.signInPatchFor(next);
    store.set({ access: next, ...patch });
    for (const read of reads) void read();
  }
  // The snapshot is taken over even when the outcome is a failure; `busy` is cleared and the error
  // set only after that.
  const afterAccess = (outcome: LocalAccessOutcome) => {
    take(outcome.snapshot);
    store.set({ busy: false, lastError: outcome.ok ? null : { code: outcome.code } });
  };
  const flow = createSignInFlow({
    store,
    client: () => account,
    access: () => access,
    afterAccess,
    withAccess: async call => afterAccess(await call(access)),
    onConfirmed: () => {},
    clock,
  });
  // Has to come after `flow` is created, because `take` uses it. It gives the store its first
  // sign-in steps before a test does anything.
  take(snapshot);
  const state = () => store.current();
  return {
    clock,
    account,
    store,
    flow,
    calls,
    take,
    become,
    state,
    step: () => state().signInFlow?.step,
  };
}

/**
 * A hold as the account reports it. The time limit is a point on the manual clock, so tests add
 * their span to `clock.elapsed()`.
 */
const held = (next: 'invitation-code' | 'way-back', usableUntilMs: number) =>
  ({ way: 'google', next, usableUntilMs }) as const;

describe('the first sign-in', () => {
  it('goes through the chosen way to the confirmation and says who it was', async () => {
    const run = make();
    // The ways were given as e-mail, Google, Microsoft and come out the other way round: the flow
    // sets the order on the screen.
    expect(run.state().signInFlow).toMatchObject({
      step: 'choose',
      ways: ['microsoft', 'google', 'email'],
    });
    run.account.beSignedInBy({ signupCompletedVia: 'google', displayName: 'Noa\u202E X' });
    await run.flow.operations.signIn('google');
    await settled();
    expect(run.state()).toMatchObject({
      access: { state: 'confirm-account' },
      signInFlow: { step: 'choose' },
      confirmWho: { way: 'google', name: 'Noa X', work: false },
      signingIn: false,
    });
    // Going back is kept as a refusal with the way that was used, so the choice can say why it is
    // shown again.
    await run.flow.operations.refuseAccount();
    expect(run.state()).toMatchObject({
      signInFlow: { refusal: { code: 'not-me', way: 'google' } },
      confirmWho: null,
    });
  });

  it('has no steps of its own where only e-mail is offered', async () => {
    const run = make({ ways: ['email'] as never });
    expect(run.state().signInFlow).toBeNull();
    // A way that is not offered is ignored before the access is asked. Without a named way the
    // same operation goes straight to the first run.
    await run.flow.operations.signIn('google');
    expect(run.calls).toEqual([]);
    await run.flow.operations.signIn();
    expect(run.calls).toEqual(['firstRun']);
  });

  it('reuses a sign-in through the same way and lets one through another go', async () => {
    const run = make();
    run.account.beSignedInBy({ signupCompletedVia: 'google' });
    await run.account.signIn({ way: 'google' });
    await run.flow.operations.signIn('google');
    expect(run.calls).toEqual(['firstRun']);
    // Puts only the access back; the account is still signed in through Google. Another way
    // therefore has to release that sign-in first, and "release" stands before the second
    // "firstRun".
    run.take(run.become({ state: 'first-run' }).snapshot);
    await run.flow.operations.signIn('microsoft');
    expect(run.calls).toEqual(['firstRun', 'release', 'firstRun']);
  });

  it.each([
    ['an unknown way', ['apple']],
    ['a code by e-mail', ['email', 'CODE']],
    ['a code that is too long', ['google', 'x'.repeat(129)]],
  ] as const)('ignores %s', async (_, [way, code]) => {
    const run = make();
    const before = run.state();
    await run.flow.operations.signIn(way, code);
    // `toBe` compares identity, so the store must not have been given even an equal copy.
    expect(run.state()).toBe(before);
  });

  it('says why an attempt was refused, and where the sign-up must go on', async () => {
    const run = make({ incomplete: true });
    // Stops the first attempt at the account. The second one signs in and gets as far as the
    // access, which then reports the incomplete sign-up.
    run.account.refuseNext('signIn', {
      ok: false,
      code: 'rate-limited',
      rateLimit: 'short',
      retryAfterSeconds: 1.2,
    });
    await run.flow.operations.signIn('google');
    // The wait of 1.2 seconds is rounded up to 2, so the screen does not invite a new try before
    // the time is over.
    expect(run.state().signInFlow).toMatchObject({
      step: 'choose',
      refusal: { code: 'rate-limited', rateLimit: 'short', retryAfterSeconds: 2, way: 'google' },
    });
    await run.flow.operations.signIn('google');
    // The reason is told once, in the flow's refusal, and the general error stays empty.
    expect(run.state()).toMatchObject({
      lastError: null,
      signInFlow: { refusal: { code: 'signup-incomplete', way: 'google' } },
    });
  });
});

describe('a sign-in that the service holds', () => {
  it('asks for an invitation code, once without and then with a reason', async () => {
    const run = make();
    const until = run.clock.elapsed() + 60_000;
    const ask = held('invitation-code', until);
    run.account.refuseNext('signIn', { ok: false, code: 'signup-code-required', held: ask });
    await run.flow.operations.signIn('google');
    expect(run.state().signInFlow).toMatchObject({ step: 'held-code', refusal: null });
    // The refusal carries the same hold again, so the person can try another code without a new
    // sign-in.
    run.account.refuseNext('continueSignUp', { ok: false, code: 'signup-code-refused', held: ask });
    await run.flow.operations.continueSignUp('WRONG');
    expect(run.state().signInFlow?.refusal?.code).toBe('signup-code-refused');
    await run.flow.operations.continueSignUp('RIGHT');
    expect(run.state().access?.state).toBe('confirm-account');
  });

  it('offers the ways again when its time is over', async () => {
    const run = make();
    const until = run.clock.elapsed() + 1_200_000;
    const ask = held('invitation-code', until);
    run.account.refuseNext('signIn', { ok: false, code: 'signup-code-required', held: ask });
    await run.flow.operations.signIn('google');
    // With 900,250 ms gone, the hold of 1,200,000 ms is still good. The next advance brings the
    // total to 1,200,500, half a second past its end.
    await run.clock.advance(900_250);
    expect(run.step()).toBe('held-code');
    await run.clock.advance(300_250);
    expect(run.state().signInFlow).toMatchObject({
      step: 'choose',
      refusal: { code: 'sign-in-expired' },
    });
    // The account has to let go of the hold too, not only the screen.
    expect(run.account.heldSignIn()).toBeNull();
  });

  it('takes the way back by removing one of the account’s computers', async () => {
    const run = make();
    const ask = held('way-back', run.clock.elapsed() + 60_000);
    run.account.refuseNext('signIn', { ok: false, code: 'device-limit-reached', held: ask });
    await run.flow.operations.signIn('google');
    // Lets the list of computers arrive; it is read in the background after the step has changed.
    await settled();
    const [computer] = run.state().signInFlow?.computers ?? [];
    expect(computer?.name).toBe('Old laptop');
    // An id that is not in the list must not count as a choice, so the step stays where it was.
    run.flow.operations.pickWayBackComputer('00000000-0000-0000-0000-000000000000');
    expect(run.step()).toBe('way-back');
    run.flow.operations.pickWayBackComputer(computer?.deviceId);
    // Called without an id, it takes the choice back and returns to the list.
    run.flow.operations.pickWayBackComputer();
    expect(run.step()).toBe('way-back');
    run.flow.operations.pickWayBackComputer(computer?.deviceId);
    await run.flow.operations.takeWayBack();
    expect(run.state().access?.state).toBe('confirm-account');
  });

  it('hears no list of computers that an earlier sign-in asked for', async () => {
    const run = make();
    let answer = (_: SignInRefusal) => {};
    // Each request for the list replaces `answer`, so the test can hold on to an earlier one and
    // settle it later.
    const listWayBackDevices = () => new Promise(resolve => (answer = resolve));
    Object.assign(run.account, { listWayBackDevices });
    for (const until of [60_000, 90_000]) {
      const ask = held('way-back', run.clock.elapsed() + until);
      run.account.refuseNext('signIn', { ok: false, code: 'device-limit-reached', held: ask });
      // Read before the sign-in asks for a new list. In the first round it is the function that
      // does nothing; in the second it answers the request of the first round, whose "offline"
      // must not reach the hold now shown.
      const late = answer;
      await run.flow.operations.signIn('google');
      late({ ok: false, code: 'offline' });
      await settled();
      expect(run.step()).toBe('way-back');
      // Ends the first hold, so the second round begins a sign-in of its own.
      if (until === 60_000) run.flow.operations.dropSignIn();
    }
  });

  it('is let go when the first run ends without it', async () => {
    const run = make();
    const ask = held('invitation-code', run.clock.elapsed() + 60_000);
    run.account.refuseNext('signIn', { ok: false, code: 'signup-code-required', held: ask });
    await run.flow.operations.signIn('google');
    // The access leaves the first run by another road, with no answer to the hold.
    run.take(run.become({ state: 'pin-setup' }).snapshot);
    expect(run.state()).toMatchObject({ signInFlow: null, confirmWho: null });
    expect(run.account.heldSignIn()).toBeNull();
    // No timer may be left on the clock, or the end of the dropped hold would still fire later.
    expect(run.clock.waiting).toBe(0);
  });
});
