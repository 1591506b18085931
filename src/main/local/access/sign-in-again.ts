/*
 * Signs the bound account in again while its workspace stays open, and keeps track of the earlier
 * device registration this may leave behind. The PIN is checked first, then comes the browser
 * sign-in, then a statement that must be answered with `reconnected`. Once the bound account has
 * signed in, a failure to reconnect undoes that sign-in. The earlier device's id and its notice
 * stay in the shared memory until the device is removed or a device list lacks it.
 */
import type { Outcome, Refusal } from '../../../shared/coded-error.ts';
import type { AccountReply } from '../../../shared/contracts/account-messages.ts';
import type { SignInWay } from '../../../shared/contracts/local-window-contract.ts';
import { isSignInWay } from '../../../shared/sign-in-ways.ts';
import { type AccessCore, DONE, refuse } from './access-core.ts';
import { presentStatement } from './account-statements.ts';
import type { AccountWaits } from './account-waits.ts';
import type { BoundAccount } from './bound-account.ts';

type Reconnected = Extract<AccountReply['sign-in'], { outcome: 'reconnected' }>;

/** Ties an open workspace to its account again; the workspace itself stays as it is. */
export function signInAgain(core: AccessCore, bond: BoundAccount, waits: AccountWaits) {
  const { options, memory, run, tell } = core;
  const { account, pins } = options;
  const { notices } = memory;

  function signIn(way: SignInWay | undefined) {
    // 'email' is passed on like no choice at all: neither sends a `way`.
    const options = way === undefined || way === 'email' ? undefined : { way };
    return waits.inBrowser(
      () => account.signIn(options),
      async late => {
        // No late result is kept: a failure drops the held sign-in, another account is refused,
        // and the bound account's sign-in is undone.
        if (!late.ok) account.dropHeldSignIn();
        else if (bond.isOther(late.signIn)) await bond.refuseOther();
        else await bond.undoSignIn();
      },
    );
  }

  function forgetPreviousDevice() {
    memory.previousDeviceId = null;
    notices.delete('previous-device');
  }

  async function reconnect(
    lockBegan: () => boolean,
  ): Promise<{ readonly ok: true; readonly value: Reconnected } | Refusal> {
    const answer = await presentStatement(options, waits, 'reconnect', lockBegan);
    if (!answer.ok) return answer;
    const { value } = answer;
    // A successful answer for an account other than the bound one counts as a failure, so the
    // caller undoes the sign-in.
    if (value.outcome !== 'reconnected' || value.accountId !== memory.boundAccountId) {
      return refuse('LOCAL_ACCESS_FAILED');
    }
    return lockBegan() ? refuse('LOCAL_ACCESS_LOCKED_MEANWHILE') : { ok: true, value };
  }

  return Object.freeze({
    /** From `onProved` on the person waits for others: their browser and the account service. */
    signInAgain: (pin: string, way?: SignInWay, onProved = () => {}) =>
      run('signInAgain', async (lockBegan): Promise<Outcome> => {
        const { boundAccountId } = memory;
        // A standing sign-in, even one of the bound account, rules this out: it must be gone
        // first.
        if (!core.isOpenForProof() || boundAccountId === null || account.current() !== null) {
          return refuse('LOCAL_ACCESS_NOT_NOW');
        }
        if (way !== undefined && !isSignInWay(way)) return refuse('invalid-request');

        const checked = await pins.verify(pin);
        // The lock is checked before the PIN's result, so a wrong PIN during a lock is also
        // reported as the lock.
        if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
        if (!checked.ok) return checked;
        onProved();

        // Then the earlier registration is no computer of the account any more.
        const wasRemoved = notices.has('device-removed');
        const signedIn = await signIn(way);
        if (!signedIn.ok) {
          account.dropHeldSignIn();
          if (lockBegan()) return refuse('LOCAL_ACCESS_LOCKED_MEANWHILE');
          const another = signedIn.code === 'device-key-in-use';
          return another ? refuse('LOCAL_ACCOUNT_OTHER_ACCOUNT') : signedIn;
        }
        if (bond.isOther(signedIn.signIn)) {
          await bond.refuseOther();
          return refuse('LOCAL_ACCOUNT_OTHER_ACCOUNT');
        }

        // The lock's refusal takes the same path as a failed reconnect, because the sign-in has
        // already succeeded and must be undone.
        const connected = lockBegan()
          ? refuse('LOCAL_ACCESS_LOCKED_MEANWHILE')
          : await reconnect(lockBegan).catch(() => refuse('LOCAL_ACCESS_FAILED'));
        if (!connected.ok) {
          await bond.undoSignIn();
          return connected;
        }
        const { previousDeviceId } = connected.value;
        if (previousDeviceId !== null && !wasRemoved) {
          memory.previousDeviceId = previousDeviceId;
          notices.add('previous-device');
        }
        notices.delete('LOCAL_ACCOUNT_OTHER_ACCOUNT');
        await bond.standing.clear();
        await bond.keepShownAccount();
        tell();
        return DONE;
      }),

    removePreviousDevice: () =>
      run('removePreviousDevice', async () => {
        const { previousDeviceId } = memory;
        if (previousDeviceId === null) return refuse('LOCAL_ACCESS_NOT_NOW');
        const removed = await waits.inBrowser(() => account.removeDevice(previousDeviceId));
        // 'not-found' counts as removed, since there is nothing left to remove. Any other failure
        // keeps the id and the notice for another try.
        if (!removed.ok && removed.code !== 'not-found') return removed;
        forgetPreviousDevice();
        return DONE;
      }),

    /** The person may have removed it from the list, here or elsewhere. */
    accountHas(deviceIds: readonly string[]) {
      const { previousDeviceId } = memory;
      // With 'a' remembered, the list ['a', 'b'] changes nothing, while ['b'] or an empty list
      // forgets 'a' and tells of the change.
      if (previousDeviceId === null || deviceIds.includes(previousDeviceId)) return;
      forgetPreviousDevice();
      tell();
    },
  });
}
