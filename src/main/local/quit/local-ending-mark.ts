/*
 * Lets a new start wait for an earlier process that is still closing on the same profile, and
 * decides what a second start does to a process that is quitting. The closing process writes its
 * pid and the time into a mark file, and removes it when the quit is called off. The new start
 * reads that mark, then polls both process and mark until one of them settles the matter or the
 * time is up. Failures of the file system are swallowed: a mark that cannot be read counts as
 * none.
 */
import * as fs from 'node:fs';
import { uptime } from 'node:os';
import { join } from 'node:path';
import { type Log, safely } from '../../../shared/guarded.ts';
import { processAlive } from '../../../shared/process-alive.ts';
import { isFiniteNumber, readRecord, whole } from '../../../shared/strict-read.ts';

export const ENDING_MARK_FILE = 'kelvora-ending.json';
const ENDING_MARK_MAX_AGE_MS = 180_000;
const ENDING_WAIT_MAX_MS = 45_000;
const ENDING_WAIT_STEP_MS = 100;
/** A relaunch is a plain start: it neither hides nor removes anything. */
const NOT_REOPENED_SWITCHES = Object.freeze([
  '--kelvora-local-start-hidden',
  '--kelvora-local-remove-workspace',
  '--kelvora-local-finish-removal',
]);
const MARK_MAX_LENGTH = 200;

export interface EndingPorts {
  readonly folder: string;
  readonly pid: number;
  readonly now: () => number;
  /** For how many seconds the computer has run. */
  readonly uptime: () => number;
  readonly fs: {
    readFileSync(path: string, encoding: 'utf8'): string;
    writeFileSync(path: string, text: string): void;
    rmSync(path: string, options: { readonly force: true }): void;
    mkdirSync(path: string, options: { readonly recursive: true }): unknown;
  };
  readonly processAlive: (pid: number) => boolean;
  /** Blocks the thread: the start may not go on, and the runtime must not become ready meanwhile. */
  readonly sleepSync: (ms: number) => void;
}

export function endingPorts(folder: string): EndingPorts {
  return Object.freeze({
    folder,
    pid: process.pid,
    now: Date.now,
    uptime,
    fs,
    processAlive,
    sleepSync: (ms: number) =>
      void Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms),
  });
}

interface EndingMark {
  readonly pid: number;
  readonly at: number;
}

type EndingWait =
  | { readonly kind: 'none' }
  | {
      readonly kind: 'ended' | 'called-off' | 'still-closing';
      readonly pid: number;
      readonly ms: number;
    };

export function writeEndingMark({ folder, pid, now, fs }: EndingPorts): boolean {
  return safely(() => {
    fs.mkdirSync(folder, { recursive: true });
    fs.writeFileSync(join(folder, ENDING_MARK_FILE), JSON.stringify({ pid, at: now() }));
    return true;
  }, false);
}

export function clearEndingMark({ folder, fs }: EndingPorts): void {
  safely(() => fs.rmSync(join(folder, ENDING_MARK_FILE), { force: true }), undefined);
}

/**
 * Gives null for a missing, overlong or malformed file alike. Only pid and at are taken over, so
 * further fields in the file do not matter.
 */
export function readEndingMark({ folder, fs }: EndingPorts): EndingMark | null {
  return safely(() => {
    const text = fs.readFileSync(join(folder, ENDING_MARK_FILE), 'utf8');
    if (text.length > MARK_MAX_LENGTH) return null;
    const { pid, at }: Partial<Record<string, unknown>> = JSON.parse(text);
    return readRecord({ pid, at }, { pid: whole(1), at: isFiniteNumber });
  }, null);
}

/** The process that is closing on this profile, when there is one worth waiting for. */
function closingProcess(ports: EndingPorts): EndingMark | null {
  const mark = readEndingMark(ports);
  if (mark === null || mark.pid === ports.pid) return null;
  // A negative age means the clock was set back since the mark was written. With 20 s of uptime, a
  // mark 30 s old exceeds the limit of 20,000 ms and is ignored, though it is well under the
  // general maximum.
  const age = ports.now() - mark.at;
  // Once the computer has started anew, its number may mean another process.
  if (age < 0 || age > Math.min(ENDING_MARK_MAX_AGE_MS, ports.uptime() * 1000)) return null;
  return isAlive(ports, mark.pid) ? mark : null;
}

export function waitForClosingProcess(
  ports: EndingPorts,
  { maxMs = ENDING_WAIT_MAX_MS, stepMs = ENDING_WAIT_STEP_MS } = {},
): EndingWait {
  const closing = closingProcess(ports);
  if (closing === null) return { kind: 'none' };
  const { pid } = closing;
  // Counted by its own steps: a clock set back meanwhile would keep the person out for as long.
  for (let ms = 0; ; ms += stepMs) {
    // The order decides the answer: a process that has gone counts as ended whether or not its
    // mark remains, while a live one without its mark has called its quit off. The time limit
    // comes last, so the state is looked at once more after the final sleep. By default that is at
    // most 450 sleeps of 100 ms.
    if (!isAlive(ports, pid)) return { kind: 'ended', pid, ms };
    if (readEndingMark(ports)?.pid !== pid) return { kind: 'called-off', pid, ms };
    if (ms >= maxMs) return { kind: 'still-closing', pid, ms };
    ports.sleepSync(stepMs);
  }
}

export function endingWaitLine(wait: EndingWait): string | null {
  switch (wait.kind) {
    case 'none':
      return null;
    case 'ended':
      return `start: a Kelvora that was closing (pid ${wait.pid}) was waited for ${wait.ms} ms; this start goes on`;
    case 'called-off':
      return `start: a Kelvora that was closing (pid ${wait.pid}) stays open after ${wait.ms} ms; it is asked to come forward`;
    case 'still-closing':
      return `start: a Kelvora that is closing (pid ${wait.pid}) is still there after ${wait.ms} ms: LOCAL_START_STILL_CLOSING`;
  }
}

export function reopenArguments(
  argv: readonly string[],
  dropped: readonly string[] = NOT_REOPENED_SWITCHES,
): string[] {
  // The first entry is taken to be the program's own path and is dropped, so callers must pass
  // one. Switches are compared whole: one with a value attached would stay.
  return argv.slice(1).filter(argument => !dropped.includes(argument));
}

/** What a start of a second copy does to this one: brings it forward, or opens it again later. */
export function createSecondStartAnswer(ports: {
  readonly bringToFront: () => void;
  readonly reopenAfterEnd: () => void;
  readonly log: Log;
}) {
  // Goes from open to quitting and back when a quit is called off; closing is final.
  let state: 'open' | 'quitting' | 'closing' = 'open';
  // Holds a start that came during quitting until its outcome is known. It is a flag, so three
  // such starts still lead to one answer.
  let pending = false;
  let reopened = false;

  function bringToFront() {
    try {
      ports.bringToFront();
    } catch {
      ports.log('Kelvora could not come forward: LOCAL_FORWARD_FAILED');
    }
  }

  function reopen() {
    if (reopened) return;
    // Set before the attempt, so a failed one is logged and not tried again by later starts.
    reopened = true;
    ports.log(
      'a start of Kelvora came while it was closing: Kelvora opens again once this one has ended',
    );
    try {
      ports.reopenAfterEnd();
    } catch {
      ports.log('Kelvora could not be set to open again after its end: LOCAL_REOPEN_NOT_SET');
    }
  }

  function takePending(): boolean {
    const was = pending;
    pending = false;
    return was;
  }

  return Object.freeze({
    quitting() {
      if (state === 'open') state = 'quitting';
    },
    calledOff() {
      if (state !== 'quitting') return;
      state = 'open';
      if (takePending()) bringToFront();
    },
    closing() {
      // May be called repeatedly, and straight from open; the pending start is taken only once.
      state = 'closing';
      if (takePending()) reopen();
    },
    secondStart() {
      if (state === 'open') bringToFront();
      else if (state === 'quitting') pending = true;
      else reopen();
    },
  });
}

function isAlive(ports: EndingPorts, pid: number): boolean {
  // A check that throws counts as not alive, so it cannot hold up the start.
  return safely(() => ports.processAlive(pid), false);
}
