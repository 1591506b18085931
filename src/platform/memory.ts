import { readdir, readFile } from 'node:fs/promises';
import { freemem, totalmem } from 'node:os';

/** In bytes. */
export interface Memory {
  /** What this process and all that it has started hold; only Linux tells of the others. */
  ofProgram(): Promise<number>;
  /** `free`: what programs could still have without anything being written to the disk for it. */
  ofComputer(): { readonly total: number; readonly free: number };
}

export const memory: Memory = Object.freeze({
  ofProgram: async () =>
    process.platform === 'linux' ? memoryOfTree(process.pid) : process.memoryUsage.rss(),
  ofComputer: () => ({ total: totalmem(), free: freemem() }),
});

interface ProcessFacts {
  readonly pid: number;
  readonly parent: number;
  readonly bytes: number;
}

async function memoryOfTree(root: number): Promise<number> {
  const pids = (await readdir('/proc')).filter(name => /^\d+$/.test(name));
  const all = await Promise.all(pids.map(factsOf));
  const below = (pid: number): number =>
    all
      .filter(({ parent }) => parent === pid)
      .reduce((sum, child) => sum + child.bytes + below(child.pid), 0);
  return process.memoryUsage.rss() + below(root);
}

/** A process that has ended by then counts nothing. */
async function factsOf(pid: string): Promise<ProcessFacts> {
  const status = await readFile(`/proc/${pid}/status`, 'latin1').catch(() => '');
  const numberOf = (name: string) =>
    Number(new RegExp(`^${name}:\\s*(\\d+)`, 'm').exec(status)?.[1] ?? -1);
  return {
    pid: Number(pid),
    parent: numberOf('PPid'),
    bytes: Math.max(0, numberOf('VmRSS')) * 1024,
  };
}
