/*
 * Builds the account card: what it offers, whether it looks busy and whether it takes a secret.
 * The actions follow a precedence: waiting for others comes first, then the card's own work, then
 * the PIN and recovery key changes, and last what being signed in or out allows. `closeOver` is
 * missing only while the card's own work runs.
 */
import type {
  AccountCardView,
  AccountScreensView,
} from '../../../shared/contracts/account-screens-view.ts';
import type {
  LocalWindowView,
  WindowAction,
} from '../../../shared/contracts/local-window-contract.ts';
import type { ApplicationState } from '../application/application-state.ts';
import { card } from './card.ts';
import { momentOf } from './moments.ts';

export function accountView(
  state: ApplicationState,
  account: AccountScreensView,
  openDialogs: number,
): LocalWindowView {
  const secret = takesSecret(account);
  return card(state, 'account', accountActions(account), {
    busy: account.busy && !waitsForOthers(account),
    error: null,
    notices: state.access?.notices ?? [],
    account: withMoments(state, account),
    ...(secret && { takesSecret: true }),
    ...(secret && openDialogs > 0 && { pageDialogOpen: true }),
  });
}

/**
 * A fresh sign-in step has nothing to type, and neither has a deletion whose key was made in this
 * run: that one offers `quit` instead of a proof.
 */
function takesSecret({ screen, busy, freshStep, change, keyMadeThisRun }: AccountScreensView) {
  return (
    screen === 'change' &&
    !busy &&
    !freshStep &&
    !(change?.kind === 'delete-suspended' && keyMadeThisRun)
  );
}

/** The browser or the account service need never answer, and the workspace lies behind this card. */
function waitsForOthers({ inBrowser, screen }: AccountScreensView): boolean {
  return inBrowser || screen === 'working';
}

function accountActions(account: AccountScreensView): readonly WindowAction[] {
  if (waitsForOthers(account)) {
    // The way to the other account screens stays open only during a wait that merely reads.
    return account.onlyReads ? ['openAccountScreen', 'closeOver'] : ['closeOver'];
  }
  if (account.busy) return [];
  // False outside the change screen, so a leftover `change` has no effect there.
  const kind = account.screen === 'change' && account.change?.kind;
  // Whoever is not signed in changes these too.
  if (kind === 'pin') return ['changePin', 'openAccountScreen', 'closeOver'];
  if (kind === 'recovery-key') return ['confirmPin', 'openAccountScreen', 'closeOver'];
  return [
    ...(account.signedIn ? signedInActions(account) : signedOutActions(account)),
    'closeOver',
  ];
}

function signedOutActions(account: AccountScreensView): readonly WindowAction[] {
  switch (account.screen) {
    case 'account':
      return offered([
        ['deleteAccount', account.suspended],
        ['signInToAccount', account.signInOffered],
        ['openAccountScreen', true],
      ]);
    case 'change':
      if (account.change?.kind === 'sign-in') return ['confirmPin', 'openAccountScreen'];
      if (account.change?.kind !== 'delete-suspended') return [];
      // Comes before the proof step, which would otherwise ask for a PIN or key in the same run.
      if (account.keyMadeThisRun) return ['quit', 'openAccountScreen'];
      return [
        account.proofStep === 'key' ? 'confirmRecoveryKeyProof' : 'confirmPin',
        'openAccountScreen',
      ];
    case 'done':
      return ['openAccountScreen'];
    default:
      return [];
  }
}

function signedInActions(account: AccountScreensView): readonly WindowAction[] {
  const deletionDue = account.deletionDueOn !== null;
  const unread = account.unread.length > 0;
  switch (account.screen) {
    case 'account':
      return offered([
        ['openAccountScreen', true],
        ['downloadAccountDetails', true],
        ['deleteAccount', true],
        ['keepAccount', deletionDue],
        ['signOutAccount', true],
        ['readAccountAgain', unread],
      ]);
    case 'computers':
      return offered([
        ['openAccountScreen', true],
        ['removeComputer', true],
        ['keepAccount', deletionDue],
        ['signInAgainOnThisComputer', account.signInAgainOffered],
        ['readAccountAgain', unread],
      ]);
    case 'rename':
      return ['renameComputer', 'openAccountScreen'];
    case 'change':
      // The fresh sign-in replaces the PIN as long as its step is due.
      return [account.freshStep ? 'startFreshSignIn' : 'confirmPin', 'openAccountScreen'];
    case 'done':
      return offered([
        ['openAccountScreen', true],
        ['keepAccount', account.keepRemoveOffer !== null],
        ['signInAgainOnThisComputer', account.signInAgainOffered],
        ['readAccountAgain', account.onlyReads === true],
      ]);
    default:
      return [];
  }
}

/**
 * Keeps the order of the rows: signed out, not suspended and with sign-in offered, the account
 * screen gives `signInToAccount`, then `openAccountScreen`.
 */
function offered(rows: readonly (readonly [WindowAction, boolean])[]): readonly WindowAction[] {
  return rows.filter(([, when]) => when).map(([action]) => action);
}

/**
 * Both times of each computer are told against the state's one `nowMs`, and the rows are copied,
 * so the account passed in stays unchanged.
 */
function withMoments(state: ApplicationState, account: AccountScreensView): AccountCardView {
  const moment = (iso: string) => momentOf(iso, state.nowMs, state.language);
  const computers = account.computers.map(row => ({
    ...row,
    added: moment(row.addedAt),
    lastUsed: moment(row.lastUsedAt),
  }));
  return { ...account, computers };
}
