import { type ChildProcess, spawn } from 'node:child_process';
import type { Clock } from '../shared/timers.ts';
import type { Bounds } from './protocol/records.ts';
import { eachLine } from './wire.ts';

export interface CurtainPlace extends Bounds {
  /** `#RRGGBB` or `#AARRGGBB`. */
  readonly colour: string;
}

/** What comes on the screen has the computer for itself until then. */
const PREPARED_AFTER_MS = 1000;

/** In a process of its own, since whatever it has to hide may hold up every other. */
export function createCurtain(
  [program, ...args]: readonly [string, ...string[]],
  clock: Clock,
  /** What the person typed before it, as the window host reads it. */
  onTyped: (keys: string) => void,
) {
  let child: ChildProcess | null = null;
  let cancelOpening: (() => void) | null = null;
  let isOver = false;
  let lastNumber = 0;

  function open() {
    cancelOpening = null;
    if (child !== null || isOver) return;
    const opened = spawn(program, args, {
      stdio: ['pipe', 'pipe', 'ignore'],
      windowsHide: true,
      detached: process.platform !== 'win32',
    });
    // Windows still go without it, as soon as their host has the time.
    const gone = () => {
      if (child === opened) child = null;
    };
    opened.on('error', gone);
    opened.on('exit', gone);
    opened.stdin.on('error', () => {});
    eachLine(opened.stdout, onTyped);
    child = opened;
  }

  function order(number: number, place: CurtainPlace | null) {
    child?.stdin?.write(`${JSON.stringify([number, place])}\n`);
  }

  return Object.freeze({
    /** Soon it can fall at once. */
    prepare() {
      if (child === null) cancelOpening ??= clock.after(PREPARED_AFTER_MS, open);
    },
    /** Before all that stands there; answers what lifts it again. */
    fall(place: CurtainPlace) {
      open();
      lastNumber += 1;
      const number = lastNumber;
      order(number, place);
      return () => order(number, null);
    },
    end() {
      isOver = true;
      cancelOpening?.();
      child?.stdin?.end();
    },
  });
}
