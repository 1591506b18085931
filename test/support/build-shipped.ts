import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { build } from '../../scripts/build.mjs';
import { ROOT } from '../../scripts/run.mjs';

declare module 'vitest' {
  interface ProvidedContext {
    /** The program as it is shipped, for this run of the tests alone. */
    readonly shipped: string;
  }
}

/** Builds the program once for all tests that start a part of it. */
export default async function buildShipped({ provide }: TestProject) {
  // Inside the project, so that the programs find their packages.
  const folder = join(ROOT, 'build', `test-${process.pid}`);
  await build({ folder });
  provide('shipped', folder);
  return () => rm(folder, { recursive: true, force: true });
}
