import { join } from 'node:path';
import { build, stop } from 'esbuild';
import { ROOT, run } from './run.mjs';

const outfile = join(ROOT, 'build/feed.js');
await build({
  absWorkingDir: ROOT,
  entryPoints: ['development/updates/publish.ts'],
  outfile,
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  logLevel: 'warning',
});
await stop();
run(process.execPath, outfile, ...process.argv.slice(2));
