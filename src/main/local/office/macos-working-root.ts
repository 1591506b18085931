import { chmod, lstat } from 'node:fs/promises';
import { type Programs, programs } from '../../../platform/programs.ts';
import type { CopiesLog } from './copies-log.ts';

/** How the folder of all copies stands, which only macOS lets be asked. */
export interface WorkingRoot {
  readonly isPrivate: boolean;
  /** Null elsewhere. */
  readonly backupExcluded: boolean | null;
}

interface WorkingRootPorts {
  readonly root: string;
  readonly platform: NodeJS.Platform;
  readonly log: CopiesLog;
}

interface RootStatus {
  readonly mode: number;
  readonly uid: number;
  isDirectory(): boolean;
}

interface PrivateRootPorts {
  readonly files?: PrivateRootFiles | undefined;
  /** Null where the system knows no owner. */
  readonly userId?: number | null | undefined;
}

interface PrivateRootFiles {
  lstat(path: string): Promise<RootStatus>;
  chmod(path: string, mode: number): Promise<void>;
}

const AS_IT_IS: WorkingRoot = Object.freeze({ isPrivate: true, backupExcluded: null });

const TMUTIL = '/usr/bin/tmutil';
const TMUTIL_LIMIT_MS = 30_000;
const GROUP_AND_OTHERS = 0o077;

/** Prepares the folder when it is first asked for, once in a run. */
export function workingRoot({ root, platform, log }: WorkingRootPorts): () => Promise<WorkingRoot> {
  async function prepare() {
    if (platform !== 'darwin') return AS_IT_IS;
    const isPrivate = await keepRootPrivate(root);
    if (!isPrivate) log({ event: 'root-not-private' });
    const backupExcluded = await excludeFromTimeMachine(root);
    if (!backupExcluded) log({ event: 'backup-not-excluded' });
    return Object.freeze({ isPrivate, backupExcluded });
  }
  let prepared: Promise<WorkingRoot> | null = null;
  return () => {
    prepared ??= prepare();
    return prepared;
  };
}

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
