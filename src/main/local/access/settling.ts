import { codeOf, type Outcome, refused } from '../../../shared/coded-error.ts';
import { settledStep } from '../../../shared/timers.ts';
import { type AccessCore, DONE } from './access-core.ts';
import { CLOSED_BY_LOCK, MOVE_BY_PIN } from './access-states.ts';
import type { BoundAccount } from './bound-account.ts';
import type { WorkspaceSession } from './workspace-session.ts';

export type Settling = ReturnType<typeof accessSettling>;

/** The backend serves but does not answer for the account yet. */
const ASK_AGAIN_MS = 2_000;

/** The backend is starting, restarting or busy: it can be asked later. */
const SILENT_CODES = [
  'LOCAL_ACCOUNT_UNREACHABLE',
  'LOCAL_ACCOUNT_NOT_READY',
  'LOCAL_ACCOUNT_TIMEOUT',
];

/** Finds out where the closed workspace stands, from the backend and the PIN store. */
export function accessSettling(
  core: AccessCore,
  bond: BoundAccount,
  session: Pick<WorkspaceSession, 'allowPin'>,
) {
  const { options, memory, clock, locks, move, later } = core;
  const { channel, account, pins, recovery } = options;
  let lockBegan = () => true;

  /** A backend that is not ready yet reports it later; one that is would never be asked again. */
  const nextAsk = settledStep(clock, ASK_AGAIN_MS, () => {
    if (!channel.isReady()) return;
    void later(async () => {
      if (memory.state === 'starting' && !memory.stopped) await settle();
    });
  });

  function notAvailable(code: string) {
    memory.unavailableCode = code;
    move('notAvailable');
    return refused(code);
  }

  async function settle(): Promise<Outcome> {
    const status = await channel.status();
    if (!status.ok) {
      if (!SILENT_CODES.includes(status.code)) return notAvailable(status.code);
      move('backendIsSilent');
      nextAsk.later();
      return refused(status.code);
    }
    if (status.value.person === 'none') {
      memory.boundAccountId = null;
      // Where a workspace was, only the PIN or the recovery key leads to a new first run.
      if (!recovery.neverBound()) return settleByPin();
      await bond.standing.clear();
      move('noPerson');
      return DONE;
    }
    await recovery.noteBound().catch(() => {});
    memory.boundAccountId = status.value.accountId;
    if (memory.suspendedSeenAtMs !== null) memory.notices.add('account-suspended');
    await bond.standing.settleDeletion();
    await bond.readShownAccount();
    const signIn = account.current();
    // A silent service must not hold up the PIN.
    if (signIn !== null && bond.isOther(signIn)) void bond.refuseOther();
    return settleByPin();
  }

  async function settleByPin(): Promise<Outcome> {
    try {
      const found = await pins.state();
      // Whoever typed the recovery key to bring all this here isn't asked for it again.
      const isProven = (await pins.takeRecoveryProof()) && found !== 'set' && !lockBegan();
      const allowed = isProven ? await session.allowPin(lockBegan) : null;
      // A backend without its person has led on to a new first run.
      const isSettled = allowed !== null && (allowed.ok || memory.state === 'first-run');
      if (!isSettled) move(MOVE_BY_PIN[found]);
      return DONE;
    } catch (error) {
      return notAvailable(codeOf(error, 'LOCAL_ACCESS_FAILED'));
    }
  }

  /** Also a first run that took a proof: the next person has not given it. */
  function closes(): boolean {
    const { state } = memory;
    return CLOSED_BY_LOCK.includes(state) || (state === 'first-run' && !recovery.neverBound());
  }

  return Object.freeze({
    /**
     * Before the start's own lock. After any other, whoever sits here need not be who typed the
     * recovery key before the start.
     */
    trustUntilNextLock() {
      const ownLock = locks.current + 1;
      lockBegan = () => locks.current !== ownLock;
    },
    settle,
    /** After a lock: only what was open, or about to open, is decided anew. */
    async settleClosed() {
      if (!closes()) return;
      const found = await pins.state().catch(() => 'set' as const);
      if (closes()) move(MOVE_BY_PIN[found]);
    },
    stop: nextAsk.cancel,
  });
}
