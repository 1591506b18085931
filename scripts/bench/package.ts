/*
 * Builds a release package in the temporary folder, times the check of it against the digest of
 * its own manifest, and sets that beside what `sha256sum` needs for the same files. The first
 * check is timed alone and supplies the file list that the comparison reads. The steps depend on
 * their order, and a failed first check ends the run before the comparison begins.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { checkLocalPackageInSteps } from '../../src/main/local/updates/package/package-check.ts';
import { build } from '../build.mjs';
import { inTurns, median, msOf } from '../measure.ts';

const RUNS = 31;

const folder = join(tmpdir(), 'package');
await build({ folder, release: true });
const local = join(folder, 'local');
const manifest = await readFile(join(local, 'package-manifest.json'));
const digest = createHash('sha256').update(manifest).digest('hex');

const start = performance.now();
const first = await checkLocalPackageInSteps(local, digest);
const firstMs = performance.now() - start;
if (!first.ok) throw new Error(`The package is damaged (${first.detail}).`);

const files = first.files.map(({ path }) => join(local, path));
const { checks, sums } = await inTurns(RUNS, {
  checks: () => msOf(() => checkLocalPackageInSteps(local, digest)),
  // What its own start costs says nothing of how it reads.
  sums: async () => (await sumMs(files)) - (await sumMs(['/dev/null'])),
});
/**
 * With medians of 20 ms for the check and 15 ms for `sha256sum`, the share printed below is 75 %.
 */
const [checkMs, sumsMs] = [median(checks), median(sums)];
console.log(
  `check the package (${first.files.length} files): ${checkMs.toFixed(1)} ms, ` +
    `${firstMs.toFixed(0)} ms the first time, as at a start; ` +
    `sha256sum ${sumsMs.toFixed(1)} ms (${((100 * sumsMs) / checkMs).toFixed(0)} % of its speed)`,
);

function sumMs(files: readonly string[]): Promise<number> {
  return msOf(async () => execFileSync('sha256sum', files));
}
