import { safely } from '../../../shared/guarded.ts';
import { singleFlight } from '../../../shared/queues.ts';
import type { AccountChangeReason, AccountSignIn } from '../account/account-client.ts';
import { pinWayBackBySignInOffered } from '../account/service/account-ways.ts';
import type { AccessCore, AccessMemory } from './access-core.ts';
import type { WorkspaceAccessOptions } from './access-ports.ts';
import {
  CONNECTION_LOSS_REASONS,
  type ConnectionLossReason,
  isConnectionNotice,
  type LocalAccessNotice,
  type PinProofWay,
} from './access-snapshot.ts';
import type { AccountWaits } from './account-waits.ts';

export type BoundAccount = ReturnType<typeof boundAccount>;

/** How the workspace lives beside the account client's sign-in. Nothing here opens or closes it. */
export function boundAccount(core: AccessCore, { unlessLocked }: AccountWaits) {
  const { options, memory, tell } = core;
  const { account, pins, onConnectionLost } = options;
  const { notices } = memory;
  const standing = accountStanding(core);
  /** The account that the access itself lets go: the report of its end is no news. */
  let lettingGo: string | null = null;
  let saidNotSignedIn = false;

  /** The workspace is bound for good: whoever else signs in is let go again. */
  const isOther = ({ accountId }: Pick<AccountSignIn, 'accountId'>) =>
    memory.boundAccountId !== null && accountId !== memory.boundAccountId;

  /**
   * The service takes this computer's key for one account at a time: signing out alone would keep
   * the right account from signing in here.
   */
  async function letGo({ accountId, deviceId }: AccountSignIn) {
    lettingGo = accountId;
    const removed = await account.removeDevice(deviceId, { quietly: true });
    if (!removed.ok) await account.signOut({ asNewComputer: true });
  }

  const refuseOther = singleFlight(async () => {
    notices.add('LOCAL_ACCOUNT_OTHER_ACCOUNT');
    tell();
    const signIn = account.current();
    if (signIn !== null && isOther(signIn)) return letGo(signIn);
    return undoSignIn();
  });

  /** Ends a sign-in that came to nothing. The person did not sign out, and reads nothing of it. */
  async function undoSignIn() {
    const signIn = account.current();
    // Ended by the service itself, which said why.
    if (signIn === null) return;
    lettingGo = signIn.accountId;
    await account.signOut();
    noteNotSignedIn();
    tell();
  }

  function noteNotSignedIn() {
    if (memory.boundAccountId === null || [...notices].some(isConnectionNotice)) return;
    notices.add('sign-in-needed');
  }

  return Object.freeze({
    standing,
    isOther,
    async refuseOther() {
      await unlessLocked(refuseOther()).catch(() => {});
    },
    undoSignIn,
    /** After a sign-in to the bound account, which the account client still remembers. */
    async keepShownAccount() {
      const shown = await unlessLocked(account.signedInAs());
      if (!shown.ok || shown.value.accountId !== memory.boundAccountId) return;
      memory.shownAccount = shown.value;
      await pins.recordShownAccount(shown.value).catch(() => {});
    },
    async readShownAccount() {
      memory.shownAccount ??= await pins.shownAccount().catch(() => null);
    },
    /** Lets an account go that the person did not confirm. */
    async release(accountId: string) {
      const signIn = account.current();
      if (signIn?.accountId === accountId) await unlessLocked(letGo(signIn)).catch(() => {});
    },

    onChange(signIn: AccountSignIn | null, reason: AccountChangeReason) {
      if (reason === 'signed-in') {
        if (signIn !== null && isOther(signIn)) {
          void refuseOther().catch(() => {});
          return;
        }
        if (lettingGo !== signIn?.accountId) lettingGo = null;
        for (const notice of MENDED_BY_SIGN_IN) notices.delete(notice);
      } else if (signIn === null && lettingGo !== null) {
        lettingGo = null;
        return;
      } else {
        const isNews = isLoss(reason) && !notices.has(reason) && memory.boundAccountId !== null;
        notices.add(reason);
        if (reason === 'account-suspended') standing.suspended();
        if (reason === 'account-deleted') standing.deleted();
        if (isNews) safely(() => onConnectionLost?.(reason), undefined);
      }
      tell();
    },

    /** Notes, at the first opening that finds it so, that this computer is not signed in. */
    noteNotSignedIn() {
      if (saidNotSignedIn || memory.boundAccountId === null) return;
      if (account.current() !== null) return;
      saidNotSignedIn = true;
      noteNotSignedIn();
    },
  });
}

/** Not a suspension: that it has ended shows only later. */
const MENDED_BY_SIGN_IN: readonly LocalAccessNotice[] = [
  'signed-out',
  'sign-in-needed',
  'device-removed',
  'account-deleted',
];

function isLoss(reason: AccountChangeReason): reason is ConnectionLossReason {
  return (CONNECTION_LOSS_REASONS as readonly string[]).includes(reason);
}

const RECOVERY_KEY_ONLY: readonly PinProofWay[] = Object.freeze(['recovery-key']);
const RECOVERY_KEY_OR_SIGN_IN: readonly PinProofWay[] = Object.freeze(['recovery-key', 'sign-in']);

export function pinProofWays(
  { account, pinResetBySignIn }: Pick<WorkspaceAccessOptions, 'account' | 'pinResetBySignIn'>,
  memory: AccessMemory,
): readonly PinProofWay[] {
  const bySignIn = pinResetBySignIn && pinWayBackBySignInOffered(boundAccountWay(account, memory));
  return bySignIn ? RECOVERY_KEY_OR_SIGN_IN : RECOVERY_KEY_ONLY;
}

/** How the bound account signs in; remembered, since a proof may begin while signed out. */
export function boundAccountWay(
  account: WorkspaceAccessOptions['account'],
  memory: AccessMemory,
): string | null {
  const { boundAccountId } = memory;
  if (boundAccountId === null) return null;
  const signIn = safely(() => account.current(), null);
  if (signIn?.accountId === boundAccountId && signIn.signupCompletedVia !== '') {
    memory.boundWay = { accountId: boundAccountId, way: signIn.signupCompletedVia };
  }
  return memory.boundWay?.accountId === boundAccountId ? memory.boundWay.way : null;
}

/**
 * When this computer first found the bound account suspended, and that it was deleted. Both survive
 * restarts beside the PIN and only change what the account screens offer; they open nothing.
 */
function accountStanding({ options, memory, clock, tell, later }: AccessCore) {
  const { pins, account } = options;
  let kept = Promise.resolve();

  async function become(seenAtMs: number | null) {
    memory.suspendedSeenAtMs = seenAtMs;
    tell();
    // A mark that could not be written is read as it stood at the next start.
    await pins.recordAccountStanding(seenAtMs).catch(() => {});
  }

  /** The service issued a statement, so the account is active; within the caller's turn. */
  async function clear() {
    const wasNoted = memory.notices.delete('account-suspended');
    if (memory.suspendedSeenAtMs !== null) await become(null);
    else if (wasNoted) tell();
  }

  /** Once it is known whose workspace this is. Whoever is signed in has an account, whatever was said. */
  async function settleDeletion() {
    const { boundAccountId, notices } = memory;
    if (boundAccountId === null || account.current() !== null) return;
    if (notices.has('account-deleted')) {
      await pins.recordDeletedAccount(boundAccountId).catch(() => {});
    } else if ((await pins.deletedAccount().catch(() => null)) === boundAccountId) {
      notices.add('account-deleted');
    }
  }

  return Object.freeze({
    async read() {
      memory.suspendedSeenAtMs = await pins.accountStanding().catch(() => null);
      tell();
    },
    /** The account client found the account suspended. */
    suspended() {
      kept = later(async () => {
        const { state, suspendedSeenAtMs } = memory;
        // The first run has no account of this workspace yet.
        if (state === 'first-run' || state === 'confirm-account') return;
        if (suspendedSeenAtMs === null) await become(clock.now());
      });
    },
    deleted() {
      kept = later(settleDeletion);
    },
    settleDeletion,
    clear,
    /** As `clear`, for a caller outside the queue. */
    clearLater() {
      kept = later(clear);
    },
    /** The last change that nobody waited for, so that a quit keeps it. */
    kept: () => kept,
  });
}
