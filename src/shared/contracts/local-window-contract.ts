import type { InterfaceLanguage } from '../interface-language.ts';
import type { AccountCardView } from './account-screens-view.ts';
import type { DocumentsScreen } from './documents-view.ts';

/** Each action of the person has a channel of its own: this prefix and the action's name. */
export const WINDOW_CHANNEL_PREFIX = 'kelvora-local-window:';
/** The main side sends each new card; the page asks for the card of now. */
export const WINDOW_VIEW_CHANNEL = `${WINDOW_CHANNEL_PREFIX}view`;
/** The page has painted the recovery key. */
export const WINDOW_KEY_SHOWN_CHANNEL = `${WINDOW_CHANNEL_PREFIX}keyShown`;

/** The page has painted that there is no card. */
export const WINDOW_EMPTIED_CHANNEL = `${WINDOW_CHANNEL_PREFIX}emptied`;

/** The page draws its window's own title bar; one of its buttons was pressed. */
export const WINDOW_FRAME_CHANNEL = `${WINDOW_CHANNEL_PREFIX}frame`;
export const FRAME_BUTTONS = Object.freeze(['minimize', 'zoom', 'close'] as const);
export type FrameButton = (typeof FRAME_BUTTONS)[number];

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
  'cancelOperation',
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
  'changePin',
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

export interface CodedProblem {
  readonly code: string;
  readonly retryAfterSeconds?: number;
}

export interface OperationResult {
  readonly kind: 'backup' | 'restore';
  readonly ok: boolean;
  readonly code: string | null;
  /** How many files were damaged already; absent: none. */
  readonly damagedFiles?: number;
  /** The backup was made on another one, where its connections stayed. */
  readonly newComputer?: true;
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

/** What each screen shows besides what every card has. */
export interface ScreenFacts {
  'removing-workspace': Nothing;
  result: { readonly result: OperationResult };
  'backing-up': StepFacts;
  restoring: StepFacts;
  unavailable: {
    readonly unavailableCode: string;
    readonly unavailablePart: string | null;
    readonly unavailableSpace?: SpaceShortage | null;
  };
  /** The recovery key is a backup's, to be restored on this computer. */
  'recover-key': { readonly ofBackup?: true };
  'removal-unfinished': Nothing;
  updating: StepFacts;
  'remove-workspace': { readonly removal: RemovalView };
  'recovery-key': RecoveryKeyFacts;
  starting: { readonly start?: StartView };
  'first-run': { readonly signIn?: SignInView } & FirstRunNotices;
  documents: { readonly documents: DocumentsScreen };
  'confirm-account': Nothing | AccountQuestion;
  'pin-setup': { readonly pinSetupAllowed: boolean; readonly firstPin: boolean };
  locked: Nothing;
  'pin-unreadable': Nothing;
  restarting: Nothing;
  notice: {
    readonly freshNotices: readonly string[];
    readonly recordingNotice?: RecordingNotice;
    /** What the card asked for goes on in the person's browser. */
    readonly signingIn?: boolean;
  };
  account: { readonly account: AccountCardView; readonly buildLabel?: string };
  'opening-workspace': Nothing;
  'page-unavailable': Nothing;
  covered: { readonly coverUntil: string };
  'covered-saving': { readonly coverUntil: string };
  question: { readonly question: QuestionCard };
}

export type WindowScreen = keyof ScreenFacts;

/** All that the page of the shell windows gets to know: one card, its facts and its actions. */
export type LocalWindowView<Screen extends WindowScreen = WindowScreen> = {
  [Name in Screen]: CardFrame & { readonly screen: Name } & ScreenFacts[Name];
}[Screen];

/** What every card has. */
export interface CardFrame {
  readonly language: InterfaceLanguage;
  readonly busy: boolean;
  readonly actions: readonly WindowAction[];
  readonly error: CodedProblem | null;
  readonly notices: readonly string[];
  /** A PIN or the recovery key may be typed now for what the card asks. */
  readonly takesSecret?: true;
  /** A page's file dialog may lie over the card: a secret waits until it is closed. */
  readonly pageDialogOpen?: true;
  /** The card lies over the open workspace. */
  readonly over?: true;
  /** The pages could not be held back, so no secret is typed on this card. */
  readonly holdRefused?: { readonly code: string };
}

type Nothing = Readonly<Record<never, never>>;

interface StepFacts {
  readonly step: string | null;
  readonly progress: Progress | null;
}

interface FirstRunNotices {
  readonly firstRunNotices?: readonly string[];
}

interface RecoveryKeyFacts extends FirstRunNotices {
  /** Withheld until the page asks for it with the number of `keyPending`. */
  readonly recoveryKey?: string;
  /** One that was shown before opens nothing here once this is confirmed. */
  readonly replacesEarlier?: true;
  /** The workspace has no backups yet, but the person may bring one of another. */
  readonly firstRun?: true;
  readonly keyPending?: number;
  /** The page reports with this number that it has painted the key. */
  readonly keyToken?: number;
  readonly keyConfirmable?: true;
  readonly screenShareWarning?: true;
}

/** Who signed in, for the person to say whether it was them. */
export interface AccountQuestion {
  readonly remainingMs: number;
  readonly shownEmail?: string;
  readonly shownAccountName?: string;
  readonly signedInWith?: SignInWay;
  readonly shownName?: string;
  readonly workAccountNote?: true;
}

export interface SpaceShortage {
  readonly volumes: readonly {
    readonly neededBytes: number;
    readonly availableBytes: number;
  }[];
  readonly unitBytes: number;
}

interface RemovalView {
  /** Refused: this folder is none that may be removed, whatever is typed. */
  readonly step: 'proof' | 'word' | 'refused';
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
  pressFrame(button: FrameButton): void;
  act(action: WindowAction, ...values: readonly unknown[]): Promise<unknown>;
  onView(hear: (view: unknown) => void): void;
}
