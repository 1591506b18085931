/*
 * Bundles the engine's program, module and worker into a temporary folder before the tests of a
 * suite and deletes it after them. The paths can be read only once the build hook has run, since
 * the folder has no name until then.
 */
import { mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll } from 'vitest';
import type { EngineModule } from '../../../src/main/local/engine/engine-module.ts';
import { engineWorkerEntry } from '../../../src/main/local/engine/worker-launch.ts';

const PROJECT = join(import.meta.dirname, '..', '..', '..');
const PROGRAMS = join(PROJECT, 'programs', 'engine');

/** The folder whose "migrations" the workspace is made and updated from. */
export const MIGRATIONS_ROOT = PROGRAMS;

export interface BuiltEngine {
  readonly worker: string;
  readonly program: string;
  load(): Promise<EngineModule>;
}

/** The engine as it is shipped, beside the packages that it needs. */
export function builtEngine(): BuiltEngine {
  // The hooks register themselves when builtEngine is called, so call it at the top of a file or
  // in a describe block, not inside a test.
  let folder = '';
  beforeAll(async () => {
    folder = await mkdtemp(join(tmpdir(), 'built-engine-'));
    // The bundles keep their packages external, so Node looks for them in a node_modules folder
    // beside the bundles. The junction type matters on Windows alone.
    await symlink(join(PROJECT, 'node_modules'), join(folder, 'node_modules'), 'junction');
    // Lets Node read the .js bundles as ES modules.
    await writeFile(join(folder, 'package.json'), '{ "type": "module" }');
    await build({
      entryPoints: [
        { in: join(PROGRAMS, 'engine-main.ts'), out: 'engine-main' },
        { in: join(PROGRAMS, 'engine-module.ts'), out: 'engine-module' },
        {
          in: join(PROGRAMS, 'engine-worker-main.ts'),
          out: join('src', 'local', 'engine', 'engine-worker-main'),
        },
      ],
      outdir: folder,
      bundle: true,
      platform: 'node',
      format: 'esm',
      packages: 'external',
    });
  });
  afterAll(() => rm(folder, { recursive: true, force: true }));

  const module = () => join(folder, 'engine-module.js');
  return {
    // A getter, because a plain value would be worked out before the build, with an empty folder.
    get worker() {
      return engineWorkerEntry(module(), process.platform);
    },
    get program() {
      return join(folder, 'engine-main.js');
    },
    load: () => import(module()),
  };
}
