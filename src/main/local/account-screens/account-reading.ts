/*
 * Reads the account through the client and gathers the result in one AccountReading, from which
 * the screens and their rows are drawn. readAccount asks for the account first and then, one by
 * one, for the computers and notices. A list that fails is named in `unread` and does not spoil
 * the rest. Without a usable sign-in the reading holds only the ways to sign in again.
 */
import type {
  AccountScreensView,
  AccountSentence,
} from '../../../shared/contracts/account-screens-view.ts';
import type { SignInWay } from '../../../shared/contracts/local-window-contract.ts';
import { EMAIL_ONLY, offeredSignInWays } from '../../../shared/sign-in-ways.ts';
import type { LocalVimraAccountClient } from '../account/account-client.ts';
import type { Account } from '../account/service/answers/account-answers.ts';
import type { Computer } from '../account/service/answers/computer-answers.ts';
import type { Notice } from '../account/service/answers/notice-answers.ts';
import { signedInAfterDeletionAsked } from '../account/signed-in-after-deletion.ts';
import { codeSentence, isConnectionEnd } from './account-sentences.ts';

export type ScreensClient = Pick<
  LocalVimraAccountClient,
  | 'current'
  | 'onChange'
  | 'onSignInBrowserOpened'
  | 'onSignInReturned'
  | 'cancelSignIn'
  | 'readAccount'
  | 'listDevices'
  | 'listNotices'
  | 'chainStart'
  | 'availableWays'
  | 'lastSignInWay'
  | 'reauthenticate'
  | 'removeDevice'
  | 'renameDevice'
  | 'keepAccount'
  | 'endAccount'
  | 'endAccountByDevice'
  | 'exportAccount'
>;

/** What one reading of the account gave; a part that could not be read stands in `unread`. */
export interface AccountReading {
  /**
   * Also true when the account could not be read although the sign-in stands; details is null
   * then.
   */
  readonly signedIn: boolean;
  readonly details: Account | null;
  readonly computers: readonly Computer[];
  readonly maxDevices: number | null;
  readonly notices: readonly Notice[];
  /**
   * Tells an empty list that was read from one that could not be: an empty `computers` means
   * nothing while it is named here.
   */
  readonly unread: AccountScreensView['unread'];
  /** This computer signed in after the waiting deletion was asked for. */
  readonly signedInAfter: boolean;
  /** The ways to sign in to the account again. */
  readonly ways: readonly SignInWay[];
  /**
   * Null or one of `ways`, never a way that is no longer offered.
   */
  readonly lastWay: SignInWay | null;
  /** Why there is nothing to show. */
  readonly refusal: AccountSentence | null;
}

/**
 * The base that the other readings spread and then overwrite, so a part they leave out keeps its
 * empty value.
 */
export const NOTHING_READ: AccountReading = Object.freeze({
  signedIn: false,
  details: null,
  computers: [],
  maxDevices: null,
  notices: [],
  unread: [],
  signedInAfter: false,
  ways: EMAIL_ONLY,
  lastWay: null,
  refusal: null,
});

export function hasSignIn(client: ScreensClient): boolean {
  return client.current() !== null;
}

export async function readAccount(
  client: ScreensClient,
  beforeRead: () => Promise<void>,
): Promise<AccountReading> {
  if (!hasSignIn(client)) return readWays(client);
  // A failure of this preparation is dropped, and the reading goes on regardless.
  await beforeRead().catch(() => {});
  // One after the other: each request of several at once would meet the service's challenge.
  const account = await client.readAccount();
  if (!account.ok) {
    // The sign-in is checked a second time because it may have ended during the request. Only
    // while it stands is the failure shown as an unread account.
    return isConnectionEnd(account.code) || !hasSignIn(client)
      ? readWays(client)
      : unreadAccount(account.code);
  }
  const details = account.value;
  const computers = await client.listDevices();
  const notices = await client.listNotices();
  const start = client.chainStart();
  // Order matters: the base comes first, so a failed list leaves its empty default in place. If
  // only the notices fail, details and computers are kept and `unread` is ['notices'].
  return {
    ...NOTHING_READ,
    signedIn: true,
    details,
    ...(computers.ok && {
      computers: computers.value,
      maxDevices: computers.maxDevices ?? null,
    }),
    ...(notices.ok && { notices: notices.value }),
    unread: [
      ...(computers.ok ? [] : (['computers'] as const)),
      ...(notices.ok ? [] : (['notices'] as const)),
    ],
    signedInAfter:
      start.ok &&
      signedInAfterDeletionAsked(start.value, details.deletion, details.freshSignInRequired),
  };
}

/** The account screen then offers to read it again. */
export function unreadAccount(code: string): AccountReading {
  const refusal = codeSentence(code);
  // signedIn stays true, so that the failure is not shown as a missing sign-in.
  return { ...NOTHING_READ, signedIn: true, unread: ['computers', 'notices'], refusal };
}

async function readWays(client: ScreensClient): Promise<AccountReading> {
  const ways = offeredSignInWays(client.availableWays());
  // With fewer than two ways there is no choice to show, so the last one is not asked for.
  if (ways.length < 2) return NOTHING_READ;
  const last = await client.lastSignInWay();
  // A way used last time but not offered now becomes null.
  return { ...NOTHING_READ, ways, lastWay: last !== null && ways.includes(last) ? last : null };
}
