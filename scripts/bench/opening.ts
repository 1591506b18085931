import { execFileSync, fork } from 'node:child_process';
import { once } from 'node:events';
import { tmpdir } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { PIN_KDF, SALT_BYTES, scryptDerive } from '../../src/main/local/vault/unlock/pin-record.ts';
import { PIN } from '../../test/support/first-run.ts';
import { startVirtualDisplay } from '../display.mjs';
import { median, medianMs } from '../measure.ts';
import { memoryOf } from '../memory.ts';
import { watchScreen } from '../screen-watcher.ts';
import { openProgramWithSite } from './opening/opened-program.ts';

const RUNS = 9;
/** Who has changed nothing on the screen for so long has done its work. */
const QUIET_MS = 2000;
/** By then a page has all that it loads. */
const IDLE_MS = 5000;

if (process.argv[2] === 'program') await beOpened();
else await measure();

/** In a process of its own, as the program is. */
async function beOpened() {
  const { program, showOutsidePage } = await openProgramWithSite(tmpdir());
  const steps = { lock: program.lockNow, browse: showOutsidePage, end: program.shutdown };
  process.on('message', async (step: keyof typeof steps) => {
    await steps[step]();
    process.send?.(step);
    if (step === 'end') process.exit();
  });
  process.on('disconnect', () => process.exit());
  process.send?.('open');
}

async function measure() {
  const display = await startVirtualDisplay();
  process.env.DISPLAY = display.name;
  const watcher = watchScreen('screen-settled.py');
  await watcher.line();
  const program = fork(fileURLToPath(import.meta.url), ['program']);
  const ask = async (step: string) => {
    program.send(step);
    await once(program, 'message');
  };
  const settled = (quietMs = QUIET_MS) => {
    watcher.tell(String(quietMs));
    return watcher.line();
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
    execFileSync('xdotool', ['type', PIN]);
    await wait(500);
    // The card stands still while the PIN is hashed, which may take longer this time.
    const seen = settled(QUIET_MS + Math.round(2 * hash));
    await wait(50);
    const enter = Date.now();
    execFileSync('xdotool', ['key', 'Return']);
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
  watcher.end();
  await display.stop();
}
