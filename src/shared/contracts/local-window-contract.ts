import type { InterfaceLanguage } from '../interface-language.ts';
import type { AccountScreensView } from './account-screens-view.ts';
import type { DocumentsScreen } from './documents-view.ts';

/** Each action of the person has a channel of its own: this prefix and the action's name. */
export const WINDOW_CHANNEL_PREFIX = 'kelvora-local-window:';
/** The main side sends each new card; the page asks for the card of now. */
export const WINDOW_VIEW_CHANNEL = `${WINDOW_CHANNEL_PREFIX}view`;
/** The page has painted the recovery key. */
export const WINDOW_KEY_SHOWN_CHANNEL = `${WINDOW_CHANNEL_PREFIX}keyShown`;

/** The page has painted that there is no card. */
export const WINDOW_EMPTIED_CHANNEL = `${WINDOW_CHANNEL_PREFIX}emptied`;

/** Whether an action was taken up; how it ended is told by the next card. */
export interface WindowAnswer {
  readonly accepted: boolean;
}

export const WINDOW_ACTIONS = Object.freeze([
  'signIn',
  'cancelSignIn',
  'confirmAccount',
  'refuseAccount',
  'setPin',
  'unlock',
  'unlockWithRecoveryKey',
  'acknowledgeRecoveryKey',
  'recoverInstallation',
  'removePreviousDevice',
  'dismissNotices',
  'signInFromNotice',
  'dismissResult',
  'retry',
  'lockNow',
  'backUp',
  'restore',
  'signOut',
  'quit',
  'chooseLanguage',
  'uncover',
  'stopRecordingAndLock',
  'closeOver',
  'openAccountScreen',
  'removeComputer',
  'keepAccount',
  'deleteAccount',
  'downloadAccountDetails',
  'confirmPin',
  'signInAgainOnThisComputer',
  'signOutAccount',
  'renameComputer',
  'confirmRecoveryKeyProof',
  'signInToAccount',
  'startFreshSignIn',
  'readAccountAgain',
  'acceptDocuments',
  'declineDocuments',
  'readDocument',
  'closeDocument',
  'openDocumentLink',
  'removeWorkspace',
  'startBackup',
  'cancelRemoval',
  'continueSignUp',
  'dropSignIn',
  'pickWayBackComputer',
  'takeWayBack',
  'continueWorkAccount',
  'finishRemoval',
  'keepWhatIsLeft',
  'showProfileFolder',
  'answerQuestion',
] as const);

export type WindowAction = (typeof WINDOW_ACTIONS)[number];

export type WindowScreen =
  | 'removing-workspace'
  | 'result'
  | 'backing-up'
  | 'restoring'
  | 'unavailable'
  | 'recover-key'
  | 'removal-unfinished'
  | 'updating'
  | 'remove-workspace'
  | 'recovery-key'
  | 'starting'
  | 'first-run'
  | 'documents'
  | 'confirm-account'
  | 'pin-setup'
  | 'locked'
  | 'pin-unreadable'
  | 'restarting'
  | 'notice'
  | 'account'
  | 'opening-workspace'
  | 'page-unavailable'
  | 'covered'
  | 'covered-saving'
  | 'question';

export interface CodedProblem {
  readonly code: string;
  readonly retryAfterSeconds?: number;
}

export interface OperationResult {
  readonly kind: 'backup' | 'restore';
  readonly ok: boolean;
  readonly code: string | null;
}

export interface Progress {
  readonly done: number;
  readonly total: number;
}

export interface Moment {
  readonly day: 'today' | 'yesterday' | null;
  readonly date: string;
  readonly time: string;
}

export type RecordingNotice =
  'recordingSaved' | 'recordingMaybeNotSaved' | 'recordingNotSaved' | 'recordingLostAtStop';

export interface QuestionCard {
  readonly title: string;
  readonly message: string;
  readonly detail: string | null;
  readonly yes: string;
  readonly no: string;
}

/** All that the page of the shell windows gets to know: one card, its facts and its actions. */
export interface LocalWindowView {
  readonly screen: WindowScreen;
  readonly language: InterfaceLanguage;
  readonly busy: boolean;
  readonly actions: readonly WindowAction[];
  readonly error: CodedProblem | null;
  readonly notices: readonly string[];

  readonly result?: OperationResult;
  readonly step?: string | null;
  readonly progress?: Progress | null;
  readonly unavailableCode?: string;
  readonly unavailablePart?: string | null;
  readonly unavailableSpace?: SpaceShortage | null;
  readonly removal?: RemovalView;
  readonly takesSecret?: true;
  readonly recoveryKey?: string;
  /** The key is withheld until the page asks for it with this number. */
  readonly keyPending?: number;
  /** The page reports with this number that it has painted the key. */
  readonly keyToken?: number;
  readonly keyConfirmable?: true;
  readonly screenShareWarning?: true;
  readonly firstRunNotices?: readonly string[];
  readonly start?: StartView;
  readonly signIn?: SignInView;
  readonly documents?: DocumentsScreen;
  readonly shownEmail?: string;
  readonly shownAccountName?: string;
  readonly remainingMs?: number;
  readonly signedInWith?: SignInWay;
  readonly shownName?: string;
  readonly workAccountNote?: true;
  readonly pinSetupAllowed?: boolean;
  readonly firstPin?: boolean;
  readonly freshNotices?: readonly string[];
  readonly recordingNotice?: RecordingNotice;
  readonly account?: AccountScreensView;
  readonly pageDialogOpen?: true;
  readonly coverUntil?: string;
  readonly question?: QuestionCard;
  readonly over?: true;
  readonly holdRefused?: { readonly code: string };
  readonly buildLabel?: string;
}

export interface SpaceShortage {
  readonly volumes: readonly {
    readonly neededBytes: number;
    readonly availableBytes: number;
  }[];
  readonly unitBytes: number;
}

export interface RemovalView {
  readonly step: 'proof' | 'word';
  readonly proof: 'pin' | 'key' | 'none';
  readonly error: CodedProblem | null;
  readonly keychain: boolean;
}

export interface StartView {
  readonly step: string | null;
  readonly progress: Progress | null;
  readonly firstStart: boolean;
  readonly elapsedMs: number;
}

/** How the person signs in to their account. */
export type SignInWay = 'microsoft' | 'google' | 'apple' | 'email';

export type SignInStep =
  | 'choose'
  | 'opening'
  | 'browser'
  | 'opening-again'
  | 'waiting'
  | 'working'
  | 'held-code'
  | 'way-back'
  | 'way-back-confirm';

export interface SignInView {
  readonly ways: readonly SignInWay[];
  readonly lastWay: SignInWay | null;
  readonly step: SignInStep;
  readonly way: SignInWay | null;
  readonly waitSeconds?: number;
  readonly remainingMs?: number;
  readonly computers?: readonly ComputerView[] | null;
  readonly chosen?: ComputerView;
  readonly refusal: SignInRefusal | null;
}

export interface SignInRefusal extends CodedProblem {
  readonly rateLimit?: string;
  readonly codeNotUsed?: true;
  readonly afterRetry?: true;
  readonly way?: string;
}

export interface ComputerView {
  readonly deviceId: string;
  readonly name: string;
  readonly platform: string;
  readonly addedOn: string;
  readonly lastUsedOn: string;
  readonly added: Moment | null;
  readonly lastUsed: Moment | null;
  readonly removable: boolean;
}

/** The page's way to the main side: the member `kelvoraWindow` of its window. */
export interface WindowBridge {
  /** The card of now; with the number of a withheld key, once the page has painted. */
  view(keyPending?: number): Promise<unknown>;
  keyShown(keyToken: number): Promise<unknown>;
  emptied(): void;
  act(action: WindowAction, ...values: readonly unknown[]): Promise<unknown>;
  onView(hear: (view: unknown) => void): void;
}
