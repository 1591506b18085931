import { listenerList } from '../../../shared/listeners.ts';
import { encodeForChannel } from './child-protocol.ts';
import type {
  ExitRecord,
  LaunchRecord,
  OutputStream,
  ProcessHandle,
  ProcessLauncher,
} from './process-launcher.ts';

/** What the platform is asked for: a script run as a child of its own, with a message port. */
export type ScriptHostStart = Readonly<{
  entry: string;
  args: readonly string[];
  /** The child's whole environment. */
  env: Readonly<Record<string, string>>;
  cwd?: string;
  /** The name under which the operating system's own lists show the child. */
  serviceName: string;
}>;

export interface ScriptHostEvents {
  message(message: unknown): void;
  output(stream: OutputStream, chunk: Uint8Array): void;
  exit(exit: ExitRecord): void;
}

export interface ScriptHostChild {
  readonly pid: number | undefined;
  /** Throws when the port is closed. */
  post(message: unknown): void;
  /** Asks the child to end in the platform's ordinary way. */
  terminate(): void;
}

/** The platform's facility; it tells the events only after it has returned the child. */
export type StartScriptHost = (start: ScriptHostStart, events: ScriptHostEvents) => ScriptHostChild;

export interface ChildProcessLauncherOptions {
  readonly platform?: NodeJS.Platform;
  readonly killPid?: (pid: number, signal: 'SIGKILL') => void;
}

export function childProcessLauncher(
  start: StartScriptHost,
  { platform = process.platform, killPid = process.kill }: ChildProcessLauncherOptions = {},
): ProcessLauncher {
  return Object.freeze({ kind: 'script-host', launch });

  function launch({ name, entry, args, env, cwd }: LaunchRecord): ProcessHandle {
    const messages = listenerList<[unknown]>();
    const output = listenerList<[OutputStream, Uint8Array]>();
    const latch = exitLatch();
    const child = start(
      {
        entry,
        args: [...args],
        env: { ...env },
        ...(cwd === undefined ? {} : { cwd }),
        serviceName: `Kelvora Local ${name}`,
      },
      { message: messages.tell, output: output.tell, exit: latch.settle },
    );
    return Object.freeze({
      get pid() {
        return child.pid;
      },
      send(message: unknown) {
        if (latch.settled()) return false;
        try {
          child.post(encodeForChannel(message));
          return true;
        } catch {
          return false;
        }
      },
      onMessage(listener: (message: unknown) => void) {
        messages.add(listener);
      },
      onExit: latch.onExit,
      onOutput(listener: (stream: OutputStream, chunk: Uint8Array) => void) {
        output.add(listener);
      },
      kill(force: boolean) {
        if (latch.settled()) return;
        try {
          // Windows knows no signals: its ordinary way of ending a process is a forced one.
          if (force && platform !== 'win32' && child.pid !== undefined) {
            killPid(child.pid, 'SIGKILL');
          } else child.terminate();
        } catch {
          // It ended in between.
        }
      },
    });
  }
}

export interface ExitLatch {
  readonly settled: () => boolean;
  /** Only the first exit counts. */
  readonly settle: (exit: ExitRecord) => void;
  /** Calls at once when the exit has been. */
  readonly onExit: (listener: (exit: ExitRecord) => void) => void;
}

export function exitLatch(): ExitLatch {
  let settled: ExitRecord | null = null;
  const waiting = listenerList<[ExitRecord]>();
  return Object.freeze({
    settled: () => settled !== null,
    settle(exit: ExitRecord) {
      if (settled !== null) return;
      settled = exit;
      waiting.tell(exit);
      waiting.clear();
    },
    onExit(listener: (exit: ExitRecord) => void) {
      if (settled === null) waiting.add(listener);
      else listener(settled);
    },
  });
}
