/*
 * Prints web pages, PDF files and forms on a running desktop, and judges the outcome by what is on
 * the paper: sizes of sheets, words, or the colour in the middle. `printToPdf` hands back bytes
 * without asking, while `print` opens a dialog that is answered with keys and writes `print.pdf`
 * into a temporary home folder. The tests share the desktop and that folder, and the file is
 * removed after each test, so that its name is free for the next dialog. Dialogs are counted over
 * the whole screen, so none may stay open. The last test ends the desktop and has to remain the
 * last.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { textDocument } from '../../programs/pages/app/paper/text-document.ts';
import type { PdfOptions } from '../../src/platform/pages.ts';
import { safely } from '../../src/shared/guarded.ts';
import { processesBelow, signalAll } from '../support/processes.ts';
import { endlessSheet } from './endless-sheet.ts';
import { NO_WORDS } from './no-words.ts';
import { portOf } from './port-of.ts';
import { playedHost, realDesktop } from './real-desktop.ts';
import { redForm } from './red-form.ts';
import { watchPoint } from './watched-point.ts';

const home = mkdtempSync(join(tmpdir(), 'home-'));
// Has to come before `realDesktop()`, so that the processes started there inherit this folder.
// With another home, the printed file would not land where the tests look for it.
vi.stubEnv('HOME', home);
afterAll(() => rmSync(home, { recursive: true, force: true }));
/** Without a printer the dialog offers it, and asks about one that is there. */
const file = join(home, 'print.pdf');
afterEach(() => rmSync(file, { force: true }));
const { desktop, xdotool, end } = realDesktop();
/**
 * The break after each paragraph makes three sheets, one word on each. The last break adds no
 * empty sheet, as the first of the cases below shows.
 */
const html = (style: string) =>
  `data:text/html,<style>${style} p { break-after: page }</style><p>One<p>Two<p>Three`;

/**
 * Each call makes a window of its own, so a test can use several pages side by side.
 */
async function shown(style = '') {
  const { page } = desktop.windows.create({ width: 500, height: 400 });
  await page.load(html(style));
  return page;
}

/** Of each page: width and height in points. */
function sheets(pdf: Uint8Array) {
  // In latin1 each byte becomes one character, so the binary parts of the file do no harm to the
  // search.
  const boxes = Buffer.from(pdf)
    .toString('latin1')
    .matchAll(/\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/g);
  // The whole match is dropped and the two sizes are rounded, so a box of 594.96 by 841.92 becomes
  // [595, 842].
  return [...boxes].map(([, ...size]) => size.map(Number).map(Math.round));
}

/**
 * In points, 72 to the inch, and upright.
 */
const A4 = [595, 842];
/**
 * 5 by 6 inches are 360 by 432 points. The style counts only with `ownSize`; without it the sheet
 * stays A4.
 */
const OWN = '@page { size: 5in 6in }';
/**
 * Each row has the style, the options and the expected sheets. Letter is 612 by 792 points, which
 * `landscape` turns into 792 by 612. A size in numbers is in inches: 4 by 3 gives 288 by 216,
 * twice for the pages 1 and 3.
 */
const cases: readonly [string, PdfOptions, number[][]][] = [
  ['', {}, [A4, A4, A4]],
  ['', { size: 'Letter', landscape: true, ranges: '2' }, [[792, 612]]],
  [
    '',
    { size: { width: 4, height: 3 }, ranges: '1, 3' },
    [
      [288, 216],
      [288, 216],
    ],
  ],
  [OWN, { ranges: '1' }, [A4]],
  [OWN, { ownSize: true, ranges: '1' }, [[360, 432]]],
];
test.each(cases)(
  'with the style "%s" and %o a PDF file has the pages %o',
  async (style, options, expected) => {
    const page = await shown(style);
    expect(sheets(await page.printToPdf(options))).toEqual(expected);
    // Whatever style printing may need for the paper must not stay behind in the page.
    expect(await page.value('document.adoptedStyleSheets.length')).toBe(0);
  },
);

// The texts run from right to left, so what comes later in the string stands further left, though
// the numbers and Latin words in it are read the other way. The words go into a regular
// expression, hence the escaped brackets.
test.each([
  ['עריכה (Word) 350 ₪', '350', 'Word'],
  ['من (18:30 - 21:00)', '21:00', '18:30'],
  ['נשיא: Herzl (1860-1904), עוד', 'Herzl', '\\(1860-1904\\)'],
])('on paper %j has %s at the left of %s', async (text, left, right) => {
  const page = await shown();
  await page.run(`document.body.innerHTML = ${JSON.stringify(textDocument(text))}`);
  const input = Buffer.from(await page.printToPdf());
  const boxes = execFileSync('pdftotext', ['-bbox', '-', '-'], { input, encoding: 'utf8' });
  // The dot matches no line break, so the `xMin` has to stand on the same line as the word. A word
  // that isn't found gives NaN, which is less than nothing and fails the test.
  const leftOf = (word: string) => Number(RegExp(`xMin="([\\d.]+)".*${word}`).exec(boxes)?.[1]);
  expect(leftOf(left)).toBeLessThan(leftOf(right));
});

test('a large file comes whole', async () => {
  const page = await shown();
  // Noise, which nothing makes smaller.
  await page.run(`{
    const canvas = document.createElement('canvas');
    canvas.width = canvas.height = 1200;
    const points = new ImageData(1200, 1200);
    for (let at = 0; at < points.data.length; at += 1) points.data[at] = Math.random() * 256;
    canvas.getContext('2d').putImageData(points, 0, 0);
    document.body.replaceChildren(canvas);
  }`);
  const file = Buffer.from(await page.printToPdf());
  // The canvas holds 1200 × 1200 × 4 = 5,760,000 random bytes, so the file has to be well over
  // these 2,097,152.
  expect(file.length).toBeGreaterThan(2 * 1024 * 1024);
  expect(execFileSync('pdfinfo', ['-'], { input: file, encoding: 'utf8' })).toMatch(/Pages: +1/);
});

test('files that are asked for at once all come', async () => {
  const page = await shown();
  // Both are asked for before either is awaited. They differ in their number of pages, so an
  // exchange of the two answers would show.
  const asked = [page.printToPdf({ ranges: '1' }), page.printToPdf({ ranges: '1-2' })];
  const files = await Promise.all(asked);
  expect(files.map(file => sheets(file).length)).toEqual([1, 2]);
});

test.each([0, 300])(
  'a page that hangs can be ended %i ms after it was to be printed, without the others',
  async ms => {
    // The second page stays idle, to prove in the end that one dead page doesn't spoil printing
    // for the rest.
    const [page, other] = [await shown(), await shown()];
    const hang = 'for (const end = Date.now() + 1500; Date.now() < end; );';
    // A timer starts the loop, so that `run` can return before the page hangs. After the 200 ms
    // below it is busy, and it stays so until 1500 ms, which covers both cases: the end comes
    // after about 200 or 500 ms.
    await page.run(`setTimeout(() => { ${hang} })`);
    await new Promise(resolve => setTimeout(resolve, 200));
    // How this ends doesn't matter, only that it does: the `await` further down would otherwise
    // never return.
    const printed = page.printToPdf().catch(() => {});
    if (ms > 0) await new Promise(resolve => setTimeout(resolve, ms));
    page.endProcess();
    await expect.poll(page.isCrashed).toBe(true);
    await printed;
    expect(sheets(await other.printToPdf())).toHaveLength(3);
  },
);

test('wider margins need more paper', async () => {
  const page = await shown();
  await page.run(`document.body.innerHTML = '<div style="height: 800px">One</div>'`);
  // Read as inches, top and bottom take 4 × 72 = 288 of the 842 points. The remaining 554 are
  // about 739 CSS pixels, too few for a block of 800.
  const margins = { top: 1, right: 0, bottom: 3, left: 0 };
  expect(sheets(await page.printToPdf())).toHaveLength(1);
  expect(sheets(await page.printToPdf({ margins }))).toHaveLength(2);
});

test('a smaller scale needs less paper', async () => {
  const page = await shown();
  // An A4 sheet is about 1123 CSS pixels high, so 1500 need a second one. At half the scale they
  // take 750 and fit on the first.
  await page.run(`document.body.innerHTML = '<div style="height: 1500px">One</div>Two'`);
  expect(sheets(await page.printToPdf())).toHaveLength(2);
  expect(sheets(await page.printToPdf({ scale: 0.5 }))).toHaveLength(1);
});

const DIALOG = ['search', '--onlyvisible', '--name', '^Print$'];
/** Not sooner than a person can have read it: until then no key counts. */
const KEYS_IN_DIALOG = [...DIALOG, 'windowfocus', '--sync', 'sleep', 0.6];
/**
 * The search prints one number for each window that it finds. Where it fails because there is
 * none, the empty text counts as 0.
 */
const dialogs = () => safely(() => xdotool(...DIALOG), '').match(/\d+/g)?.length ?? 0;

/** Then comes the first page, the last and how often. */
const TO_PAGES = ['alt+o', 'alt+n', 'Tab', 'Tab', 'Tab', 'Tab', 'Tab', 'Down', 'Tab'];
/** In the field for the file, whose ending comes back. */
const WITHOUT_ENDING = ['alt+f', 'End', 'BackSpace', 'BackSpace', 'BackSpace', 'BackSpace', 'Tab'];

/**
 * Makes the choices in the dialog that `printing` has opened, then presses `key` again and again
 * until the promise settles. Returns "printed" or the code of the error. The repeating covers a
 * key that comes too early as well as a further question that the same key answers. The loop has
 * no limit of its own, so only the time limit of the test ends it.
 */
async function answered(printing: Promise<unknown>, key: string, ...choices: string[]) {
  let outcome: string | null = null;
  const over = (how: string) => () => {
    outcome = how;
  };
  // Attached before the first wait, so that a rejection meanwhile is already handled.
  printing.then(over('printed'), error => over(error.code)());
  await expect.poll(dialogs).toBe(1);
  xdotool(...KEYS_IN_DIALOG);
  if (choices.length > 0) xdotool('key', '--delay', 100, ...choices);
  while (outcome === null) {
    xdotool('key', key);
    await new Promise(resolve => setTimeout(resolve, 100));
  }
  return outcome;
}

test('a page is printed as the person says in the dialog, or not at all', async () => {
  const page = await shown();
  await expect(page.print({ silent: true })).rejects.toMatchObject({ code: 'no-printer' });
  const answer = (key: string, ...choices: string[]) =>
    answered(page.print({ landscape: true }), key, ...choices);
  expect(await answer('Escape')).toBe('cancelled');
  // Four times BackSpace takes ".pdf" from the name, and the file still has to appear under the
  // full name.
  expect(await answer('Return', ...WITHOUT_ENDING)).toBe('printed');
  expect(execFileSync('pdftotext', [file, '-'], { encoding: 'utf8' })).toMatch(/One\s+Two\s+Three/);
  // Frees the name, so that the next dialog has nothing to ask about.
  rmSync(file);
  // From page 2 to page 3, twice: four sheets, all of them wide because of `landscape`.
  expect(await answer('Return', ...TO_PAGES, '2', 'Tab', '3', 'Tab', '2')).toBe('printed');
  const wide = [842, 595];
  expect(sheets(readFileSync(file))).toEqual([wide, wide, wide, wide]);
});

test('a page that goes while the person is asked about a file leaves that as it was', async () => {
  const window = desktop.windows.create({ width: 500, height: 400 });
  await window.page.load(html(''));
  const printed = window.page.print();
  await expect.poll(dialogs).toBe(1);
  // It offered a name that was free.
  writeFileSync(file, 'mine');
  xdotool(...KEYS_IN_DIALOG, 'key', '--delay', 100, ...WITHOUT_ENDING, 'Return');
  // The question about the existing file has the same title, so it counts as a second dialog.
  await expect.poll(dialogs).toBe(2);
  window.hide();
  await expect(printed).rejects.toMatchObject({ code: 'cancelled' });
  await expect.poll(dialogs).toBe(0);
  // Another round of printing has to finish first, which gives a late write of the cancelled one
  // time to show. It also proves that the page can still be printed.
  await window.page.printToPdf();
  expect(readFileSync(file, 'utf8')).toBe('mine');
});

/** With a PDF file, and a page around that. */
async function siteOf(pdf: Uint8Array): Promise<string> {
  // `/file` is the PDF, and any other path gives the page with the frame. Callers add "file" to
  // the returned address to open the PDF alone.
  const server = createServer(({ url }, response) => {
    const isFile = url === '/file';
    response.setHeader('content-type', isFile ? 'application/pdf' : 'text/html');
    response.end(isFile ? pdf : '<p>Around</p><iframe src="/file"></iframe>');
  });
  onTestFinished(() => void server.close());
  return `http://127.0.0.1:${await portOf(server)}/`;
}

test('of a PDF file too, only the pages that the person chose are printed, each as it lies', async () => {
  // The first paragraph gets an upright sheet of 5 by 6 inches, the other two get wide ones of 6
  // by 3.
  const page = await shown(`${OWN} @page wide { size: 6in 3in } p + p { page: wide }`);
  await page.load(`${await siteOf(await page.printToPdf({ ownSize: true }))}file`);
  // Pages 1 to 2 of three. Both come out as A4, the first upright and the second on its side, as
  // they lie in the file.
  expect(await answered(page.print(), 'Return', ...TO_PAGES, '1', 'Tab', '2')).toBe('printed');
  const [width = 0, height = 0] = A4;
  expect(sheets(readFileSync(file))).toEqual([A4, [height, width]]);
});

test('a page is printed though a PDF file lies open in it, which stays there', async () => {
  const { page } = desktop.windows.create({ width: 500, height: 400 });
  await page.load(await siteOf(await (await shown()).printToPdf()));
  const kind = () => page.value("document.querySelector('iframe')?.contentDocument?.contentType");
  await expect.poll(kind).toBe('application/pdf');
  // The viewer comes after its document.
  const viewers = () => page.value("document.querySelector('iframe').contentWindow.length");
  await expect.poll(viewers).toBe(1);
  const input = Buffer.from(await page.printToPdf());
  // The text of the surrounding page is what counts here. The check after it makes sure that the
  // frame still shows its PDF.
  expect(execFileSync('pdftotext', ['-', '-'], { input, encoding: 'utf8' })).toMatch('Around');
  await expect.poll(kind).toBe('application/pdf');
});

test('the file that was open when the person asked is printed, whatever they open meanwhile', async () => {
  const pdf = Buffer.from(await (await shown()).printToPdf());
  const place = await siteOf(pdf);
  const { page } = desktop.windows.create({ width: 500, height: 400 });
  await page.load(place);
  const kind = "document.querySelector('iframe').contentDocument.contentType";
  await expect.poll(() => page.value(kind)).toBe('application/pdf');
  // Focus in the frame makes its file, and not the page around it, the thing to print.
  await page.run("document.querySelector('iframe').focus()");
  const printed = page.print();
  await expect.poll(dialogs).toBe(1);
  await page.run("document.querySelector('iframe').remove()");
  expect(await answered(printed, 'Return')).toBe('printed');
  // Equal byte for byte: with nothing chosen in the dialog, the file is handed on as it is and not
  // drawn again.
  expect(readFileSync(file).equals(pdf)).toBe(true);
});

test('where the page has gone on, its dialog goes too', async () => {
  const page = await shown();
  const printed = page.print();
  await expect.poll(dialogs).toBe(1);
  // The expectation is attached before the page moves on, so that the rejection never goes
  // unhandled.
  const cancelled = expect(printed).rejects.toMatchObject({ code: 'cancelled' });
  // Another hash keeps the same document, so the dialog has to stay. Only the load further down
  // replaces the page.
  await page.run("location.hash = 'same'");
  await expect.poll(() => page.url()).toMatch('#same');
  expect(dialogs()).toBe(1);
  await page.load(await siteOf(new Uint8Array()));
  await cancelled;
  await expect.poll(dialogs).toBe(0);
});

test('a PDF file that its site gives only once is not printed as what comes instead', async () => {
  const pdf = await (await shown()).printToPdf();
  // The first request gets the PDF, each later one a page of text. With `no-store`, a second
  // request can't be answered from a cache.
  let asked = 0;
  const server = createServer((_, response) => {
    asked += 1;
    response.setHeader('cache-control', 'no-store');
    response.setHeader('content-type', asked === 1 ? 'application/pdf' : 'text/html');
    response.end(asked === 1 ? pdf : '<p>Sign in again');
  });
  onTestFinished(() => void server.close());
  const { page } = desktop.windows.create({ width: 500, height: 400 });
  await page.load(`http://127.0.0.1:${await portOf(server)}/`);
  expect(await answered(page.print(), 'Return')).toBe('failed');
  expect(existsSync(file)).toBe(false);
});

/** In a window that shows the file alone; `middle`: of the file, on the screen. */
async function viewed(pdf: Uint8Array) {
  const { page, bounds } = desktop.windows.create({ width: 500, height: 500 });
  await page.load(`${await siteOf(pdf)}file`);
  // The bounds are on the screen, so adding to them gives a point that `xdotool` and `watchPoint`
  // can use directly.
  const { x, y } = bounds();
  return { page, middle: [x + 240, y + 275] as const };
}

/** In the middle of the first sheet: red, green and blue, from 0 to 1. */
function printedColour() {
  const drawn = execFileSync('pdftoppm', ['-r', '50', '-singlefile', file]);
  const [, size = ''] = /^P6\s+(\d+ \d+)/.exec(drawn.toString('latin1')) ?? [];
  const [width = 0, height = 0] = size.split(' ').map(Number);
  // Counted from the end, because the points come last at three bytes each, and so the length of
  // the header doesn't matter. In a picture of 414 by 585 this is row 292 and column 207, which
  // starts 3 × (292 × 414 + 207) = 363,285 bytes before the end.
  const at = drawn.length - 3 * (Math.floor(height / 2) * width + Math.floor(width / 2));
  return [...drawn.subarray(at, at + 3)].map(part => Math.round(part / 255));
}

/** Which are drawn anew, as for a printer. */
const FIRST_PAGE = [...TO_PAGES, '1', 'Tab', '1'];

test('a form in a PDF file is printed with its fields, in which nothing can be written here', async () => {
  const { page, middle } = await viewed(await redForm());
  const seen = watchPoint(...middle);
  // Clicks and returns the latest colour. The poll repeats this once a second, since the viewer
  // may not take the first click yet.
  const click = () => {
    xdotool('mousemove', ...middle, 'click', 1);
    return seen.at(-1);
  };
  // As the engine shows a field that has the keyboard.
  await expect.poll(click, { interval: 1000 }).toBe('#0000ff');
  xdotool('type', 'I');
  expect(await answered(page.print(), 'Return', ...FIRST_PAGE)).toBe('printed');
  expect(printedColour()).toEqual([1, 0, 0]);
  // The field still looks as it did before the letter was typed and the file printed.
  await expect.poll(() => seen.at(-1)).toBe('#0000ff');
});

test('whoever would write into a PDF file reads that it is only read, in the language of now', async () => {
  const { page, middle } = await viewed(await redForm());
  // Twenty wide spaces push the two words far apart, so that the point watched below lies between
  // them.
  desktop.application.setLanguage('en', {
    ...NO_WORDS,
    noForms: `Only${'\u2003'.repeat(20)}read.`,
  });
  // The first file was opened before the words changed. Loading another shows whether the new ones
  // are used.
  await page.load(`${await siteOf(await redForm())}file`);
  const [x, y] = middle;
  // Between its two words, where a notice without any would not reach.
  const seen = watchPoint(x - 100, y - 185);
  const click = () => {
    xdotool('mousemove', ...middle, 'click', 1);
    return seen.at(-1);
  };
  await expect.poll(click, { interval: 1000 }).toBe('#22252b');
});

// Each row has a function, so its file is made or read only when its own test runs.
test.each([
  ['is made to have them looked for without end', () => redForm('<</ObjStm '.repeat(9000))],
  ['nobody may change', async () => readFileSync('test/window/locked-form.pdf')],
])('a form in a PDF file that %s is printed with its fields', async (_, read) => {
  const { page } = await viewed(await read());
  expect(await answered(page.print(), 'Return', ...FIRST_PAGE)).toBe('printed');
  expect(printedColour()).toEqual([1, 0, 0]);
});

/** Returns true while the window host has a file open whose path starts like this. */
const hasOpenFile = (start: string) =>
  processesBelow(process.pid, 'window-host/main.py').some(({ pid }) => {
    const open = `/proc/${pid}/fd`;
    // A process may end while its folder is read, and a file may be closed before its link is.
    // Both count as nothing open.
    const files = safely(() => readdirSync(open), []);
    // On Linux, an open file that has no name yet appears as its folder, `/#` and a number, which
    // is what `isWriting` looks for.
    return files.some(file => safely(() => readlinkSync(`${open}/${file}`), '').startsWith(start));
  });

/** Returns true while a printed file is being written, which has no name until it is complete. */
const isWriting = () => hasOpenFile(`${home}/#`);

test('a file that the disk has no room for is not printed, and leaves the older one', async () => {
  const page = await shown();
  const asked = page.print();
  await expect.poll(dialogs).toBe(1);
  // It offered a name that was free.
  writeFileSync(file, 'mine');
  const [host] = processesBelow(process.pid, 'window-host/main.py');
  // The colon at the end sets only the soft limit and leaves the hard one alone, so that the soft
  // one can be raised again.
  const bound = (size: string) =>
    execFileSync('prlimit', ['--pid', `${host?.pid}`, `--fsize=${size}:`]);
  // From here on the host can't make a file longer than 20,000 bytes, which acts like a disk
  // without room.
  bound('20000');
  try {
    const copies = [...TO_PAGES, '1', 'Tab', '3', 'Tab', '2', 'Return'];
    // Return confirms the dialog, and `alt+y` then agrees to replace the file of that name.
    expect(await answered(asked, 'alt+y', ...copies)).toBe('failed');
  } finally {
    // The host serves the later tests too, so the limit has to go even if the check above fails.
    bound('unlimited');
  }
  expect(readFileSync(file, 'utf8')).toBe('mine');
});

/**
 * Prints the path of each folder that is flushed, and whether the printed file exists by then. The window host
 * redirects this to the error output.
 */
const PRINT_FLUSHES = `
import os, sys
sys.path.insert(0, sys.argv[1])
from files import printing
os.fsync = lambda folder: print(os.readlink(f"/proc/self/fd/{folder}"), os.path.exists(sys.argv[2]))
printing.write_file(sys.argv[2], b"%PDF")`;

test('the folder of a printed file is flushed once the file has its name', () => {
  // The script runs in a process of its own, with the path of the printed file as its last
  // argument.
  const [python, ...words] = playedHost(PRINT_FLUSHES);
  const { stderr } = spawnSync(python, [...words, file], { encoding: 'utf8' });
  // Exactly one line: a single folder was flushed, and by then the file was already there. Flushed
  // earlier, the folder might lose the new name in a crash.
  expect(stderr).toBe(`${home} True\n`);
});

test('a PDF file that takes for ever to draw holds up no window', async () => {
  const { page } = desktop.windows.create({ width: 500, height: 400 });
  await page.load(`${await siteOf(await endlessSheet())}file`);
  // Not awaited yet, because the checks below need the printing to be under way.
  const printed = answered(page.print(), 'Return', ...FIRST_PAGE);
  const drawers = () => processesBelow(process.pid, 'sheets.py');
  await expect.poll(() => drawers().length).toBe(1);
  await expect.poll(isWriting).toBe(true);
  // A new window has to open, load and answer while the drawing goes on.
  expect(await (await shown()).value('document.body.innerText')).toMatch('One');
  signalAll(drawers(), 'SIGKILL');
  expect(await printed).toBe('failed');
  // Neither a finished file nor a half-written one may be left under such a name.
  expect(readdirSync(home).filter(name => name.startsWith('print'))).toEqual([]);
});

test('a PDF file behind a password is printed once it is seen', async () => {
  const { page, middle } = await viewed(readFileSync('test/window/behind-password.pdf'));
  const seen = watchPoint(...middle);
  // Typed anew once a second until the sheet shows its colour, because the field for the password
  // may not be there at first.
  const open = () => {
    xdotool('type', '1234');
    xdotool('key', 'Return');
    return seen.at(-1);
  };
  await expect.poll(open, { interval: 1000 }).toBe('#ff0000');
  expect(await answered(page.print(), 'Return', ...FIRST_PAGE)).toBe('printed');
  expect(printedColour()).toEqual([1, 0, 0]);
});

test('the app closes the folders of all sites when it exits, and then finishes printing', async () => {
  const sheets = Array.from({ length: 20 }, (_, place) => `<p>Sheet ${place}`).join('');
  // A lasting partition keeps its data on disk. The value put into `localStorage` below gives the
  // host a file there to hold open.
  const session = desktop.sessions.fromPartition('persist:sites');
  const { page } = desktop.windows.create({ width: 500, height: 400, page: { session } });
  await page.load(await siteOf(new Uint8Array()));
  await page.run(`{
    localStorage.kept = 1;
    document.body.innerHTML = '<style>p { break-after: page }</style>${sheets}';
  }`);
  const siteFolders = join(desktop.application.folder('sessionData'), 'Partitions');
  await expect.poll(() => hasOpenFile(siteFolders)).toBe(true);
  const asked = page.print();
  await expect.poll(dialogs).toBe(1);
  // The dialog has already offered this name, because no file had it then.
  writeFileSync(file, 'mine');
  // Pages 1 to 20, twice. The number 20 takes two keys.
  const copies = [...TO_PAGES, '1', 'Tab', '2', '0', 'Tab', '2', 'Return'];
  const printed = answered(asked, 'alt+y', ...copies);
  // Asked every 10 ms, so that the short time of writing isn't missed.
  await expect.poll(isWriting, { interval: 10 }).toBe(true);
  expect(readFileSync(file, 'utf8')).toBe('mine');
  // Suspends the process that draws the printed pages, so that printing can't finish yet.
  const drawers = processesBelow(process.pid, 'sheets.py');
  const resumeDrawers = () => signalAll(drawers, 'SIGCONT');
  signalAll(drawers, 'SIGSTOP');
  // Also resumes the processes when a check fails first, since a suspended one would stay behind.
  // Resuming twice does no harm.
  onTestFinished(resumeDrawers);
  end();
  // The caller no longer hears of a success once the desktop has ended, though the file is still
  // completed.
  expect(await printed).not.toBe('printed');
  await expect.poll(() => hasOpenFile(siteFolders)).toBe(false);
  // The order matters: the folders of the sites are closed while the printed file is still being
  // written, and don't wait for it.
  expect(isWriting()).toBe(true);
  resumeDrawers();
  const last = () => readFileSync(file).subarray(-10).toString('latin1');
  // The mark at the end of a PDF shows that the complete file has taken the place of "mine".
  await expect.poll(last, { timeout: 180_000 }).toMatch('%%EOF');
});
