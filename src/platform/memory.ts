import { freemem, totalmem } from 'node:os';
import { programs } from './programs.ts';

const PROCESSES = ['/bin/ps', ['-A', '-o', 'pid=', '-o', 'ppid=', '-o', 'rss=']] as const;
const LIMITS = { limitMs: 2_000, maxOutputBytes: 2 ** 20 };

/** In bytes. */
export const memory = Object.freeze({
  /** What this process and all that it has started hold; Windows tells of this one alone. */
  async ofProgram() {
    const own = process.memoryUsage.rss();
    // There a list with the parents takes a second of a whole processor.
    if (process.platform === 'win32') return own;
    const { stdout } = await programs.run(...PROCESSES, LIMITS);
    return own + memoryBelow(process.pid, stdout);
  },
  /** `free`: what programs could still have without anything being written to the disk for it. */
  ofComputer: () => ({ total: totalmem(), free: freemem() }),
});

function memoryBelow(root: number, list: string): number {
  const all = list.split('\n').map(line => line.trim().split(/\s+/).map(Number));
  const below = (parent: number): number =>
    all.reduce((sum, [pid = 0, of, kib = 0]) => {
      return of === parent ? sum + kib * 1024 + below(pid) : sum;
    }, 0);
  return below(root);
}
