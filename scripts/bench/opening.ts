import { execFileSync, fork, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { PIN_KDF, SALT_BYTES, scryptDerive } from '../../src/main/local/vault/unlock/pin-record.ts';
import { PIN } from '../../test/support/first-run.ts';
import { startVirtualDisplay } from '../display.mjs';
import { median, medianMs } from '../measure.ts';
import { memoryOf } from '../memory.ts';
import { openProgramWithSite } from './opening/opened-program.ts';

const RUNS = 9;
/** Who has changed nothing on the screen for so long has done its work. */
const QUIET_MS = 2000;
/** By then a page has all that it loads. */
const IDLE_MS = 5000;

const [, , role, folder] = process.argv;
if (role === 'program' && folder !== undefined) await beOpened(folder);
else await measure();

/** In a process of its own, as the program is. */
async function beOpened(profile: string) {
  const { program, showOutsidePage } = await openProgramWithSite(profile);
  const steps = { lock: program.lockNow, browse: showOutsidePage, end: program.shutdown };
  process.on('message', async (step: keyof typeof steps) => {
    await steps[step]();
    process.send?.(step);
    if (step === 'end') process.exit();
  });
  process.send?.('open');
}

async function measure() {
  const display = await startVirtualDisplay();
  const env = { ...process.env, DISPLAY: display.name };
  const profile = await mkdtemp(join(tmpdir(), 'kelvora-bench-'));
  const watcher = spawn('/usr/bin/python3', ['scripts/bench/screen-settled.py'], {
    env,
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  const lines = createInterface({ input: watcher.stdout });
  const line = async () => String((await once(lines, 'line'))[0]);
  await line();
  const program = fork(fileURLToPath(import.meta.url), ['program', profile], { env });
  const ask = async (step: string) => {
    program.send(step);
    await once(program, 'message');
  };
  const settled = (quietMs = QUIET_MS) => {
    watcher.stdin.write(`${quietMs}\n`);
    return line();
  };
  await once(program, 'message');
  await settled();

  const salt = Buffer.alloc(SALT_BYTES);
  const hashPin = () => scryptDerive(Buffer.from(PIN), salt, PIN_KDF);
  const [times, hashes]: [number[], number[]] = [[], []];
  for (let run = 0; run < RUNS; run += 1) {
    await ask('lock');
    await settled();
    // In turns, so that whatever else the computer does weighs on both alike.
    const hash = await medianMs(1, hashPin);
    hashes.push(hash);
    execFileSync('xdotool', ['type', PIN], { env });
    await wait(500);
    // The card stands still while the PIN is hashed, which may take longer this time.
    const seen = settled(QUIET_MS + Math.round(2 * hash));
    await wait(50);
    const enter = Date.now();
    execFileSync('xdotool', ['key', 'Return'], { env });
    times.push(Number(await seen) - enter);
  }
  const [opening, hash] = [median(times), median(hashes)];
  console.log(
    `from the PIN's Enter to the painted workspace: ${opening.toFixed(0)} ms, ` +
      `${(opening - hash).toFixed(0)} ms more than the PIN's hash (${hash.toFixed(0)} ms)`,
  );

  await wait(IDLE_MS);
  const open = memoryOf(program.pid ?? 0);
  await ask('browse');
  await wait(IDLE_MS);
  console.log(
    `memory of the whole program with the workspace open: ${open.toFixed(0)} MiB; ` +
      `with one page from outside: ${memoryOf(program.pid ?? 0).toFixed(0)} MiB`,
  );
  program.send('end');
  await once(program, 'exit');
  watcher.kill();
  await display.stop();
  await rm(profile, { recursive: true, force: true, maxRetries: 9 });
}
