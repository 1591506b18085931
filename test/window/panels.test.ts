/*
 * Drives a workspace window and the windows that split off from it, by pressing buttons, typing
 * and sending keys, and checks where pages, notes and files end up. One workspace and one main
 * window are made when the module loads and serve all tests. The tests therefore depend on their
 * order: the text that one leaves in a note, or a file that it adds, is what a later one starts
 * from. Each test also has to get rid of the extra window that it opened, because the next looks
 * for any window besides the main one. Nearly all checks poll, since windows and pages change in
 * their own time.
 */
import { expect, test } from 'vitest';
import { DESK_FILE } from '../../programs/shared/desk.ts';
import { detachedTable } from '../../src/main/page-windows/detached-table.ts';
import { setupDetachedHandlers } from '../../src/main/page-windows/detached-windows.ts';
import { guardedWindows } from '../../src/main/page-windows/guarded-windows.ts';
import { setupPipHandlers } from '../../src/main/page-windows/pip-windows.ts';
import { setupPresentationHandlers } from '../../src/main/page-windows/presentation.ts';
import { registerWindowControlsIpc } from '../../src/main/page-windows/window-controls.ts';
import type { Page } from '../../src/platform/pages.ts';
import type { Window } from '../../src/platform/windows.ts';
import { FILE_PAGE_PARTITION, LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { linkedPdf, placeOfLink } from './linked-pdf.ts';
import { keyboardIn } from './page-acts.ts';
import { idOf } from './played-workspace.ts';
import { workspacePage } from './workspace-page.ts';

/**
 * The handlers for detached, small and presentation windows get the same instance, which hears
 * that the session of the system is not ending.
 */
const guarded = guardedWindows({ isOsSessionEnding: () => false });
const { workspace, site, main, desktop, views, press, write, browse, xdotool } =
  await workspacePage(1, [
    ground =>
      setupDetachedHandlers(ground, {
        table: detachedTable(),
        // They are made after the modules.
        views: {
          // `views` may be called only inside these arrows. The constant gets its value once the
          // awaited `workspacePage` has returned, so reading it while the handlers are being set
          // up would throw.
          registerManagedBrowserHostWindow: window =>
            views().registerManagedBrowserHostWindow(window),
          destroyManagedBrowserViewsForWindow: id =>
            views().destroyManagedBrowserViewsForWindow(id),
        },
        guarded,
      }),
    ground => setupPipHandlers(ground, guarded),
    ground => setupPresentationHandlers(ground, guarded),
    registerWindowControlsIpc,
  ]);
/** Returns the newest page that shows a file, because the previous one may not be closed yet. */
const filePage = () =>
  desktop.pages.all().findLast(({ session }) => session.partition === FILE_PAGE_PARTITION);
// The title is what the first test finds this page by, and the empty field is where it leaves its
// text.
site.serve('/typed', '<title>typed</title><input>');

/**
 * What the open note has besides its text: `true` for a menu with its PDFs. The event
 * alone opens it, since a busy display may give a new window no focus.
 */
const openNote = (page?: Page) =>
  page?.value(`(() => {
    document.querySelector('textarea').dispatchEvent(new FocusEvent('focusin', { bubbles: true }));
    const note = document.querySelector('.note.open');
    return note && note.querySelector('.text-acts') !== null;
  })()`);
/**
 * With two extra windows this would return just the first of them. Undefined means that none is
 * left, and the tests poll for that to know that a window has closed.
 */
const panel = () => desktop.windows.all().find(window => window !== main());

test('a page from outside goes to a window of its own and back with all that was typed in it', async () => {
  await browse('/typed');
  // Finds the page only while its title is still "typed". The title changes further down, so the
  // page is held in `page` from then on.
  const outside = () => desktop.pages.all().find(page => page.title() === 'typed');
  await expect.poll(outside).toBeTruthy();
  const page = outside() as Page;
  await page.run('document.querySelector("input").value = "half a thought"');
  // The same page object is asked throughout, which shows that the page itself moves. One loaded
  // anew from `/typed` would have an empty field.
  const isIn = () => desktop.windows.ofPage(page);

  await press('.browser .elsewhere button');
  await press('.elsewhere .entries button');
  // Both halves are needed: while there is no extra window and the page stands in none, `undefined
  // === undefined` would pass.
  await expect.poll(() => panel() !== undefined && isIn() === panel()).toBe(true);
  // The list is joined into one string, so that the width and the text are compared at the same
  // moment. A width above 600 shows that the page has been laid out for its new window.
  const size = () => page.value('[innerWidth > 600, document.querySelector("input").value].join()');
  await expect.poll(size).toBe('true,half a thought');

  const own = panel()?.page as Page;
  await expect.poll(() => own.value('document.querySelectorAll(".title-act").length')).toBe(1);
  // The taskbar calls it by what it shows now.
  await page.run('document.title = "typed on"');
  await expect.poll(() => xdotool('search', '--name', '^typed on$')).not.toBe('');
  // A lock would end both windows, and the workspace bring back what stands there now.
  const remembered = () => String(workspace.files.get(DESK_FILE));
  await expect.poll(remembered).toContain('typed on');
  // Also by a page that was loaded anew since.
  workspace.files.clear();
  // The files were emptied first, so that the old desk file can't satisfy the next poll: the title
  // has to be written once more.
  main().page.reload();
  await expect.poll(remembered).toContain('typed on');
  await press('.title-act', own);
  // Compared as a pair, because the move is over only when the page is back in the main window and
  // the other window is gone.
  await expect.poll(() => [isIn() === main(), panel()]).toEqual([true, undefined]);
  expect(await page.value('document.querySelector("input").value')).toBe('half a thought');
});

test('the last words typed in a window of its own are kept before it folds back', async () => {
  await press('nav [title=Notes]');
  await press('.notes .elsewhere button');
  await press('.notes .elsewhere .entries button');
  await expect.poll(() => panel()?.page.isLoading()).toBe(false);
  const own = panel()?.page as Page;
  await expect.poll(() => own.value('document.querySelectorAll("textarea").length')).toBe(1);
  // Counts the notes rooms on the desk of the main window: 0 while the room stands elsewhere, 1
  // when it has folded back.
  const rooms = () => main().page.value('document.querySelectorAll(".desk-window.notes").length');
  await expect.poll(rooms).toBe(0);
  await expect.poll(() => openNote(own)).toBe(true);
  await write('textarea', 'written elsewhere', own);
  // Nothing here waits for the text to be held before the button is pressed, so folding back has
  // to take care of that itself.
  await press('.title-act', own);
  await expect.poll(rooms).toBe(1);
  // The whole list is compared, so a second copy of the note would fail too.
  expect([...workspace.held.values()]).toEqual(['written elsewhere']);
});

test('what was typed in a small window outlives it, however the window closes', async () => {
  await press('.notes .elsewhere button');
  // The second entry of the menu opens the small window, the first one a window of its own.
  await press('.notes .elsewhere .entries button:nth-of-type(2)');
  await expect.poll(() => panel()?.page.isLoading()).toBe(false);
  const small = panel();
  await expect
    .poll(() => small?.page.value('document.querySelector(".note.open textarea")?.value'))
    .toBe('written elsewhere');
  await write('textarea', 'written at last', small?.page);
  // A small window shows the note without the PDF menu. The poll waits for exactly `false`, since
  // `openNote` gives null as long as no note is open.
  await expect.poll(() => openNote(small?.page)).toBe(false);
  small?.close();
  await expect.poll(panel).toBeUndefined();
  await expect.poll(() => [...workspace.held.values()]).toEqual(['written at last']);
  // The person goes on there, and not in the page from outside that lies below.
  await keyboardIn(main(), 'document.activeElement.closest(".notes") && document.hasFocus()');
});

test('the note that was in hand in another window is so when that closes', async () => {
  // Gives null where a page has no open note, but undefined where there is no page at all.
  const inHand = (page?: Page) =>
    page?.value('document.querySelector(".note.open textarea")?.value ?? null');
  // The second note is put straight into the store, and the reload makes the main page read it.
  workspace.held.set(idOf(1), 'another');
  main().page.reload();
  const notes = () => main().page.value('document.querySelectorAll("textarea").length');
  await expect.poll(notes).toBe(2);
  await press('.notes .elsewhere button');
  await press('.notes .elsewhere .entries button:nth-of-type(2)');
  await expect.poll(() => inHand(panel()?.page)).toBe('written at last');
  // Focus alone changes the note in hand. In this list, index 1 is "another" and index 0 is
  // "written at last".
  await panel()?.page.run('document.querySelectorAll("textarea")[1].focus()');
  await expect.poll(() => inHand(panel()?.page)).toBe('another');
  panel()?.close();
  await expect.poll(panel).toBeUndefined();
  await expect.poll(() => inHand(main().page)).toBe('another');
  // One of its own takes the room along.
  await press('.notes .elsewhere button');
  await press('.notes .elsewhere .entries button');
  await expect.poll(() => inHand(panel()?.page)).toBe('another');
  await panel()?.page.run('document.querySelectorAll("textarea")[0].focus()');
  await expect.poll(() => inHand(panel()?.page)).toBe('written at last');
  panel()?.close();
  await expect.poll(panel).toBeUndefined();
  // The room went along with its window, so it has to be opened again before the main page can
  // show which note was in hand.
  await press('nav [title=Notes]');
  await expect.poll(() => inHand(main().page)).toBe('written at last');
  // Later tests count on a single note: one text area in the small window and one value in `held`.
  workspace.held.delete(idOf(1));
  main().page.reload();
  await expect.poll(notes).toBe(1);
});

test('a small window asks before it leaves words behind that cannot be kept now', async () => {
  await press('.notes .elsewhere button');
  await press('.notes .elsewhere .entries button:nth-of-type(2)');
  await expect.poll(() => panel()?.page.isLoading()).toBe(false);
  const small = panel()?.page as Page;
  await expect.poll(() => small.value('document.querySelectorAll("textarea").length')).toBe(1);
  // Set only after the note has loaded, so that reading works and just the keeping fails.
  workspace.state.isAway = true;
  await write('textarea', 'kept in the end', small);
  await press('.own-frame .close', small);
  await expect.poll(() => small.value('document.querySelectorAll("dialog").length')).toBe(1);
  workspace.state.isAway = false;
  // Nobody answers the dialog. That the workspace can be reached again is enough for the window to
  // keep the words and close.
  await expect.poll(panel).toBeUndefined();
  expect([...workspace.held.values()]).toEqual(['kept in the end']);
});

test('a window of its own closes only once the files that were added in it are kept', async () => {
  await press('nav [title=Files]');
  await press('.files .elsewhere button');
  await press('.files .elsewhere .entries button');
  await expect.poll(() => panel()?.page.isLoading()).toBe(false);
  const own = panel()?.page as Page;
  await expect.poll(() => own.value('document.querySelectorAll(".list-room").length')).toBe(1);
  workspace.state.isAway = true;
  // As if the person had chosen these.
  await own.run(`HTMLInputElement.prototype.click = function () {
    const chosen = new DataTransfer();
    for (const name of ['one', 'two']) chosen.items.add(new File([name], name));
    this.files = chosen.files;
    this.onchange();
  }`);
  await press('.list-room .buttons button', own);
  panel()?.close();
  await expect.poll(() => own.value('document.querySelectorAll("dialog").length')).toBe(1);
  workspace.state.isAway = false;
  await expect.poll(panel).toBeUndefined();
  const files = [...workspace.files.values()].map(String);
  // The store also holds other files, such as the desk file, so only the presence of these two is
  // checked, in any order.
  expect(files).toEqual(expect.arrayContaining(['one', 'two']));
});

test('what the search finds is shown in the window in which its room stands', async () => {
  workspace.keep(8, 'lease.txt', 'two years');
  await press('nav [title=Files]');
  await press('.files .elsewhere button');
  await press('.files .elsewhere .entries button');
  await expect.poll(() => panel()?.page.value('document.querySelector("li") !== null')).toBe(true);
  await keyboardIn(main());
  xdotool('key', 'ctrl+f');
  await expect.poll(() => main().page.value('document.activeElement.type')).toBe('search');
  xdotool('type', 'lease');
  xdotool('key', 'Return');
  // Undefined while no file page exists, so the poll simply goes on until one shows the text.
  const text = async () => filePage()?.value('document.querySelector("pre")?.textContent');
  await expect.poll(text).toBe('two years');
  // There it finds what that room holds.
  workspace.keep(9, 'will.txt', 'to all');
  const own = panel() as Window;
  // The keys have to reach the file page that lies in this window, so its page is paired with the
  // focus of the window. Without a file page, the window's own page is used.
  await keyboardIn({ page: filePage() ?? own.page, focus: own.focus });
  xdotool('key', 'Escape');
  await expect.poll(() => own.page.value('document.querySelector("li") !== null')).toBe(true);
  xdotool('key', 'ctrl+f');
  await expect.poll(() => own.page.value('document.activeElement.type')).toBe('search');
  xdotool('type', 'l');
  // The single letter is found in both names, "lease.txt" and "will.txt", but not in "one" or
  // "two" from the test before.
  await expect
    .poll(() => own.page.value('document.querySelector(".finding ul").innerText'))
    .toBe('lease.txt\nwill.txt');
  // Down goes on from the first hit to the second, so "will.txt" opens, whose text is "to all".
  xdotool('key', 'Down', 'Return');
  await expect.poll(text).toBe('to all');
  own.close();
  await expect.poll(panel).toBeUndefined();
});

test('a window whose page cannot be had goes again: it would have no button to close it', async () => {
  workspace.state.isAway = true;
  const wanted = JSON.stringify({ id: 'lost', route: '/lost', title: 'Lost' });
  // The callback is registered before the window is asked for, so that its end can't be missed.
  await main().page.run(`lost = null;
    kelvora.onDetachedClosed(id => { lost = id; });
    kelvora.openDetachedWindow(${wanted})`);
  await expect.poll(() => main().page.value('lost')).toBe('lost');
  workspace.state.isAway = false;
});

test('a plain text of the workspace stays in a window of its own', async () => {
  workspace.keep(7, 'list.txt', 'milk');
  const wanted = JSON.stringify({
    id: 'text',
    route: `/ws/kept/${idOf(7)}/list.txt`,
    title: 'List',
  });
  await main().page.run(`kelvora.openDetachedWindow(${wanted})`);
  const text = () => panel()?.page.value('document.body.innerText');
  await expect.poll(text).toBe('milk');
  await expect.poll(() => panel()?.page.isLoading()).toBe(false);
  // One reading could come just before something else replaced the text, so it is read several
  // times after loading has ended.
  for (let times = 0; times < 5; times += 1) expect(await text()).toBe('milk');
  panel()?.destroy();
});

test('a note fills a display, and leaves it by a key', async () => {
  await main().page.run(`kelvora.startPresentation({ route: '/presented/notes' })`);
  const text = () => panel()?.page.value('document.querySelector(".presented-note")?.textContent');
  await expect.poll(text).toBe('kept in the end');
  const { width, height } = desktop.displays.primary().bounds;
  await expect.poll(() => panel()?.bounds()).toEqual({ x: 0, y: 0, width, height });
  let ends = 0;
  desktop.channels.on('present:stop', () => {
    ends += 1;
  });
  const pressEscape = 'dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }))';
  // A question that stands above the note takes the key for itself.
  const ask = 'document.body.append(document.createElement("dialog"))';
  await panel()?.page.run(`${ask}; ${pressEscape}; document.querySelector('dialog').remove()`);
  // An empty script gives a message from the one before time to arrive. Otherwise the count might
  // be read too early and be 0 by luck.
  await panel()?.page.run('');
  expect(ends).toBe(0);
  await panel()?.page.run(pressEscape);
  await expect.poll(panel).toBeUndefined();
});

test('a link in a PDF leads the person from a window of its own to a tab of the workspace', async () => {
  const pages = ['/panel/notes', '/sign-in'].map(path => LOCAL_ORIGIN + path);
  // A neighbouring file, two places of the workspace itself and one page from outside. The last is
  // the one whose title is awaited below.
  const links = ['chapter2.pdf', ...pages, site.url('/linked')];
  workspace.keep(10, 'manual.pdf', await linkedPdf(...links));
  await press('nav [title=Files]');
  // Waits until the last opened file has taken the keyboard focus, because this closes an open
  // menu.
  await expect.poll(async () => filePage()?.value('document.hasFocus()')).toBe(true);
  await press('.files .elsewhere button');
  await press('.files .elsewhere .entries button');
  await expect.poll(() => panel()?.page.isLoading()).toBe(false);
  const own = panel() as Window;
  // It shows what was open there last.
  await press('.file-viewer .tools button', own.page);
  await press('.kept-files li:last-child .buttons button', own.page);
  // The place is asked anew for each link, right before the click on it.
  for (const at of links.keys()) xdotool('mousemove', ...(await placeOfLink(own, at)), 'click', 1);
  await expect.poll(() => desktop.pages.all().map(page => page.title())).toContain('/linked');
  await expect.poll(main().isFocused).toBe(true);
  expect(own.isDestroyed()).toBe(false);
});
