import { refused } from '../../../../shared/coded-error.ts';
import { isKeyLostForGood } from '../../vault/lost-key.ts';
import type { ApplicationCore } from '../application-core.ts';
import type { AccessCalls } from './access-calls.ts';

/** Opens and closes the workspace, and takes the PIN or the recovery key as a proof. */
export function lockOperations(
  { options, store, made, log }: ApplicationCore,
  { withAccess, lockNow, ask }: AccessCalls,
) {
  return Object.freeze({
    setPin: (pin: string) => withAccess(access => access.setPin(pin)),
    unlock: (pin: string) => withAccess(access => access.unlock(pin)),
    unlockWithRecoveryKey: (key: string) => withAccess(access => access.unlockWithRecoveryKey(key)),
    lockNow,
    async lockBecauseThePageSignedOut(): Promise<void> {
      if (store.current().access?.state !== 'unlocked') return;
      log('the page has no session: locked');
      await lockNow();
    },

    /** For a person whose workspace nothing here can open any more; nothing is deleted. */
    showProfileFolder(): void {
      const show = options.hooks?.showProfileFolder;
      const { phase, operation, removal, access } = store.current();
      const locked =
        access?.state === 'locked' ||
        access?.state === 'pin-unreadable' ||
        (access?.state === 'pin-setup' && !access.pinSetupAllowed);
      const asksForKey = phase === 'recover-key' || (phase === 'workspace' && locked);
      const isClosed = asksForKey || isKeyLostForGood(store.current());
      if (!show || operation || removal?.step === 'removing' || !isClosed) return;
      log('neither the PIN nor the recovery key: Kelvora closes and the profile folder is shown');
      show();
    },

    confirmPinToUncover: (pin: string, coverStillOpen: () => boolean) =>
      ask(access => access.confirmPin(pin, 'uncover', coverStillOpen)),
    changePin: (oldPin: string, newPin: string) => ask(access => access.changePin(oldPin, newPin)),
    confirmPinForAccount: (pin: string) => ask(access => access.confirmPin(pin, 'account')),
    /** A key made in this run proves nothing: whoever sits here has just read it. */
    confirmRecoveryKeyForAccount: async (key: string) =>
      made.recoveryKeyMadeThisRun
        ? refused('LOCAL_ACCESS_NOT_NOW')
        : ask(access => access.confirmRecoveryKeyProof(key)),
  });
}
