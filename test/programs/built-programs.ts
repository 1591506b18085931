/*
 * Bundles the engine, backend and pages programs with esbuild into one folder and answers their
 * paths, along with a function that deletes the folder again.
 */
import { rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { build } from 'esbuild';

const ROOT = resolve(import.meta.dirname, '../..');

/** Builds the local programs beside the packages they load, as they are shipped. */
export async function builtPrograms() {
  // The process id keeps test processes that build at the same moment out of each other's folder.
  const folder = join(ROOT, 'build', `test-programs-${process.pid}`);
  const entries = { engine: 'engine-main', backend: 'backend-main', pages: 'pages-main' };
  await build({
    absWorkingDir: ROOT,
    entryPoints: Object.entries(entries).map(([name, main]) => `programs/${name}/${main}.ts`),
    outdir: folder,
    outbase: 'programs',
    outExtension: { '.js': '.mjs' },
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  // With "programs" as the outbase, programs/engine/engine-main.ts becomes engine/engine-main.mjs.
  // The last two paths point at the sources, which are not bundled.
  const paths = {
    engineEntry: join(folder, 'engine/engine-main.mjs'),
    backendEntry: join(folder, 'backend/backend-main.mjs'),
    pageServerEntry: join(folder, 'pages/pages-main.mjs'),
    pagesAppDirectory: join(ROOT, 'programs/pages/app'),
    templateDir: join(ROOT, 'programs/engine'),
  };
  return { paths, remove: () => rm(folder, { recursive: true, force: true }) };
}
