/*
 * Turns a message from a card's page into a call on the application, and the outcome into accepted
 * or refused. `windowActions` builds its table once; for each action it then reads the card drawn
 * at that moment, works out whether the card offers the action, and hands both to the action's row
 * with the values. Most rows are checks from `press.ts` wrapped around one operation, and a check
 * that fails gives false before the operation is called. The values count as unknown until a guard
 * in the row has accepted them.
 */
import { DOCUMENT_KINDS } from '../../../shared/contracts/documents-view.ts';
import type {
  LocalWindowView,
  WindowAction,
  WindowAnswer,
} from '../../../shared/contracts/local-window-contract.ts';
import { isInterfaceLanguage } from '../../../shared/interface-language.ts';
import {
  isInvitationCodeShape,
  isSignInWay,
  takesInvitationCode,
} from '../../../shared/sign-in-ways.ts';
import { oneOf, text, whole } from '../../../shared/strict-read.ts';
import type { AccountScreens } from '../account-screens/account-screens.ts';
import { isFullChoice } from '../application/documents-flow.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { isDeviceId } from '../application/sign-in/flow-records.ts';
import type { AccountScreen, WindowsControllerPorts } from './controller-ports.ts';
import type { CoveredCard } from './covered-card.ts';
import { type Ask, bare, inTheOpen, offered, on, one, oneOrNone, two } from './press.ts';
import type { ShellQuestion } from './shell-question.ts';

interface WindowActionPorts {
  readonly application: WindowsControllerPorts['application'];
  readonly unlockFromCard: WindowsControllerPorts['unlockFromCard'];
  /** Ends with the lock whose card is drawn already. False: what was typed before is forgotten. */
  readonly lockOver: () => Promise<boolean>;
  readonly accountScreens: AccountScreens;
  readonly backups: WindowsControllerPorts['backups'];
  readonly cover: Pick<CoveredCard, 'stands' | 'uncover' | 'stopAndLock'>;
  readonly question: Pick<ShellQuestion, 'answer'>;
  /** The card that is drawn now. */
  readonly view: () => LocalWindowView | null;
  /**
   * Where this is false, `acknowledgeRecoveryKey` is refused, so a key that is not before the
   * person cannot be confirmed.
   */
  readonly isKeyOnScreen: () => boolean;
  /**
   * False where they cannot be shown; `signInFromNotice` then leaves the notices undismissed.
   */
  readonly openAccountScreens: () => boolean;
  /** The person puts the card above the workspace away. */
  readonly closeOver: () => void;
  readonly redraw: () => void;
  readonly reloadWorkspacePage: () => void;
}

/**
 * One shared object for each outcome, frozen so that no receiver can change the answer to a later
 * action.
 */
export const ACCEPTED: WindowAnswer = Object.freeze({ accepted: true });
export const REFUSED: WindowAnswer = Object.freeze({ accepted: false });

/** Checks what the page sends and hands it on; the outcome is told by the next card. */
export function windowActions(ports: WindowActionPorts) {
  const table = actionTable(ports);
  return async (action: WindowAction, values: readonly unknown[]): Promise<WindowAnswer> => {
    // Read once, so that the offer and the row's checks judge the same card, even if another is
    // drawn while the row waits.
    const view = ports.view();
    const isOffered = view?.actions.includes(action) === true;
    // Above the workspace and over a recording the person does only what the card in front offers.
    if (!view || ((view.over || ports.cover.stands()) && !isOffered)) return REFUSED;
    // Only an exact false refuses. A row that gives undefined, as after a `void` call, is
    // accepted, and a promise is waited for first, so one that resolves to false refuses too. A
    // rejection passes on to the caller.
    return (await table[action]({ view, isOffered, values })) === false ? REFUSED : ACCEPTED;
  };
}

const MAX_TYPED_CHARACTERS = 256;
const MAX_REMOVAL_WORD_CHARACTERS = 64;

/**
 * One reading for PINs, recovery keys and computer names; whether the text is the right one is
 * left to the operation.
 */
const isTyped = text(MAX_TYPED_CHARACTERS);
const isAccountScreen = oneOf<AccountScreen | 'remove-workspace'>([
  'account',
  'computers',
  'delete',
  'rename',
  'pin',
  'recovery-key',
  'remove-workspace',
]);

/**
 * What each action takes and whom it asks. Where a row names no card and no offer, the operation
 * itself knows whether it may run now.
 */
function actionTable(ports: WindowActionPorts): Readonly<Record<WindowAction, Ask>> {
  const { application, accountScreens, backups, cover, question, redraw } = ports;
  // The typed text is used only after `lockOver` has given true; otherwise `run` is not called and
  // the page gets a refusal.
  const onceLocked = (run: (typed: string) => unknown) => async (typed: string) =>
    (await ports.lockOver()) && run(typed);

  return {
    signIn: signInBy(application),
    cancelSignIn: bare(application.cancelSignIn),
    continueSignUp: on('first-run', one(isInvitationCodeShape, application.continueSignUp)),
    dropSignIn: offered(bare(application.dropSignIn)),
    pickWayBackComputer: on('first-run', oneOrNone(isDeviceId, application.pickWayBackComputer)),
    takeWayBack: offered(bare(application.takeWayBack)),
    continueWorkAccount: offered(bare(application.continueWorkAccount)),
    confirmAccount: bare(application.confirmAccount),
    refuseAccount: bare(application.refuseAccount),

    setPin: one(isTyped, application.setPin),
    unlock: one(isTyped, onceLocked(ports.unlockFromCard)),
    unlockWithRecoveryKey: one(isTyped, onceLocked(application.unlockWithRecoveryKey)),
    // Chosen at each press, not when the table is built: one action serves both the installation's
    // recovery and a backup's restore, and only the drawn view tells them apart.
    recoverInstallation: press =>
      one(
        isTyped,
        isOfBackup(press.view) ? application.restoreWithKey : application.recoverInstallation,
      )(press),
    acknowledgeRecoveryKey: bare(
      () => ports.isKeyOnScreen() && application.acknowledgeRecoveryKey(),
    ),
    lockNow: offered(bare(application.lockNow)),
    signOut: offered(bare(application.signOut)),

    acceptDocuments: on('documents', one(isFullChoice, application.acceptDocuments)),
    declineDocuments: on('documents', bare(application.declineDocuments)),
    readDocument: on('documents', one(oneOf(DOCUMENT_KINDS), application.readDocument)),
    closeDocument: on('documents', bare(application.closeDocument)),
    // The person's browser may take its time; the card need not wait for it.
    openDocumentLink: on(
      'documents',
      one(whole(0), link => void application.openDocumentLink(link)),
    ),

    removePreviousDevice: bare(application.removePreviousDevice),
    dismissNotices: bare(application.dismissNotices),
    dismissResult: bare(application.dismissResult),
    signInFromNotice: on(
      'notice',
      bare(() => ports.openAccountScreens() && application.dismissNotices()),
    ),
    retry: press =>
      bare(
        press.view.screen === 'page-unavailable' ? ports.reloadWorkspacePage : application.retry,
      )(press),
    backUp: offered(bare(backups.backUp)),
    restore: offered(bare(backups.restore)),
    cancelOperation: offered(bare(application.cancelOperation)),
    quit: bare(application.quit),
    chooseLanguage: one(isInterfaceLanguage, application.chooseLanguage),
    showProfileFolder: offered(bare(application.showProfileFolder)),

    removeWorkspace: on(
      'remove-workspace',
      one(text(MAX_REMOVAL_WORD_CHARACTERS), application.removeWorkspace),
    ),
    startBackup: on(
      'remove-workspace',
      bare(() => {
        // The removal is given up before the backup begins. Only what `backUp` returns decides the
        // answer.
        application.cancelRemoval();
        return backups.backUp();
      }),
    ),
    cancelRemoval: on('remove-workspace', bare(application.cancelRemoval)),
    finishRemoval: on('removal-unfinished', bare(application.finishRemoval)),
    keepWhatIsLeft: on('removal-unfinished', bare(application.keepWhatIsLeft)),

    uncover: on('covered', inTheOpen(one(isTyped, cover.uncover))),
    stopRecordingAndLock: on('covered', bare(cover.stopAndLock)),
    answerQuestion: on(
      'question',
      one(oneOf(['yes', 'no']), answer => question.answer(answer === 'yes')),
    ),

    // The first case that fits decides. A backup's key card leaves the first restore, and the
    // recovery key card needs its own offer. Of the rest, only the account card or a view with
    // `holdRefused` may be closed: a removal card without it is refused, and one with it cancels
    // the removal before it goes.
    closeOver(press) {
      const { screen, holdRefused } = press.view;
      if (isOfBackup(press.view)) return bare(application.leaveFirstRestore)(press);
      if (screen === 'recovery-key') return offered(bare(application.keepRecoveryKey))(press);
      if (!holdRefused && screen !== 'account') return false;
      return bare(() => {
        if (screen === 'remove-workspace') application.cancelRemoval();
        ports.closeOver();
      })(press);
    },
    openAccountScreen: on(
      'account',
      one(isAccountScreen, screen => {
        // The removal has a card of its own. The account screens close only after `openRemoval`
        // has agreed, so a refusal leaves the person where they were; the redraw then brings up
        // what has changed.
        if (screen !== 'remove-workspace') return accountScreens.open(screen);
        if (!application.openRemoval()) return false;
        accountScreens.close();
        return redraw();
      }),
    ),
    removeComputer: one(isDeviceId, accountScreens.removeComputer),
    renameComputer: one(isTyped, accountScreens.renameComputer),
    keepAccount: oneOrNone(isDeviceId, accountScreens.keepAccount),
    deleteAccount: bare(accountScreens.deleteAccount),
    downloadAccountDetails: bare(accountScreens.downloadAccountDetails),
    signInAgainOnThisComputer: bare(accountScreens.signInAgain),
    signInToAccount: oneOrNone(isSignInWay, accountScreens.signInToAccount),
    startFreshSignIn: bare(accountScreens.startFreshSignIn),
    readAccountAgain: bare(accountScreens.readAgain),
    signOutAccount: bare(application.signOut),

    changePin: on('account', inTheOpen(two(isTyped, accountScreens.changePin))),
    confirmPin: proof(application.confirmRemovalPin, accountScreens.confirmPin),
    confirmRecoveryKeyProof: proof(
      application.confirmRemovalKey,
      accountScreens.confirmRecoveryKeyProof,
    ),
  };
}

/** The card asks for the recovery key of a backup, and leads back to the first run. */
function isOfBackup(view: LocalWindowView): boolean {
  return view.screen === 'recover-key' && view.ofBackup === true;
}

/** Where the card shows several ways: by one of them, and with a code where it takes one. */
function signInBy({ signIn }: Pick<LocalApplication, 'signIn'>): Ask {
  // No values start a sign-in without asking for an offer here. With values, the first-run card
  // must offer the action and list its ways. `[way]` signs in by that way, `[way, code]` needs a
  // way that takes a code and a code of the right shape, and a third value refuses the whole
  // press.
  return ({ view, isOffered, values }) => {
    if (values.length === 0) return signIn();
    const [way, code, ...more] = values;
    const mayChoose = isOffered && view.screen === 'first-run' && view.signIn !== undefined;
    if (!mayChoose || !isSignInWay(way) || more.length > 0) return false;
    // An undefined code counts as none, so `[way, undefined]` does the same as `[way]`.
    if (code === undefined) return signIn(way);
    return takesInvitationCode(way) && isInvitationCodeShape(code) && signIn(way, code);
  };
}

type Prove = (typed: string) => unknown;

/** A PIN or key that proves who asks, given to whoever's card asks for it. */
function proof(forRemoval: Prove, forAccount: Prove): Ask {
  // `on` ties each operation to its own card, so a PIN typed for the removal cannot reach the
  // account's operation, nor the other way round.
  const removal = on('remove-workspace', one(isTyped, forRemoval));
  const account = on('account', one(isTyped, forAccount));
  return inTheOpen(press => {
    if (press.view.takesSecret !== true) return false;
    // Any card but the account's goes to `removal`, which refuses it unless it is the removal card
    // and offers the action.
    return press.view.screen === 'account' ? account(press) : removal(press);
  });
}
