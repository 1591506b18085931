import type { DocumentsScreen } from '../../../shared/contracts/documents-view.ts';
import type {
  CodedProblem,
  OperationResult,
  Progress,
  RecordingNotice,
  SignInRefusal,
  SignInStep,
  SignInWay,
  SpaceShortage,
} from '../../../shared/contracts/local-window-contract.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import type { LocalAccessSnapshot } from '../access/access-snapshot.ts';
import type { WayBackComputer as ListedComputer } from '../account/service/answers/computer-answers.ts';
import type { SupervisorPhase } from '../programs/supervisor/supervisor-state.ts';

type ApplicationPhase =
  | 'starting'
  | 'unavailable'
  | 'removal-unfinished'
  | 'recover-key'
  | 'updating'
  | 'workspace'
  | 'stopping';

/** The one record from which windows, menu and tray draw; every change makes a new one. */
export interface ApplicationState {
  readonly phase: ApplicationPhase;
  readonly language: InterfaceLanguage;
  /** The instant of this record: who draws it needs no clock. */
  readonly nowMs: number;
  /** The same in elapsed time, by which all ends that the person waits for are counted. */
  readonly elapsedMs: number;
  readonly starting: StartingCard | null;
  readonly folderRoad?: true;
  /** Whether what an unfinished removal left could still be opened. */
  readonly leftOpens?: boolean;
  readonly updateStep: string | null;
  readonly updateProgress?: Progress | null;
  readonly unavailable: Unavailable | null;
  readonly recoveryKey: string | null;
  /** An earlier one may have been written down, and opens nothing here once this is confirmed. */
  readonly replacesRecoveryKey?: boolean;
  /** The earlier one was confirmed: the person may as well stay with it. */
  readonly mayKeepRecoveryKey?: boolean;
  readonly access: LocalAccessSnapshot | null;
  readonly supervisor: SupervisorFacts | null;
  readonly signingIn: boolean;
  readonly busy: boolean;
  readonly lastError: CodedProblem | null;
  readonly operation: Operation | null;
  readonly result: OperationResult | null;
  /** The workspace is locked, and the disk has not taken all notes yet. */
  readonly hasUnkeptNotes?: boolean;
  /** A backup of another computer was chosen at the first run, and waits for its recovery key. */
  readonly firstRestore?: boolean;
  readonly freshNotices: readonly string[];
  readonly firstRunNotices: readonly string[];
  readonly pinChosenBefore?: boolean;
  readonly recordingNotice?: RecordingNotice | null;
  readonly documents?: DocumentsScreen | null;
  readonly removal?: RemovalScreen | null;
  readonly signInFlow?: SignInFlow | null;
  readonly confirmWho?: WhoSignedIn | null;
}

interface StartingCard {
  readonly step: string | null;
  readonly progress: Progress | null;
  readonly firstStart: boolean;
  readonly sinceMs: number;
}

interface Unavailable {
  readonly code: string;
  readonly part: string | null;
  readonly retryable: boolean;
  readonly space?: SpaceShortage;
}

interface SupervisorFacts {
  readonly phase: SupervisorPhase;
  readonly failure: { readonly child: string; readonly reason: string } | null;
}

export interface Operation {
  readonly kind: 'backup' | 'restore';
  readonly step: string;
  readonly done?: number;
  readonly total?: number;
  /** As long as all can stay as it was before. */
  readonly cancel?: () => void;
}

export interface RemovalScreen {
  readonly step: 'proof' | 'word' | 'removing';
  readonly proof: 'pin' | 'key' | 'none';
  readonly error: CodedProblem | null;
  readonly busy: boolean;
  readonly keychain: boolean;
}

export interface SignInFlow {
  readonly ways: readonly SignInWay[];
  readonly lastWay: SignInWay | null;
  readonly step: SignInStep;
  readonly way: SignInWay | null;
  readonly waitSeconds: number | null;
  readonly heldUntilMs: number | null;
  readonly computers: readonly WayBackComputer[] | null;
  readonly chosen: string | null;
  readonly refusal: SignInRefusal | null;
}

export type WayBackComputer = Omit<ListedComputer, 'appVersion'>;

export interface WhoSignedIn {
  readonly way: string | null;
  readonly name: string | null;
  readonly work: boolean;
  readonly workNoticePassed: boolean;
}
