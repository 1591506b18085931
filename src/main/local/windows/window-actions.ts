import { DOCUMENT_KINDS } from '../../../shared/contracts/documents-view.ts';
import type {
  LocalWindowView,
  WindowAction,
  WindowAnswer,
} from '../../../shared/contracts/local-window-contract.ts';
import { isInterfaceLanguage } from '../../../shared/interface-language.ts';
import { type Guard, oneOf, readRecord, text, whole } from '../../../shared/strict-read.ts';
import {
  isInvitationCodeShape,
  isSignInWay,
  takesInvitationCode,
} from '../access/local-sign-in-ways.ts';
import type { LocalApplication } from '../application/local-application.ts';
import { DEVICE_UUID } from '../application/sign-in/flow-records.ts';
import type { BackupFlows } from '../menus/backup-flows.ts';

export interface WindowActionPorts {
  readonly application: LocalApplication;
  readonly backups: BackupFlows;
  readonly view: () => LocalWindowView | null;
  readonly isKeyOnScreen: () => boolean;
  readonly reloadWorkspacePage: () => void;
}

const ACCEPTED: WindowAnswer = Object.freeze({ accepted: true });
export const REFUSED: WindowAnswer = Object.freeze({ accepted: false });

/** Checks what the page sends and hands it on; the outcome is told by the next card. */
export function windowActions(ports: WindowActionPorts) {
  const table = actionTable(ports);
  return async (action: WindowAction, values: readonly unknown[]): Promise<WindowAnswer> => {
    const view = ports.view();
    const isOffered = view?.actions.includes(action) === true;
    // Over the open workspace the person does only what the card in front offers.
    if (!view || (view.over && !isOffered)) return REFUSED;
    return (await table[action]({ view, isOffered, values })) === false ? REFUSED : ACCEPTED;
  };
}

/** One press of the person on the card that is drawn now. */
interface Press {
  readonly view: LocalWindowView;
  readonly isOffered: boolean;
  readonly values: readonly unknown[];
}

/** Answers false to what does not fit or cannot be served. */
type Ask = (press: Press) => unknown;

const MAX_TYPED_CHARACTERS = 256;
const MAX_REMOVAL_WORD_CHARACTERS = 64;

const isTyped = text(MAX_TYPED_CHARACTERS);
const isDeviceId = text(36, { pattern: DEVICE_UUID });
const isYes = oneOf([true]);
const AGREEMENT = Object.freeze({ adult: true, accepted: true });

/**
 * What each action takes and whom it asks. Where a row does not say `offered`, the operation itself
 * knows whether it may run now.
 */
function actionTable({
  application,
  backups,
  isKeyOnScreen,
  reloadWorkspacePage,
}: WindowActionPorts): Readonly<Record<WindowAction, Ask>> {
  /** Where the card shows several ways: by one of them, and with a code where it takes one. */
  const signIn: Ask = ({ view, isOffered, values }) => {
    if (values.length === 0) return application.signIn();
    const [way, code, ...more] = values;
    const mayChoose = isOffered && view.screen === 'first-run' && view.signIn !== undefined;
    if (!mayChoose || !isSignInWay(way) || more.length > 0) return false;
    if (code === undefined) return application.signIn(way);
    return takesInvitationCode(way) && isInvitationCodeShape(code) && application.signIn(way, code);
  };
  const retry: Ask = press => {
    const isPageAlone = press.view.screen === 'page-unavailable';
    return bare(isPageAlone ? reloadWorkspacePage : application.retry)(press);
  };

  return {
    signIn,
    cancelSignIn: bare(application.cancelSignIn),
    continueSignUp: offered(one(isInvitationCodeShape, application.continueSignUp)),
    dropSignIn: offered(bare(application.dropSignIn)),
    pickWayBackComputer: offered(oneOrNone(isDeviceId, application.pickWayBackComputer)),
    takeWayBack: offered(bare(application.takeWayBack)),
    continueWorkAccount: offered(bare(application.continueWorkAccount)),
    confirmAccount: bare(application.confirmAccount),
    refuseAccount: bare(application.refuseAccount),

    setPin: one(isTyped, application.setPin),
    unlock: one(isTyped, application.unlock),
    unlockWithRecoveryKey: one(isTyped, application.unlockWithRecoveryKey),
    recoverInstallation: one(isTyped, application.recoverInstallation),
    acknowledgeRecoveryKey: bare(() => isKeyOnScreen() && application.acknowledgeRecoveryKey()),
    lockNow: offered(bare(application.lockNow)),
    signOut: offered(bare(application.signOut)),

    acceptDocuments: offered(one(isAgreement, () => application.acceptDocuments(AGREEMENT))),
    declineDocuments: offered(bare(application.declineDocuments)),
    readDocument: offered(one(oneOf(DOCUMENT_KINDS), application.readDocument)),
    closeDocument: offered(bare(application.closeDocument)),
    // The person's browser may take its time; the card need not wait for it.
    openDocumentLink: offered(one(whole(0), link => void application.openDocumentLink(link))),

    removePreviousDevice: bare(application.removePreviousDevice),
    dismissNotices: bare(application.dismissNotices),
    dismissResult: bare(application.dismissResult),
    retry,
    backUp: offered(bare(backups.backUp)),
    restore: offered(bare(backups.restore)),
    quit: bare(application.quit),
    chooseLanguage: one(isInterfaceLanguage, application.chooseLanguage),
    showProfileFolder: offered(bare(application.showProfileFolder)),

    confirmPin: offered(secret(application.confirmRemovalPin)),
    confirmRecoveryKeyProof: offered(secret(application.confirmRemovalKey)),
    removeWorkspace: offered(one(text(MAX_REMOVAL_WORD_CHARACTERS), application.removeWorkspace)),
    startBackup: offered(
      bare(() => {
        application.cancelRemoval();
        return backups.backUp();
      }),
    ),
    cancelRemoval: offered(bare(application.cancelRemoval)),
    finishRemoval: offered(bare(application.finishRemoval)),
    keepWhatIsLeft: offered(bare(application.keepWhatIsLeft)),

    // No card offers these yet: they belong to the covered card and to what lies over the workspace.
    answerQuestion: refuse,
    uncover: refuse,
    stopRecordingAndLock: refuse,
    closeOver: refuse,
    signInFromNotice: refuse,
    openAccountScreen: refuse,
    removeComputer: refuse,
    renameComputer: refuse,
    keepAccount: refuse,
    deleteAccount: refuse,
    downloadAccountDetails: refuse,
    signInAgainOnThisComputer: refuse,
    signInToAccount: refuse,
    signOutAccount: refuse,
    startFreshSignIn: refuse,
    readAccountAgain: refuse,
  };
}

const refuse: Ask = () => false;

const offered =
  (ask: Ask): Ask =>
  press =>
    press.isOffered && ask(press);

const bare =
  (run: () => unknown): Ask =>
  ({ values }) =>
    values.length === 0 && run();

const one =
  <T>(guard: Guard<T>, run: (value: T) => unknown): Ask =>
  ({ values: [value, ...more] }) =>
    more.length === 0 && guard(value) && run(value);

const oneOrNone =
  <T>(guard: Guard<T>, run: (value?: T) => unknown): Ask =>
  press =>
    press.values.length === 0 ? run() : one(guard, run)(press);

/** A PIN or key that proves who asks; not while something of a page may lie over the card. */
const secret =
  (prove: (typed: string) => unknown): Ask =>
  press =>
    press.view.takesSecret === true && !press.view.pageDialogOpen && one(isTyped, prove)(press);

function isAgreement(value: unknown): value is typeof AGREEMENT {
  return readRecord(value, { adult: isYes, accepted: isYes }) !== null;
}
