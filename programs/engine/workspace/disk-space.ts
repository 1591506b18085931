import { statfsSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { isDiskFull } from '../../../src/shared/atomic-file.ts';
import type { WorkspaceRoots } from '../../../src/shared/contracts/engine-module.ts';
import type { ArchiveAmounts } from '../../../src/shared/contracts/engine-results.ts';
import type { SpaceReport, VolumeSpace } from '../../../src/shared/contracts/engine-work.ts';
import { EngineError } from '../engine-error.ts';

/** Room for what grows beside the content itself: the folders, the journal, the file system. */
const MARGIN_BYTES = 16 * 1024 * 1024;

export type SpaceNeed = Readonly<{ path: string; bytes: number }>;

/** A restore is written whole beside the workspace that it replaces. */
export function restoreNeeds(
  { root, fileStoreRoot }: WorkspaceRoots,
  { databaseBytes, objectBytes }: ArchiveAmounts,
): readonly SpaceNeed[] {
  return [
    { path: root, bytes: databaseBytes },
    { path: fileStoreRoot, bytes: objectBytes },
  ];
}

/** What each volume must hold and has; the paths need not exist yet. */
export function measureSpace(needs: readonly SpaceNeed[]): SpaceReport {
  const volumes = new Map<number, VolumeSpace>();
  for (const { path, bytes } of needs) {
    const { device, available } = volumeOf(path);
    const neededBytes = (volumes.get(device)?.neededBytes ?? MARGIN_BYTES) + bytes;
    volumes.set(device, { neededBytes, availableBytes: available });
  }
  return { volumes: [...volumes.values()] };
}

export function isEnough({ volumes }: SpaceReport): boolean {
  return volumes.every(({ neededBytes, availableBytes }) => neededBytes <= availableBytes);
}

/** Writes only where there is room, and tells truthfully when it runs out on the way. */
export async function withinSpace<T>(
  needs: readonly SpaceNeed[],
  write: () => Promise<T>,
): Promise<T> {
  const space = measureSpace(needs);
  if (!isEnough(space)) throw new EngineError('LOCAL_ENGINE_NO_SPACE', space);
  try {
    return await write();
  } catch (error) {
    if (!isDiskFull(error)) throw error;
    throw new EngineError('LOCAL_ENGINE_NO_SPACE', measureSpace(needs));
  }
}

function volumeOf(path: string): { readonly device: number; readonly available: number } {
  try {
    const { bavail, bsize } = statfsSync(path);
    return { device: statSync(path).dev, available: bavail * bsize };
  } catch (error) {
    const parent = dirname(path);
    if (parent === path) throw error;
    return volumeOf(parent);
  }
}
