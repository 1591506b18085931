import { type Outcome, refused } from '../../../shared/coded-error.ts';
import { doorOfAccountWay, pinWayBackBySignInOffered } from '../account/service/account-ways.ts';
import { isLocalShellError, type LocalShellCode } from '../vault/shell-error.ts';
import { checkPinRules } from '../vault/unlock/pin-rules.ts';
import { type AccessCore, DONE, refuse, saysYes } from './access-core.ts';
import type { MoveName, States } from './access-states.ts';
import type { AccountWaits } from './account-waits.ts';
import { boundAccountWay } from './bound-account.ts';
import type { FirstRun } from './first-run.ts';
import type { Settling } from './settling.ts';
import type { WorkspaceSession } from './workspace-session.ts';

/** What a refused PIN tells about the PIN store. */
const MOVE_BY_REFUSAL: Readonly<Record<string, MoveName>> = {
  LOCAL_PIN_UNREADABLE: 'pinIsUnreadable',
  LOCAL_PIN_NOT_SET: 'noPinIsSet',
};

/** Opens the workspace with the PIN, and lets a new PIN be chosen after a proof. */
export function pinOperations(core: AccessCore, session: WorkspaceSession, settling: Settling) {
  const { options, memory, locks, move, run } = core;
  const { pins, recovery } = options;

  return {
    unlock: (pin: string) =>
      run('unlock', async lockBegan => {
        const checked = await pins.verify(pin);
        if (!checked.ok) {
          const found = MOVE_BY_REFUSAL[checked.code];
          if (found !== undefined) move(found);
          return checked;
        }
        if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
        const unlocked = await session.unlockBackend('pin', lockBegan);
        return unlocked.ok ? session.open(unlocked.session, lockBegan) : unlocked;
      }),

    /** A forgotten PIN: the recovery key allows a new one to be chosen. */
    unlockWithRecoveryKey: (typed: string) =>
      run('unlockWithRecoveryKey', async lockBegan => {
        try {
          await recovery.checkRecoveryKey(typed);
        } catch (error) {
          return isLocalShellError(error) ? refused(error.code) : refuse('LOCAL_ACCESS_FAILED');
        }
        if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
        return session.allowPin(lockBegan);
      }),

    setPin: (pin: string) =>
      run('setPin', async lockBegan => {
        const { proof } = memory;
        if (proof === null || !core.proofHeld()) return refuse('LOCAL_PIN_PROOF_NEEDED');
        const set = await pins.setPin(pin);
        if (!set.ok) return set;
        memory.proof = null;
        const opened: Outcome = await session.open(proof.session, lockBegan);
        if (!opened.ok) {
          // The lock may have asked the PIN store before the new PIN was in it.
          await locks.over();
          await settling.settleClosed();
        }
        return opened;
      }),

    async changePin(oldPin: string, newPin: string) {
      const lockBegan = locks.watch();
      const ended = await run('changePin', async () => {
        const allowed = checkPinRules(newPin);
        if (!allowed.ok) return allowed;
        const checked = await pins.verify(oldPin);
        if (!checked.ok) return checked;
        if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
        return pins.setPin(newPin);
      });
      if (!lockBegan()) return ended;
      // The card that would have said so is gone, and the lock card comes in its place.
      memory.notices.add(ended.ok ? 'pin-changed' : 'pin-not-changed');
      core.tell();
      return core.outcome(ended);
    },
  };
}

/** What a PIN may prove, beyond the open workspace, and what else must hold. */
const PIN_PROOFS = {
  account: { alsoLocked: false, underCover: false },
  'remove-workspace': { alsoLocked: true, underCover: false },
  uncover: { alsoLocked: false, underCover: true },
} as const;

/** Where the recovery key proves something besides the open workspace. */
const RECOVERY_KEY_PROOF_STATES: States = ['locked', 'pin-unreadable', 'pin-setup'];
/** Here only a key that the person confirmed counts: another may have been read off the screen. */
const CONFIRMED_KEY_STATES: States = ['first-run', 'confirm-account'];

const RECOVERY_KEY_PROOF_CODES: readonly LocalShellCode[] = [
  'LOCAL_RECOVERY_KEY_MISTYPED',
  'LOCAL_RECOVERY_KEY_MALFORMED',
  'LOCAL_RECOVERY_KEY_WRONG',
  'LOCAL_RECOVERY_NONE',
];

/** The PIN or the recovery key as a proof for a change elsewhere: nothing changes here. */
export function proofs(core: AccessCore) {
  const { options, memory, prove } = core;
  const { pins, recovery, recoveryConfirmed } = options;

  function recoveryKeyCounts(): boolean {
    if (core.isOpenForProof()) return true;
    if (memory.stopped) return false;
    return (
      RECOVERY_KEY_PROOF_STATES.includes(memory.state) ||
      (CONFIRMED_KEY_STATES.includes(memory.state) && saysYes(recoveryConfirmed))
    );
  }

  return {
    /** `coverStillOpen` tells whether the cover on which the PIN was typed is still on screen. */
    confirmPin: (pin: string, purpose: keyof typeof PIN_PROOFS, coverStillOpen?: () => boolean) =>
      prove(async lockBegan => {
        const { alsoLocked, underCover } = PIN_PROOFS[purpose];
        const coverHolds = () => !underCover || saysYes(coverStillOpen);
        const admitted =
          core.isOpenForProof() || (alsoLocked && memory.state === 'locked' && !memory.stopped);
        if (!admitted || !coverHolds()) return refuse('LOCAL_ACCESS_NOT_NOW');

        const checked = await pins.verify(pin);
        return lockBegan() || !coverHolds() ? refuse('LOCAL_ACCESS_LOCKED_MEANWHILE') : checked;
      }),

    confirmRecoveryKeyProof: (typed: string) =>
      prove(async lockBegan => {
        if (!recoveryKeyCounts()) return refuse('LOCAL_ACCESS_NOT_NOW');
        const answer = await recovery.checkRecoveryKey(typed).then(() => DONE, refusalOf);
        return lockBegan() ? refuse('LOCAL_ACCESS_LOCKED_MEANWHILE') : answer;
      }),
  };
}

function refusalOf(error: unknown) {
  const known = isLocalShellError(error) && RECOVERY_KEY_PROOF_CODES.includes(error.code);
  return known ? refused(error.code) : refuse('LOCAL_ACCESS_FAILED');
}

/** A fresh sign-in of the bound account in place of a forgotten PIN, where the build allows it. */
export function signInProof(
  core: AccessCore,
  { signInToWorkspace }: FirstRun,
  waits: AccountWaits,
) {
  const { options, memory, run, outcome } = core;
  const { account, pinResetBySignIn } = options;

  return async () => {
    if (!pinResetBySignIn) return outcome(refuse('LOCAL_ACCESS_WAY_CLOSED'));
    return run('proveWithSignIn', async lockBegan => {
      const accountWay = boundAccountWay(account, memory);
      if (!pinWayBackBySignInOffered(accountWay)) return refuse('LOCAL_ACCESS_WAY_CLOSED');

      // The standing sign-in proves nothing about who sits here now.
      await account.signOut();
      if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
      const door = doorOfAccountWay(accountWay);
      const way = door === null || door === 'email' ? undefined : door;
      const signedIn = await waits.inBrowser(
        () => account.signIn({ authentication: 'fresh', way }),
        late => late.ok && account.signOut(),
      );
      if (!signedIn.ok) return signedIn;
      if (signedIn.authentication?.requested !== 'fresh') return refuse('sign-in-not-fresh');
      return signInToWorkspace(signedIn.signIn, 'pin-proof', lockBegan);
    });
  };
}
