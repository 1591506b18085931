import { realpath } from 'node:fs/promises';
import { isAbsolute, resolve } from 'node:path';
import { safely } from '../../../shared/guarded.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import { isPathInside } from '../../utils/path-rules.ts';

type Places = Pick<PageDesktop['application'], 'folder' | 'platform'>;

/**
 * What the workspace's page may name by its path: what truly lies among the person's downloads or
 * the temporary files. Answers the path without links, or null.
 */
export async function canonicalAllowedExistingPath(
  value: unknown,
  application: Places,
): Promise<string | null> {
  if (typeof value !== 'string' || value === '' || value.includes('\0')) return null;
  const { platform } = application;
  const isAtOrBelow = (path: string) => (folder: string) =>
    resolve(folder) === path || isPathInside(folder, path, platform);

  const path = resolve(value);
  const { configured, canonical } = await allowedRootForms(application);
  // Before the disk is asked: nobody learns from the answer what lies elsewhere.
  if (![...configured, ...canonical].some(isAtOrBelow(path))) return null;
  const truly = await realpath(path).catch(() => null);
  return truly !== null && canonical.some(isAtOrBelow(truly)) ? truly : null;
}

/** Both are links on some computers, so that a path can be written in two ways. */
async function allowedRootForms({ folder }: Places) {
  const configured = (['downloads', 'temp'] as const)
    .map(name => safely(() => folder(name), ''))
    .filter(path => isAbsolute(path))
    .map(path => resolve(path));
  const found = await Promise.all(configured.map(path => realpath(path).catch(() => null)));
  return { configured, canonical: found.filter(path => path !== null) };
}
