/*
 * Lets one page ask for too much of everything, such as memory, tips, dialogs, history,
 * connections and files, and checks that it is held back or ended while the workspace's page and
 * others go on. Before each test that page is opened anew as `greedy`. The pointer and keys are
 * moved by xdotool, and the effects are read from page titles, the count of windows and /proc. All
 * tests share one host, so those that open a dialog or a list wait until a single window is left
 * before they end.
 */
import { readFileSync } from 'node:fs';
import { beforeEach, expect, test } from 'vitest';
import type { Page } from '../../src/platform/pages.ts';
import { processesBelow } from '../support/processes.ts';
import { MAX_EXTERNAL, memoryLimits } from './memory-limits.ts';
import { askingWordOf } from './page-acts.ts';
import { realViews } from './real-views.ts';
import { watchPoint } from './watched-point.ts';

const { site, open, ask, main, views, windowSizes, xdotool } = await realViews();
let greedy: Page;
beforeEach(async () => {
  site.serve('/greedy', '<title>greedy</title><body style="margin: 0; height: 100vh">');
  greedy = await open('greedy', site.url('/greedy'));
});

/** Does it in the view again and again, for the first time may pass unnoticed. */
function pointing(look: () => unknown, ...press: readonly (string | number)[]) {
  const { x, y } = main().bounds();
  // Moves the pointer by a pixel each time, since a pointer that stays in place causes no event in
  // the page. The ninth step goes back to the start.
  let step = 0;
  const again = () => {
    step += 1;
    // `press` goes on in the same xdotool command, so a click lands where the pointer has just
    // come to.
    xdotool('mousemove', x + 150 + (step % 9), y + 150, ...press);
    return look();
  };
  // The look comes right after the pointer's act, so what takes longer to show is seen at the next
  // try, two seconds later.
  return expect.poll(again, { interval: 2000 });
}

function hostMegabytes(): number {
  const [host] = processesBelow(process.pid, 'window-host/main.py');
  const status = readFileSync(`/proc/${host?.pid}/status`, 'utf8');
  // The system gives kilobytes, so 250000 becomes 250. Without a match this is NaN, which passes
  // no comparison.
  return Number(/VmRSS:\s+(\d+)/.exec(status)?.[1]) / 1000;
}

/** What the thread that shows all windows has worked, in the system's own measure. */
function hostWork(): number {
  const [host] = processesBelow(process.pid, 'window-host/main.py');
  // The first thread of a process bears the number of the process itself.
  const stat = readFileSync(`/proc/${host?.pid}/task/${host?.pid}/stat`, 'utf8');
  // The name in parentheses may hold spaces, so counting starts at the last `)`. With that as item
  // 0, items 12 and 13 are the times spent in the program and in the system.
  const [inProgram, inSystem] = stat.slice(stat.lastIndexOf(')')).split(' ').slice(12);
  return Number(inProgram) + Number(inSystem);
}

// First, as long as no other page has left anything.
test('what a page had the program hold for it is given back when it goes', async () => {
  const before = hostMegabytes();
  // Each takes its time while others work on the computer too, so these are no more than tell.
  await greedy.run(`setTimeout(() => {
    held = Array.from({ length: 500 }, () => new Blob([new Uint8Array(2.5e5)]));
  })`);
  // The 500 blobs of 250,000 bytes make 125 megabytes, so a rise of 100 shows that the host holds
  // them and not the page's own process.
  await expect.poll(hostMegabytes).toBeGreaterThan(before + 100);
  await ask('destroy', 'greedy');
  await expect.poll(hostMegabytes).toBeLessThan(before + 50);
});

test('of an endless tip no more is shown than a person reads', async () => {
  await greedy.run(`document.body.title = 'word '.repeat(8e5)`);
  // The second window is the tip, beside the workspace's own.
  await pointing(() => windowSizes().length).toBe(2);
  for (const [, height] of windowSizes()) expect(height).toBeLessThan(700);
  // Takes the pointer off the view, so that the tip closes and the next test starts with one
  // window again.
  xdotool('mousemove', 0, 0);
  await expect.poll(() => windowSizes().length).toBe(1);
});

test.each([100, 1e5])(
  'a list with a line of %s letters covers no more than the screen',
  async letters => {
    await greedy.run(`presses = 0;
    onmousedown = () => { presses += 1; };
    document.body.innerHTML = '<select style="width: 100%; font-size: 300px"><option>' +
      'w'.repeat(${letters})`);
    // A newer engine would end by the longer one, which opens nowhere there.
    const hasOpened = async () =>
      windowSizes().length === 2 || (letters > 100 && Number(await greedy.value('presses')) > 4);
    // The pause after the click gives the list time to open before the windows are counted. With
    // 100 letters it has to open; with 100,000 five presses without a list will do as well.
    await pointing(hasOpened, 'click', 1, 'sleep', 1).toBe(true);
    // The answer is width and height, of which only the first is needed. Were it missing, the 0
    // would fail every window.
    const [screen] = xdotool('getdisplaygeometry').split(' ').map(Number);
    for (const [width] of windowSizes()) expect(width).toBeLessThanOrEqual(screen ?? 0);
    xdotool('key', 'Escape');
    await expect.poll(() => windowSizes().length).toBe(1);
    expect(await main().page.value('1 + 1')).toBe(2);
  },
);

test('a page with an endless tip holds up nothing at every move of the pointer', async () => {
  await greedy.run(`document.body.title = 'word '.repeat(8e5)`);
  // The title is read back in the page: of the 4,000,000 letters set, fewer than 2000 may be left
  // there, so a move of the pointer has no more than that to pass on.
  await pointing(() => greedy.value('document.body.title.length')).toBeLessThan(2000);
});

test('a page that puts an endless tip under the pointer again and again is ended', async () => {
  // The counter in front makes each tip differ from the one before, so that none of these 500,000
  // letters can be skipped as already known.
  await greedy.run(`let turn = 0;
    onmousemove = () => { document.body.title = (turn += 1) + 'word '.repeat(1e5); }`);
  // Each try moves the pointer three times, with a pause in between, and so sets three new tips.
  await pointing(
    () => greedy.isCrashed(),
    'mousemove_relative',
    1,
    1,
    'sleep',
    0.1,
    'mousemove_relative',
    1,
    1,
  ).toBe(true);
});

test('a page that asks by itself gets no further than with its own alert', async () => {
  const word = await askingWordOf(greedy);
  // `loadend` comes after success and failure alike, so the title is set either way. The address
  // has 1,400,000 letters after its start.
  await greedy.run(`const asked = new XMLHttpRequest();
    asked.onloadend = () => { document.title = 'heard ' + asked.status; };
    asked.open('GET', '${word}/two/' + 'word%20'.repeat(2e5));
    asked.send()`);
  // A status of 0 means that the request ended without any answer.
  await expect.poll(() => greedy.title()).toBe('heard 0');
});

// Written down, endless ones would hold up the lock that closes the page.
test.each([
  { addresses: 'short', words: 1, comesBack: true },
  { addresses: 'endless', words: 1e5, comesBack: false },
])('a page that went by $addresses addresses comes back with its way: $comesBack', async way => {
  const url = `${site.url('/greedy')}?last`;
  // The way in question lies in the middle of the history, and the last address is the same short
  // one in both cases. So only the entry before it, of 7 or 700,000 letters, can make the
  // difference.
  await greedy.run(`history.pushState(0, '', '?' + 'word%20'.repeat(${way.words}));
    history.pushState(0, '', '?last')`);
  await expect.poll(() => greedy.url()).toBe(url);
  views().closeViews?.();
  // Being able to go back shows that the history was restored; otherwise the view has opened with
  // nothing but its address.
  expect((await open('greedy', url)).canGoBack()).toBe(way.comesBack);
});

test('what a page keeps without an end in its history holds up no lock', async () => {
  const url = `${site.url('/greedy')}?last`;
  // An answer from the workspace's page means that the host has got through what came before, so
  // that earlier work does not count in the measure.
  await main().page.run('');
  const before = hostWork();
  // 25 states of 1,000,000 letters each, followed by a small one whose address tells that all have
  // arrived.
  await greedy.run(`const state = 'word '.repeat(2e5);
    for (let n = 0; n < 25; n += 1) history.pushState(state + n, '', '?' + n);
    history.pushState(0, '', '?last')`);
  await expect.poll(() => greedy.url(), { timeout: 30_000 }).toBe(url);
  // Splits the work in two: up to here the host took the states in, from here on it closes the
  // views. If the first part took 40 units, the second has to stay below 20.
  const taken = hostWork();
  views().closeViews?.();
  await main().page.run('');
  // To write it takes longer than to take it from the page.
  expect(hostWork() - taken).toBeLessThan((taken - before) / 2);
  expect((await open('greedy', url)).canGoBack()).toBe(false);
});

test.each([
  ['calls', `fetch(address, { mode: 'no-cors' }).catch(() => {})`],
  // The engine lets these wait in one line with the pages that somebody opens.
  [
    'styles',
    `document.body.insertAdjacentHTML('beforeend', '<link rel="stylesheet" href="' + address + '">')`,
  ],
])('a page that holds all connections by %s keeps no other from loading', async (_, hold) => {
  // The page's script puts a name of its own where HOST stood: 1500 requests go to `held0` up to
  // `held249`, six to each, and the number at the end makes every address differ.
  const [before, after] = site.url('/silent?held=', 'HOST.example.com').split('HOST');
  // Requests from earlier tests stay in the list, so only those after this point are counted.
  const known = site.visits.length;
  // Not all within the time that a page has to answer: a busy computer needs longer.
  await greedy.run(`setTimeout(() => {
    for (let n = 0; n < 1500; n += 1) {
      const address = '${before}held' + n % 250 + '${after}' + n;
      ${hold};
    }
  })`);
  const held = () => site.visits.slice(known).filter(visit => visit.includes('?held=')).length;
  await expect.poll(held).toBeGreaterThan(150);
  const other = await open('other', site.url('/other', 'other.example.com'));
  await expect.poll(() => other.title()).toBe('/other');
});

test('a page whose pictures take seconds rests, and holds up no other', async () => {
  const { x, y } = main().bounds();
  // This point lies outside the view of 700 by 500 opened below, so it shows the workspace's own
  // page.
  const seen = watchPoint(x + 750, y + 550);
  const bounds = { x: 0, y: 0, width: 700, height: 500 };
  const layers = await open('layers', site.url('/layers'), { bounds });
  // Goes on only when the page has been reported as not answering, as the turns below would prove
  // nothing beside a page that still keeps up.
  await new Promise<void>(resolve => layers.on('unresponsive', resolve));
  // As below a menu of the workspace's.
  for (const isVisible of [false, true]) await ask('setVisible', 'layers', isVisible);
  // The colours alternate, so each turn has to wait for a new picture on the screen; with one
  // colour the first would do for all.
  for (let turn = 0; turn < 50; turn += 1) {
    const colour = turn % 2 === 0 ? '#0000ff' : '#00ff00';
    await main().page.run(`document.body.style.background = '${colour}'`);
    await expect.poll(() => seen.at(-1), { interval: 10 }).toBe(colour);
  }
  expect(layers.isCrashed()).toBe(false);
  // Whoever sends it elsewhere need not wait for it.
  await ask('navigate', 'layers', site.url('/after'));
  await expect.poll(() => layers.title()).toBe('/after');
});

test('a page can leave so many answers unread and no more', () => {
  // Each is an open file, in memory that counts as nobody's: to fill it would take gigabytes here.
  const mostFiles = processesBelow(process.pid, 'QtWebEngineProcess').map(({ pid }) =>
    Number(/open files +(\d+)/.exec(readFileSync(`/proc/${pid}/limits`, 'utf8'))?.[1]),
  );
  // Without any process the least is Infinity, and a limit that is no number gives NaN. Both fail
  // here.
  expect(Math.min(...mostFiles)).toBeLessThanOrEqual(2048);
});

test('the frames of a page and its PDF viewer have no more memory than the page', async () => {
  await greedy.run(
    `document.body.innerHTML = '<iframe src="/own-process"></iframe><iframe src="/paper.pdf">'`,
  );
  // The two pages have a process each. The PDF viewer has one for its buttons and one for the file.
  await expect.poll(() => memoryLimits().length).toBeGreaterThanOrEqual(4);
  // Only the workspace's own page may use more memory.
  const withMore = () => memoryLimits().filter(limit => limit > MAX_EXTERNAL);
  await expect.poll(withMore).toHaveLength(1);
});

test('a page names any number of kinds of files, and the dialog shows the first', async () => {
  const before = hostMegabytes();
  await greedy.run(`const wanted = Object.assign(document.createElement('input'), {
      type: 'file', accept: Array.from({ length: 4e5 }, (_, n) => '.kind' + n).join(),
    });
    onclick = () => wanted.click()`);
  await pointing(() => windowSizes().length, 'click', 1).toBe(2);
  // Taken while the dialog is still open, so it includes what the 400,000 kinds cost the host.
  expect(hostMegabytes() - before).toBeLessThan(250);
  // The other pages go on meanwhile.
  for (let times = 0; times < 100; times += 1) await main().page.run('');
  xdotool('key', 'Escape');
  await expect.poll(() => windowSizes().length).toBe(1);
});

test.each(['color', 'file'])('a page that asks for a %s holds up nothing beside it', async type => {
  // `wanted.click()` sends a click that rises to this same handler, where the check of the target
  // stops it. A press on the field itself opens the dialog without help.
  await greedy.run(`const wanted = Object.assign(document.createElement('input'), { type: '${type}' });
    document.body.append(wanted);
    onclick = ({ target }) => target === wanted || wanted.click()`);
  await main().page.run('presses = 0; onclick = () => { presses += 1; }');
  await pointing(() => windowSizes().length, 'click', 1).toBe(2);
  const { x, y, width } = main().bounds();
  // Ten pixels from the upper right corner of the workspace's page. The press has to arrive there
  // while the dialog of the other page is open.
  xdotool('mousemove', x + width - 10, y + 10, 'click', 1);
  await expect.poll(() => main().page.value('presses'), { timeout: 10_000 }).toBe(1);
  // The dialog is not closed by hand here: it has to go together with its page.
  await ask('destroy', 'greedy');
  await expect.poll(() => windowSizes().length).toBe(1);
});

test('a page that asks for colours without an end gets one dialog, or is ended', async () => {
  // A single press asks 600 times. `allowed` counts how often the engine still took the page as
  // pressed by a person, so 1 means that the first request used the press up.
  await greedy.run(`const ask = () =>
      Object.assign(document.createElement('input'), { type: 'color' }).click();
    onclick = () => {
      let allowed = 0;
      for (let n = 0; n < 600; n += 1) {
        if (navigator.userActivation.isActive) allowed += 1;
        ask();
      }
      document.title = 'allowed ' + allowed;
    }`);
  // A newer engine itself lets a page ask but once for each press.
  const isHeldBack = () => greedy.title() === 'allowed 1' && windowSizes().length === 2;
  // Either way out will do: the page has fallen, or it was let through once and has one dialog
  // beside the workspace's window.
  await pointing(() => greedy.isCrashed() || isHeldBack(), 'click', 1).toBe(true);
  expect(await main().page.value('1 + 1')).toBe(2);
  xdotool('key', 'Escape');
  await expect.poll(() => windowSizes().length).toBe(1);
  // Has to work for both outcomes, so a fallen page must come back to life by it.
  await ask('navigate', 'greedy', site.url('/after'));
  await expect.poll(() => greedy.title()).toBe('/after');
});

test.each([
  ['color', 'goes elsewhere', (page: Page) => page.run(`location = '/after'`)],
  [
    'color',
    'asks to stay',
    (page: Page) =>
      page.run(`onbeforeunload = event => event.preventDefault(); location = '/after'`),
  ],
  ['color', 'falls', (page: Page) => page.endProcess()],
  ['file', 'goes elsewhere', (page: Page) => page.run(`location = '/after'`)],
  ['file', 'falls', (page: Page) => page.endProcess()],
])('the dialog for a %s goes with a page that %s', async (type, _, end) => {
  await greedy.run(`const wanted = Object.assign(document.createElement('input'), { type: '${type}' });
    onclick = () => wanted.click()`);
  await pointing(() => windowSizes().length, 'click', 1).toBe(2);
  // Nobody closes the dialog: only what happens to the page may bring the count back to one. The
  // page that asks to stay is held to that too.
  end(greedy);
  await expect.poll(() => windowSizes().length).toBe(1);
  expect(await main().page.value('1 + 1')).toBe(2);
});

test('a file may come whose frame is gone by then', async () => {
  const ends: string[] = [];
  // Notes each file as its name and its end, such as `orphan.txt completed`.
  greedy.session.on('download', (_, file) => {
    file.on('done', how => ends.push(`${file.suggestedName} ${how}`));
  });
  const orphan = async () => {
    // The outer braces keep the names inside the block, so the script can run in the same page
    // again. The frame goes in the same run in which its link was clicked.
    await greedy.run(`{
      const frame = document.body.appendChild(document.createElement('iframe'));
      const file = frame.contentDocument.createElement('a');
      file.href = '/file';
      file.download = 'orphan.txt';
      frame.contentDocument.body.append(file);
      file.click();
      frame.remove();
    }`);
    return ends;
  };
  // The engine may lose the first with its frame.
  await expect.poll(orphan, { interval: 500 }).toContain('orphan.txt completed');
  expect(await main().page.value('1 + 1')).toBe(2);
});

test('no page fills the workspace with files that nobody has asked for', async () => {
  let files = 0;
  greedy.session.on('download', () => {
    files += 1;
  });
  // One file every 120 milliseconds is about eight a second and so under the engine's own bound.
  // Of the 60, fewer than 40 may arrive, which therefore has to be the program's doing.
  await greedy.run(`const file = Object.assign(document.createElement('a'), {
      href: URL.createObjectURL(new Blob(['text'])), download: 'file.txt',
    });
    let left = 60;
    // The engine itself lets no more than ten a second begin.
    const more = setInterval(() => {
      file.click();
      if ((left -= 1) > 0) return;
      clearInterval(more);
      document.title = 'done';
    }, 120)`);
  await expect.poll(() => greedy.title()).toBe('done');
  // Guards the other side: a page that gets no file at all would pass the upper bound too.
  expect(files).toBeGreaterThan(0);
  expect(files).toBeLessThan(40);
});

/** Far more than the engine gets done meanwhile. */
const FLOOD = `const frames = Array.from({ length: 50 }, () =>
    document.body.appendChild(document.createElement('iframe')));
  let turn = 0;
  const flood = setInterval(() => {
    for (const frame of frames) frame.src = 'about:blank?' + (turn += 1);
  });`;

test('a page that floods the engine for a moment lives on', async () => {
  // Both parts are one script, so the timer can reach `flood` and stop it after 400 milliseconds.
  await greedy.run(`${FLOOD}
    setTimeout(() => { clearInterval(flood); document.title = 'calm'; }, 400)`);
  await expect.poll(() => greedy.title()).toBe('calm');
  expect(await greedy.value('1 + 1')).toBe(2);
  expect(greedy.isCrashed()).toBe(false);
});

test('a page that goes on flooding the engine holds up nobody, and can load again', async () => {
  await greedy.run(FLOOD);
  // A newer engine keeps up with it; else the page falls.
  const end = Date.now() + 50_000;
  // Ends with the fall of the page or after 50 seconds, whichever comes first, so the test goes on
  // with an engine that keeps up.
  await expect.poll(() => greedy.isCrashed() || Date.now() > end).toBe(true);
  expect(await main().page.value('1 + 1')).toBe(2);
  if (greedy.isCrashed()) {
    // A fallen page has nothing to print, and the caller has to get an error instead of waiting
    // for an answer.
    await expect(greedy.printToPdf()).rejects.toMatchObject({ code: 'failed' });
  }
  // Loads in the same view, whether the page fell or not. Being visible and giving a PDF show that
  // it is whole again, not merely that it has a title.
  await ask('navigate', 'greedy', site.url('/after'));
  await expect.poll(() => greedy.title()).toBe('/after');
  expect(await greedy.value('document.visibilityState')).toBe('visible');
  expect((await greedy.printToPdf()).length).toBeGreaterThan(0);
});

test('a page has so much memory and no more, from its first script on after every fall', async () => {
  // Never written to, it takes none of the computer's.
  site.serve(
    '/endless',
    `<script>
      const held = [];
      try {
        while (held.length < 100) held.push(new ArrayBuffer(2 ** 29));
      } catch {}
      document.title = held.length + ' at ' + Date.now();
    </script><img src="/silent">`,
  );
  for (let fall = 0; fall < 5; fall += 1) {
    // The script puts the time in its title, so a title left from the round before cannot be taken
    // for a new one.
    const before = greedy.title();
    // Not waited for, because the process is ended below while the load may still be going on; its
    // failure is expected.
    greedy.load(site.url('/endless')).catch(() => {});
    // Gives `false` until the title changes, which matches nothing. The single digit allows at
    // most nine buffers of half a gibibyte, where 100 were asked for.
    await expect.poll(() => greedy.title() !== before && greedy.title()).toMatch(/^\d at /);
    greedy.endProcess();
    await expect.poll(() => greedy.isCrashed()).toBe(true);
  }
});
