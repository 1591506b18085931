/*
 * Prepares the machine, runs the check of types and style, then the tests, and prints one total
 * for both. A failed check does not stop the tests: it counts as one failure and shows in the exit
 * code at the end. Vitest is imported only after `prepare`, which may have just installed it.
 */
import { spawnSync } from 'node:child_process';
import { TESTS, VIRTUAL_DISPLAY, WINDOWS } from './debian-packages.mjs';
import { prepare } from './prepare.mjs';
import { ROOT } from './run.mjs';

const leftOut = await prepare([...WINDOWS, ...VIRTUAL_DISPLAY, ...TESTS]);

const check = spawnSync('npm', ['run', '--silent', 'check'], { stdio: 'inherit', cwd: ROOT });

const { parseCLI, startVitest } = await import('vitest/node');
const { filter, options } = parseCLI(['vitest', 'run', ...process.argv.slice(2)]);
const vitest = await startVitest('test', filter, { ...options, watch: false });
const modules = vitest.state.getTestModules();
await vitest.close();

let passed = check.status === 0 ? 1 : 0;
/**
 * A failed check and two errors outside any test start this at 1 - 0 + 2 = 3.
 */
let failed = 1 - passed + vitest.state.getUnhandledErrors().length;
let skipped = 0;
for (const module of modules) {
  // A file that cannot be loaded holds no tests, yet must not go uncounted.
  if (module.errors().length > 0) failed += 1;
  for (const test of module.children.allTests()) {
    const { state } = test.result();
    if (state === 'passed') passed += 1;
    if (state === 'failed') failed += 1;
    if (state === 'skipped') skipped += 1;
  }
}
if (check.status !== 0)
  console.log('The check of types and style failed, and counts as one: see npm run check.');
if (leftOut.length > 0) console.log(`Tried without ${leftOut.join(', ')}: this system has none.`);
console.log(`${passed} passed, ${failed} failed${skipped > 0 ? `, ${skipped} skipped` : ''}`);
// Sets the code without exiting at once, so that output still under way gets out.
if (failed > 0) process.exitCode = 1;
