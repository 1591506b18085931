/** What a launcher is given to start one program. */
export type LaunchRecord = Readonly<{
  name: string;
  /** The absolute path of the program's script. */
  entry: string;
  args: readonly string[];
  /** The program's whole environment: nothing is inherited beside it. */
  env: Readonly<Record<string, string>>;
  cwd?: string;
}>;

/** The exit signal that says the platform never started the process at all. */
export const SPAWN_FAILED = 'spawn-failed';

export type ExitRecord = Readonly<{ code: number | null; signal: typeof SPAWN_FAILED | null }>;

export type OutputStream = 'stdout' | 'stderr';

export interface ProcessHandle {
  /** Absent while the platform reports none. */
  readonly pid: number | undefined;
  /** False when the process has exited or the message could not be posted; never throws. */
  send(message: unknown): boolean;
  /** Hears every message as it came: each listener reads only its own types. */
  onMessage(listener: (message: unknown) => void): void;
  /** Called once; a listener that comes after the exit is called at once. */
  onExit(listener: (exit: ExitRecord) => void): void;
  onOutput(listener: (stream: OutputStream, chunk: Uint8Array) => void): void;
  kill(force: boolean): void;
}

export interface ProcessLauncher {
  /** A wrapper's label is that of the launcher it wraps, "+" and its own word. */
  readonly kind: string;
  /** Throws when the platform refuses to start the program. */
  launch(record: LaunchRecord): ProcessHandle;
}
