/*
 * Starts a local program through the platform's fork and wraps it in the handle that the other
 * code works with. An exit latch joins the parts of that handle: the child's exit settles it once,
 * and from then on send answers false, kill does nothing and a new exit listener is called at
 * once.
 */
import { type Programs, programs } from '../../../platform/programs.ts';
import { encodeForChannel } from '../../../shared/contracts/child-protocol.ts';
import { listenerList } from '../../../shared/listeners.ts';
import type {
  ExitRecord,
  LaunchRecord,
  OutputStream,
  ProcessHandle,
  ProcessLauncher,
} from './process-launcher.ts';

interface ChildProcessLauncherOptions {
  readonly platform?: NodeJS.Platform | undefined;
  readonly killPid?: ((pid: number, signal: 'SIGKILL') => void) | undefined;
}

export function childProcessLauncher(
  fork: Programs['fork'] = programs.fork,
  { platform = process.platform, killPid = process.kill }: ChildProcessLauncherOptions = {},
): ProcessLauncher {
  return Object.freeze({ kind: 'script-host', launch });

  function launch({ name, entry, args, env, cwd }: LaunchRecord): ProcessHandle {
    const child = fork(entry, [...args], {
      env: { ...env },
      ...(cwd === undefined ? {} : { cwd }),
      serviceName: `Kelvora Local ${name}`,
    });
    const latch = exitLatch();
    // The exit event is read for its code alone, so the record's signal is null even after a
    // forced kill.
    child.on('exit', code => latch.settle({ code, signal: null }));
    return Object.freeze({
      get pid() {
        // Read from the child at each access, because the pid can be undefined at one moment and
        // set at another.
        return child.pid;
      },
      send(message: unknown) {
        if (latch.settled()) return false;
        try {
          child.postMessage(encodeForChannel(message));
          // Says that the message was handed over, not that the program has read it.
          return true;
        } catch {
          return false;
        }
      },
      onMessage(listener: (message: unknown) => void) {
        child.on('message', listener);
      },
      onExit: latch.onExit,
      onOutput(listener: (stream: OutputStream, chunk: Uint8Array) => void) {
        child.on('output', listener);
      },
      kill(force: boolean) {
        if (latch.settled()) return;
        // With force on Linux and a known pid, SIGKILL is sent; on Windows, or without a pid, the
        // child's own kill is used.
        try {
          // Windows knows no signals: its ordinary way of ending a process is a forced one.
          if (force && platform !== 'win32' && child.pid !== undefined) {
            killPid(child.pid, 'SIGKILL');
          } else child.kill();
        } catch {
          // It ended in between.
        }
      },
    });
  }
}

export function exitLatch() {
  let settled: ExitRecord | null = null;
  const waiting = listenerList<[ExitRecord]>();
  return Object.freeze({
    settled: () => settled !== null,
    /** Only the first exit counts. */
    settle(exit: ExitRecord) {
      if (settled !== null) return;
      // Set before the listeners are told, so one that is added during the telling is called at
      // once and not lost.
      settled = exit;
      waiting.tell(exit);
      waiting.clear();
    },
    /** Calls at once when the exit has been. */
    onExit(listener: (exit: ExitRecord) => void) {
      if (settled === null) waiting.add(listener);
      else listener(settled);
    },
  });
}
