import { type Outcome, refused } from '../../../shared/coded-error.ts';
import type { Session } from '../../../shared/contracts/account-messages.ts';
import { safely } from '../../../shared/guarded.ts';
import { listenerList } from '../../../shared/listeners.ts';
import { serialQueue } from '../../../shared/queues.ts';
import { systemClock } from '../../../shared/timers.ts';
import type { ShownAccount } from '../vault/unlock/pin-store.ts';
import type { WorkspaceAccessOptions } from './access-ports.ts';
import type {
  LocalAccessCode,
  LocalAccessNotice,
  LocalAccessOutcome,
  LocalAccessSnapshot,
  LockCause,
  PendingAccount,
  ProofAnswer,
} from './access-snapshot.ts';
import {
  type AccessOperation,
  ADMITTED,
  type LocalAccessState,
  MOVES,
  type MoveName,
  type States,
} from './access-states.ts';
import { pinProofWays } from './bound-account.ts';

/** All that the access remembers; its operations share it and nothing outside sees it. */
export interface AccessMemory {
  state: LocalAccessState;
  stopped: boolean;
  /** The lock generation in which the workspace was opened last. */
  openedIn: number | null;
  /** The generation in which pages finish their work before a lock: nothing more may be proved. */
  closingIn: number | null;
  unavailableCode: string | null;
  /** The account the backend's person is bound to, as the backend last said. */
  boundAccountId: string | null;
  /** How the bound account signs in, as last seen: it is fixed once an account exists. */
  boundWay: { readonly accountId: string; readonly way: string } | null;
  /** Kept for when nobody is signed in whose address could be asked for. */
  shownAccount: ShownAccount | null;
  /** The session made for a fresh proof; it reaches the cookie only with the new PIN. */
  proof: { readonly session: Session; readonly untilMs: number } | null;
  /** A first sign-in that waits for the person's yes. */
  confirmation: HeldConfirmation | null;
  readonly notices: Set<LocalAccessNotice>;
  previousDeviceId: string | null;
  suspendedSeenAtMs: number | null;
}

export interface HeldConfirmation extends PendingAccount {
  readonly pendingId: string;
  readonly accountId: string;
}

export type AccessCore = ReturnType<typeof accessCore>;

/** Learns whether a lock began since it was asked for, its wait for its turn included. */
type Overtakable<T> = (lockBegan: () => boolean) => Promise<T>;

export const DONE: { readonly ok: true } = Object.freeze({ ok: true });

export function refuse(code: LocalAccessCode) {
  return refused(code);
}

/** Asks a hook of which only a plain yes counts: no hook, a throw or another answer is a no. */
export function saysYes(ask: (() => boolean) | undefined): boolean {
  return safely(() => ask?.() === true, false);
}

export function accessCore(options: WorkspaceAccessOptions) {
  const { clock = systemClock, onChange } = options;
  const locks = lockGeneration();
  const queue = serialQueue();
  const memory: AccessMemory = {
    state: 'starting',
    stopped: false,
    openedIn: null,
    closingIn: null,
    unavailableCode: null,
    boundAccountId: null,
    boundWay: null,
    shownAccount: null,
    proof: null,
    confirmation: null,
    notices: new Set(),
    previousDeviceId: null,
    suspendedSeenAtMs: null,
  };

  function snapshot(): LocalAccessSnapshot {
    const { state, shownAccount, boundAccountId } = memory;
    return Object.freeze({
      state,
      pinSetupAllowed: proofHeld(),
      pinProofWays: pinProofWays(options, memory),
      pendingAccount: state === 'confirm-account' ? pendingAccount(memory.confirmation) : null,
      notices: Object.freeze([...memory.notices]),
      previousDeviceId: memory.previousDeviceId,
      unavailableCode: state === 'unavailable' ? memory.unavailableCode : null,
      accountSuspendedSeenAtMs: memory.suspendedSeenAtMs,
      boundEmail: shownAccount?.accountId === boundAccountId ? shownAccount.maskedEmail : null,
    });
  }

  /** Hands the snapshot of this moment to the listener, after the present step. */
  function tell() {
    if (onChange === undefined || memory.stopped) return;
    const told = snapshot();
    queueMicrotask(() => safely(() => onChange(told), undefined));
  }

  /** Changes the state as the table of moves allows, and tells it. */
  function move(name: MoveName) {
    const { from, to }: { from: States; to: LocalAccessState } = MOVES[name];
    if (memory.stopped || !from.includes(memory.state)) return;
    memory.state = to;
    if (to !== 'pin-setup') memory.proof = null;
    tell();
  }

  function proofHeld() {
    const { state, proof } = memory;
    return state === 'pin-setup' && proof !== null && clock.elapsed() < proof.untilMs;
  }

  /** The workspace is open and no lock has begun. */
  function isOpen() {
    return !memory.stopped && memory.state === 'unlocked' && memory.openedIn === locks.current;
  }

  function outcome(ended: Outcome): LocalAccessOutcome {
    // Refusals of other components may carry more than belongs into an outcome.
    const plain = ended.ok ? DONE : refused(ended.code, ended.retryAfterSeconds);
    return Object.freeze({ ...plain, snapshot: snapshot() });
  }

  /** Until a lock is over, its late steps could still take away what an operation makes. */
  function inTurn<T>(work: () => Promise<T>): Promise<T> {
    return queue.run(async () => {
      await locks.over();
      return work();
    });
  }

  return Object.freeze({
    options,
    clock,
    memory,
    locks,
    snapshot,
    tell,
    move,
    proofHeld,
    isOpen,
    isOpenForProof: () => isOpen() && memory.closingIn !== locks.current,
    /** Runs an operation in its turn, once no lock is under way and if the state admits it. */
    run(operation: AccessOperation, work: Overtakable<Outcome>) {
      const lockBegan = locks.watch();
      return inTurn(async () => {
        const states: States = ADMITTED[operation];
        if (memory.stopped || !states.includes(memory.state)) {
          return outcome(refuse('LOCAL_ACCESS_NOT_NOW'));
        }
        const ended = await work(lockBegan).catch(() => refuse('LOCAL_ACCESS_FAILED'));
        await locks.over();
        return outcome(ended);
      });
    },
    /** The same for a proof, which names its own conditions. */
    prove(work: Overtakable<ProofAnswer>) {
      const lockBegan = locks.watch();
      return inTurn(() => work(lockBegan).catch(() => refuse('LOCAL_ACCESS_FAILED')));
    },
    /** Takes its turn for a side step that nobody waits for; its failure changes nothing. */
    later: (work: () => Promise<unknown>) =>
      inTurn(work).then(
        () => {},
        () => {},
      ),
    outcome,
  });
}

function pendingAccount(held: HeldConfirmation | null): PendingAccount | null {
  if (held === null) return null;
  const { shownEmail, shownName, expiresAtMs } = held;
  return Object.freeze({ shownEmail, shownName, expiresAtMs });
}

/** How everything that waits learns that a lock, or the stop, began meanwhile. */
function lockGeneration() {
  const listeners = listenerList<[LockCause]>();
  const underWay = new Set<Promise<unknown>>();
  let current = 0;
  let telling = false;

  return Object.freeze({
    /** Rises with every lock and at the stop. */
    get current() {
      return current;
    },
    /** Begins a lock: raises the generation, then tells the listeners before anything else happens. */
    raise(cause: LockCause) {
      current += 1;
      // A listener may lock by itself; the others are being told of this very lock already.
      if (telling) return;
      telling = true;
      listeners.tell(cause);
      telling = false;
    },
    /** Answers whether a lock began since this call. */
    watch() {
      const seen = current;
      return () => current !== seen;
    },
    onStarted: listeners.add,
    /** Marks the late steps of a lock: the cookies' removal and the backend's answer. */
    async during<T>(lateSteps: Promise<T>) {
      underWay.add(lateSteps);
      try {
        return await lateSteps;
      } finally {
        underWay.delete(lateSteps);
      }
    },
    /** No lock is under way any more. */
    async over() {
      while (underWay.size > 0) await Promise.allSettled(underWay);
    },
  });
}
