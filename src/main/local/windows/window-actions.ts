import { DOCUMENT_KINDS } from '../../../shared/contracts/documents-view.ts';
import type {
  LocalWindowView,
  WindowAction,
  WindowAnswer,
  WindowScreen,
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
import type { BackupFlows } from './backup-flows.ts';

/** What the person may ask of the application in the shell's windows. */
export type AskedApplication = Pick<
  LocalApplication,
  | 'signIn'
  | 'cancelSignIn'
  | 'continueSignUp'
  | 'dropSignIn'
  | 'pickWayBackComputer'
  | 'takeWayBack'
  | 'continueWorkAccount'
  | 'confirmAccount'
  | 'refuseAccount'
  | 'setPin'
  | 'unlock'
  | 'unlockWithRecoveryKey'
  | 'acknowledgeRecoveryKey'
  | 'recoverInstallation'
  | 'removePreviousDevice'
  | 'dismissNotices'
  | 'dismissResult'
  | 'retry'
  | 'lockNow'
  | 'signOut'
  | 'quit'
  | 'chooseLanguage'
  | 'acceptDocuments'
  | 'declineDocuments'
  | 'readDocument'
  | 'closeDocument'
  | 'openDocumentLink'
  | 'confirmRemovalPin'
  | 'confirmRemovalKey'
  | 'removeWorkspace'
  | 'cancelRemoval'
  | 'finishRemoval'
  | 'keepWhatIsLeft'
  | 'showProfileFolder'
>;

export interface WindowActionPorts {
  readonly application: AskedApplication;
  readonly backups: BackupFlows;
  readonly view: () => LocalWindowView | null;
  readonly isKeyOnScreen: () => boolean;
  readonly reloadWorkspacePage: () => void;
}

/** Takes the page's arguments, and answers false for those that do not fit or cannot be served. */
type Act = (values: readonly unknown[]) => unknown;

const MAX_TYPED_CHARACTERS = 256;
const MAX_REMOVAL_WORD_CHARACTERS = 64;

const isTyped = text(MAX_TYPED_CHARACTERS);
const isDeviceId = text(36, { pattern: DEVICE_UUID });
const isYes = oneOf([true]);

/**
 * The operation itself knows whether it may run now. These are besides refused wherever the card
 * does not offer them, or is another one than named; over the open workspace all are.
 */
const ONLY_WHERE_OFFERED: Partial<Record<WindowAction, WindowScreen | 'any'>> = {
  lockNow: 'any',
  signOut: 'any',
  backUp: 'any',
  restore: 'any',
  dropSignIn: 'any',
  takeWayBack: 'any',
  continueWorkAccount: 'any',
  showProfileFolder: 'any',
  continueSignUp: 'first-run',
  pickWayBackComputer: 'first-run',
  acceptDocuments: 'documents',
  declineDocuments: 'documents',
  readDocument: 'documents',
  closeDocument: 'documents',
  openDocumentLink: 'documents',
  confirmPin: 'remove-workspace',
  confirmRecoveryKeyProof: 'remove-workspace',
  removeWorkspace: 'remove-workspace',
  startBackup: 'remove-workspace',
  cancelRemoval: 'remove-workspace',
  finishRemoval: 'removal-unfinished',
  keepWhatIsLeft: 'removal-unfinished',
};

const ACCEPTED: WindowAnswer = Object.freeze({ accepted: true });
export const REFUSED: WindowAnswer = Object.freeze({ accepted: false });

/** Checks what the page sends and hands it on; the outcome is told by the next card. */
export function windowActions(ports: WindowActionPorts) {
  const acts = actsOf(ports);
  return async (action: WindowAction, values: readonly unknown[]): Promise<WindowAnswer> => {
    const view = ports.view();
    const screen = ONLY_WHERE_OFFERED[action] ?? (view?.over && 'any');
    if (screen && !(view?.actions.includes(action) && (screen === 'any' || screen === view.screen)))
      return REFUSED;
    return (await acts[action](values)) === false ? REFUSED : ACCEPTED;
  };
}

function actsOf(ports: WindowActionPorts): Readonly<Record<WindowAction, Act>> {
  const { application, backups, view } = ports;

  const secret = (prove: (typed: string) => unknown) =>
    one(isTyped, typed => {
      const card = view();
      return card?.takesSecret === true && !card.pageDialogOpen && prove(typed);
    });

  function signIn(values: readonly unknown[]) {
    if (values.length === 0) return application.signIn();
    const [way, code, ...more] = values;
    const card = view();
    const mayChoose = card?.signIn !== undefined && card.actions.includes('signIn');
    if (!mayChoose || !isSignInWay(way) || more.length > 0) return false;
    if (code === undefined) return application.signIn(way);
    return takesInvitationCode(way) && isInvitationCodeShape(code) && application.signIn(way, code);
  }

  return {
    signIn,
    cancelSignIn: bare(application.cancelSignIn),
    continueSignUp: one(isInvitationCodeShape, application.continueSignUp),
    dropSignIn: bare(application.dropSignIn),
    pickWayBackComputer: values =>
      values.length === 0
        ? application.pickWayBackComputer()
        : one(isDeviceId, application.pickWayBackComputer)(values),
    takeWayBack: bare(application.takeWayBack),
    continueWorkAccount: bare(application.continueWorkAccount),
    confirmAccount: bare(application.confirmAccount),
    refuseAccount: bare(application.refuseAccount),

    setPin: one(isTyped, application.setPin),
    unlock: one(isTyped, application.unlock),
    unlockWithRecoveryKey: one(isTyped, application.unlockWithRecoveryKey),
    recoverInstallation: one(isTyped, application.recoverInstallation),
    acknowledgeRecoveryKey: bare(
      () => ports.isKeyOnScreen() && application.acknowledgeRecoveryKey(),
    ),
    lockNow: bare(application.lockNow),
    signOut: bare(application.signOut),

    acceptDocuments: values =>
      values.length === 1 &&
      readRecord(values[0], { adult: isYes, accepted: isYes }) !== null &&
      application.acceptDocuments({ adult: true, accepted: true }),
    declineDocuments: bare(application.declineDocuments),
    readDocument: one(oneOf(DOCUMENT_KINDS), application.readDocument),
    closeDocument: bare(application.closeDocument),
    // The person's browser may take its time; the card need not wait for it.
    openDocumentLink: one(whole(0), number => void application.openDocumentLink(number)),

    removePreviousDevice: bare(application.removePreviousDevice),
    dismissNotices: bare(application.dismissNotices),
    dismissResult: bare(application.dismissResult),
    retry: bare(() =>
      view()?.screen === 'page-unavailable' ? ports.reloadWorkspacePage() : application.retry(),
    ),
    backUp: bare(backups.backUp),
    restore: bare(backups.restore),
    quit: bare(application.quit),
    chooseLanguage: one(isInterfaceLanguage, application.chooseLanguage),
    showProfileFolder: bare(application.showProfileFolder),

    confirmPin: secret(application.confirmRemovalPin),
    confirmRecoveryKeyProof: secret(application.confirmRemovalKey),
    removeWorkspace: one(text(MAX_REMOVAL_WORD_CHARACTERS), application.removeWorkspace),
    startBackup: bare(() => {
      application.cancelRemoval();
      return backups.backUp();
    }),
    cancelRemoval: bare(application.cancelRemoval),
    finishRemoval: bare(application.finishRemoval),
    keepWhatIsLeft: bare(application.keepWhatIsLeft),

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

const refuse: Act = () => false;

const bare =
  (run: () => unknown): Act =>
  values =>
    values.length === 0 && run();

const one =
  <T>(guard: Guard<T>, run: (value: T) => unknown): Act =>
  ([value, ...more]) =>
    more.length === 0 && guard(value) && run(value);
