import { refused } from '../../../shared/coded-error.ts';
import { isLocalShellError, type LocalShellCode } from '../vault/shell-error.ts';
import { type AccessCore, DONE, refuse, saysYes } from './access-core.ts';
import type { States } from './access-states.ts';
import type { LocalWorkspaceAccess, PinProofPurpose } from './workspace-access.ts';

type Proofs = Pick<LocalWorkspaceAccess, 'confirmPin' | 'confirmRecoveryKeyProof'>;

/** What a PIN may prove, beyond the open workspace, and what else must hold. */
const PIN_PROOFS: Readonly<
  Record<PinProofPurpose, { readonly alsoLocked: boolean; readonly underCover: boolean }>
> = {
  account: { alsoLocked: false, underCover: false },
  'remove-workspace': { alsoLocked: true, underCover: false },
  uncover: { alsoLocked: false, underCover: true },
};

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
export function proofs(core: AccessCore): Proofs {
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
    confirmPin: (pin, purpose, coverStillOpen) =>
      prove(async lockBegan => {
        const { alsoLocked, underCover } = PIN_PROOFS[purpose];
        const coverHolds = () => !underCover || saysYes(coverStillOpen);
        const admitted =
          core.isOpenForProof() || (alsoLocked && memory.state === 'locked' && !memory.stopped);
        if (!admitted || !coverHolds()) return refuse('LOCAL_ACCESS_NOT_NOW');

        const checked = await pins.verify(pin);
        return lockBegan() || !coverHolds() ? refuse('LOCAL_ACCESS_LOCKED_MEANWHILE') : checked;
      }),

    confirmRecoveryKeyProof: typed =>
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
