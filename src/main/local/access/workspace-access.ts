import { safely } from '../../../shared/guarded.ts';
import { every } from '../../../shared/timers.ts';
import { accessCore, DONE } from './access-core.ts';
import type { WorkspaceAccessOptions } from './access-ports.ts';
import { hostedStatements } from './account-statements.ts';
import { accountWaits } from './account-waits.ts';
import { boundAccount } from './bound-account.ts';
import { firstRunBinding } from './first-run.ts';
import { workspaceLocks } from './locks.ts';
import { pinOperations, proofs, signInProof } from './pin-operations.ts';
import { accessSettling } from './settling.ts';
import { signInAgain } from './sign-in-again.ts';
import { workspaceSession } from './workspace-session.ts';

const IDLE_CHECK_MS = 15_000;

export type LocalWorkspaceAccess = ReturnType<typeof createWorkspaceAccess>;

/**
 * Decides whether the person's workspace is open. Operations run one at a time; locks do not wait
 * for them. No call throws or rejects.
 */
export function createWorkspaceAccess(options: WorkspaceAccessOptions) {
  const core = accessCore(options);
  const { memory, locks, clock, run, later } = core;
  const { account, channel, front, signals } = options;
  const waits = accountWaits(core);
  const bond = boundAccount(core, waits);
  const session = workspaceSession(core, bond.noteNotSignedIn);
  const settling = accessSettling(core, bond, session);
  const binding = firstRunBinding(core, session, settling, bond, waits);
  const { lock, lockAtOnce, checkIdle } = workspaceLocks(core, session, settling, binding, waits);

  /** A restarted backend has forgotten what waited there and may not know of the last lock. */
  const onBackendReady = () =>
    void later(async () => {
      if (memory.stopped) return;
      await session.repeatPendingLock();
      if (memory.state === 'confirm-account') await binding.expireConfirmation();
      if (memory.state === 'starting' || memory.state === 'unavailable') await settling.settle();
    });

  let subscriptions: readonly (() => void)[] = [];
  function subscribe() {
    return [
      account.onChange(bond.onChange),
      channel.onReady(onBackendReady),
      session.startWatch(() => void lock('session-lost')),
      every(clock, IDLE_CHECK_MS, checkIdle),
      signals.onSuspend(() => void lock('sleep')),
      signals.onLockScreen(() => void lock('os-lock')),
    ];
  }

  async function end() {
    memory.stopped = true;
    locks.raise('stop');
    waits.end();
    settling.stop();
    binding.dropConfirmation();
    memory.proof = null;
    for (const unsubscribe of subscriptions) safely(unsubscribe, undefined);
    safely(() => front.setLocked(true), undefined);
    await session.removeCookies();
    await bond.standing.kept();
  }
  let ended: Promise<void> | null = null;

  return Object.freeze({
    snapshot: core.snapshot,
    /** Locks, then finds out where the workspace stands. */
    start() {
      if (subscriptions.length === 0) subscriptions = subscribe();
      return run('start', async () => {
        settling.trustUntilNextLock();
        await lockAtOnce('start');
        await bond.standing.read();
        return settling.settle();
      });
    },
    stop() {
      ended ??= end();
      return ended;
    },

    firstRun: binding.firstRun,
    releaseFirstRunSignIn: binding.releaseFirstRunSignIn,
    confirmAccount: binding.confirmAccount,
    refuseAccount: binding.refuseAccount,
    ...pinOperations(core, session, settling),
    ...proofs(core),
    proveWithSignIn: signInProof(core, binding, waits),
    ...signInAgain(core, bond, waits),
    requestHostedStatement: hostedStatements(core, bond),
    isOtherAccount: (accountId: string) => bond.isOther({ accountId }),

    lock,
    signOut() {
      // At once, so that all that holds the account's state lets go of it first.
      void lockAtOnce('sign-out');
      return run('signOut', async () => {
        await account.signOut();
        return DONE;
      });
    },
    checkIdle,
    /** New with every unlock, and null from the first instant of a lock. */
    unlockedEpoch: () => (core.isOpen() ? locks.current : null),
    /** Told first, and at once, at every lock and at the stop; answers the listener's removal. */
    onLockStarted: locks.onStarted,
    /** Told at every lock and at every cover: nothing waits in the person's browser any more. */
    onBrowserEnded: waits.onEnded,
  });
}
