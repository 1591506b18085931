import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { safely } from '../src/shared/guarded.ts';

/** MiB of a process with all that it started; what several of them share counts once. */
export function memoryOf(pid: number): number {
  const children = safely(
    () => execFileSync('pgrep', ['-P', String(pid)], { encoding: 'utf8' }),
    '',
  );
  return children
    .split('\n')
    .filter(Boolean)
    .map(Number)
    .map(memoryOf)
    .reduce(sum, ownMemoryOf(pid));
}

/** The same without what it started. */
export function ownMemoryOf(pid: number): number {
  const rollup = safely(() => readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'), '');
  return Number(/^Pss: +(\d+)/m.exec(rollup)?.[1] ?? 0) / 1024;
}

function sum(a: number, b: number): number {
  return a + b;
}
