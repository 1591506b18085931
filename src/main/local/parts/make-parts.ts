import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { ProcessLauncher } from '../programs/process-launcher.ts';
import { isPartName, type Part, type PartFactory, type PartSetup } from './part.ts';

/**
 * Makes the parts in their order. A part that cannot be made ends the making, unless `leaveOut`
 * takes the failure with the part's place, counted from 1: the others are then made without it.
 */
export function makeParts(
  factories: readonly PartFactory[],
  setupFor: () => PartSetup,
  leaveOut: (place: number, error: unknown) => void = rethrow,
): readonly Part[] {
  const parts: Part[] = [];
  for (const [index, factory] of factories.entries()) {
    try {
      const part = factory(setupFor());
      if (!isPartName(part.name) || parts.some(({ name }) => name === part.name)) {
        throw new Error('Every part of the Local application needs a distinct plain name.');
      }
      parts.push(part);
    } catch (error) {
      leaveOut(index + 1, error);
    }
  }
  return Object.freeze(parts);
}

function rethrow(_place: number, error: unknown): never {
  throw error;
}

/** The first part wraps the launcher itself, the last part stands outermost. */
export function wrapLauncherWithParts(
  inner: ProcessLauncher,
  parts: readonly Part[],
): ProcessLauncher {
  return parts.reduce((launcher, part) => part.wrapLauncher?.(launcher) ?? launcher, inner);
}

/** Each part's own folder below the parts folder, which only this user may enter. */
export function partFolders(partsFolder: string): PartSetup['folderFor'] {
  return name => {
    if (!isPartName(name)) throw new Error('A part folder needs a plain part name.');
    const folder = join(partsFolder, name);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    return folder;
  };
}
