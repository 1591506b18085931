/*
 * Installs what is missing first, since the modules imported after it need those packages, and
 * checks the release values before building.
 */
import { resolve } from 'node:path';
import { prepare } from './prepare.mjs';

await prepare([]);

const { build } = await import('./build.mjs');
const { checkReleaseValues } = await import('./release-values.mjs');
const folder = resolve(process.argv[2] ?? 'build/package');
await checkReleaseValues();
await build({ folder, release: true });
console.log(`The program as it is installed lies in ${folder}.`);
