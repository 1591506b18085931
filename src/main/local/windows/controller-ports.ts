import type { Channels } from '../../../platform/channels.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { MainWindowPort } from '../../desktop-shell/main-window-port.ts';
import type { UncoverAnswer } from '../../idle-lock/idle-lock-ports.ts';
import type { BorderlessMode } from '../../utils/window-place.ts';
import type { AccountScreens } from '../account-screens/account-screens.ts';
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
  /** The first card's window, which the controller takes over at its first drawing; null ever after. */
  readonly earlyShellWindow: () => EarlyShellWindow | null;
  readonly accountScreens: AccountScreens;
  readonly cover: CoverAnswers;
  /** Whether the main window closes because the person closed it. */
  readonly closeIsThePersons: () => boolean;
  readonly onPersonClosedMain: () => void;
  readonly closedWindows: () => Promise<ClosedWindows>;
  /** A card has something to say or to ask, and waits until the person has the workspace before them. */
  readonly onCardWaits: () => void;
  /** Started with the computer: no window comes up by itself. */
  readonly startHidden: boolean;
  /** The product's name, version and build mark, below the account. */
  readonly buildLabel: string;
  readonly platform?: NodeJS.Platform | undefined;
  readonly clock?: Clock | undefined;
}

/** What becomes of a window that the person closes while the workspace stays open. */
export type ClosedWindows = 'hide' | 'minimize';

/** What the covered card asks of the one who covered. */
export interface CoverAnswers {
  uncover(cover: number, pin: string): Promise<UncoverAnswer>;
  stopAndLock(): Promise<void>;
}

export type AccountScreen = 'account' | 'computers' | 'delete' | 'rename' | 'pin' | 'recovery-key';
