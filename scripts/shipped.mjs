/*
 * Fills a folder with a package file, Node bundles of the engine, backend and page server, a
 * minified browser bundle of the pages, and two copies of the migrations. These steps run side by
 * side, which works because the folder is made before them and they write to separate paths. If
 * one fails, the whole build rejects.
 */
import { cp, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const ROOT = fileURLToPath(new URL('..', import.meta.url));

/** Builds what is shipped beside the application: its local programs with their pages and files. */
export async function buildShipped(folder, define = {}) {
  // `absWorkingDir` makes the relative entry points below resolve from the project, whatever
  // folder the caller is in. esbuild takes a relative `outdir` from there too, while `mkdir` and
  // `cp` go by the current folder.
  const shared = { absWorkingDir: ROOT, outdir: folder, bundle: true, define, logLevel: 'warning' };
  await mkdir(folder, { recursive: true });
  await Promise.all([
    writeFile(join(folder, 'package.json'), '{ "type": "module" }\n'),
    build({
      ...shared,
      platform: 'node',
      format: 'esm',
      target: 'node20',
      packages: 'external',
      entryPoints: {
        'backend/engine-for-shell': 'programs/engine/engine-module.ts',
        'backend/src/local/engine/engine-host-main': 'programs/engine/engine-main.ts',
        'backend/src/local/engine/engine-worker-main': 'programs/engine/engine-worker-main.ts',
        'backend/src/local/bootstrap/local-backend-main': 'programs/backend/backend-main.ts',
        'local-page-server': 'programs/pages/pages-main.ts',
      },
    }),
    build({
      ...shared,
      format: 'iife',
      // The oldest browser engine that shows the pages.
      target: 'chrome102',
      jsx: 'automatic',
      jsxImportSource: 'preact',
      minify: true,
      entryPoints: ['tsx', 'css'].map(kind => ({
        in: `programs/pages/app/desktop.${kind}`,
        out: 'pages/frontend/desktop',
      })),
    }),
    ...['backend', 'template'].map(place =>
      cp(join(ROOT, 'programs/engine/migrations'), join(folder, place, 'migrations'), {
        recursive: true,
      }),
    ),
  ]);
}
