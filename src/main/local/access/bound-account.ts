import { safely } from '../../../shared/guarded.ts';
import { singleFlight } from '../../../shared/queues.ts';
import type { AccountChangeReason, AccountSignIn } from '../account/account-client.ts';
import type { AccessCore } from './access-core.ts';
import {
  CONNECTION_LOSS_REASONS,
  type ConnectionLossReason,
  type LocalAccessNotice,
} from './access-snapshot.ts';
import type { SuspensionMark } from './suspension-mark.ts';

/** How the workspace lives beside the account client's sign-in. Nothing here opens or closes it. */
export interface BoundAccount {
  /** The workspace is bound for good: whoever else signs in is let go again. */
  isOther(signIn: AccountSignIn): boolean;
  refuseOther(): Promise<void>;
  /** Lets an account go that the person did not confirm. */
  release(accountId: string): Promise<void>;
  onChange(signIn: AccountSignIn | null, reason: AccountChangeReason): void;
  /** Notes, at the first opening that finds it so, that this computer is not signed in. */
  noteNotSignedIn(): void;
}

/** What a sign-in mends. */
export const SIGNED_OUT_NOTICES: readonly LocalAccessNotice[] = [
  'signed-out',
  'sign-in-needed',
  'device-removed',
];

export function boundAccount(core: AccessCore, suspension: SuspensionMark): BoundAccount {
  const { options, memory, tell } = core;
  const { account, onConnectionLost } = options;
  const { notices } = memory;
  /** The account that the access itself lets go: the report of its end is no news. */
  let lettingGo: string | null = null;
  let saidNotSignedIn = false;

  const isOther = ({ accountId }: AccountSignIn) =>
    memory.boundAccountId !== null && accountId !== memory.boundAccountId;

  /**
   * The service takes this computer's key for one account at a time: signing out alone would keep
   * the right account from signing in here.
   */
  async function letGo({ accountId, deviceId }: AccountSignIn) {
    lettingGo = accountId;
    const removed = await account.removeDevice(deviceId);
    if (!removed.ok) await account.signOut();
  }

  const refuseOther = singleFlight(async () => {
    notices.add('LOCAL_ACCOUNT_OTHER_ACCOUNT');
    tell();
    const signIn = account.current();
    if (signIn !== null && isOther(signIn)) return letGo(signIn);
    if (memory.boundAccountId === null) lettingGo = signIn?.accountId ?? null;
    return account.signOut();
  });

  return Object.freeze({
    isOther,
    refuseOther: () => refuseOther().catch(() => {}),
    async release(accountId: string) {
      const signIn = account.current();
      if (signIn?.accountId === accountId) await letGo(signIn).catch(() => {});
    },

    onChange(signIn: AccountSignIn | null, reason: AccountChangeReason) {
      if (reason === 'signed-in') {
        if (signIn !== null && isOther(signIn)) {
          void refuseOther().catch(() => {});
          return;
        }
        if (lettingGo !== signIn?.accountId) lettingGo = null;
        for (const notice of SIGNED_OUT_NOTICES) notices.delete(notice);
      } else if (signIn === null && lettingGo !== null && isEnd(reason)) {
        lettingGo = null;
        return;
      } else {
        const isNews = isLoss(reason) && !notices.has(reason) && memory.boundAccountId !== null;
        notices.add(reason);
        if (reason === 'account-suspended') suspension.set();
        if (isNews) safely(() => onConnectionLost?.(reason), undefined);
      }
      tell();
    },

    noteNotSignedIn() {
      if (saidNotSignedIn || memory.boundAccountId === null) return;
      if (account.current() !== null) return;
      saidNotSignedIn = true;
      if (!KNOWN_WITHOUT_SIGN_IN.some(notice => notices.has(notice))) notices.add('sign-in-needed');
    },
  });
}

const KNOWN_WITHOUT_SIGN_IN: readonly LocalAccessNotice[] = [
  'signed-out',
  'device-removed',
  'account-suspended',
  'account-deleted',
];

const isEnd = (reason: AccountChangeReason) =>
  reason === 'signed-out' || reason === 'device-removed';

function isLoss(reason: AccountChangeReason): reason is ConnectionLossReason {
  return (CONNECTION_LOSS_REASONS as readonly string[]).includes(reason);
}
