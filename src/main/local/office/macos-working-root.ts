import { chmod, lstat } from 'node:fs/promises';
import { type Programs, programs } from '../../../platform/programs.ts';

interface RootStatus {
  readonly mode: number;
  readonly uid: number;
  isDirectory(): boolean;
}

export interface PrivateRootPorts {
  readonly files?: PrivateRootFiles | undefined;
  /** Null where the system knows no owner. */
  readonly userId?: number | null | undefined;
}

export interface PrivateRootFiles {
  lstat(path: string): Promise<RootStatus>;
  chmod(path: string, mode: number): Promise<void>;
}

const TMUTIL = '/usr/bin/tmutil';
const TMUTIL_LIMIT_MS = 30_000;
const GROUP_AND_OTHERS = 0o077;

/** Whether the folder of all copies is this person's alone, which it becomes where it is theirs. */
export async function keepRootPrivate(
  root: string,
  { files = { lstat, chmod }, userId = process.getuid?.() ?? null }: PrivateRootPorts = {},
): Promise<boolean> {
  const isPrivate = (stats: RootStatus) =>
    stats.isDirectory() && (stats.mode & GROUP_AND_OTHERS) === 0;
  try {
    const stats = await files.lstat(root);
    if (!stats.isDirectory() || (userId !== null && stats.uid !== userId)) return false;
    if (isPrivate(stats)) return true;
    await files.chmod(root, 0o700);
    return isPrivate(await files.lstat(root));
  } catch {
    return false;
  }
}

/** Keeps open documents out of the computer's own backups; answers whether that was read back. */
export async function excludeFromTimeMachine(
  root: string,
  run: Programs['run'] = programs.run,
): Promise<boolean> {
  const limits = { limitMs: TMUTIL_LIMIT_MS };
  await run(TMUTIL, ['addexclusion', root], limits);
  const { code, stdout } = await run(TMUTIL, ['isexcluded', root], limits);
  return code === 0 && stdout.includes('[Excluded]');
}
