import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { VIRTUAL_DISPLAY, WINDOWS } from './debian-packages.mjs';
import { prepare } from './prepare.mjs';
import { ROOT } from './run.mjs';

/** Some take minutes on a busy computer, and one lives with a page for as long as it is told. */
const MOST_MINUTES = 15 + Number(process.env.MINUTES ?? 0);

/** Each file of `bench/` prints its own figures; names given choose among them. */
const all = readdirSync(join(ROOT, 'scripts/bench'))
  .filter(file => file.endsWith('.ts'))
  .map(file => file.slice(0, -'.ts'.length));
const names = process.argv.length > 2 ? process.argv.slice(2) : all;
if (!names.every(name => all.includes(name))) {
  console.error(`It measures ${all.join(', ')}.`);
  process.exit(1);
}

await prepare([...WINDOWS, ...VIRTUAL_DISPLAY]);

// A program that was started here goes on with its own files.
process.env.KELVORA_BUILD_FOLDER ??= join(ROOT, 'build/bench');
const { build, NODE_BUNDLE } = await import('./build.mjs');
const { build: bundle } = await import('esbuild');
await build();

// One folder below the project, like the scripts that are bundled in and find it from there.
const outdir = join(ROOT, 'build');
await bundle({
  ...NODE_BUNDLE,
  entryPoints: names.map(name => `scripts/bench/${name}.ts`),
  outdir,
  entryNames: 'bench-[name]',
});
for (const name of names) {
  if (measure(name)) continue;
  console.log(`Not everything in "${name}" could be measured.`);
  process.exitCode = 1;
}

/** Whatever it leaves behind lies in a folder that goes. */
function measure(name) {
  const TMPDIR = mkdtempSync(join(tmpdir(), 'kelvora-bench-'));
  const { status } = spawnSync(process.execPath, [join(outdir, `bench-${name}.js`)], {
    stdio: 'inherit',
    cwd: ROOT,
    env: { ...process.env, TMPDIR },
    timeout: Math.round(MOST_MINUTES * 60_000),
    killSignal: 'SIGKILL',
  });
  try {
    // The programs that it started end after it.
    rmSync(TMPDIR, { recursive: true, force: true, maxRetries: 9 });
  } catch (error) {
    console.log(error.message);
  }
  return status === 0;
}
