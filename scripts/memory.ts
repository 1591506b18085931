import { readFileSync } from 'node:fs';
import { safely } from '../src/shared/guarded.ts';
import { processesBelow } from '../test/support/processes.ts';

/**
 * `Pss`: all that it has, with its share of the files that other programs read too, and that grows as
 * they end. `Pss_Anon`: only what it holds itself.
 */
type Kind = 'Pss' | 'Pss_Anon';

/** MiB of a process with all that it started; what several of them share counts once. */
export function memoryOf(pid: number, kind: Kind = 'Pss'): number {
  const all = [pid, ...processesBelow(pid, '').map(one => one.pid)];
  return all.map(one => ownMemoryOf(one, kind)).reduce((sum, own) => sum + own, 0);
}

/** The same without what it started. */
export function ownMemoryOf(pid: number, kind: Kind): number {
  const rollup = safely(() => readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'), '');
  return Number(new RegExp(`^${kind}: +(\\d+)`, 'm').exec(rollup)?.[1] ?? 0) / 1024;
}
