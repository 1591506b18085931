/*
 * Ties the ports of the ending mark to this process, its clock, the file system and a sleep that
 * blocks.
 */
import * as fs from 'node:fs';
import { processAlive } from '../removal/finishing-mode.ts';
import type { EndingPorts } from './local-ending-mark.ts';

export function endingPorts(folder: string): EndingPorts {
  return Object.freeze({
    folder,
    pid: process.pid,
    now: Date.now,
    fs,
    processAlive,
    sleepSync: (ms: number) =>
      void Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms),
  });
}
