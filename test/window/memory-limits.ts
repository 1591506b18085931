import { readFileSync } from 'node:fs';
import { processesBelow } from '../support/processes.ts';

/** How many bytes each process may take that shows a page, a frame or a PDF viewer. */
export function memoryLimits(): readonly number[] {
  const all = processesBelow(process.pid, 'type=zygote');
  const isParent = (one: number) => all.some(({ parent }) => parent === one);
  // The others start them.
  const shown = all.filter(({ pid, parent }) => isParent(parent) && !isParent(pid));
  return shown.map(({ pid }) => {
    const limits = readFileSync(`/proc/${pid}/limits`, 'utf8');
    return Number(/data size +(\d+)/.exec(limits)?.[1] ?? Number.POSITIVE_INFINITY);
  });
}

/** An external page may take half of the computer's memory, and never more than this. */
export const MAX_EXTERNAL = 4 * 2 ** 30;
