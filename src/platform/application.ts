import type { Cancellable, Heard } from './events.ts';

export type FolderName =
  'home' | 'appData' | 'temp' | 'documents' | 'downloads' | 'userData' | 'sessionData' | 'logs';

export interface ApplicationEvents {
  /** Somebody asked to quit; prevented, the attempt ends there. */
  'before-quit': readonly [event: Cancellable];
  /** Every window is closed; prevented, the program goes on until `quit` is asked again. */
  'will-quit': readonly [event: Cancellable];
  /** Nothing can hold the end any more; only synchronous work is still done. */
  quit: readonly [exitCode: number];
  /** Another start on the same profile was refused; what it was started with. */
  'second-start': readonly [args: readonly string[]];
  /** macOS: the person pressed the dock icon. */
  activate: readonly [];
  /** With no listener the program quits. */
  'all-windows-closed': readonly [];
  /** The window host died or hangs: nothing can be shown any more, so a quit without questions follows. */
  'host-lost': readonly [reason: 'ended' | 'silent'];
}

/** Switches of the web engine; it reads them when the program gets ready, later ones do nothing. */
export interface Switches {
  has(name: string): boolean;
  /** "" when there is none. */
  value(name: string): string;
  /** The last value of a name holds. */
  append(name: string, value: string): void;
}

export interface Application extends Heard<ApplicationEvents> {
  readonly platform: NodeJS.Platform;
  readonly version: string;
  readonly packaged: boolean;
  readonly executable: string;
  readonly resources: string;
  /** What the program was started with, without the executable and the entry. */
  readonly args: readonly string[];
  readonly switches: Switches;

  name(): string;
  setName(name: string): void;
  /** The person's languages, the preferred one first, such as `he-IL`. */
  languages(): readonly string[];
  /** Two upper-case letters, or "" when the system names none. */
  country(): string;
  folder(name: FolderName): string;
  /** Before the program is ready. */
  setFolder(name: 'userData' | 'sessionData' | 'logs', path: string): void;

  isReady(): boolean;
  /** The program gets ready at the first call, once all that holds it has settled. */
  whenReady(): Promise<void>;
  /** Keeps the program from getting ready until the work has ended, well or not. */
  holdReady(work: Promise<unknown>): void;

  /** One program for each `userData` folder: false when another one runs, which is told. */
  requestLock(): boolean;
  hasLock(): boolean;

  /**
   * `before-quit`; every window's page and then its `close`; `will-quit`; `quit`; the process's own
   * exit event. One refusal ends the attempt silently.
   */
  quit(): void;
  /** Ends at once: only the process's own exit event still comes. */
  exit(code: number): void;
  /** Starts the program again once this process has ended; with this run's arguments when none are given. */
  relaunch(options?: { readonly args?: readonly string[] }): void;
  /** The number on the application's icon; 0 takes it away. */
  setBadge(count: number): void;
}
