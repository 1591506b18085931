import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { VIRTUAL_DISPLAY, WINDOWS } from './debian-packages.mjs';
import { prepare } from './prepare.mjs';
import { bound } from './run.mjs';
import { takeTurn } from './turn.mjs';

const hasScreen = Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
await prepare(hasScreen ? WINDOWS : [...WINDOWS, ...VIRTUAL_DISPLAY]);

// Loaded only now: it needs the packages that were just installed.
const { build, buildServices, isBuilt, MAIN } = await import('./build.mjs');
const { developmentRun, isRunning } = await import('./development.mjs');
const endTurn = await takeTurn();
// The run that this start brings forward still needs the files that it began with.
if (!(isBuilt() && (await isRunning()))) {
  await build();
  await buildServices();
}
const given = process.argv.slice(2);
const playsWeb = given[0] === 'web';
if (playsWeb) given.shift();
const { args, environment, picture, close } = await developmentRun({ hasScreen, playsWeb });
endTurn();

const screen = hasScreen ? null : await virtualScreen();
const env = { ...process.env, ...environment, ...(screen && { DISPLAY: screen.name }) };
let program;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
  process.on(signal, () => program.kill(signal));

let next = [...args, ...given];
while (next) {
  program = spawn(...bound(process.execPath, '--enable-source-maps', MAIN, ...next), {
    stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
    env,
  });
  next = null;
  // It may want to be started again, for which all that runs beside it stays.
  program.on('message', ({ startAgain }) => {
    next = startAgain;
  });
  // Unlike its exit, this comes after everything that it said.
  await once(program, 'close');
}
await close();
await screen?.stop();
process.exit(program.exitCode ?? 1);

async function virtualScreen() {
  const { startVirtualDisplay } = await import('./display.mjs');
  const display = await startVirtualDisplay();
  if (picture === null) return display;
  display.keepPicture(picture);
  console.log(
    `No display is set, so the windows open on a virtual one (${display.name}), where xdotool types and clicks.`,
  );
  console.log(`What it shows: ${picture}`);
  return display;
}
