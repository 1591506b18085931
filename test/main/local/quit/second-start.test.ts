/*
 * Covers a start of the program while another copy is ending. The first part writes an ending mark
 * into a real folder and lets `waitForClosingProcess` read it, with a simulated clock and process
 * check. The second part calls the answer to a second start directly and records whether it comes
 * to the front or opens again.
 */
import * as fs from 'node:fs';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, describe, expect, it, vi } from 'vitest';
import {
  createSecondStartAnswer,
  ENDING_MARK_FILE,
  type EndingPorts,
  readEndingMark,
  reopenArguments,
  waitForClosingProcess,
  writeEndingMark,
} from '../../../../src/main/local/quit/local-ending-mark.ts';

const NOW = 1_700_000_000_000;
const folder = mkdtempSync(join(tmpdir(), 'ending-'));
afterEach(() => rmSync(join(folder, ENDING_MARK_FILE), { force: true }));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Only `sleepSync` moves the clock, so long waits end at once and their `ms` can be compared
 * exactly. Each call begins at `NOW` again.
 */
function ports(changes: Partial<EndingPorts> = {}): EndingPorts {
  let now = NOW;
  return {
    folder,
    pid: 1,
    now: () => now,
    uptime: () => 3600,
    fs,
    processAlive: () => true,
    sleepSync: ms => {
      now += ms;
    },
    ...changes,
  };
}

describe('waiting for a copy that is closing', () => {
  // Leaves the mark of a copy with process 7. The reader is process 1, so a mark with `pid` 1 is
  // its own.
  const closing = (at = NOW, pid = 7) => writeEndingMark(ports({ pid, now: () => at }));

  // The process check says alive in all these cases, so it is the mark itself that is turned down.
  it.each([
    ['no mark', () => {}],
    ['its own mark', () => closing(NOW, 1)],
    ['a mark of the future', () => closing(NOW + 1)],
    ['an old mark', () => closing(NOW - 180_001)],
    ['a mark without a process', () => closing(NOW, 0)],
    ['a broken mark', () => writeFileSync(join(folder, ENDING_MARK_FILE), '{"pid":7')],
    ['a long mark', () => writeFileSync(join(folder, ENDING_MARK_FILE), `${' '.repeat(200)}{}`)],
  ])('does not wait for %s', (_, write) => {
    write();
    expect(waitForClosingProcess(ports())).toEqual({ kind: 'none' });
  });

  it('does not wait for whoever has the number since the computer started anew', () => {
    // The mark is 60 seconds old. With an uptime of 59 seconds the computer started after it was
    // written, so process 7 must be somebody else; with 61 seconds it may still be the same one.
    closing(NOW - 60_000);
    expect(waitForClosingProcess(ports({ uptime: () => 59 }))).toEqual({ kind: 'none' });
    expect(waitForClosingProcess(ports({ uptime: () => 61 })).kind).toBe('still-closing');
  });

  it('goes on once the process has ended', () => {
    closing();
    // The mock counts its own calls: alive for the first three, ended at the fourth.
    const processAlive = vi.fn(() => processAlive.mock.calls.length < 4);
    expect(waitForClosingProcess(ports({ processAlive }))).toEqual({
      kind: 'ended',
      pid: 7,
      ms: 200,
    });
  });

  it('learns that the quit was called off', () => {
    closing();
    const own = ports();
    const sleepSync = (ms: number) => {
      own.sleepSync(ms);
      // The process still lives, so the missing mark alone tells that the quit was called off. The
      // sleeps have to land on 300 ms exactly for this to happen.
      if (own.now() === NOW + 300) rmSync(join(folder, ENDING_MARK_FILE));
    };
    expect(waitForClosingProcess({ ...own, sleepSync })).toEqual({
      kind: 'called-off',
      pid: 7,
      ms: 300,
    });
  });

  it('waits no longer than its limit, though the clock stands or is set back', () => {
    closing();
    // `now` never moves here, so the 45000 ms can only come from the sleeps.
    expect(waitForClosingProcess(ports({ now: () => NOW }))).toEqual({
      kind: 'still-closing',
      pid: 7,
      ms: 45_000,
    });
    // Waiting in vain leaves the mark where it is, since the other copy is still closing.
    expect(readEndingMark(ports())).toEqual({ pid: 7, at: NOW });
  });
});

describe('a second start', () => {
  function make() {
    const seen: string[] = [];
    const answer = createSecondStartAnswer({
      bringToFront: () => void seen.push('front'),
      reopenAfterEnd: () => void seen.push('reopen'),
      log: () => {},
    });
    return { seen, answer };
  }

  it('comes forward, also after a quit that was called off', () => {
    const { seen, answer } = make();
    answer.calledOff();
    answer.secondStart();
    answer.quitting();
    answer.secondStart();
    expect(seen).toEqual(['front']);
    // The start during the quit was held back. Calling the quit off answers it, and the second
    // call finds nothing left to answer.
    answer.calledOff();
    answer.calledOff();
    expect(seen).toEqual(['front', 'front']);
  });

  it('opens again once after the end', () => {
    const { seen, answer } = make();
    answer.quitting();
    answer.secondStart();
    answer.secondStart();
    // Two starts before this point and one after it make a single reopening, and the late
    // `calledOff` brings nothing forward.
    answer.closing();
    answer.secondStart();
    answer.calledOff();
    expect(seen).toEqual(['reopen']);
  });

  it('keeps only the arguments of a plain start', () =>
    expect(reopenArguments(['/kelvora', '--kelvora-local-start-hidden', '--other'])).toEqual([
      '--other',
    ]));
});
