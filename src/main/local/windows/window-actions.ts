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
import { type Ask, bare, inTheOpen, offered, on, one, oneOrNone, refuse, two } from './press.ts';
import type { ShellQuestion } from './shell-question.ts';

interface WindowActionPorts {
  readonly application: WindowsControllerPorts['application'];
  readonly unlockFromCard: WindowsControllerPorts['unlockFromCard'];
  /** Ends with the lock whose card is drawn already. False: what was typed before is forgotten. */
  readonly lockOver: () => Promise<boolean>;
  readonly accountScreens: AccountScreens | undefined;
  readonly backups: WindowsControllerPorts['backups'];
  readonly cover: Pick<CoveredCard, 'stands' | 'uncover' | 'stopAndLock'>;
  readonly question: Pick<ShellQuestion, 'answer'>;
  /** The card that is drawn now. */
  readonly view: () => LocalWindowView | null;
  readonly isKeyOnScreen: () => boolean;
  readonly openAccountScreens: () => boolean;
  /** The person puts the card above the workspace away. */
  readonly closeOver: () => void;
  readonly redraw: () => void;
  readonly reloadWorkspacePage: () => void;
}

export const ACCEPTED: WindowAnswer = Object.freeze({ accepted: true });
export const REFUSED: WindowAnswer = Object.freeze({ accepted: false });

/** Checks what the page sends and hands it on; the outcome is told by the next card. */
export function windowActions(ports: WindowActionPorts) {
  const table = actionTable(ports);
  return async (action: WindowAction, values: readonly unknown[]): Promise<WindowAnswer> => {
    const view = ports.view();
    const isOffered = view?.actions.includes(action) === true;
    // Above the workspace and over a recording the person does only what the card in front offers.
    if (!view || ((view.over || ports.cover.stands()) && !isOffered)) return REFUSED;
    return (await table[action]({ view, isOffered, values })) === false ? REFUSED : ACCEPTED;
  };
}

const MAX_TYPED_CHARACTERS = 256;
const MAX_REMOVAL_WORD_CHARACTERS = 64;

const isTyped = text(MAX_TYPED_CHARACTERS);
const isAccountScreen = oneOf<AccountScreen>([
  'account',
  'computers',
  'delete',
  'rename',
  'pin',
  'recovery-key',
]);

/**
 * What each action takes and whom it asks. Where a row names no card and no offer, the operation
 * itself knows whether it may run now.
 */
function actionTable(ports: WindowActionPorts): Readonly<Record<WindowAction, Ask>> {
  const { application, accountScreens, backups, cover, question, redraw } = ports;
  /** A row of the account screens, which not every program has. */
  const account = (row: (screens: AccountScreens) => Ask): Ask =>
    accountScreens ? row(accountScreens) : refuse;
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
    openAccountScreen: account(({ open, close }) => press => {
      if (press.values[0] !== 'remove-workspace') return one(isAccountScreen, open)(press);
      if (press.view.screen !== 'account' || press.values.length > 1) return false;
      if (!application.openRemoval()) return false;
      close();
      return redraw();
    }),
    removeComputer: account(({ removeComputer }) => one(isDeviceId, removeComputer)),
    renameComputer: account(({ renameComputer }) => one(isTyped, renameComputer)),
    keepAccount: account(({ keepAccount }) => oneOrNone(isDeviceId, keepAccount)),
    deleteAccount: account(({ deleteAccount }) => bare(deleteAccount)),
    downloadAccountDetails: account(({ downloadAccountDetails }) => bare(downloadAccountDetails)),
    signInAgainOnThisComputer: account(({ signInAgain }) => bare(signInAgain)),
    signInToAccount: account(({ signInToAccount }) => oneOrNone(isSignInWay, signInToAccount)),
    startFreshSignIn: account(({ startFreshSignIn }) => bare(startFreshSignIn)),
    readAccountAgain: account(({ readAgain }) => bare(readAgain)),
    signOutAccount: bare(application.signOut),

    changePin: account(({ changePin }) => on('account', inTheOpen(two(isTyped, changePin)))),
    confirmPin: proof(application.confirmRemovalPin, accountScreens?.confirmPin),
    confirmRecoveryKeyProof: proof(
      application.confirmRemovalKey,
      accountScreens?.confirmRecoveryKeyProof,
    ),
  };
}

/** The card asks for the recovery key of a backup, and leads back to the first run. */
function isOfBackup(view: LocalWindowView): boolean {
  return view.screen === 'recover-key' && view.ofBackup === true;
}

/** Where the card shows several ways: by one of them, and with a code where it takes one. */
function signInBy({ signIn }: Pick<LocalApplication, 'signIn'>): Ask {
  return ({ view, isOffered, values }) => {
    if (values.length === 0) return signIn();
    const [way, code, ...more] = values;
    const mayChoose = isOffered && view.screen === 'first-run' && view.signIn !== undefined;
    if (!mayChoose || !isSignInWay(way) || more.length > 0) return false;
    if (code === undefined) return signIn(way);
    return takesInvitationCode(way) && isInvitationCodeShape(code) && signIn(way, code);
  };
}

type Prove = (typed: string) => unknown;

/** A PIN or key that proves who asks, given to whoever's card asks for it. */
function proof(forRemoval: Prove, forAccount: Prove | undefined): Ask {
  const removal = on('remove-workspace', one(isTyped, forRemoval));
  const account = forAccount ? on('account', one(isTyped, forAccount)) : refuse;
  return inTheOpen(press => {
    if (press.view.takesSecret !== true) return false;
    return press.view.screen === 'account' ? account(press) : removal(press);
  });
}
