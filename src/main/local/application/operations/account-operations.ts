import { type Outcome, refused } from '../../../../shared/coded-error.ts';
import type { SignInWay } from '../../../../shared/contracts/local-window-contract.ts';
import { safely } from '../../../../shared/guarded.ts';
import { isConnectionNotice } from '../../access/access-snapshot.ts';
import { type ApplicationCore, workspaceOpen } from '../application-core.ts';
import type { AccessCalls } from './access-calls.ts';

/** How this computer and the account part and find each other again, while the workspace stays. */
export function accountOperations(
  core: ApplicationCore,
  { accessDid, withAccess, ask }: AccessCalls,
  signInWays: () => readonly SignInWay[],
) {
  const { options, store, made } = core;
  const mailOffer = () => made.workspace?.mailAfterSignIn;

  const notices = () => store.current().access?.notices ?? [];

  const signOutReported = () => accessDid(access => access.signOut());

  return Object.freeze({
    accountClient: () => made.workspace?.client ?? null,
    /** These computers, as the account screens have just read them. */
    accountHas: (deviceIds: readonly string[]) => made.access?.accountHas(deviceIds),
    accountSuspended: () => notices().includes('account-suspended'),
    boundEmail: () => store.current().access?.boundEmail ?? null,
    /**
     * After whatever word of the service: only a sign-in shows whether it is still true. But nobody
     * signs in to a deleted account, and the workspace takes no other.
     */
    signInAgainWanted: () =>
      workspaceOpen(core) &&
      notices().some(isConnectionNotice) &&
      !notices().includes('account-deleted'),

    /** Answers its refusal: left in the state, it would stand on the next card, a lock's too. */
    signInAgain: async (pin: string, way?: SignInWay, onProved?: () => void): Promise<Outcome> =>
      way === undefined || signInWays().includes(way)
        ? ask(access => access.signInAgain(pin, way, onProved))
        : refused('invalid-request'),

    async signOut(): Promise<void> {
      const confirm = options.hooks?.confirmDisconnect;
      const confirmed = confirm === undefined || (await confirm().catch(() => false));
      if (confirmed === true) await signOutReported();
    },
    /** The same without the question; true once this computer has left the account. */
    signOutReported,
    /** The service may want a recent sign-in first, and then the browser opens. */
    async removePreviousDevice(): Promise<void> {
      const opened = () => store.set({ signingIn: true });
      const unlisten = made.workspace?.client.onSignInBrowserOpened(opened);
      await withAccess(access => access.removePreviousDevice());
      unlisten?.();
      // That a lock ended it is no news on the card that asks for the PIN.
      const isLocked = store.current().access?.state === 'locked';
      store.set({ signingIn: false, ...(isLocked && { lastError: null }) });
    },

    mailAfterSignInOffer: () => safely(() => mailOffer()?.pendingOffer() ?? null, null),
    declineMailAfterSignIn: () => safely(() => mailOffer()?.decline() === true, false),
  });
}
