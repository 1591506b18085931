import type { Channels } from '../../../platform/channels.ts';
import type { Window } from '../../../platform/windows.ts';
import type { Progress } from '../../../shared/contracts/local-window-contract.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../../shared/interface-language.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { ShellWindowMaker } from './shell-window-maker.ts';

export interface StartWindowPorts {
  readonly maker: Pick<ShellWindowMaker, 'shellPage' | 'makeShellWindow'>;
  readonly channels: Pick<Channels, 'handle'>;
  readonly language: () => InterfaceLanguage;
  readonly chooseLanguage: (language: InterfaceLanguage) => void;
  /** The first start of this build. */
  readonly firstStart: boolean;
  readonly startedAtMs: number;
  /** Started with the computer: no window comes up by itself. */
  readonly hidden: boolean;
  /** The person closes the program before it has started. */
  readonly onCloseByPerson: () => void;
  readonly log: Log;
  readonly clock?: Clock | undefined;
}

/** The card of the first moments, until the windows controller takes its window over. */
export interface LocalStartWindow {
  /** Makes and shows the card; once. */
  open(): void;
  /** What the start does now. */
  setStep(step: string, progress?: Progress | null): void;
  /** This start installs a new version of the program. */
  showProgramUpdate(): void;
  /** The card has reached its page, or will not in time; never fails. */
  drawn(timeoutMs?: number): Promise<void>;
  forward(): void;
  /** Gives its channels back, for the controller to register the same. */
  releaseChannels(): void;
  handOver(): EarlyShellWindow | null;
  /** Puts the card away after a failed start. */
  close(): void;
}

export interface EarlyShellWindow {
  readonly window: Window;
  /** Its page has loaded. */
  readonly loaded: boolean;
}
