/*
 * Starts the program several times on a virtual display and prints the median time until the
 * watcher reports its writing. The watcher frames each measurement: one line is awaited before the
 * clock starts, so that its own start isn't counted, and the next line stops the clock. The last
 * run also supplies the memory figure.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { MAIN } from '../build.mjs';
import { developmentArguments } from '../development.mjs';
import { startVirtualDisplay } from '../display.mjs';
import { median } from '../measure.ts';
import { memoryOf } from '../memory.ts';
import { watchScreen } from '../screen-watcher.ts';

const RUNS = 7;
/** By then the program has started all it starts by itself. */
const IDLE_MS = 5000;

const display = await startVirtualDisplay();
process.env.DISPLAY = display.name;
const times: number[] = [];
let memory = 0;
for (let run = 0; run < RUNS; run += 1) {
  const profile = join(tmpdir(), `profile-${run}`);
  const program = [MAIN, ...(await developmentArguments(profile))];
  const watcher = watchScreen('first-writing.py');
  await watcher.line();

  const start = performance.now();
  const started = spawn(process.execPath, program, { stdio: 'ignore' });
  await watcher.line();
  times.push(performance.now() - start);

  // Memory has to be read before the `kill` below, while the process and its children still live.
  if (run === RUNS - 1) {
    await wait(IDLE_MS);
    memory = memoryOf(started.pid ?? 0);
  }
  started.kill();
  // Without this wait, a program that is still closing would slow the next start.
  await once(started, 'exit');
}
await display.stop();

console.log(
  `start the program until its first window shows writing: ${median(times).toFixed(0)} ms`,
);
console.log(`memory of the idle program with all it started: ${memory.toFixed(0)} MiB`);
