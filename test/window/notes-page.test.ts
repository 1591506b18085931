/*
 * Uses the notes of a desktop page as a person would: xdotool presses keys and buttons, scripts
 * read the page, and `held` and `files` show what has reached the played workspace. All tests
 * share one window, one page and one workspace, and many start from the texts, the focus and the
 * open note that the one before has left, so their order matters. Keys and clicks take effect some
 * time after they are sent, which is why most results are polled. `lock` loads the page anew in
 * the middle of a test, to see what comes back.
 */
import { createServer } from 'node:http';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { DESK_FILE, TYPING_FILE } from '../../programs/shared/desk.ts';
import type { Page } from '../../src/platform/pages.ts';
import type { Window } from '../../src/platform/windows.ts';
import { FORGET, keyboardIn } from './page-acts.ts';
import { idOf, playedWorkspace } from './played-workspace.ts';
import { portOf } from './port-of.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop, xdotool } = realDesktop();

/** Nothing can be kept while the workspace is away. */
const { listener, held, files, state: workspace } = playedWorkspace(600);
const server = createServer(listener);
let address: string;
let window: Window;
let page: Page;
beforeAll(async () => {
  // The page's socket gets an empty list on connecting and nothing after it.
  new WebSocketServer({ server }).on('connection', socket => socket.send('[]'));
  address = `http://127.0.0.1:${await portOf(server)}/desktop`;
  window = desktop.windows.create({ width: 1000, height: 700 });
  page = window.page;
  await page.load(address);
});
afterAll(() => {
  server.close();
  server.closeAllConnections();
});

const focused = () => page.value('document.activeElement.value');
/**
 * Null means that no note is open, while an empty text means an open note without words. Tests
 * rely on the difference.
 */
const open = () => page.value("document.querySelector('.note.open textarea')?.value ?? null");

test('a note can be written on wherever the page was scrolled', async () => {
  const first = "document.querySelector('textarea')";
  // Each poll focuses and then reads the first field, so this passes as soon as the note is there,
  // with the focus already in it.
  await expect.poll(() => page.value(`${first}?.focus(), ${first}?.value`)).toBe('Note 0. ');
  const room = "document.querySelector('.notes-board > div')";
  // The browser stops at the end of the board, so 9000 is passed only once enough cards are laid
  // out.
  const isFar = () => page.value(`${room}.scrollTo(0, 1e6), ${room}.scrollTop > 9000`);
  await expect.poll(isFar).toBe(true);
  // xdotool sends keys to whichever window has the keyboard; a focus set by script inside the page
  // does not change that.
  await keyboardIn(window);
  xdotool('key', 'ctrl+End', 'a');
  await expect.poll(() => held.get(idOf(0))).toBe('Note 0. a');
  const { top, bottom } = (await page.value(
    '(({ top, bottom }) => ({ top, bottom }))(document.activeElement.getBoundingClientRect())',
  )) as DOMRect;
  // The window is 700 high, so the field has come back into sight as a whole.
  expect([top > 0, bottom < 700]).toEqual([true, true]);
});

test('a page that is loaded anew has kept all that was typed, and the focus', async () => {
  // The letter is typed while nothing can be kept, and the page has to say so before it is loaded
  // again. Otherwise 'b' might already be in the workspace, and the reload would prove nothing.
  workspace.isAway = true;
  xdotool('key', 'b');
  const state = () => page.value("document.querySelector('.state').className");
  await expect.poll(state).toContain('notKept');
  workspace.isAway = false;
  await page.load(address);
  // Nothing here sets the focus after the load: the page itself has put it back into the note.
  await expect.poll(focused).toBe('Note 0. ab');
  await expect.poll(() => held.get(idOf(0))).toBe('Note 0. ab');
});

test('undo brings a deleted note back, and takes back nothing that was typed in another', async () => {
  await page.run("document.querySelector('textarea').focus()");
  xdotool('key', 'ctrl+End', 'c');
  await expect.poll(focused).toBe('Note 0. abc');
  // The first three are enough to see a card go and the next one move up.
  const texts = () =>
    page.value("[...document.querySelectorAll('textarea')].map(f => f.value).slice(0, 3)");
  await expect.poll(texts).toEqual(['Note 0. abc', 'Note 1. ', 'Note 2. ']);
  await page.run("document.querySelectorAll('.note .delete')[1].click()");
  await expect.poll(texts).toEqual(['Note 0. abc', 'Note 2. ', 'Note 3. ']);
  // Also from the note in which they had typed before.
  await page.run("document.querySelector('textarea').focus()");
  // One press brings note 1 back. The other must not take the 'c' out of note 0.
  xdotool('key', 'ctrl+z', 'ctrl+z');
  await expect.poll(texts).toEqual(['Note 0. abc', 'Note 1. ', 'Note 2. ']);
  // The restored note has to be in the workspace again, not just on the board.
  await expect.poll(() => held.get(idOf(1))).toBe('Note 1. ');
  await page.run("document.querySelector('textarea').focus()");
  // With the focus in note 0 again, the same key takes back the 'c' typed there.
  xdotool('key', 'ctrl+z');
  await expect.poll(focused).toBe('Note 0. ab');
  // There it is about this note alone.
  await page.run("document.querySelectorAll('.note .delete')[1].click()");
  await page.run("document.querySelector('textarea').focus()");
  // What was taken back stays in the history: 'ab' becomes 'abd', the first undo gives 'ab', the
  // second brings back the 'c' that was undone before, and 'e' makes it 'abce'.
  xdotool('key', 'ctrl+End', 'd', 'ctrl+z', 'ctrl+z', 'e');
  await expect.poll(focused).toBe('Note 0. abce');
  // Inside the note the key takes back the 'e'; after Escape it brings back the deleted note
  // instead.
  xdotool('key', 'ctrl+z', 'Escape', 'ctrl+z');
  await expect.poll(texts).toEqual(['Note 0. abc', 'Note 1. ', 'Note 2. ']);
  await page.run("document.querySelectorAll('.note')[1].focus()");
  xdotool('key', 'Delete');
  await expect.poll(texts).toEqual(['Note 0. abc', 'Note 2. ', 'Note 3. ']);
  // Waits until the backend has deleted the note too, so that it has to be restored there as well.
  await expect.poll(() => held.has(idOf(1))).toBe(false);
  // After a deletion by key, Return is enough to take it back.
  xdotool('key', 'Return');
  await expect.poll(texts).toEqual(['Note 0. abc', 'Note 1. ', 'Note 2. ']);
});

test('an open note shows all of a text that has room in it, also where it is drawn larger', async () => {
  // Kept to be put back at the end, since later tests use the same window.
  const bounds = window.bounds();
  window.setBounds({ x: 0, y: 0, width: 1400, height: 900 });
  page.setZoom(1.5);
  const note = "document.querySelectorAll('textarea')[2]";
  // How much of the text lies outside the field; 0 means that all of it shows.
  const below = `${note}.scrollHeight - ${note}.clientHeight`;
  // Tries last words of many widths: with 12, the five lines end in twelve letters and none to
  // four dots.
  for (let more = 12; more < 34; more += 1) {
    // Somewhere the last word of a line only just fits.
    const lines = Array.from(
      { length: 5 },
      (_, row) => 'some words '.repeat(5) + 'i'.repeat(more) + '.'.repeat(row),
    );
    // Closed, it shows the beginning alone.
    await page.run(`${note}.closest('section').focus();
      ${note}.value = ${JSON.stringify(`${lines.join('\n')}\n`)};
      ${note}.dispatchEvent(new Event('input', { bubbles: true }))`);
    // A value set by script fires no event, hence the one dispatched by hand. The closed card has
    // to cut the text off first, or opening it would show nothing.
    await expect.poll(() => page.value(`${below} > 0`)).toBe(true);
    await page.run(`${note}.focus()`);
    await expect.poll(() => page.value(below)).toBe(0);
  }
  // Later tests add places in the page to places on the screen, which fits only while the page is
  // drawn at its own size.
  page.setZoom(1);
  window.setBounds(bounds);
});

test('a press on a card tears no word: one goes on behind its text, in a long one behind the line', async () => {
  const line = 'some words of a long text\n';
  // 26 characters times 3,500 lines are 91,000, of which the closed card holds the first 3,000.
  const long = line.repeat(3_500);
  // Put straight into the workspace, so the page learns of it only by loading anew.
  held.set(idOf(5), long);
  await page.load(address);
  // Finds a card by its note, not by its position, and gives undefined as long as it is not there.
  const cardOf = (place: number) =>
    `document.querySelector('[data-note="${idOf(place)}"]')?.closest('.note')`;
  const card = cardOf(5);
  await expect
    .poll(() => page.value(`${card}?.querySelector('textarea').value.length`))
    .toBe(3_000);
  // The one that was open before the page went lies over it.
  await keyboardIn(window);
  xdotool('key', 'Escape');
  await expect.poll(open).toBeNull();
  // xdotool counts from the corner of the screen, the page from its own, so the window's place is
  // added to each point.
  const { x: left, y: above } = window.bounds();
  // Presses twice, 80 ms apart, at 40 from the left of the card and `down` from its top.
  const pressTwice = async (card: string, down: number) => {
    const [x = 0, y = 0] = (await page.value(`(({ left, top }) =>
      [left + 40, top + ${down}].map(Math.round))(${card}.getBoundingClientRect())`)) as number[];
    // The second press falls on whatever lies there by then.
    xdotool('mousemove', left + x, above + y, 'click', '--repeat', 2, '--delay', 80, 1);
  };
  await pressTwice(cardOf(3), 25);
  await expect.poll(open).toBe('Note 3. ');
  // The letter lands behind the text, although the press was on a spot near the card's left edge.
  xdotool('key', 'x');
  await expect.poll(open).toBe('Note 3. x');
  // Takes the letter back and closes the note, so that the next press meets a card again.
  xdotool('key', 'ctrl+z', 'Escape');
  await expect.poll(open).toBeNull();
  await pressTwice(card, 70);
  // The field that held 3,000 characters now has the whole text.
  await expect.poll(() => page.value('document.activeElement.value.length')).toBe(long.length);
  // The sheet's own edge is not beside it.
  const [edge = 0, upper = 0] = (await page.value(`(({ left, width, top }) =>
    [left + width / 2, top + 8].map(Math.round))(
      document.querySelector('.note.open').getBoundingClientRect())`)) as number[];
  xdotool('mousemove', left + edge, above + upper, 'click', 1);
  // The press on the sheet's upper edge must have left the note open and the cursor where it was.
  xdotool('key', 'x');
  // The 'x' stands at the end of the third line, not where the press fell within it. Three lines
  // and 3,497 make up the 3,500 again.
  await expect
    .poll(() => held.get(idOf(5)))
    .toBe(`${line}${line}${line.trim()}x\n${line.repeat(3_497)}`);
  await page.load(address);
  // 26 + 26 + 25 + 1 = 78, right behind the 'x': the cursor has to survive the load as well.
  const caret = `${line}${line}${line.trim()}x`.length;
  await expect.poll(() => page.value('document.activeElement.selectionEnd')).toBe(caret);
  await page.run(`${card}.querySelector('.delete').click()`);
  // The short notes above went at once; this long one is asked about first.
  await expect.poll(() => page.value("document.querySelectorAll('dialog').length")).toBe(1);
  xdotool('key', 'Return');
  await expect.poll(() => page.value("document.querySelectorAll('dialog').length")).toBe(0);
  await page.run(`${card}.focus()`);
  xdotool('key', 'Delete');
  await expect.poll(() => page.value("document.querySelectorAll('dialog').length")).toBe(1);
  xdotool('key', 'Escape');
  await expect.poll(() => page.value("document.querySelectorAll('dialog').length")).toBe(0);
  // Neither Return nor Escape in the question has deleted the note.
  expect(held.has(idOf(5))).toBe(true);
});

test('a double click on the bin of an open note opens none of those that lay below it', async () => {
  const place = `(({ left, top, width }) => [left + width / 2, top + width / 2].map(Math.round))(
    document.querySelector('.note.open .delete').getBoundingClientRect())`;
  // `presses` is a global of the page and counts releases of the mouse. The next test uses it
  // again, so the page must not be loaded anew between them.
  await page.run(`document.querySelector('textarea').focus();
    presses = 0;
    addEventListener('mouseup', () => { presses += 1; })`);
  await expect.poll(() => page.value("document.querySelector('.note.open') !== null")).toBe(true);
  const [x = 0, y = 0] = (await page.value(place)) as number[];
  const { x: left, y: above } = window.bounds();
  xdotool('mousemove', left + x, above + y, 'click', '--repeat', 2, '--delay', 80, 1);
  // Looks only after both releases; before the second, nothing could have been opened by it.
  await expect.poll(() => page.value('presses')).toBe(2);
  expect(await page.value("document.querySelector('.note.open') === null")).toBe(true);
});

test('a double click on a card, where the open note has its cross, only opens it', async () => {
  await page.run("document.querySelector('textarea').focus()");
  await expect.poll(open).not.toBeNull();
  const [x = 0, y = 0] = (await page.value(`(({ left, top, width }) =>
    [left + width / 2, top + width / 2].map(Math.round))(
      document.querySelector('.note.open .note-acts > :last-child').getBoundingClientRect())`)) as number[];
  // The place of the cross was measured while the note was open. Closed, a card lies there: the
  // first press opens it, and the second falls where the cross has just appeared.
  xdotool('key', 'Escape');
  await expect.poll(open).toBeNull();
  await page.run('presses = 0');
  const { x: left, y: above } = window.bounds();
  xdotool('mousemove', left + x, above + y, 'click', '--repeat', 2, '--delay', 80, 1);
  await expect.poll(() => page.value('presses')).toBe(2);
  expect(await open()).not.toBeNull();
});

test('one field finds a note, and the keyboard goes on in the line that was found', async () => {
  xdotool('key', 'ctrl+f');
  await expect.poll(() => page.value('document.activeElement.type')).toBe('search');
  xdotool('type', 'note');
  const found = () => page.value("document.querySelectorAll('.finding li').length");
  await expect.poll(found).toBe(20);
  // Who marks the words may let go beside the sheet.
  const [x = 0, y = 0] = (await page.value(`(({ left, width, top, height }) =>
    [left + width / 2, top + height / 2].map(Math.round))(
      document.activeElement.getBoundingClientRect())`)) as number[];
  const { x: left, y: above } = window.bounds();
  // Pressed in the middle of the field and let go near the window's left edge, outside the field,
  // the mouse marks the word backwards.
  const drag = ['mousedown', 1, 'mousemove', left + 5, above + y, 'mouseup', 1];
  xdotool('mousemove', left + x, above + y, ...drag);
  // Typing replaces the marked word: 'note' and not 'notenote'. It also shows that the search is
  // still there.
  xdotool('type', 'note');
  await expect.poll(() => page.value('document.activeElement.value')).toBe('note');
  // What is behind it can be used at once.
  xdotool('mousemove', left + 5, above + y, 'click', 1);
  await expect.poll(() => page.value("document.querySelector('dialog')")).toBeNull();
  xdotool('key', 'ctrl+f');
  await expect.poll(() => page.value('document.activeElement.type')).toBe('search');
  xdotool('type', 'note');
  await expect.poll(found).toBe(20);
  // Whoever knows what they look for waits for no answer.
  xdotool('type', ' 14');
  // Sent without waiting for the list, which may still be the one for 'note' alone.
  xdotool('key', 'Return');
  await expect.poll(focused).toBe('Note 14. ');
  expect(await page.value('document.activeElement.selectionEnd')).toBe('Note 14. '.length);
});

test('of a long line the words are shown that were looked for, and from which note, and the keyboard goes on behind their sentence', async () => {
  // Ends with the sentence that is looked for, so its length is where the cursor has to land. The
  // second line has Hebrew as its first letters and so runs from right to left, though the part
  // shown later is English.
  const before = `B. Home\n1. דנה. ${'All plumbers are well. '.repeat(40)}In the first or the second MONDAY of MAY the plumber comes!`;
  held.set(
    idOf(14),
    `${before} ${'The rest follows. '.repeat(40)}\nAsk Mr. Cohen\nCall the plumber, or the neighbour who has a key, at +33 1 23 45 67 89`,
  );
  await page.load(address);
  // The played backend finds nothing: only what has come is looked through.
  await expect.poll(() => page.value("document.querySelector('textarea') !== null")).toBe(true);
  await keyboardIn(window);
  xdotool('key', 'ctrl+f');
  await expect.poll(() => page.value('document.activeElement.type')).toBe('search');
  const first = () => page.value("document.querySelector('.finding li')?.innerText.trim()");
  // An initial is no sentence.
  xdotool('type', 'home');
  await expect.poll(first).toMatch(/^B. Home\n1. דנה. All/);
  // Cut off without a sign, a list would seem whole.
  const goesOn = () => page.value("document.querySelector('.finding bdi').className !== ''");
  // 'B. Home' fits as a whole and needs no sign; 'first' stands within the long line, which is
  // cut.
  expect(await goesOn()).toBe(false);
  // Marks the old words, so that the next ones replace them.
  xdotool('key', 'ctrl+a');
  xdotool('type', 'first');
  await expect.poll(goesOn).toBe(true);
  xdotool('key', 'ctrl+a');
  xdotool('type', 'cohen');
  // The dot after 'Mr' ends no sentence either, so the line is shown from its beginning.
  await expect.poll(first).toMatch(/^Ask Mr. Cohen\n/);
  xdotool('key', 'ctrl+a');
  xdotool('type', '+33123456789');
  // A number typed without gaps is found where it is written with them.
  await expect.poll(first).toMatch(/^… .* \+33 1 23 45 67 89\n/);
  xdotool('key', 'ctrl+a');
  xdotool('type', 'plumber');
  // The line starts a few words before the one looked for, passing over the forty 'plumbers' that
  // merely begin with it. Below it stand the note's first line, to tell which note it is, and a
  // hint at further lines, as the one with the telephone number has the word too.
  await expect
    .poll(first)
    .toMatch(/^… second MONDAY of MAY the plumber comes! The rest .*\nB. Home\nMore lines: /);
  // Measures from the start of the line to the end of the word, 7 letters on. If that is higher
  // than the box, the word lies below what shows.
  const isInSight = `(() => {
    const line = document.querySelector('.finding bdi');
    const word = new Range();
    word.setStart(line.firstChild, 0);
    word.setEnd(line.firstChild, line.textContent.indexOf('plumber') + 7);
    return word.getBoundingClientRect().height <= line.clientHeight;
  })()`;
  expect(await page.value(isInSight)).toBe(true);
  // As its whole line.
  expect(await page.value("document.querySelector('.finding li bdi').dir")).toBe('rtl');
  xdotool('key', 'Return');
  // Behind 'comes!', the end of the sentence, neither right behind the word nor at the end of the
  // line.
  await expect.poll(() => page.value('document.activeElement.selectionEnd')).toBe(before.length);
});

/**
 * Runs FORGET in the page, loads it anew and waits until the desk file has changed. Callers first
 * wait until the files hold what they count on, since a later write might not come before the
 * load.
 */
async function lock() {
  await page.run(FORGET);
  const before = files.get(DESK_FILE);
  await page.load(address);
  // By then all that stood there has come back.
  await expect.poll(() => files.get(DESK_FILE) !== before).toBe(true);
}

test('a note in hand is there again after a lock, one that was closed stays closed', async () => {
  const desk = () => String(files.get(DESK_FILE));
  // The cursor still stands behind 'comes!' from the test before.
  xdotool('key', 'x');
  await expect.poll(desk).toContain(idOf(14));
  await lock();
  await expect.poll(open).toContain('comes!x');
  await keyboardIn(window);
  xdotool('key', 'Escape');
  await expect.poll(open).toBeNull();
  // The keyboard goes on from there.
  xdotool('key', 'Return');
  // Return has opened the card and put no line break into the text: 'x' is still followed by '
  // The'.
  await expect.poll(open).toContain('comes!x The');
  xdotool('key', 'Escape');
  await expect.poll(open).toBeNull();
  // Choosing the room one is already in must not open the closed note either.
  await page.run("document.querySelector('nav [title=Notes]').click()");
  expect(await open()).toBeNull();
  // The closing has to be in the desk file before the lock, or the note would come back open.
  await expect.poll(desk).toContain('isClosed');
  await lock();
  expect(await open()).toBeNull();
});

test('what was taken back too far in a note can be done again after a lock too', async () => {
  await keyboardIn(window);
  await page.run("document.querySelector('textarea').focus()");
  xdotool('key', 'ctrl+End', 'w', 'ctrl+z', 'ctrl+s');
  // The letter is gone from the text, but has to be kept with the typing so that it can be done
  // again.
  await expect.poll(() => String(files.get(TYPING_FILE))).toContain('"w"');
  // The test before left the note closed; the file must say otherwise before the lock.
  await expect.poll(() => String(files.get(DESK_FILE))).not.toContain('isClosed');
  await lock();
  await expect.poll(open).not.toBeNull();
  await keyboardIn(window);
  xdotool('key', 'ctrl+y');
  await expect.poll(open).toMatch(/w$/);
});

test('a note that was only begun is in hand again after the page, not the one from before the lock', async () => {
  await keyboardIn(window);
  await page.run("document.querySelector('textarea').focus()");
  xdotool('key', 'ctrl+End', 'y');
  await expect.poll(open).toMatch(/y$/);
  await expect.poll(() => String(files.get(DESK_FILE))).not.toContain('isClosed');
  await lock();
  await expect.poll(open).toMatch(/y$/);
  await page.run("document.querySelector('.notes-room .primary').click()");
  await expect.poll(open).toBe('');
  // Only a load this time: the empty note has to win over the one that the lock brought back.
  await page.load(address);
  await expect.poll(open).not.toBeNull();
  expect(await open()).toBe('');
});

test('a note that is looked up right after a lock is shown, not the one from before it', async () => {
  await keyboardIn(window);
  // Goes into the empty note of the test before.
  xdotool('key', 'z');
  await expect.poll(open).toBe('z');
  await page.run("document.querySelector('nav [title=Files]').click()");
  const front = () => page.value("document.querySelector('.front')?.className");
  await expect.poll(front).toContain('files');
  // The other room has to be in the desk file, so that the page comes back there and not in the
  // notes.
  await expect.poll(() => String(files.get(DESK_FILE))).toContain('"files"');
  await lock();
  await expect.poll(front).toContain('files');
  await keyboardIn(window);
  xdotool('key', 'ctrl+f');
  await expect.poll(() => page.value('document.activeElement.type')).toBe('search');
  xdotool('type', 'plumber');
  await expect.poll(() => page.value("document.querySelector('.finding li') !== null")).toBe(true);
  xdotool('key', 'Return');
  // The note that was found, not the one with 'z' that was in hand before the lock.
  await expect.poll(open).toContain('comes!');
});

test('Tab makes a gap where the person writes, and leads on where they only pass by', async () => {
  await keyboardIn(window);
  await page.run("document.querySelector('.notes-room .primary').click()");
  await expect.poll(open).toBe('');
  xdotool('key', 'a', 'Return', 'b', 'Tab', '3');
  // While one writes, Tab is part of the text.
  await expect.poll(open).toBe('a\nb\t3');
  xdotool('key', 'ctrl+z');
  // One undo takes back 'b', the gap and '3' together, but stops at the line break.
  await expect.poll(open).toBe('a\n');
  // Closed and opened again, the note has not been written in yet, so Tab leaves it for a button
  // and the text stays as it was.
  xdotool('key', 'Escape', 'Return', 'Tab');
  await expect.poll(() => page.value('document.activeElement.tagName')).toBe('BUTTON');
  expect(await open()).toBe('a\n');
});

test('the cards are one stop for Tab: the arrows lead from one to the next', async () => {
  const card = () =>
    page.value("[...document.querySelectorAll('.note')].indexOf(document.activeElement)");
  // From card 0 the arrows lead to 1, 2 and back to 1.
  xdotool('key', 'Escape', 'Right', 'Right', 'Left');
  await expect.poll(card).toBe(1);
  await expect.poll(() => page.value('document.activeElement.ariaLabel')).toContain('Note 1.');
  // Goes past card 0 to the button before the board, and Tab then returns to card 1, the one that
  // was left.
  xdotool('key', 'shift+Tab');
  await expect.poll(() => page.value('document.activeElement.className')).toContain('primary');
  xdotool('key', 'Tab');
  await expect.poll(card).toBe(1);
  // Leads out of the board rather than to card 2.
  xdotool('key', 'Tab');
  await expect.poll(() => page.value("document.activeElement.closest('.notes-board')")).toBeNull();
});

test('whoever came to a note by its card and looks into another room writes on in the text', async () => {
  // The position of the field that has the keyboard, or -1 if none has, as when a card itself is
  // focused.
  const written = () =>
    page.value("[...document.querySelectorAll('textarea')].indexOf(document.activeElement)");
  const choose = (room: string) =>
    page.run(`document.querySelector('nav [title=${room}]').click()`);
  await page.run("document.querySelectorAll('textarea')[1].focus()");
  await expect.poll(written).toBe(1);
  // Escape goes from the text to card 1, Left to card 0, and Return into its text.
  xdotool('key', 'Escape', 'Left', 'Return');
  await expect.poll(written).toBe(0);
  await choose('Files');
  await expect.poll(written).toBe(-1);
  await choose('Notes');
  // Back in the text itself, not on the card by which it was reached.
  await expect.poll(written).toBe(0);
  // So does who presses the bar by which the window is moved.
  const { x, y, width } = window.bounds();
  await keyboardIn(window);
  xdotool('mousemove', x + width / 2, y + 10, 'click', 1);
  xdotool('type', 'on');
  await expect.poll(focused).toMatch(/on$/);
});

test('an open note is closed by its cross wherever the keyboard was before', async () => {
  await page.run("document.querySelector('textarea').focus()");
  await expect.poll(open).not.toBeNull();
  // Now nothing in the note has the focus, and the cross must work all the same.
  await page.run('document.activeElement.blur()');
  await page.run("document.querySelector('.note.open .note-acts > :last-child').click()");
  await expect.poll(open).toBeNull();
});

test('the key brings a deleted note back also after an open one that was never written on', async () => {
  const first = () => page.value("document.querySelector('textarea').value");
  const deleted = await first();
  await page.run("document.querySelector('.note .delete').click()");
  await expect.poll(first).not.toBe(deleted);
  await page.run("document.querySelector('.notes-room .primary').click()");
  await expect.poll(open).toBe('');
  // The empty note goes last, yet the key has to bring back the one with words that was deleted
  // before it.
  await page.run("document.querySelector('.note.open .delete').click()");
  await expect.poll(open).toBeNull();
  xdotool('key', 'ctrl+z');
  await expect.poll(open).toBe(deleted);
});

test('down from the beginning of a long Hebrew line the cursor comes to that of each further one', async () => {
  // One line long enough to be broken several times by the width of the field.
  const long = 'בשנת 1881 עלו לארץ אנשי ביל"ו, והקימו את גדרה וראשון לציון. '.repeat(4);
  await page.run("document.querySelectorAll('textarea')[2].focus()");
  // Inserted as if typed, so the browser fires the input events itself.
  await page.run(`document.execCommand('selectAll');
    document.execCommand('insertText', false, ${JSON.stringify(`${long}\nשלום`)})`);
  await keyboardIn(window);
  xdotool('key', 'ctrl+Home');
  const caret = async () => Number(await page.value('document.activeElement.selectionStart'));
  // Each Down has to move on. The cursor then stands at the beginning of a drawn line if the
  // character before it is a space or, for the last step, the line break; that step puts `at`
  // beyond the long line and ends the loop.
  for (let at = 0; at < long.length; ) {
    const before = at;
    xdotool('key', 'Down');
    await expect.poll(caret).toBeGreaterThan(before);
    at = await caret();
    expect(`${long}\n`[at - 1]).toMatch(/\s/);
  }
  // Four letters and a line break come before place 5, which is the empty line in the middle.
  await page.run(`document.execCommand('selectAll');
    document.execCommand('insertText', false, 'שלום\\n\\nעולם');
    document.activeElement.setSelectionRange(5, 5)`);
  // End has to stay on the empty line, so the 'x' lands there and not beside either word.
  xdotool('key', 'End', 'x');
  await expect.poll(open).toBe('שלום\nx\nעולם');
});
