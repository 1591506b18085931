import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { safely } from '../shared/guarded.ts';
import { type Clock, every, systemClock } from '../shared/timers.ts';
import { type CurtainPlace, createCurtain } from './curtain.ts';
import { type Host, HostError, type HostLoss } from './host.ts';
import type { StartOptions, ToHost } from './protocol/protocol.ts';
import { SAFE_ANSWERS } from './protocol/questions.ts';
import { createWire, eachLine } from './wire.ts';

export interface WindowHostOptions {
  /** The program that shows the windows, and its arguments. */
  readonly command: readonly [program: string, ...args: string[]];
  /** The program that stands in for it while it has no time. */
  readonly curtain: WindowHostOptions['command'];
  readonly clock?: Clock;
}

/** How often the host is asked whether it lives, and how many silent times mean that it does not. */
const PING_MS = 5000;
const MOST_UNANSWERED = 3;
/** What is to go from the screen goes sooner, unless something holds the host up. */
const PROMPT_MS = 50;
/** The screen learns a moment later that a host is gone with all its windows. */
const LAST_SEEN_MS = 200;
/** A busy computer takes its time to begin, but one whose host never does shows nothing for ever. */
const LONGEST_BEGINNING_MS = 120_000;
/** The code by which a host ends that lacks Qt or another Python package. */
const WITHOUT_PACKAGES = 3;
/** In so many steps a host is waited for that has to answer by a certain time. */
const LOOKS = 6;

/** The folder `window-host` as it is shipped, run by a Python that knows Qt. */
export function windowHostPrograms(folder: string): Pick<WindowHostOptions, 'command' | 'curtain'> {
  const python = pythonWithQt();
  return {
    command: [...python, join(folder, 'main.py')],
    curtain: [...python, join(folder, 'curtain.py')],
  };
}

function pythonWithQt(): WindowHostOptions['command'] {
  // Its installer there knows no other name.
  if (process.platform === 'win32') return ['python'];
  // The system's own Python has the system's Qt packages, whatever stands first on the path or was set
  // or installed for other programs. That of macOS has none.
  const own = '/usr/bin/python3';
  return process.platform === 'linux' && existsSync(own) ? [own, '-Es'] : ['python3'];
}

/** A host in a process of its own, which ends with this one. */
export function createWindowHost(options: WindowHostOptions): Host {
  const { clock = systemClock } = options;
  const [program, ...args] = options.command;
  const wire = createWire();
  const curtain = createCurtain(options.curtain, clock, keys => wire.tell('window.type', { keys }));
  let tellLoss: (reason: HostLoss) => void = () => {};
  let child: ChildProcess | null = null;
  let stopPings = () => {};
  let failStart = () => {};
  let isReady = false;
  let isOver = false;
  let settleLoss = (_reason: HostLoss) => {};
  const loss = new Promise<HostLoss>(resolve => {
    settleLoss = resolve;
  });

  function end() {
    isOver = true;
    stopPings();
    failStart();
    wire.close();
    child?.stdin?.end();
  }

  function lose(reason: HostLoss) {
    if (isOver) return;
    settleLoss(reason);
    end();
  }

  function giveUp(reason: HostLoss) {
    child?.kill('SIGKILL');
    wakePages();
    lose(reason);
  }

  /**
   * A page that the host let rest could not learn that it is alone, and would stay. Among the others
   * are the person's own programs, to which the host handed a file: none may be ended.
   */
  function wakePages() {
    const group = child?.pid;
    if (group !== undefined) safely(() => process.kill(-group, 'SIGCONT'), false);
  }

  /** Counted, not timed: after a step that blocked this process the answers are still to be read. */
  function watch() {
    let unanswered = 0;
    stopPings = every(clock, PING_MS, () => {
      if (unanswered >= MOST_UNANSWERED) {
        giveUp('silent');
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
    child.on('error', () => lose('without-python'));
    child.on('exit', code => {
      wakePages();
      if (isReady) lose('ended');
      else lose(code === WITHOUT_PACKAGES ? 'without-packages' : 'unbegun');
      clock.after(LAST_SEEN_MS, curtain.end);
    });
    // Its end is told by `exit`; what was being written is of no use to anybody.
    child.stdin?.on('error', () => {});
    if (child.stdout) eachLine(child.stdout, wire.hear);
  }

  function start(options: StartOptions): Promise<void> {
    open();
    // One that could not begin is gone before there is anybody to tell it to.
    void loss.then(tellLoss);
    return new Promise((resolve, reject) => {
      failStart = () => reject(new HostError('lost'));
      if (isOver) failStart();
      wire.on('ready', () => {
        isReady = true;
        watch();
        resolve();
      });
      const write = (line: string) => child?.stdin?.write(`${line}\n`);
      const first: ToHost = { start: { ...options, safeAnswers: SAFE_ANSWERS } };
      write(JSON.stringify(first));
      wire.open(write);
      mustAnswer(LONGEST_BEGINNING_MS);
    });
  }

  /** Counted too: a computer that slept meanwhile gives the host no less time. */
  function mustAnswer(ms: number) {
    let looks = 0;
    const stop = every(clock, Math.ceil(ms / LOOKS), () => {
      looks += 1;
      if (looks === LOOKS) giveUp('overdue');
    });
    wire.call('ping', {}).then(stop, stop);
  }

  function vacate(place: CurtainPlace) {
    if (isOver) return;
    let lift = clock.after(PROMPT_MS, () => {
      lift = curtain.fall(place);
    });
    const hasGone = () => {
      if (!isOver) lift();
    };
    wire.call('window.settle', {}).then(hasGone, hasGone);
  }

  return Object.freeze({
    prepare: open,
    start,
    call: wire.call,
    tell: wire.tell,
    on: wire.on,
    answer: wire.answer,
    prepareToVacate: curtain.prepare,
    vacate,
    mustAnswer,
    onLost(hear: (reason: HostLoss) => void) {
      tellLoss = hear;
    },
    end,
  });
}
