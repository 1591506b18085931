/*
 * Repeats the operations of the workspace access and lets a lock or a stop fall into each of their
 * waits in turn, to show that they end closed. `interrupted` numbers the moments that reach
 * `hooks.within`: a first run with number 0 disturbs nothing and yields the count, then a loop
 * plays the scenario again on a fresh rig for each number. The tests after the scenarios leave a
 * single call unanswered, or answer it late, and check that the right PIN and the next sign-in
 * still get through. The last one turns the roles round and drops an unlock into a lock.
 */
import { describe, expect, it } from 'vitest';
import type { LocalAccessState } from '../../../../src/main/local/access/access-states.ts';
import type { LocalWorkspaceAccess } from '../../../../src/main/local/access/workspace-access.ts';
import { settled } from '../../../support/manual-clock.ts';
import {
  IN_USE,
  PIN,
  RECOVERY_KEY,
  type Rig,
  type RigOptions,
  rig,
  rigIn,
  standing,
} from './rig.ts';

/**
 * `options` shape the rig, `before` brings it into the state that the operation needs, and only
 * the waits of `operate` are counted.
 */
interface Scenario {
  readonly options?: RigOptions;
  readonly before?: (rig: Rig) => Promise<unknown>;
  readonly operate: (access: LocalWorkspaceAccess) => Promise<{ readonly ok: boolean }>;
}

const unlocked = ({ access }: Rig) => access.unlock(PIN);
const proofHeld = ({ access }: Rig) => access.unlockWithRecoveryKey(RECOVERY_KEY);
const accountShown = ({ access }: Rig) => access.firstRun();

/**
 * The keys serve as test titles, and 'signInAgain' and 'proveWithSignIn' are also looked up by
 * name further down, so renaming those breaks that test.
 */
const SCENARIOS: Record<string, Scenario> = {
  start: { operate: access => access.start() },
  'start with a recovery key just typed': {
    options: { pin: null },
    // `interrupted` has already started the access once by now, so the proof is in place for the
    // second start, which is the one being measured.
    before: r => r.pins.keepRecoveryProof(),
    operate: access => access.start(),
  },
  unlock: { operate: access => access.unlock(PIN) },
  unlockWithRecoveryKey: { operate: access => access.unlockWithRecoveryKey(RECOVERY_KEY) },
  setPin: { before: proofHeld, operate: access => access.setPin('902174') },
  changePin: { before: unlocked, operate: access => access.changePin(PIN, '902174') },
  confirmPin: { before: unlocked, operate: access => access.confirmPin(PIN, 'account') },
  confirmRecoveryKeyProof: {
    before: unlocked,
    operate: access => access.confirmRecoveryKeyProof(RECOVERY_KEY),
  },
  signInAgain: { before: unlocked, operate: access => access.signInAgain(PIN) },
  requestHostedStatement: {
    // The statement needs an open workspace and a signed-in account; the braces keep the two steps
    // in that order.
    before: async r => {
      await unlocked(r);
      await r.account.signIn();
    },
    operate: access => access.requestHostedStatement('sagemoor', 'jkt'),
  },
  firstRun: { options: { bound: false, pin: null }, operate: access => access.firstRun() },
  confirmAccount: {
    options: { bound: false, pin: null },
    before: accountShown,
    operate: access => access.confirmAccount(),
  },
  refuseAccount: {
    options: { bound: false, pin: null },
    before: accountShown,
    operate: access => access.refuseAccount(),
  },
  proveWithSignIn: {
    options: { pinResetBySignIn: true },
    before: r => r.account.signIn(),
    operate: access => access.proveWithSignIn(),
  },
  signOut: { before: unlocked, operate: access => access.signOut() },
};

/** Runs the scenario and acts within its wait of that number; answers how many waits there were. */
async function interrupted(
  { options, before, operate }: Scenario,
  at: number,
  act: (rig: Rig) => unknown,
  lateSteps: () => unknown = () => {},
) {
  // The start and `before` run ahead of the hook, so their waits are not numbered.
  const made = rig(options);
  await made.access.start();
  await before?.(made);
  await settled();
  let waits = 0;
  // Whatever this returns prolongs the wait: a returned promise holds the operation until the act
  // is over, while an act that returns nothing runs beside it.
  made.hooks.within = moment => {
    waits += 1;
    if (waits === at) return act(made);
    // After the act, moments named after removing, state or locking are slowed by `lateSteps`, so
    // the lock's own steps fall between those of the operation. The condition `at > 0` leaves the
    // counting run alone.
    return waits > at && at > 0 && /remove|state|lock/.test(moment) ? lateSteps() : undefined;
  };
  const ended = await operate(made.access);
  // Taken as soon as the operation ends, because work that trails on in the turns below can still
  // raise the counter.
  const taken = waits;
  // Gives a lock or stop that runs beside the operation time to finish before the rig is judged.
  for (let turn = 0; turn < 20; turn += 1) await settled();
  return { made, ended, waits: taken };
}

const CLOSED = { open: false, frontLocked: true, cookie: 'none' };
const OPEN = { open: true, state: 'unlocked', frontLocked: false, cookie: 'live', sessions: 1 };

/** How a lock and the operation that it overtakes may run beside each other. */
const PACES: Record<string, { act: (rig: Rig) => unknown; lateSteps?: () => unknown }> = {
  'a lock that is over before the wait ends': { act: ({ access }) => access.lock('sleep') },
  'a lock beside it': { act: ({ access }) => void access.lock('sleep') },
  'a slow lock': { act: ({ access }) => void access.lock('sleep'), lateSteps: settled },
};

describe.each(Object.entries(SCENARIOS))('%s', (_name, scenario) => {
  it.each(Object.entries(PACES))('ends closed after %s', async (_pace, { act, lateSteps }) => {
    const { waits } = await interrupted(scenario, 0, () => {});
    // With no waits the loop below would have nothing to try and the test would pass without
    // checking a thing.
    expect(waits).toBeGreaterThan(0);
    // If the counting run found three waits, the scenario is played three more times, with the
    // lock in the first, second and third wait.
    for (let at = 1; at <= waits; at += 1) {
      const { made } = await interrupted(scenario, at, act, lateSteps);
      // `at` stands on both sides so that a failure shows which wait was hit.
      expect({ at, ...standing(made) }).toMatchObject({ at, ...CLOSED, sessions: 0 });
      // A proof given before or during the operation must not survive the lock, or a new PIN could
      // be chosen without proving anything again.
      expect(made.access.snapshot().pinSetupAllowed).toBe(false);
      expect(made.access.snapshot().state).not.toBe('unlocked');
    }
  });

  it('ends closed after the stop', async () => {
    const { waits } = await interrupted(scenario, 0, () => {});
    for (let at = 1; at <= waits; at += 1) {
      const { made } = await interrupted(scenario, at, ({ access }) => void access.stop());
      // Less is asked here than after a lock: the number of sessions and the state in the snapshot
      // are not compared.
      expect({ at, ...standing(made) }).toMatchObject({ at, ...CLOSED });
    }
  });
});

it.each<[string, (access: LocalWorkspaceAccess) => Promise<unknown>]>([
  ['account.signIn', access => access.signInAgain(PIN)],
  ['account.requestStatement', access => access.signInAgain(PIN)],
  ['account.removeDevice', access => access.removePreviousDevice()],
])('the right PIN opens after a lock though %s is never answered', async (call, operate) => {
  const made = await rigIn('unlocked');
  // Only a sign-in brings up the earlier device, so the removal needs one first, and it has to
  // finish before the hook makes calls hang.
  if (call === 'account.removeDevice') await made.access.signInAgain(PIN);
  // A promise that does not resolve stands for a service that stays silent; other moments pass at
  // once.
  made.hooks.within = moment => moment === `${call} asked` && new Promise(() => {});
  const overtaken = operate(made.access);
  await settled();
  // Makes sure that the operation really hangs in the named call when the lock comes.
  expect(made.asked).toContain(call);
  await made.access.lock('sleep');
  expect(await overtaken).toMatchObject({ code: 'LOCAL_ACCESS_LOCKED_MEANWHILE' });
  expect(await made.access.unlock(PIN)).toMatchObject({ ok: true });
  expect(standing(made)).toMatchObject(OPEN);
});

it.each(['signInAgain', 'proveWithSignIn'])(
  'whenever a lock overtakes %s, nobody waits for the account service afterwards',
  async name => {
    const scenario = SCENARIOS[name] as Scenario;
    const { waits } = await interrupted(scenario, 0, () => {});
    // Matches 'account.requestStatement asked', but neither 'account.signOut asked' nor
    // 'account.signIn answered'.
    const isForService = (moment: string) => /^account\.(?!signOut).* asked$/.test(moment);
    for (let at = 1; at <= waits; at += 1) {
      // The hook is replaced only once the lock is over. From then on those calls hang, so the
      // unlock below can finish only if nothing ahead of it waits for one.
      const { made } = await interrupted(scenario, at, async ({ access, hooks }) => {
        await access.lock('sleep');
        hooks.within = moment => isForService(moment) && new Promise(() => {});
      });
      expect(await made.access.unlock(PIN), `wait ${at}`).toMatchObject({ ok: true });
    }
  },
);

it.each<
  [string, LocalAccessState, (access: LocalWorkspaceAccess) => Promise<{ readonly ok: boolean }>]
>([
  ['signInAgain', 'unlocked', access => access.signInAgain(PIN)],
  ['firstRun', 'first-run', access => access.firstRun()],
])(
  '%s that a lock overtook leaves the next one alone when it ends late',
  async (_, state, signIn) => {
    const { access, account, browser } = await rigIn(state);
    let sessionStarts = () => {};
    // Keeps the resolver of the first session start, so that the overtaken sign-in can be let go
    // at a chosen moment.
    browser.startSession = () => new Promise(resolve => (sessionStarts = resolve));
    const overtaken = signIn(access);
    await settled();
    await access.lock('sleep');
    expect(await overtaken).toMatchObject({ code: 'LOCAL_ACCESS_LOCKED_MEANWHILE' });
    // Only the first sign-in stays held; the next one gets a browser that answers at once.
    browser.startSession = async () => {};
    if (state === 'unlocked') await access.unlock(PIN);

    const next = signIn(access);
    await settled();
    // The old sign-in wakes up while the next one is already under way. Cleaning up after itself,
    // it must not sign out the account that the new one brings.
    sessionStarts();
    expect(await next).toMatchObject({ ok: true });
    for (let turn = 0; turn < 20; turn += 1) await settled();
    expect(account.current()).not.toBeNull();
  },
);

it.each<[string, (made: Rig) => unknown]>([
  ['the screen lock', ({ access }) => access.lock('os-lock')],
  ['the idle lock', ({ access }) => access.checkIdle()],
])('the right PIN uncovers after %s though the account service never answers', async (_, cover) => {
  // The lock covers the workspace here instead of closing it, hence `confirmPin` and not `unlock`.
  // The idle time of 900 seconds is exactly the 15 minutes set as the limit.
  const made = await rigIn('unlocked', {
    lockCovers: () => true,
    idleLockWaits: () => true,
    idleLockMinutes: () => 15,
    signals: { ...IN_USE, idleSeconds: () => 900 },
  });
  made.hooks.within = moment => moment === 'account.signIn asked' && new Promise(() => {});
  const overtaken = made.access.signInAgain(PIN);
  await settled();
  await cover(made);
  expect(await made.access.confirmPin(PIN, 'uncover', () => true)).toMatchObject({ ok: true });
  expect(await overtaken).toMatchObject({ code: 'LOCAL_ACCESS_LOCKED_MEANWHILE' });
});

it('a lock overtakes an operation that still waits for its turn', async () => {
  const made = await rigIn('locked');
  // The wrong PIN takes the first turn, so the right one is still queued when the lock arrives.
  // Only the queued one is judged.
  const unlocks = [made.access.unlock('000001'), made.access.unlock(PIN)];
  await made.access.lock('sleep');
  expect((await Promise.all(unlocks))[1]).toMatchObject({ code: 'LOCAL_ACCESS_LOCKED_MEANWHILE' });
  expect(standing(made)).toMatchObject({ ...CLOSED, state: 'locked' });
});

it('a lock keeps the browser shut for a first run that still waits for its turn', async () => {
  const { access, asked } = await rigIn('first-run');
  // The release is queued ahead of the first run, so the lock comes before the first run has its
  // turn.
  const overtaken = [access.releaseFirstRunSignIn(), access.firstRun()];
  await access.lock('sleep');
  expect((await Promise.all(overtaken))[1]).toMatchObject({
    code: 'LOCAL_ACCESS_LOCKED_MEANWHILE',
  });
  // A queued first run has to notice the lock before it asks for the browser, not only when it
  // answers.
  expect(asked).not.toContain('account.signIn');
});

it('a lock takes back the proof that would have led to a new first run', async () => {
  const made = await rigIn('locked');
  // The backend knows no person any more, so the right PIN would otherwise lead on to a new first
  // run.
  made.backend.person = null;
  made.hooks.within = moment =>
    moment === 'channel.unlock asked' ? made.access.lock('sleep') : undefined;
  await made.access.unlock(PIN);
  expect(standing(made)).toMatchObject({ ...CLOSED, state: 'locked' });
});

it('an unlock that falls into a lock keeps its session', async () => {
  // Here the lock is the operation being measured, and the unlock is what falls into it.
  const locking: Scenario = { before: unlocked, operate: access => access.lock('sleep') };
  const { waits } = await interrupted(locking, 0, () => {});
  for (let at = 1; at <= waits; at += 1) {
    const unlock = ({ access }: Rig) => void access.unlock(PIN);
    const { made } = await interrupted(locking, at, unlock, settled);
    // The later steps of the lock, slowed by `settled`, must not remove the session or cookie that
    // the newer unlock has made.
    expect({ at, ...standing(made) }).toEqual({ at, ...OPEN });
  }
});
