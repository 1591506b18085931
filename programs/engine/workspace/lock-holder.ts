import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { safely } from '../../../src/shared/guarded.ts';
import { takeLockFile } from '../../../src/shared/lock-file.ts';

/** What the workspace is held for: to answer from it, or for long work on the whole of it. */
export type HeldFor = 'answers' | 'work';

interface Holder {
  readonly pid: number;
  readonly heldFor: HeldFor;
}

const HOLDER = /^lock-(answers|work)-(\d+)-(\d+)$/;

/**
 * Tells the next program who holds the workspace. It is told by the name of a file that is locked
 * itself: so the number surely means this process, and none that was given it since.
 */
export function signHolder(root: string, heldFor: HeldFor): () => void {
  for (const name of namesIn(root)) safely(() => rmSync(join(root, name)), undefined);
  const file = join(root, `lock-${heldFor}-${process.pid}-${process.ppid}`);
  const unlock = safely(() => takeLockFile(file), null);
  return () => {
    unlock?.();
    safely(() => rmSync(file, { force: true }), undefined);
  };
}

/**
 * Whoever holds the workspace though the main side that started it has gone: a profile has one main
 * side at a time, and that one started this process.
 */
export function strayHolder(root: string): Holder | null {
  for (const name of namesIn(root)) {
    const [, heldFor, pid, parent] = HOLDER.exec(name) ?? [];
    const isOurs = Number(parent) === process.ppid || Number(pid) === process.ppid;
    if (isOurs || !isLocked(join(root, name))) continue;
    return { pid: Number(pid), heldFor: heldFor === 'work' ? 'work' : 'answers' };
  }
  return null;
}

function namesIn(root: string): readonly string[] {
  return safely(() => readdirSync(root), []).filter(name => HOLDER.test(name));
}

function isLocked(file: string): boolean {
  const unlock = safely(() => takeLockFile(file), undefined);
  unlock?.();
  return unlock === null;
}
