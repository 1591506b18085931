import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type Clock, every, systemClock } from '../shared/timers.ts';
import { type Host, HostError, type HostLoss } from './host.ts';
import type { StartOptions, ToHost } from './protocol/protocol.ts';
import { SAFE_ANSWERS } from './protocol/questions.ts';
import { createWire, eachLine } from './wire.ts';

export interface WindowHostOptions {
  /** The program that shows the windows, and its arguments. */
  readonly command: readonly [program: string, ...args: string[]];
  readonly clock?: Clock;
}

/** How often the host is asked whether it lives, and how many silent times mean that it does not. */
const PING_MS = 5000;
const MOST_UNANSWERED = 3;

/** The folder `window-host` as it is shipped, run by a Python that knows Qt. */
export function windowHostCommand(folder: string): WindowHostOptions['command'] {
  // The system's own Python has the system's Qt packages, whatever stands first on the path.
  const own = '/usr/bin/python3';
  return [existsSync(own) ? own : 'python3', join(folder, 'main.py')];
}

/** A host in a process of its own, which ends with this one. */
export function createWindowHost({ command, clock = systemClock }: WindowHostOptions): Host {
  const [program, ...args] = command;
  const wire = createWire();
  let tellLoss: (reason: HostLoss) => void = () => {};
  let child: ChildProcess | null = null;
  let stopPings = () => {};
  let failStart = () => {};
  let isOver = false;

  function end() {
    isOver = true;
    stopPings();
    failStart();
    wire.close();
    child?.stdin?.end();
  }

  function lose(reason: HostLoss) {
    if (isOver) return;
    end();
    tellLoss(reason);
  }

  /** Counted, not timed: after a step that blocked this process the answers are still to be read. */
  function watch() {
    let unanswered = 0;
    stopPings = every(clock, PING_MS, () => {
      if (unanswered >= MOST_UNANSWERED) {
        child?.kill('SIGKILL');
        lose('silent');
        return;
      }
      unanswered += 1;
      wire.call('ping', {}).then(
        () => {
          unanswered = 0;
        },
        () => {},
      );
    });
  }

  function open() {
    if (child !== null || isOver) return;
    child = spawn(program, args, {
      stdio: ['pipe', 'pipe', 'inherit'],
      windowsHide: true,
      // A Ctrl+C in the terminal is for this process, whose windows stay until it takes them away.
      detached: process.platform !== 'win32',
    });
    child.on('error', () => lose('ended'));
    child.on('exit', () => lose('ended'));
    // Its end is told by `exit`; what was being written is of no use to anybody.
    child.stdin?.on('error', () => {});
    if (child.stdout) eachLine(child.stdout, wire.hear);
  }

  function start(options: StartOptions): Promise<void> {
    open();
    return new Promise((resolve, reject) => {
      failStart = () => reject(new HostError('lost'));
      if (isOver) failStart();
      wire.on('ready', () => {
        watch();
        resolve();
      });
      const write = (line: string) => child?.stdin?.write(`${line}\n`);
      const first: ToHost = { start: { ...options, safeAnswers: SAFE_ANSWERS } };
      write(JSON.stringify(first));
      wire.open(write);
    });
  }

  return Object.freeze({
    prepare: open,
    start,
    call: wire.call,
    tell: wire.tell,
    on: wire.on,
    answer: wire.answer,
    onLost(hear: (reason: HostLoss) => void) {
      tellLoss = hear;
    },
    end,
  });
}
