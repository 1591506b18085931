/*
 * Bundles the TypeScript entry point into `build/feed.js`, then runs that under this same Node
 * with the caller's arguments.
 */
import { join } from 'node:path';
import { build, stop } from 'esbuild';
import { NODE_BUNDLE } from './build.mjs';
import { ROOT, run } from './run.mjs';

const outfile = join(ROOT, 'build/feed.js');
await build({ ...NODE_BUNDLE, entryPoints: ['development/updates/publish.ts'], outfile });
await stop();
run(process.execPath, outfile, ...process.argv.slice(2));
