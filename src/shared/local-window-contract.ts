/*
 * Fixes what the main side and the page of a shell window say to each other. One way goes a whole
 * `LocalWindowView`, which names a screen and carries its facts; the other way go the actions,
 * each on a channel made from the prefix and its name. The smaller types are parts of that view.
 * Apart from the prefix and the list of actions all of it is types, so nothing here checks a
 * message while the program runs.
 */
import type { InterfaceLanguage } from './interface-language.ts';

/** Main side to page, and page to main side: the channel is this prefix and "view" or an action. */
export const WINDOW_CHANNEL_PREFIX = 'kelvora-local-window:';

/**
 * Each name is also the end of a channel, so `lockNow` travels on `kelvora-local-window:lockNow`.
 * Renaming one changes its channel for both sides, and none may be called `view`, which would
 * collide with the channel of the view.
 */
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

/**
 * Derived from the list, so that a new action is added there alone.
 */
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

/**
 * The wait is in seconds, unlike the members ending in `Ms` elsewhere in the view.
 */
export interface CodedProblem {
  readonly code: string;
  readonly retryAfterSeconds?: number;
}

/**
 * The type does not keep `total` above zero: 3 of 12 gives a share of 0.25, but 0 of 0 gives NaN.
 */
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

  /**
   * From here on every member may be absent, and the type ties none of them to a value of
   * `screen`. Code that has checked the screen must still handle undefined.
   */
  readonly result?: Readonly<Record<string, unknown>>;
  readonly step?: string | null;
  readonly progress?: Progress | null;
  readonly unavailableCode?: string;
  readonly unavailablePart?: string | null;
  readonly unavailableSpace?: SpaceShortage | null;
  readonly removal?: RemovalView;
  /**
   * Can only be true or absent, so a test against false would never match.
   */
  readonly takesSecret?: true;
  readonly recoveryKey?: string;
  readonly keyPending?: number;
  readonly firstRunNotices?: readonly string[];
  readonly start?: StartView;
  readonly signIn?: SignInView;
  readonly documents?: Readonly<Record<string, unknown>>;
  readonly shownEmail?: string;
  readonly shownAccountName?: string;
  readonly remainingMs?: number;
  readonly signedInWith?: string;
  readonly shownName?: string;
  readonly workAccountNote?: true;
  readonly pinSetupAllowed?: boolean;
  readonly firstPin?: boolean;
  readonly freshNotices?: readonly string[];
  readonly recordingNotice?: RecordingNotice;
  readonly account?: Readonly<Record<string, unknown>>;
  readonly pageDialogOpen?: true;
  readonly coverUntil?: number;
  readonly question?: QuestionCard;
  readonly over?: true;
  readonly holdRefused?: { readonly code: string };
  readonly buildLabel?: string;
}

/**
 * Counted for each volume by itself, since free room on one does not help another.
 */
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
  /**
   * Separate from `error` of the view around it.
   */
  readonly error: CodedProblem | null;
  readonly keychain: boolean;
}

export interface StartView {
  readonly step: string | null;
  readonly progress: Progress | null;
  readonly firstStart: boolean;
  readonly elapsedMs: number;
}

export interface SignInView {
  readonly ways: readonly string[];
  readonly lastWay: string | null;
  readonly step: string;
  readonly way: string | null;
  readonly waitSeconds?: number;
  readonly remainingMs?: number;
  /**
   * Absent, null and an empty list are three different values here; a test for length alone would
   * fail on the first two.
   */
  readonly computers?: readonly ComputerView[] | null;
  readonly chosen?: ComputerView;
  readonly refusal: Readonly<Record<string, unknown>> | null;
}

export interface ComputerView {
  readonly deviceId: string;
  readonly name: string;
  readonly platform: string;
  readonly addedOn: string;
  readonly lastUsedOn: string;
  /**
   * May be null even though `addedOn` is always a string.
   */
  readonly added: Moment | null;
  readonly lastUsed: Moment | null;
  readonly removable: boolean;
}
