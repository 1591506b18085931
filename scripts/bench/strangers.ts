import { execFile, spawn } from 'node:child_process';
import { tmpdir } from 'node:os';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from '../../src/platform/pages.ts';
import { PIN } from '../../test/support/first-run.ts';
import { processesBelow } from '../../test/support/processes.ts';
import { until } from '../../test/window/opened-program.ts';
import { startVirtualDisplay } from '../display.mjs';
import { median, msOf } from '../measure.ts';
import { memoryOf, ownMemoryOf } from '../memory.ts';
import { openProgramWithSite } from './opening/opened-program.ts';
import { greedyPage } from './strangers/greedy-page.ts';

/**
 * `MINUTES=60 npm run bench strangers` lives with the page for an hour. With `ACTS=frames,windows` the
 * page does nothing else.
 */
const MINUTES = Number(process.env.MINUTES ?? 1);
const LOCK_EVERY_MS = 20_000;
const REST_MS = 50;
/** Then a person would ask for the page again. */
const PATIENCE_MS = 10_000;
/** By then the program has let go of all that it held for pages that are gone, their workers too. */
const GIVEN_BACK_MS = 60_000;
/** Of the screen: in the workspace's title bar, which no page from outside covers. */
const PLACE = [1000, 5] as const;
/** The windows that the page opened are tabs there. */
const CLOSE_BROWSER = `document.querySelector('.desk-window.browser > .bar > :last-child')?.click()`;
const RED = '#ff0000';
const BLUE = '#0000ff';

const display = await startVirtualDisplay();
process.env.DISPLAY = display.name;
const { program, workspace, site, showOutsidePage, endHost } = await openProgramWithSite(tmpdir());
site.serve('/greedy', greedyPage(process.env.ACTS?.split(',')));

const watcher = spawn('/usr/bin/python3', ['test/window/watched-point.py', ...PLACE.map(String)], {
  stdio: ['ignore', 'pipe', 'inherit'],
});
let colour = '';
createInterface({ input: watcher.stdout }).on('line', line => {
  colour = line;
});
/** What the workspace shows there. A dialog of the page's may stand before it. */
let shown = RED;

/** Such as the worst answer with the act during which it came. */
interface Measured {
  readonly ms: number;
  readonly during: string;
}
const answers: Measured[] = [];
const pictures: Measured[] = [];
const locks: Measured[] = [];
const returns: Measured[] = [];
/** Pages that hang, or rest since they held up the screen. */
const silent = new Set<Page>();
const start = Date.now();
const end = start + MINUTES * 60_000;
const minutes = setInterval(tellMemory, 60_000);
let falls = 0;
let rests = 0;
let lost = 0;
let memoryBefore = 0;
tellMemory();
while (Date.now() < end) {
  const own = await workspace();
  await own.run(`sheet = document.body.appendChild(document.createElement('div'));
    sheet.style = 'position: fixed; inset: 0; z-index: 99; background: ${shown}'`);
  await until(() => colour === shown);
  memoryBefore ||= memoryOf(process.pid, 'Pss_Anon');
  const greedy = await liveWith(own, Math.min(end, Date.now() + LOCK_EVERY_MS));
  if (colour === shown) {
    const during = greedy.title();
    locks.push({ ms: await msUntilSeen(() => program.lockNow()), during });
  } else void program.lockNow();
  await until(() => program.current().access?.state === 'locked');
  await program.unlock(PIN);
}
await workspace();
await wait(GIVEN_BACK_MS);
clearInterval(minutes);
tellMemory();
const memoryAfter = memoryOf(process.pid, 'Pss_Anon');

async function msUntilSeen(change: () => Promise<unknown>): Promise<number> {
  const before = colour;
  return msOf(async () => {
    void change();
    while (colour === before) await wait(1);
  });
}

/** The engine can lose a load together with the site's worker that was to answer it. */
async function showGreedyPage(): Promise<Page> {
  const page = await Promise.race([showOutsidePage('/greedy'), wait(PATIENCE_MS, null)]);
  if (page !== null) {
    page.on('unresponsive', () => silent.add(page));
    return page;
  }
  lost += 1;
  return showGreedyPage();
}

/** The page does what it wants and a hand points, clicks and types in it, until then. */
async function liveWith(own: Page, then: number): Promise<Page> {
  let greedy = await showGreedyPage();
  while (Date.now() < then) {
    const during = greedy.isDestroyed() ? '' : greedy.title();
    answers.push({ ms: await msOf(() => own.run('')), during });
    if (colour === shown) {
      shown = shown === RED ? BLUE : RED;
      const ms = await msUntilSeen(() => own.run(`sheet.style.background = '${shown}'`));
      pictures.push({ ms, during });
    }
    if (greedy.isCrashed() || silent.delete(greedy)) {
      if (greedy.isCrashed()) falls += 1;
      else rests += 1;
      const ms = await msOf(async () => {
        greedy = await showGreedyPage();
        // Until then it is called by its address.
        await until(() => /^\w+$/.test(greedy.title()) || Date.now() > then);
      });
      returns.push({ ms, during });
    }
    const [x, y] = [150 + Math.random() * 400, 150 + Math.random() * 200].map(Math.round);
    const act = Math.random() < 0.1 ? ['click', '1', 'key', 'Escape'] : [];
    execFile('xdotool', ['mousemove', `${x}`, `${y}`, ...act]);
    await own.run(CLOSE_BROWSER);
    await wait(REST_MS);
  }
  return greedy;
}

function tellMemory() {
  const [host] = processesBelow(process.pid, 'window-host/main.py');
  const main = ownMemoryOf(process.pid, 'Pss_Anon');
  const windows = ownMemoryOf(host?.pid ?? 0, 'Pss_Anon');
  const rest = memoryOf(process.pid, 'Pss_Anon') - main - windows;
  console.log(
    `after ${((Date.now() - start) / 60_000).toFixed(0)} minutes: main side ${main.toFixed(0)} MiB, ` +
      `window host ${windows.toFixed(0)}, all others ${rest.toFixed(0)}; ` +
      `${answers.length} answers, ${locks.length} locks, ${falls} falls, ${rests} rests`,
  );
}

function tell(what: string, measured: readonly Measured[]) {
  const all = measured.toSorted((a, b) => a.ms - b.ms);
  const worst = all.slice(-5).map(({ ms, during }) => `${ms.toFixed(0)} (${during.slice(0, 20)})`);
  const times = all.map(({ ms }) => ms);
  const late = times[Math.floor(times.length * 0.99)] ?? 0;
  console.log(
    `${what}: ${median(times).toFixed(0)} ms, 1 of 100 over ${late.toFixed(0)} ms, ` +
      `of ${times.length} the longest ${worst.join(', ')}`,
  );
}
console.log(
  `${MINUTES} minutes with a greedy page from outside, which fell ${falls} times and ` +
    `was left for hanging or resting ${rests} times; ${lost} times it had to be asked for again`,
);
tell('the workspace answers in', answers);
tell('what it draws is on the screen in', pictures);
tell('a lock covers it in', locks);
tell('a page that was lost is there again in', returns);
console.log(
  `memory of the whole program: ${memoryBefore.toFixed(0)} MiB before, ${memoryAfter.toFixed(0)} after`,
);

watcher.kill();
await program.shutdown();
endHost();
await display.stop();
process.exit();
