import { readFileSync } from 'node:fs';
import { safely } from '../src/shared/guarded.ts';
import { processesBelow } from '../test/support/processes.ts';

/** MiB of a process with all that it started; what several of them share counts once. */
export function memoryOf(pid: number): number {
  const all = [pid, ...processesBelow(pid, '').map(one => one.pid)];
  return all.map(ownMemoryOf).reduce((sum, own) => sum + own, 0);
}

/** The same without what it started. */
export function ownMemoryOf(pid: number): number {
  const rollup = safely(() => readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'), '');
  return Number(/^Pss: +(\d+)/m.exec(rollup)?.[1] ?? 0) / 1024;
}
