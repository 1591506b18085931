import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { VIRTUAL_DISPLAY, WINDOWS } from './debian-packages.mjs';
import { prepare } from './prepare.mjs';
import { ROOT, run } from './run.mjs';

await prepare([...WINDOWS, ...VIRTUAL_DISPLAY]);

const { build, NODE_BUNDLE } = await import('./build.mjs');
const { build: bundle } = await import('esbuild');
await build();

/** Each file of `bench/` prints its own figures; names given choose among them. */
const names = readdirSync(join(ROOT, 'scripts/bench'))
  .filter(file => file.endsWith('.ts'))
  .map(file => file.slice(0, -'.ts'.length))
  .filter(name => process.argv.length < 3 || process.argv.includes(name));
// One folder below the project, like the scripts that are bundled in and find it from there.
const outdir = join(ROOT, 'build');
await bundle({
  ...NODE_BUNDLE,
  entryPoints: names.map(name => `scripts/bench/${name}.ts`),
  outdir,
  entryNames: 'bench-[name]',
});
for (const name of names) run(process.execPath, join(outdir, `bench-${name}.js`));
