import type { Channels } from '../../../platform/channels.ts';
import type { AccountScreensView } from '../../../shared/contracts/account-screens-view.ts';
import type {
  LocalWindowView,
  QuestionCard,
  SignInWay,
} from '../../../shared/contracts/local-window-contract.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { MainWindowPort } from '../../desktop-shell/main-window-port.ts';
import type { ShellWindowHooks } from '../../desktop-shell/window-ports.ts';
import type { UncoverAnswer } from '../../idle-lock/idle-lock-ports.ts';
import type { BorderlessMode } from '../../utils/window-place.ts';
import type { ApplicationState } from '../application/application-state.ts';
import type { LocalApplication } from '../application/local-application.ts';
import type { BackupFlows } from '../menus/backup-flows.ts';
import type { EarlyShellWindow } from './local-start-window.ts';
import type { ShellWindowMaker } from './shell-window-maker.ts';

export interface WindowsControllerPorts {
  /** Its state is drawn, and it does what the person asks for. */
  readonly application: Omit<LocalApplication, 'unlock'>;
  /** The person typed the PIN. */
  readonly unlockFromCard: (pin: string) => unknown;
  readonly mainWindow: MainWindowPort;
  readonly maker: ShellWindowMaker;
  readonly borderless: BorderlessMode;
  readonly channels: Pick<Channels, 'handle' | 'on'>;
  readonly backups: Pick<BackupFlows, 'backUp' | 'restore'>;
  /** The first card's window, which the controller takes over at its first drawing. */
  readonly earlyShellWindow?: (() => EarlyShellWindow | null) | undefined;
  readonly accountScreens?: AccountScreens | undefined;
  readonly cover?: CoverAnswers | undefined;
  /** Whether the main window closes because the person closed it. */
  readonly closeIsThePersons?: (() => boolean) | undefined;
  readonly onPersonClosedMain?: (() => void) | undefined;
  readonly closedWindows?: (() => Promise<ClosedWindows>) | undefined;
  /** A card has something to say or to ask, and waits until the person has the workspace before them. */
  readonly onCardWaits?: (() => void) | undefined;
  /** Started with the computer: no window comes up by itself. */
  readonly startHidden?: boolean | undefined;
  /** The product's name, version and build mark, below the account. */
  readonly buildLabel?: string | undefined;
  readonly platform?: NodeJS.Platform | undefined;
  readonly clock?: Clock | undefined;
}

/** What becomes of a window that the person closes while the workspace stays open. */
export type ClosedWindows = 'hide' | 'minimize';

/** Draws the application's state; the workspace's side drives its windows as `ShellWindowHooks`. */
export interface WindowsController extends ShellWindowHooks {
  render(state: ApplicationState): void;
  /** Draws the last state again: what lies beside it has changed. */
  redraw(): void;
  currentView(): LocalWindowView | null;

  /** The shell's own question; true only for yes. The signal's abort answers no. */
  ask(card: QuestionCard, signal?: AbortSignal): Promise<boolean>;
  /** False: no question is open. */
  bringQuestionForward(): boolean;

  /** The person asks for the program again. */
  bringToFront(): void;
  /** Its window goes, and all that runs in it goes on. Null: there is no open workspace on the screen. */
  putMainAway(): Promise<ClosedWindows | null>;
  /** False: no open workspace can show them now. */
  openAccountScreens(): boolean;

  /** A PIN that waits for the end of a lock opens nothing after it. */
  forgetTypedPin(): void;

  /** The quit may close the windows, until it is called off. */
  releaseForQuit(): void;
  holdAfterCancelledQuit(): void;
  /** From now on no card is drawn and none is answered. */
  dispose(): void;
}

/** What the covered card asks of the one who covered. */
export interface CoverAnswers {
  uncover(cover: number, pin: string): Promise<UncoverAnswer>;
  stopAndLock(): Promise<void>;
}

export type AccountScreen = 'account' | 'computers' | 'delete' | 'rename' | 'pin' | 'recovery-key';

/** The screens about the person's account; an answer of false means that nothing happened. */
export interface AccountScreens {
  isOpen(): boolean;
  open(screen: AccountScreen): void;
  close(): void;
  /** Null while closed. */
  view(): AccountScreensView | null;
  removeComputer(deviceId: string): boolean;
  renameComputer(name: string): boolean;
  keepAccount(deviceId?: string): boolean | Promise<boolean>;
  deleteAccount(): boolean;
  downloadAccountDetails(): boolean;
  confirmPin(pin: string): Promise<boolean>;
  changePin(oldPin: string, newPin: string): Promise<boolean>;
  confirmRecoveryKeyProof(key: string): Promise<boolean>;
  signInToAccount(way?: SignInWay): boolean | Promise<boolean>;
  startFreshSignIn(): boolean | Promise<boolean>;
  signInAgain(): boolean | Promise<boolean>;
  readAgain(): boolean | Promise<boolean>;
}
