/*
 * Checks how a workspace opens: which state takes which operation, how the access settles at the
 * start, and what a PIN or a recovery key brings about. The rig plays the neighbours, and a test
 * steers them by refusals noted under a call's name or by hooks that act in the middle of a call.
 * Outcomes are read from the answer and from the snapshot or `standing`, since a refusal can also
 * move the access into another state.
 */
import { describe, expect, it } from 'vitest';
import {
  ACCESS_STATES,
  type LocalAccessState,
} from '../../../../src/main/local/access/access-states.ts';
import type { LocalWorkspaceAccess } from '../../../../src/main/local/access/workspace-access.ts';
import { LocalShellError } from '../../../../src/main/local/vault/shell-error.ts';
import { settled } from '../../../support/manual-clock.ts';
import { ACCOUNT, PIN, RECOVERY_KEY, rig, rigIn, standing } from './rig.ts';

const NEW_PIN = '902174';

describe('where an operation is taken', () => {
  // Pairs each operation with the states that take it. Taken means only that the answer is not
  // `LOCAL_ACCESS_NOT_NOW`; the operation may still fail for another reason. With an empty list it
  // is refused at once in every state.
  const TAKEN: Record<
    string,
    [(access: LocalWorkspaceAccess) => Promise<object>, LocalAccessState[]]
  > = {
    firstRun: [access => access.firstRun(), ['first-run']],
    releaseFirstRunSignIn: [access => access.releaseFirstRunSignIn(), ['first-run']],
    confirmAccount: [access => access.confirmAccount(), ['confirm-account']],
    refuseAccount: [access => access.refuseAccount(), ['confirm-account']],
    unlock: [access => access.unlock(PIN), ['locked']],
    unlockWithRecoveryKey: [
      access => access.unlockWithRecoveryKey(RECOVERY_KEY),
      ['locked', 'pin-unreadable', 'pin-setup'],
    ],
    setPin: [access => access.setPin(NEW_PIN), ['pin-setup']],
    changePin: [access => access.changePin(PIN, NEW_PIN), ['unlocked']],
    signInAgain: [access => access.signInAgain(PIN), ['unlocked']],
    'a PIN for the account': [access => access.confirmPin(PIN, 'account'), ['unlocked']],
    'a PIN for the removal': [
      access => access.confirmPin(PIN, 'remove-workspace'),
      ['unlocked', 'locked'],
    ],
    'a PIN to uncover': [access => access.confirmPin(PIN, 'uncover', () => true), ['unlocked']],
    'a PIN to uncover, with the cover gone': [
      access => access.confirmPin(PIN, 'uncover', () => false),
      [],
    ],
    'the recovery key as a proof': [
      access => access.confirmRecoveryKeyProof(RECOVERY_KEY),
      ['unlocked', 'locked', 'pin-unreadable', 'pin-setup'],
    ],
    removePreviousDevice: [access => access.removePreviousDevice(), []],
    hostedStatement: [access => access.requestHostedStatement('sagemoor', 'jkt'), ['unlocked']],
  };

  it.each(Object.entries(TAKEN))('%s', async (_name, [operate, states]) => {
    for (const state of ACCESS_STATES) {
      // A fresh access for each state, because an operation that is taken may move it on.
      const { access, asked } = await rigIn(state);
      const answer = await operate(access);
      const refusedAtOnce = 'code' in answer && answer.code === 'LOCAL_ACCESS_NOT_NOW';
      expect({ state, taken: !refusedAtOnce }).toEqual({ state, taken: states.includes(state) });
      // `rigIn` empties `asked` after its setup, so an empty list proves that the refusal came
      // before a tapped neighbour was called.
      if (refusedAtOnce) expect(asked).toEqual([]);
    }
  });

  it('takes a recovery key on the first run only once the person has confirmed it', async () => {
    for (const state of ['first-run', 'confirm-account'] as const) {
      const { access } = await rigIn(state, { recoveryConfirmed: () => true });
      expect(await access.confirmRecoveryKeyProof(RECOVERY_KEY)).toEqual({ ok: true });
    }
  });
});

describe('settling at the start', () => {
  // The first three codes leave the access waiting in `starting` with no code shown; an invalid
  // answer makes it `unavailable` and shows why. It leaves either state once the backend reports
  // that it is ready.
  it.each([
    ['LOCAL_ACCOUNT_UNREACHABLE', 'starting', null],
    ['LOCAL_ACCOUNT_NOT_READY', 'starting', null],
    ['LOCAL_ACCOUNT_TIMEOUT', 'starting', null],
    ['LOCAL_ACCOUNT_ANSWER_INVALID', 'unavailable', 'LOCAL_ACCOUNT_ANSWER_INVALID'],
  ])('%s leaves it "%s"', async (code, state, unavailableCode) => {
    const { access, refusals, backend } = rig();
    refusals.set('channel.status', code);
    expect(await access.start()).toMatchObject({ ok: false, code });
    expect(access.snapshot()).toMatchObject({ state, unavailableCode });

    refusals.clear();
    backend.tellReady();
    await settled();
    expect(access.snapshot()).toMatchObject({ state: 'locked', unavailableCode: null });
  });

  it('asks a backend again that is ready but did not answer for the account', async () => {
    const { access, refusals, clock } = rig();
    refusals.set('channel.status', 'LOCAL_ACCOUNT_NOT_READY');
    await access.start();
    // Nobody calls `tellReady` here, so only the clock can bring a new question. The first ten
    // seconds still meet the refusal, and the next ten find an answer.
    await clock.advance(10_000);
    expect(access.snapshot().state).toBe('starting');
    refusals.clear();
    await clock.advance(10_000);
    expect(access.snapshot().state).toBe('locked');
  });

  it('says why the PIN store cannot be read', async () => {
    const failure = { state: () => Promise.reject(new LocalShellError('LOCAL_KEYSTORE_WEAK')) };
    // A second rig lends its plain `pins`, whose `state` is replaced by one that rejects. The code
    // of that error has to reach both the answer and the snapshot.
    const { access } = rig({ pins: { ...rig().pins, ...failure } });
    expect(await access.start()).toMatchObject({ ok: false, code: 'LOCAL_KEYSTORE_WEAK' });
    expect(access.snapshot()).toMatchObject({
      state: 'unavailable',
      unavailableCode: 'LOCAL_KEYSTORE_WEAK',
    });
  });
});

describe('the PIN', () => {
  it('opens the workspace: a live session, an open front and a new epoch each time', async () => {
    const made = await rigIn('locked');
    const { access, told } = made;
    expect(await access.unlock(PIN)).toMatchObject({ ok: true, snapshot: { state: 'unlocked' } });
    expect(standing(made)).toMatchObject({ open: true, frontLocked: false, cookie: 'live' });
    expect(told.at(-1)?.state).toBe('unlocked');

    const epoch = access.unlockedEpoch();
    await access.lock('sleep');
    await access.unlock(PIN);
    // If there was no epoch before the lock, the comparison is with infinity, which nothing
    // exceeds, so a missing first epoch fails the test.
    expect(access.unlockedEpoch()).toBeGreaterThan(epoch ?? Number.POSITIVE_INFINITY);
  });

  // A PIN that cannot be read or is not set moves the access to the state of that name, and a
  // backend without a person leads back to the first run; the other two refusals leave it locked.
  // In no case may a session or a cookie remain.
  it.each([
    ['pins.verify', 'LOCAL_PIN_WAIT', 'locked'],
    ['pins.verify', 'LOCAL_PIN_UNREADABLE', 'pin-unreadable'],
    ['pins.verify', 'LOCAL_PIN_NOT_SET', 'pin-setup'],
    ['channel.unlock', 'LOCAL_ACCOUNT_SESSION_FAILED', 'locked'],
    ['channel.unlock', 'LOCAL_ACCOUNT_NO_PERSON', 'first-run'],
  ])('%s refusing with %s leaves it "%s"', async (call, code, state) => {
    const made = await rigIn('locked');
    made.refusals.set(call, code);
    expect(await made.access.unlock(PIN)).toMatchObject({ ok: false, code });
    expect(standing(made)).toEqual({
      open: false,
      state,
      frontLocked: true,
      cookie: 'none',
      sessions: 0,
    });
  });

  it('passes on how long to wait after a wrong one', async () => {
    const { access } = await rigIn('locked');
    expect(await access.unlock('000001')).toMatchObject({
      ok: false,
      code: 'LOCAL_PIN_WRONG',
      retryAfterSeconds: 30,
    });
  });

  it('revokes a session whose cookie could not be placed', async () => {
    const made = await rigIn('locked');
    // The backend has already made the session when placing the cookie fails, so 0 sessions proves
    // that it was ended again.
    made.jar.refuses = true;
    expect(await made.access.unlock(PIN)).toMatchObject({ code: 'LOCAL_COOKIE_REFUSED' });
    expect(standing(made)).toMatchObject({ open: false, state: 'locked', sessions: 0 });
  });

  it('is changed only to one that keeps the rules, without an attempt', async () => {
    const { access, asked, store } = await rigIn('unlocked');
    expect(await access.changePin(PIN, '111111')).toMatchObject({ code: 'LOCAL_PIN_TOO_SIMPLE' });
    // The rules are checked before `pins.verify` is asked, so a PIN that is too simple costs no
    // attempt.
    expect(asked).toEqual([]);
    expect(await access.changePin('000001', NEW_PIN)).toMatchObject({ code: 'LOCAL_PIN_WRONG' });
    expect(await access.changePin(PIN, NEW_PIN)).toMatchObject({ ok: true });
    expect(store.pin).toBe(NEW_PIN);
  });

  // What counts is whether storing has been asked for. A lock before that, even during the check
  // of the old PIN, leaves the old PIN in force; after that the new one is stored although the
  // workspace closes.
  it.each([
    ['its beginning', PIN, 'pin-not-changed'],
    ['pins.verify asked', PIN, 'pin-not-changed'],
    ['pins.setPin asked', NEW_PIN, 'pin-changed'],
  ])('tells what became of it where a lock came at %s', async (at, opens, notice) => {
    const { access, hooks } = await rigIn('unlocked');
    hooks.within = moment => {
      if (moment === at) void access.lock('sleep');
    };
    const changing = access.changePin(PIN, NEW_PIN);
    if (at === 'its beginning') void access.lock('sleep');
    expect((await changing).snapshot.notices).toContain(notice);
    // Unlocking asks `pins.verify` as well, so a hook left in place would lock again in the second
    // case.
    hooks.within = () => {};
    expect(access.snapshot().notices).toContain(notice);
    expect(await access.unlock(opens)).toMatchObject({ ok: true });
    expect(access.snapshot().notices).not.toContain(notice);
  });

  it('proves nothing for a cover that ended while it was checked', async () => {
    const { access, hooks } = await rigIn('unlocked');
    let covered = true;
    // The cover is there when the operation is taken and gone at the first call it waits for. Even
    // a right PIN must then give no proof, so the cover has to be asked about again after the
    // check.
    hooks.within = () => {
      covered = false;
    };
    expect(await access.confirmPin(PIN, 'uncover', () => covered)).toEqual({
      ok: false,
      code: 'LOCAL_ACCESS_LOCKED_MEANWHILE',
    });
  });
});

// The kept proof allows a new PIN only where there is an account and no readable PIN. In the third
// row the PIN is still good, so the workspace is simply locked; in the fourth there is no account
// to choose a PIN for.
it.each([
  [ACCOUNT, null, 'pin-setup', true],
  [ACCOUNT, 'unreadable', 'pin-setup', true],
  [ACCOUNT, PIN, 'locked', false],
  // Its database is gone, though not its vault.
  [null, null, 'first-run', false],
])(
  'a recovery key just typed leads on at the start (%s, %s)',
  async (person, pin, state, allowed) => {
    const { access, backend, pins } = rig({ pin });
    await pins.keepRecoveryProof();
    backend.person = person;
    await access.start();
    expect(access.snapshot()).toMatchObject({ state, pinSetupAllowed: allowed });
    // The first start has taken the proof out of the store, so it cannot serve a second time.
    await access.start();
    expect(access.snapshot().pinSetupAllowed).toBe(false);
  },
);

describe('a forgotten PIN', () => {
  it('is replaced within ten minutes of the recovery key', async () => {
    const made = await rigIn('pin-unreadable');
    const { access, clock } = made;
    expect(await access.setPin(NEW_PIN)).toMatchObject({ code: 'LOCAL_ACCESS_NOT_NOW' });
    expect(await access.unlockWithRecoveryKey('another key')).toMatchObject({
      code: 'LOCAL_RECOVERY_KEY_WRONG',
    });
    await access.unlockWithRecoveryKey(RECOVERY_KEY);
    expect(standing(made)).toMatchObject({ open: false, state: 'pin-setup', cookie: 'none' });
    expect(access.snapshot().pinSetupAllowed).toBe(true);

    // 599 of the 600 seconds have passed when the time of day jumps an hour ahead. The proof still
    // holds, so its age is counted in elapsed time and not by the time of day.
    await clock.advance(599_000);
    clock.setNow(clock.now() + 3_600_000);
    expect(await access.setPin(NEW_PIN)).toMatchObject({ ok: true });
    expect(standing(made)).toMatchObject({ open: true, cookie: 'live', sessions: 1 });
  });

  it('stays locked when no new one was chosen in time', async () => {
    const made = await rigIn('locked');
    const { access, clock, backend } = made;
    // Between two of the checks that would end it.
    await clock.advance(1);
    await access.unlockWithRecoveryKey(RECOVERY_KEY);
    await clock.advance(600_000);
    // The ten minutes are over, and `setPin` refuses by itself although no check has ended the
    // proof yet. A check within the next 15 seconds then locks and tells the backend
    // `proof-ended`.
    expect(await access.setPin(NEW_PIN)).toMatchObject({ code: 'LOCAL_PIN_PROOF_NEEDED' });
    await clock.advance(15_000);
    expect(standing(made)).toMatchObject({ state: 'locked', sessions: 0 });
    expect(backend.locks.at(-1)).toBe('proof-ended');
  });
});
