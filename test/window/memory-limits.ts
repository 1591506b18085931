import { readFileSync } from 'node:fs';
import { processesBelow } from '../support/processes.ts';

/**
 * Returns the memory limit, in bytes, of each process that shows a page, a frame or a PDF viewer.
 */
export function memoryLimits(): readonly number[] {
  const all = processesBelow(process.pid, 'type=zygote');
  const isParent = (one: number) => all.some(({ parent }) => parent === one);
  // Leaves out the processes that only start the others.
  const shown = all.filter(({ pid, parent }) => isParent(parent) && !isParent(pid));
  return shown.map(({ pid }) => {
    const limits = readFileSync(`/proc/${pid}/limits`, 'utf8');
    return Number(/data size +(\d+)/.exec(limits)?.[1] ?? Number.POSITIVE_INFINITY);
  });
}

/** An external page may use half of the computer's memory, but never more than this many bytes. */
export const MAX_EXTERNAL = 4 * 2 ** 30;
