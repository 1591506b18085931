/*
 * Works the desktop page in a real window by keys, pointer and dialogs, and checks what is seen,
 * what has the focus and what reaches the workspace. Input goes in through `press`, `write` and
 * `xdotool`, and `read` is polled for the outcome. The tests share one window and one workspace
 * and run in order: the search for a text needs the page that the first test opened, and the note
 * 'Not yet' is expected again by a later one. Whoever changes `workspace.state` has to set it back
 * at the end.
 */
import { execFileSync } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { registerDisplayScaleIpc } from '../../src/main/devices/display-scale.ts';
import { createDoNotDisturb } from '../../src/main/devices/notifications/do-not-disturb.ts';
import { registerFileIpc } from '../../src/main/files/file-calls.ts';
import type { Page } from '../../src/platform/pages.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { KELVORA_LOCAL } from '../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';
import { actOn, FORGET, keyboardIn } from './page-acts.ts';
import { workspacePage } from './workspace-page.ts';

/**
 * Raised by the handler below, which counts a lock and does nothing else, so the window stays
 * usable for the tests that follow.
 */
let locks = 0;
const { workspace, site, main, views, desktop, xdotool, ...page } = await workspacePage(3, [
  registerFileIpc,
  createDoNotDisturb().registerDndIpc,
  ground =>
    registerDisplayScaleIpc(ground, {
      ...{ views: { reapplyManagedBrowserBounds() {} }, keepZoom() {} },
    }),
  ({ desktop: { channels } }) => {
    channels.answer(KELVORA_LOCAL.lock, () => {
      locks += 1;
    });
    return { name: 'lock' };
  },
]);
const { press, write, browse } = page;
const run = (script: string) => main().page.run(script);
const read = (expression: string) => main().page.value(expression);
// A click writes its place on the screen into the title, so a test can tell that the page itself
// was hit, and where. The height lets a click anywhere in the box land on the body, and the two
// apples are there for the search.
site.serve(
  '/clicks',
  `<title>0</title><body onclick="document.title = [event.screenX, event.screenY]"
    style="height: 3000px">an apple, and an apple`,
);

/** Of an element, in the middle, on the screen. */
async function pointOf(selector: string): Promise<[x: number, y: number]> {
  // Adds the corner of the window to the middle of the element. With the window at 100, 50 and an
  // element of 40 by 30 at 20, 10, the middle is 40, 25 and the answer 140, 75. This holds at zoom
  // 1 alone, where a pixel of the page is one of the window.
  const { x, y } = main().bounds();
  const at = await read(`(() => {
    const { left, top, width, height } = document.querySelector('${selector}').getBoundingClientRect();
    return [left + width / 2, top + height / 2].map(Math.round);
  })()`);
  const [left, top] = at as [number, number];
  return [x + left, y + top];
}

test('a page from outside follows its box, and goes out of sight below what covers it', async () => {
  await browse('/clicks');
  const outside = await expect
    .poll(() => desktop.pages.all().find(page => page.title() === '0'))
    .toBeTruthy()
    .then(() => desktop.pages.all().find(page => page.title() === '0') as Page);

  // The inside of the outer page and the box meant for it, as two strings. When they agree the Set
  // keeps one of them, which is what the polls wait for.
  const sizes = async () => [
    await outside.value('[innerWidth, innerHeight].join()'),
    await read(`(() => {
      const { width, height } = document.querySelector('.view-box').getBoundingClientRect();
      return [width, height].map(Math.round).join();
    })()`),
  ];
  await expect.poll(async () => [...new Set(await sizes())]).toHaveLength(1);

  // Both sizes are in pixels of the zoomed pages: a box 1000 wide reads 800 at 1.25, and so must
  // the page in it. The round ends at 1 because `pointOf` needs that.
  for (const zoom of [1.25, 1]) {
    main().page.setZoom(zoom);
    await expect.poll(outside.zoom).toBe(zoom);
    await expect.poll(async () => [...new Set(await sizes())]).toHaveLength(1);
  }

  const isClicked = async () => {
    const point = await pointOf('.view-box');
    xdotool('mousemove', ...point, 'click', 1);
    return outside.title() === point.join();
  };
  await expect.poll(isClicked).toBe(true);

  // Moved by its bar, it takes the page along. It no longer fills the desk, so it has a border.
  const besideTabs = async () => {
    // 50 pixels right of the button for a new tab the bar is bare, so a drag there moves the
    // window and presses nothing.
    const [x, y] = await pointOf('.new-tab');
    return [x + 50, y] as const;
  };
  const [x, y] = await besideTabs();
  xdotool('mousemove', x, y, 'mousedown', 1, 'mousemove', x + 30, y + 20);
  xdotool('mousemove', x + 60, y + 90, 'mouseup', 1);
  // The pointer went down by 90, and the border that the window now has adds 1.
  await expect.poll(async () => (await besideTabs())[1]).toBe(y + 91);
  await expect.poll(isClicked).toBe(true);

  // The pointer reaches the box itself only where nothing lies over it.
  const isBare = async () => {
    const [x, y] = await pointOf('.view-box');
    // The step aside and back makes the pointer move even if it was there already, so that
    // `:hover` is worked out anew.
    xdotool('mousemove', x + 5, y, 'mousemove', x, y);
    return read('document.querySelector(".view-box").matches(":hover")');
  };
  expect(await isBare()).toBe(false);
  // The open menu makes the outer page go out of sight, so the pointer reaches the box. Escape
  // closes the menu and brings the page back over it.
  xdotool('mousemove', ...(await pointOf('.workspace button')), 'click', 1);
  await expect.poll(isBare).toBe(true);
  xdotool('key', 'Escape');
  await expect.poll(isBare).toBe(false);
  await press('nav [title=Files]');
  await expect.poll(isBare).toBe(false);
  // The page takes the keyboard along only once it is out of sight.
  await keyboardIn(main());
});

test('the person chooses how large everything is, and goes on from there by the keys and the wheel', async () => {
  await press('.workspace button');
  await press('.workspace [role=group]:nth-child(2) button:nth-child(2)');
  await press('dialog button:nth-child(4)');
  await expect.poll(main().page.zoom).toBe(1.5);
  // The first step goes down from the chosen 1.5. Had the keys begun at 1, it would have ended
  // below 1. Button 5 is the wheel turned down, and ctrl+0 leaves the size at 1 for the tests that
  // follow.
  for (const [act, size] of [
    [['key', 'ctrl+minus'], 1.25],
    [['keydown', 'ctrl', 'click', 5, 'keyup', 'ctrl'], 1.1],
    [['key', 'ctrl+0'], 1],
  ] as const) {
    xdotool(...act);
    await expect.poll(main().page.zoom).toBe(size);
  }
});

test('whoever is asked something can lock where they always do, without an answer', async () => {
  await press('.workspace button');
  await press('.workspace [role=group]:nth-child(2) button:nth-child(2)');
  await expect.poll(() => read('document.querySelector("dialog[open]") !== null')).toBe(true);
  // Otherwise this button opens the menu. While the question stands open, a click on the same spot
  // has to lock at once, and Escape afterwards takes the question away unanswered.
  xdotool('mousemove', ...(await pointOf('.workspace button')), 'click', 1);
  await expect.poll(() => locks).toBe(1);
  xdotool('key', 'Escape');
  await expect.poll(() => read('document.querySelector("dialog")')).toBeNull();
});

test('the menu shows whether the person wants quiet', async () => {
  const quiet = '.workspace [role=group]:nth-child(2) button:nth-child(3)';
  // The menu is opened a second time to read the tick, and closed again for the next round. The
  // second round turns quiet off, so it is left as it was found.
  for (const isOn of [true, false]) {
    await press('.workspace button');
    await press(quiet);
    await press('.workspace button');
    await expect
      .poll(() => read(`document.querySelector('${quiet}').innerText.includes('✓')`))
      .toBe(isOn);
    await press('.workspace button');
  }
});

test('who looks for a text in a page goes from place to place by the keyboard alone', async () => {
  await press('nav [title=Browser]');
  // Whoever comes back to the browser is in its page.
  const outside = desktop.pages.all().at(-1);
  await expect.poll(() => outside?.value('document.hasFocus()')).toBe(true);
  // Else the engine begins where an earlier test clicked.
  await outside?.run('getSelection().removeAllRanges()');
  xdotool('key', 'ctrl+f');
  // Typing must wait until the field has the focus, or the first letters would go to the page.
  await expect
    .poll(() => read('document.hasFocus() && document.activeElement.matches("[maxlength]")'))
    .toBe(true);
  xdotool('type', 'apple');
  const count = () => read('document.querySelector(".browser output")?.textContent');
  await expect.poll(count).toMatch(/1.*of.*2/);
  xdotool('key', 'Return');
  await expect.poll(count).toMatch(/2.*of.*2/);
  xdotool('key', 'Escape');
  // The element is gone, so `?.` gives undefined in the page, which has to come over as null for
  // this check.
  await expect.poll(count).toBeNull();
});

test('what a page from outside downloads becomes a file of the workspace', async () => {
  const outside = desktop.pages.all().at(-1);
  const length = 1_500_000;
  await outside?.run(`location = '/file?length=${length}&name=report.txt'`);
  const sizes = () => [...workspace.files.values()].map(file => file.length);
  await expect.poll(sizes).toContain(length);
  await press('nav [title=Files]');
  const names = 'document.querySelector(".desk-window.files")?.innerText';
  await expect.poll(() => read(names)).toContain('report.txt');
});

test('a copy of a file is saved where the person says, and the page leads on to it', async () => {
  const folder = await temporaryFolder();
  // The fill is repeated until five million bytes are full. The page makes the same content
  // itself: 500,000 times 11 characters are 5,500,000, cut to the same length, so the long text
  // need not travel in the script.
  const content = Buffer.alloc(5_000_000, 'a document ');
  await run(`kelvora.saveFile('report.pdf', new TextEncoder().encode(
    'a document '.repeat(500_000).slice(0, ${content.length})))`);
  const row = '.files .rows li:last-child';
  await expect
    .poll(() => read(`document.querySelector('${row}')?.innerText`))
    .toMatch('report.pdf');
  await press(`${row} .plain`);
  await press('.file-viewer .link + .link');
  // The dialog is a window of its own. Keys sent before it is active would end up in the desktop
  // page.
  await expect.poll(() => xdotool('getactivewindow', 'getwindowname')).toMatch('Save As');
  // ctrl+a selects the suggested name, so the typed path replaces it.
  xdotool('key', 'ctrl+a', 'type', join(folder, 'copy.pdf'));
  xdotool('key', 'Return');
  await expect
    .poll(() => read(`document.querySelector('.files .standing')?.innerText.split('\\n')`))
    .toEqual([expect.stringContaining('copy.pdf'), 'Open', 'Show in folder', 'Copy path', 'Close']);
  expect(content.equals(await readFile(join(folder, 'copy.pdf')))).toBe(true);
  // The copy stands alone in the folder, so no half-written file was left beside it.
  expect(await readdir(folder)).toEqual(['copy.pdf']);
  await press('.file-viewer .turns');
});

test('a note stays in the workspace without a question, and is there again', async () => {
  const answers: unknown[] = [];
  desktop.channels.on('work-guard:result', (_, ...answer) => answers.push(answer));
  await press('nav [title=Notes]');

  await write('.note textarea', 'Not yet');
  main().page.send('work-guard:check', 'quit', 'interactive');
  // The answer is true although nobody pressed anything, so a note written a moment ago does not
  // hold up quitting.
  await expect.poll(() => answers).toEqual([['quit', true]]);
  // A new page has nothing of its own.
  await run(`window.isOld = true; ${FORGET}`);
  main().page.reload();
  // As long as the old page answers, this gives true and not the text, so the poll cannot be
  // content with the page before the reload.
  const text = 'window.isOld || document.querySelector(".note textarea")?.value';
  await expect.poll(() => read(text)).toBe('Not yet');
});

test('who chooses from a menu while they write goes on writing', async () => {
  // The focus goes to the note and then to the button, the way of somebody who turns from their
  // text to the menu. Afterwards it has to be back at the note.
  await run(`for (const wanted of ['.note textarea', '.menu.workspace button'])
    document.querySelector(wanted).focus()`);
  await press('.menu.workspace button');
  await press('.menu.workspace [role=group]:nth-child(2) button:nth-child(3)');
  expect(await read('document.activeElement.matches(".note textarea")')).toBe(true);
});

test('what was on its way when the page went is told by the next one', async () => {
  await browse('/titles');
  const outside = () => desktop.pages.all().find(page => page.url().endsWith('/titles'));
  await expect.poll(outside).toBeTruthy();
  await outside()?.run("location = '/endless-file'");
  workspace.state.takesNoFiles = true;
  await run("kelvora.saveFile('Film.mkv', new ArrayBuffer(9))");
  const rows = () => read('document.querySelector(".files")?.innerText');
  // One download and one file being added make two. Both must be under way before the page goes,
  // or the next one would have nothing to tell.
  await expect.poll(workspace.underWay).toBe(2);
  await run(FORGET);
  // The new page has to tell of the unfinished file while this is set. The note is asked for only
  // after it is set back.
  workspace.state.isAway = true;
  // As before every new page.
  views().closeViews?.();
  await main().page.load(`${LOCAL_ORIGIN}/desktop`);
  // It waits beside what the person goes on with, until they want to see it.
  await press('.notice button');
  await expect.poll(rows).toMatch(/Film.mkv.*\s+Adding is not complete/);
  workspace.state.isAway = false;
  await expect.poll(() => read('document.querySelector(".note textarea")?.value')).toBe('Not yet');
  expect(await read('document.querySelector("nav [aria-current=true]").title')).toBe('Files');
  // A download goes on, and the new page follows it.
  await expect.poll(rows).toMatch(/endless-file.*\s+.*of.*1 MB/);
  await press('.files .rows li:nth-child(2) .plain');
  await expect.poll(workspace.underWay).toBe(1);
  await press('.files .rows li .plain');
  // The two presses bring the count from 2 to 1 to 0, so nothing runs on into the next test.
  await expect.poll(workspace.underWay).toBe(0);
  workspace.state.takesNoFiles = false;
});

test('who presses Enter twice presses nothing behind the question', async () => {
  workspace.state.takesNoFiles = true;
  // A file that the workspace does not take stays unfinished, and that is the reason for a
  // question on closing.
  await run("kelvora.saveFile('Film.mkv', new ArrayBuffer(9))");
  await press('nav [title=Files]');
  await keyboardIn(main());
  // Without a declaration `presses` and `behind` become globals of the page, where the later reads
  // find them.
  await run(`presses = 0;
    behind = document.querySelector('nav [title=Files]');
    behind.addEventListener('click', () => { presses += 1; });
    behind.focus()`);
  main().page.send('work-guard:check', 'close', 'interactive');
  await expect.poll(() => read('document.activeElement.closest("dialog") !== null')).toBe(true);
  // The first Return answers the question. The second comes while the focus goes back to the
  // button behind, and must not press it.
  xdotool('key', 'Return', 'Return');
  await expect.poll(() => read('document.activeElement === behind')).toBe(true);
  expect(await read('presses')).toBe(0);
  // Shows that the button does count a press by Return. Without this, the 0 before would prove
  // nothing.
  const pressAgain = () => {
    xdotool('key', 'Return');
    return read('presses');
  };
  await expect.poll(pressAgain, { interval: 200 }).toBeGreaterThan(0);
  workspace.state.takesNoFiles = false;
});

test('on paper a text stands alone', async () => {
  await main().page.load(`${LOCAL_ORIGIN}/desktop`);
  await press('nav [title=Notes]');
  await write('.note textarea', 'Only this');
  await actOn(main().page, '.note textarea', 'found.focus();');
  await press('.text-acts > button');
  const isPrint = '({ textContent }) => textContent === "Print"';
  await actOn(
    main().page,
    '.text-acts .entries',
    `[...found.querySelectorAll("button")].find(${isPrint}).click()`,
  );
  // With backgrounds switched on, a colour that the page left on the sheet would show up in the
  // point examined below.
  const paper = await main().page.printToPdf({ backgrounds: true });
  const words = execFileSync('pdftotext', ['-', '-'], { input: paper, encoding: 'utf8' });
  expect(words.trim()).toBe('Only this');
  // Nobody wants the page's own colour on their paper.
  const oneBelow = ['-r', '20', '-x', '80', '-y', '120', '-W', '1', '-H', '1', '-singlefile', '-'];
  // At 20 points to the inch, 80 and 120 lie 4 inches across and 6 inches down, below the one line
  // of text. The picture is a header and then one point of three bytes, so the last three are its
  // red, green and blue.
  const point = execFileSync('pdftoppm', oneBelow, { input: paper }).subarray(-3);
  expect([...point]).toEqual([255, 255, 255]);
});

test('whoever leaves a menu by Escape writes on where they were', async () => {
  await press('nav [title=Notes]');
  await press('.notes-room .primary');
  await press('.workspace button');
  xdotool('key', 'Escape');
  // Typed right after Escape without a wait, so the focus must be back in the text by the time
  // these keys arrive.
  xdotool('type', 'two words');
  await expect.poll(() => read('document.activeElement.value')).toBe('two words');
});

test('a room goes on as it was when another one closes', async () => {
  await press('nav [title=Files]');
  await actOn(main().page, '.files-room', 'window.room = found;');
  await press('.notes .bar > [title=Close]');
  await expect.poll(() => read('document.querySelector(".desk-window.notes")')).toBeNull();
  // The element kept before the other room closed is still in the page, so the room was not built
  // anew and keeps what it held.
  expect(await read('room.isConnected')).toBe(true);
});
