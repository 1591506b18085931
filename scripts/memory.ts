import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { safely } from '../src/shared/guarded.ts';

/** MiB of a process with all that it started; what several of them share counts once. */
export function memoryOf(pid: number): number {
  const rollup = safely(() => readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'), '');
  const own = Number(/^Pss: +(\d+)/m.exec(rollup)?.[1] ?? 0) / 1024;
  const children = safely(
    () => execFileSync('pgrep', ['-P', String(pid)], { encoding: 'utf8' }),
    '',
  );
  return children.split('\n').filter(Boolean).map(Number).map(memoryOf).reduce(sum, own);
}

function sum(a: number, b: number): number {
  return a + b;
}
