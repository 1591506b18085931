import { type Outcome, refused } from '../../../shared/coded-error.ts';
import { isLocalShellError } from '../vault/shell-error.ts';
import { checkPinRules } from '../vault/unlock/pin-rules.ts';
import { type AccessCore, DONE, refuse } from './access-core.ts';
import type { MoveName } from './access-states.ts';
import type { Settling } from './settling.ts';
import type { LocalWorkspaceAccess } from './workspace-access.ts';
import type { WorkspaceSession } from './workspace-session.ts';

type PinOperations = Pick<
  LocalWorkspaceAccess,
  'unlock' | 'unlockWithRecoveryKey' | 'setPin' | 'changePin'
>;

/** What a refused PIN tells about the PIN store. */
const MOVE_BY_REFUSAL: Readonly<Record<string, MoveName>> = {
  LOCAL_PIN_UNREADABLE: 'pinIsUnreadable',
  LOCAL_PIN_NOT_SET: 'noPinIsSet',
};

/** Opens the workspace with the PIN, and lets a new PIN be chosen after a proof. */
export function pinOperations(
  core: AccessCore,
  session: WorkspaceSession,
  settling: Settling,
): PinOperations {
  const { options, memory, locks, move, run } = core;
  const { pins, recovery } = options;

  return {
    unlock: pin =>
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

    unlockWithRecoveryKey: typed =>
      run('unlockWithRecoveryKey', async lockBegan => {
        try {
          await recovery.checkRecoveryKey(typed);
        } catch (error) {
          return isLocalShellError(error) ? refused(error.code) : refuse('LOCAL_ACCESS_FAILED');
        }
        if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
        const unlocked = await session.unlockBackend('recovery-key', lockBegan);
        if (!unlocked.ok) return unlocked;
        if (lockBegan()) return session.revoke();
        session.holdAsProof(unlocked.session);
        return DONE;
      }),

    setPin: pin =>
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

    changePin: (oldPin, newPin) =>
      run('changePin', async lockBegan => {
        const allowed = checkPinRules(newPin);
        if (!allowed.ok) return allowed;
        const checked = await pins.verify(oldPin);
        if (!checked.ok) return checked;
        if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
        return pins.setPin(newPin);
      }),
  };
}
