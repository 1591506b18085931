import { execFile, fork, spawn } from 'node:child_process';
import { emitter, heard } from './events.ts';

export type Programs = typeof programs;

interface ForkOptions {
  /** The whole environment: nothing is added. */
  readonly env: Readonly<Record<string, string>>;
  readonly cwd?: string;
  /** How the system's list of processes names it. */
  readonly serviceName: string;
}

export interface SupervisedProgramEvents {
  message: readonly [value: unknown];
  output: readonly [stream: 'stdout' | 'stderr', bytes: Uint8Array];
  /** Once; output may still follow. Null: a signal ended it. */
  exit: readonly [code: number | null];
}

export type RunningProgram = ReturnType<typeof start>;

interface RunOptions {
  readonly limitMs: number;
  readonly maxOutputBytes?: number;
  /** Set beside this process's own variables. */
  readonly env?: Readonly<Record<string, string>>;
}

/** -1: not started, ended by the limit or a signal, or too much output. */
interface RunResult {
  readonly code: number;
  readonly stdout: string;
  /** The limit ended it. */
  readonly wasLate?: boolean;
}

const MAX_OUTPUT_BYTES = 65_536;

export const programs = Object.freeze({ fork: forkProgram, run, start, startDetached });

/** Starts a script as a process of its own with a message port; throws when it cannot be started. */
function forkProgram(
  entry: string,
  args: readonly string[],
  { env, cwd, serviceName }: ForkOptions,
) {
  const child = fork(entry, args, {
    env,
    ...(cwd === undefined ? {} : { cwd }),
    execArgv: [`--title=${serviceName}`],
    // A Ctrl+C in the terminal is for this process, which then ends its programs in their order.
    detached: process.platform !== 'win32',
    serialization: 'advanced',
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  });
  // A message that comes too late for a dying program would otherwise end this one.
  child.on('error', () => {});
  if (child.pid === undefined) throw new Error('The program could not be started.');

  const events = emitter<SupervisedProgramEvents>();
  let hasEnded = false;
  child.on('message', value => events.tell('message', value));
  child.stdout?.on('data', (bytes: Uint8Array) => events.tell('output', 'stdout', bytes));
  child.stderr?.on('data', (bytes: Uint8Array) => events.tell('output', 'stderr', bytes));
  child.once('exit', code => {
    hasEnded = true;
    events.tell('exit', code);
  });
  return Object.freeze({
    ...heard(events),
    /** Absent after the end. */
    get pid() {
      return hasEnded ? undefined : child.pid;
    },
    /** Throws when the port is closed or the value cannot travel. */
    postMessage(value: unknown) {
      if (!child.connected) throw new Error('The program does not listen any more.');
      child.send(value as object);
    },
    /** Asks it to end; does nothing after the end. */
    kill() {
      if (!hasEnded) child.kill();
    },
  });
}

/** Runs a program to its end; never rejects. */
function run(program: string, args: readonly string[], options: RunOptions): Promise<RunResult> {
  const { limitMs: timeout, maxOutputBytes: maxBuffer = MAX_OUTPUT_BYTES, env } = options;
  const how = {
    ...{ timeout, maxBuffer, windowsHide: true, killSignal: 'SIGKILL' as const },
    env: { ...process.env, ...env },
  };
  return new Promise(resolve => {
    execFile(program, args, how, (error, stdout) => {
      const code = error === null ? 0 : error.code;
      const wasLate = error?.killed === true;
      resolve(typeof code === 'number' ? { code, stdout } : { code: -1, stdout: '', wasLate });
    });
  });
}

/** Starts a program that may be long at work; whoever hears it listens in the same step. */
function start(program: string, args: readonly string[]) {
  const child = spawn(program, args, { windowsHide: true, stdio: ['ignore', 'pipe', 'pipe'] });
  const events = emitter<{ output: readonly [stream: 'stdout' | 'stderr', text: string] }>();
  for (const stream of ['stdout', 'stderr'] as const) {
    // Keeps a letter whole that comes in two pieces.
    child[stream].setEncoding('utf8').on('data', text => events.tell('output', stream, text));
  }
  return Object.freeze({
    ...heard(events),
    /** After its last output. Null: a signal ended it. Rejects when it could not be started. */
    exitCode: new Promise<number | null>((resolve, reject) => {
      child.once('error', reject);
      child.once('close', resolve);
    }),
    /** Asks it to end; forced, it is not asked. */
    kill({ forced = false }: { readonly forced?: boolean } = {}) {
      child.kill(forced ? 'SIGKILL' : 'SIGTERM');
    },
  });
}

/** Starts a program that outlives this one; its input is written and closed, its output goes nowhere. */
function startDetached(program: string, args: readonly string[], input = ''): Promise<void> {
  return new Promise((resolve, reject) => {
    // Its own windows show: detached, it has no console that would.
    const child = spawn(program, args, { detached: true, stdio: ['pipe', 'ignore', 'ignore'] });
    child.once('error', reject);
    // It may close its input unread.
    child.stdin.on('error', () => {});
    child.once('spawn', () => child.stdin.end(input, resolve));
    child.unref();
  });
}
