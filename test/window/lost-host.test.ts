/*
 * Checks how the window host and the program that uses it outlive or follow each other. The first
 * tests kill or stop host processes below a real desktop and wait for the loss to be told. The
 * others spawn the host directly and speak its protocol, one JSON object per line on its standard
 * input, reading events and answers from its output. Closing that input asks the host to end. The
 * process lists are taken while the processes still run, because afterwards the parents by which
 * they are found may be gone.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { describe, expect, onTestFinished, test } from 'vitest';
import { startVirtualDisplay } from '../../scripts/display.mjs';
import { SAFE_ANSWERS } from '../../src/platform/protocol/questions.ts';
import { processAlive } from '../../src/shared/process-alive.ts';
import { systemClock } from '../../src/shared/timers.ts';
import { processesBelow, signalAll } from '../support/processes.ts';
import { realDesktop, WINDOW_HOST } from './real-desktop.ts';

/** Once the host was stopped, it is asked much oftener whether it lives. */
let haste = 1;
const clock = {
  ...systemClock,
  // The divisor is read as a timer is set, so only later timers are shortened: at a haste of 100,
  // a wait of 5000 ms takes 50 ms.
  after: (ms: number, run: () => void) => systemClock.after(ms / haste, run),
};

describe.each([
  { whose: 'process', signal: 'SIGKILL', reason: 'ended' },
  { whose: 'process', signal: 'SIGSTOP', reason: 'silent' },
  { whose: 'starter of pages', signal: 'SIGKILL', reason: 'ended' },
] as const)('a window host whose $whose gets $signal', ({ whose, signal, reason }) => {
  const { desktop, exits } = realDesktop(undefined, clock);

  test('is told as lost, and the program ends', async () => {
    const window = desktop.windows.create({ width: 300, height: 200 });
    await window.page.load('about:blank');
    const pages = processesBelow(process.pid, 'QtWebEngineProcess');
    expect(pages).not.toEqual([]);
    // As the host lets one rest that floods it.
    signalAll(pages, 'SIGSTOP');
    // Listens before the signal is sent, since the event could otherwise come and go unheard.
    const lost = new Promise(resolve => desktop.application.on('host-lost', resolve));
    // A process of the list that is the parent of another one in it has started that one; pages
    // themselves have no children there.
    const starters = pages.filter(({ pid }) => pages.some(({ parent }) => parent === pid));
    const hosts = processesBelow(process.pid, 'window-host');
    signalAll(whose === 'process' ? hosts : starters, signal);
    if (signal === 'SIGSTOP') haste = 100;
    expect(await lost).toBe(reason);
    // The clock is shared by all cases, so the next one must find it at its normal speed.
    haste = 1;
    await expect.poll(() => exits).toHaveLength(1);
    // They were stopped above and can't end by themselves, so this holds only if something kills
    // them.
    await expect.poll(() => pages.filter(({ pid }) => processAlive(pid))).toEqual([]);
  });
});

/** Shows one empty window. */
const LINES = [
  {
    start: {
      name: 'Test',
      icons: '',
      switches: {},
      schemes: [],
      safeAnswers: SAFE_ANSWERS,
    },
  },
  {
    op: 'session.create',
    args: { session: 1, folder: null, login: { greeting: '', user: '', password: '' } },
  },
  {
    op: 'page.create',
    args: {
      ...{ page: 1, session: 1, scripts: [], token: null, background: '#FFFFFF' },
      ...{ mediaNeedsGesture: false },
    },
  },
  {
    op: 'window.create',
    args: {
      ...{ window: 1, page: 1, width: 300, height: 200, background: '#FFFFFF' },
      ...{ frame: true, resizable: true, lacks: [], skipTaskbar: false, waits: false },
    },
  },
  { id: 1, op: 'window.do', args: { window: 1, action: 'show' } },
];

const PRINT = {
  op: 'page.pdf',
  args: {
    ...{ page: 1, landscape: false, backgrounds: false, scale: 1, size: 'A4', ranges: '' },
    ...{ ownSize: false, margins: { top: 0, right: 0, bottom: 0, left: 0 } },
  },
};

/** One that shows a page, and what it has told until then. */
async function showingHost() {
  // Each host gets a display of its own, which is stopped as the test finishes.
  const display = await startVirtualDisplay();
  onTestFinished(display.stop);
  const [command, ...args] = WINDOW_HOST.command;
  const host = spawn(command, args, {
    stdio: 'pipe',
    env: { ...process.env, DISPLAY: display.name },
  });
  // Collected from the start; the promise settles only when the host's error output closes.
  const said = text(host.stderr);
  const say = (...lines: readonly object[]) =>
    host.stdin.write(lines.map(line => `${JSON.stringify(line)}\n`).join(''));
  say(...LINES, { op: 'page.load', args: { page: 1, load: 1, url: 'about:blank', headers: {} } });
  const events: string[] = [];
  for await (const line of createInterface({ input: host.stdout })) {
    const { event, re } = JSON.parse(line);
    events.push(event);
    // The ping goes out after the page has loaded, and its answer, with re 2, ends the loop. So
    // events holds all that was told up to there.
    if (event === 'page.finished') say({ id: 2, op: 'ping', args: {} });
    if (re === 2) break;
  }
  return { host, said, say, events };
}

test('a host ends in order though a page rests that it prints, and leaves nothing behind or in the terminal', async () => {
  const { host, said, say } = await showingHost();
  const pages = processesBelow(host.pid, 'QtWebEngineProcess');
  // A stopped page can't deliver its PDF, so the host has unfinished work when its input closes.
  signalAll(pages, 'SIGSTOP');
  say(PRINT);
  host.stdin.end();
  // Leaving the loop over the lines paused this stream. Unless it flows again, a host with much
  // left to say could block on a full pipe and not exit.
  host.stdout.resume();
  // The exit code is 0 and no signal ended it, so the host went by itself.
  expect(await once(host, 'exit')).toEqual([0, null]);
  expect(await said).toBe('');
  await expect.poll(() => pages.filter(({ pid }) => processAlive(pid))).toEqual([]);
});

test('a host says so when the system walls its pages off but half', async () => {
  const { host, events } = await showingHost();
  host.stdin.end();
  // Takes the walls as whole only for a user other than root who may make user namespaces; in any
  // other case the host has to tell the event.
  const isWhole = process.getuid?.() !== 0 && spawnSync('unshare', ['-U', 'true']).status === 0;
  expect(events.includes('pages.half-walled')).toBe(!isWhole);
});

test('windows go with the program that showed them, however that ended', async () => {
  const display = await startVirtualDisplay();
  onTestFinished(display.stop);
  // The owner and the host below it inherit the display from this environment.
  process.env.DISPLAY = display.name;
  const input = LINES.map(line => `${JSON.stringify(line)}\n`).join('');
  // Stringified once more, the input becomes a string literal in the program's source, its line
  // ends escaped. The owner passes on what the host says, and the host shares the owner's stderr.
  const program = `
    const [command, ...args] = ${JSON.stringify(WINDOW_HOST.command)};
    const stdio = ['pipe', 'pipe', 'inherit'];
    const host = require('node:child_process').spawn(command, args, { stdio });
    host.stdin.write(${JSON.stringify(input)});
    host.stdout.pipe(process.stdout);`;
  const owner = spawn(process.execPath, ['-e', program], { stdio: ['ignore', 'pipe', 'pipe'] });
  for await (const line of createInterface({ input: owner.stdout })) {
    const message = JSON.parse(line);
    expect(message.event).not.toBe('fault');
    // Only the last of LINES has an id, so the first answer means that the window was told to show
    // and the host has dealt with it.
    if ('re' in message) break;
  }
  // SIGKILL leaves the owner no moment to clean up, so the host has to notice by itself.
  owner.kill('SIGKILL');
  // Both write there, so it ends with the last of them.
  await once(owner.stderr.resume(), 'close');
});
