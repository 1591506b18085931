import type { Heard } from './events.ts';

export interface Programs {
  /** Starts a script as a process of its own with a message port; throws when it cannot be started. */
  fork(entry: string, args: readonly string[], options: ForkOptions): SupervisedProgram;
  /** Runs a program to its end; never rejects. */
  run(program: string, args: readonly string[], options: RunOptions): Promise<RunResult>;
  /** Starts a program that outlives this one; its input is written and closed, its output goes nowhere. */
  startDetached(program: string, args: readonly string[], input?: string): Promise<void>;
}

export interface ForkOptions {
  /** The whole environment: nothing is added. */
  readonly env: Readonly<Record<string, string>>;
  readonly cwd?: string;
  /** How the system's list of processes names it. */
  readonly serviceName: string;
}

export interface SupervisedProgram extends Heard<SupervisedProgramEvents> {
  /** Absent before the start and after the end. */
  readonly pid: number | undefined;
  /** Throws when the port is closed or the value cannot travel. */
  postMessage(value: unknown): void;
  /** Asks it to end; does nothing after the end. */
  kill(): void;
}

export interface SupervisedProgramEvents {
  message: readonly [value: unknown];
  output: readonly [stream: 'stdout' | 'stderr', bytes: Uint8Array];
  /** Once; output may still follow. Null: a signal ended it. */
  exit: readonly [code: number | null];
}

export interface RunOptions {
  readonly limitMs: number;
  readonly maxOutputBytes?: number;
  /** The whole environment; this process's own when absent. */
  readonly env?: Readonly<Record<string, string>>;
}

/** -1: not started, ended by the limit, or too much output. */
export interface RunResult {
  readonly code: number;
  readonly stdout: string;
}
