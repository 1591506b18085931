/*
 * Drives the browser room with real key presses and clicks, then reads back the tab strip, the
 * keyboard focus and whether pages are visible. One workspace page serves the whole run: tabs,
 * windows and the stored desk pass from test to test, and some tests begin with what the one
 * before left open, so their order matters. Some helpers question the workspace page, while
 * `pageOf` reaches into the page of a tab. Input and drawing arrive in their own time, so results
 * are mostly polled for before the next key goes out.
 */
import { expect, test } from 'vitest';
import type { DeskWindow } from '../../programs/pages/app/desk/desk.ts';
import { DESK_FILE } from '../../programs/shared/desk.ts';
import type { Page } from '../../src/platform/pages.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { navigation } from '../../src/shared/contracts/page-bridge/shell-families.ts';
import { FORGET, outcomeOf } from './page-acts.ts';
import { workspacePage } from './workspace-page.ts';

const { site, main, desktop, xdotool, browse, press, workspace, beginAtRest } = await workspacePage(
  1,
  [],
);
// Through `target="_blank"` a plain Return on this link opens a further tab instead of leading the
// page on.
site.serve(
  '/reading',
  `<title>Reading</title><style>a { display: block; height: 200px }</style>
   <a href="/linked" target="_blank">on</a>`,
);
/**
 * Looks anew at each call, so a page is found only under the title it has now. Of two pages with
 * the same title the first wins, and without a match the result is undefined, which is why callers
 * write `?.`.
 */
const pageOf = (title: string) => desktop.pages.all().find(page => page.title() === title);
/** Titles, with the chosen one in brackets. */
const strip = () =>
  main().page.value(`[...document.querySelectorAll('[role=tab]')].map(tab =>
    tab.ariaSelected === 'true' ? '[' + tab.innerText + ']' : tab.innerText).join(' ')`);
/**
 * Without a heading the answer arrives as null, which the tests take to mean that the page itself
 * is shown and no message.
 */
const said = () => main().page.value('document.querySelector(".browser-room h2")?.innerText');
const focusedText = () => main().page.value('document.activeElement.innerText');
/**
 * The second callback runs a frame after the first, so by the end a change made beforehand has
 * been through one whole drawing.
 */
const FRAMES = 'new Promise(requestAnimationFrame).then(() => new Promise(requestAnimationFrame))';
/**
 * A page that does not exist gives undefined and never true, so a wrong title fails here instead
 * of slipping through.
 */
const isInHand = (page?: Page) => expect.poll(() => page?.value('document.hasFocus()')).toBe(true);

test('a person goes through their tabs by the keys alone, in pages and around them', async () => {
  await browse('/reading');
  await expect.poll(strip).toBe('[Reading]');
  // The keys of xdotool go to whatever has the keyboard, so the focus must have arrived before the
  // next key is sent.
  await isInHand(pageOf('Reading'));
  // The link is the first thing there.
  xdotool('key', 'Tab', 'ctrl+Return');
  await expect.poll(strip).toBe('[Reading] /linked');
  // The link still has the focus. With ctrl it opened its target behind Reading, without it the
  // target comes to the front, hence a second /linked.
  xdotool('key', 'Return');
  await expect.poll(strip).toBe('Reading /linked [/linked]');
  xdotool('key', 'ctrl+w');
  // Closing the third tab leads back to Reading, from which it was opened, and not to its
  // neighbour /linked.
  await expect.poll(strip).toBe('[Reading] /linked');
  xdotool('key', 'ctrl+Page_Down');
  await expect.poll(strip).toBe('Reading [/linked]');
  await isInHand(pageOf('/linked'));
  xdotool('key', 'ctrl+t');
  await expect.poll(strip).toBe('Reading /linked [New tab]');
  await expect
    .poll(() => main().page.value('document.activeElement.matches("[inputmode=url]")'))
    .toBe(true);
  // The address field belongs to the workspace page, so that page needs the keyboard before an
  // address is typed.
  await isInHand(main().page);
  // Nothing is there to be looked through or printed.
  xdotool('key', 'ctrl+f', 'ctrl+p');
  // Had ctrl+f or ctrl+p opened anything, these letters would have gone there and no /third would
  // appear.
  xdotool('type', site.url('/third'));
  xdotool('key', 'Return');
  await expect.poll(strip).toBe('Reading /linked [/third]');
  await isInHand(pageOf('/third'));
  xdotool('key', 'ctrl+Tab');
  await expect.poll(strip).toBe('[Reading] /linked /third');
  await isInHand(pageOf('Reading'));
  // However quickly they come.
  xdotool('key', 'ctrl+Tab', 'ctrl+Tab', 'ctrl+Tab');
  // Three steps through three tabs end where they began: /linked, /third, Reading. One lost key
  // press would leave another tab in brackets.
  await expect.poll(strip).toBe('[Reading] /linked /third');
  await isInHand(pageOf('Reading'));
  xdotool('key', 'ctrl+w');
  await expect.poll(strip).toBe('[/linked] /third');
  // The key closes a tab and must not reach the window around it.
  expect(main().isDestroyed()).toBe(false);
});

test('several tabs go together only after a question', async () => {
  await press('.browser .bar > [title=Close]');
  await press('dialog .primary');
  // The `.primary` answer leaves the tabs as they were; the `.plain` one below closes them all.
  expect(await strip()).toBe('[/linked] /third');
  await press('.browser .bar > [title=Close]');
  await press('dialog .plain');
  await expect.poll(strip).toBe('');
});

test('a page stays in sight though another room came above it for a moment', async () => {
  await browse('/reading');
  // The page itself is asked, since the workspace could show its frame while the engine holds the
  // page hidden.
  const isSeen = () => pageOf('Reading')?.value('document.visibilityState === "visible"');
  await expect.poll(isSeen).toBe(true);
  // Both clicks run in one script, a single frame apart. Two separate calls of `press` could not
  // promise so short a moment.
  await outcomeOf(
    main().page,
    `(async (press = title => document.querySelector('nav [title=' + title + ']').click()) => {
      press('Files');
      await new Promise(requestAnimationFrame);
      press('Browser');
    })()`,
  );
  // By then the picture is drawn that would have stood in its place.
  const place = 'document.querySelector(".last-picture")?.style.width';
  await expect.poll(() => main().page.value(place)).toMatch('px');
  // Two more frames give a late hiding of the page the time to happen, so that the check after it
  // means something.
  await outcomeOf(main().page, FRAMES);
  expect(await isSeen()).toBe(true);
});

test('a click into a page brings the browser above what stands beside it', async () => {
  const front = () => main().page.value('document.querySelector(".desk-window.front").className');
  // The message names a direction but no room, so it falls on the window in front. The class is
  // compared whole, for example 'desk-window browser left front', which proves room, side and
  // front at once.
  const stand = (direction: 'left' | 'right', room: string) => {
    main().page.send(navigation.onOverlayWindowAction.channel, { type: 'snap', direction });
    return expect.poll(front).toBe(`desk-window ${room} ${direction} front`);
  };
  await browse('/beside');
  await stand('left', 'browser');
  // Notes has to come to the front first, or the next snap would move the browser again.
  await press('nav [title=Notes]');
  await stand('right', 'notes');
  const { x, y } = main().bounds();
  const click = () => {
    // xdotool counts from the corner of the screen, so the window's own place is added. 200 from
    // the left lies in the half where the browser stands.
    xdotool('mousemove', x + 200, y + 400, 'click', 1);
    return front();
  };
  // The click itself is polled: each try clicks again, half a second apart, because the front may
  // be read before a click has had its effect.
  await expect.poll(click, { interval: 500 }).toMatch('browser');
});

test('a page is seen behind a smaller window also where both came back together', async () => {
  await press('.browser .whole-toggle');
  await press('nav [title=Notes]');
  await press('.notes .whole-toggle');
  // The second press takes back the first, so Notes ends as a smaller window before the browser,
  // which stays whole.
  await press('.notes .whole-toggle');
  const remembered = (): readonly DeskWindow[] =>
    JSON.parse(String(workspace.files.get(DESK_FILE)));
  // The desk is stored some time after the click. Loading the workspace before `fill` is null
  // there would bring back an older arrangement.
  const notesFill = () => remembered().find(({ room }) => room === 'notes')?.fill;
  await expect.poll(notesFill).toBe(null);
  await main().page.run(FORGET);
  await main().page.load(`${LOCAL_ORIGIN}/desktop`);
  const seen = () => pageOf('/beside')?.value('document.visibilityState');
  // '640px' is read as 640. Without a picture there is no number to compare, and the poll goes on.
  const picture = () =>
    main().page.value('Number.parseInt(document.querySelector(".last-picture")?.style.width)');
  await expect.poll(picture).toBeGreaterThan(300);
  // What is seen behind Notes is the picture; the page itself is hidden.
  await expect.poll(seen).toBe('hidden');
  // One that failed there stays behind it, however often it tries again.
  const page = pageOf('/beside');
  await page?.run(`location = '${site.untrustedUrl('/')}'`);
  await expect.poll(said).toMatch('could not prove');
  await page?.run('location = "/silent"');
  await expect
    .poll(() => main().page.value('document.querySelector(".last-picture") !== null'))
    .toBe(true);
  await outcomeOf(main().page, FRAMES);
  expect(await page?.value('document.visibilityState')).toBe('hidden');
});

test('the tab of a crashed page keeps its title, and the message in its place gets the keyboard focus', async () => {
  await browse('/fallen');
  // Given a string, `toMatch` only asks whether it is contained, so tabs left by earlier tests do
  // no harm.
  await expect.poll(strip).toMatch('[/fallen]');
  await isInHand(pageOf('/fallen'));
  pageOf('/fallen')?.endProcess();
  await expect.poll(said).toBe('This page has stopped working.');
  // The process that knew the title is gone, so the strip must have kept it.
  expect(await strip()).toMatch('[/fallen]');
  await isInHand(main().page);
  await expect.poll(focusedText).toMatch('This page has stopped working.');
  // Proves that keys are heard again: the focus leaves the message for the address field.
  xdotool('key', 'ctrl+l');
  const isInAddress = 'document.activeElement.matches("[inputmode=url]")';
  await expect.poll(() => main().page.value(isInAddress)).toBe(true);
});

test('an error without a page is told, and one with a page is shown', async () => {
  // This error answer brings a page of its own, titled Missing, which is shown like any other.
  // /broken brings none, so the room has to speak.
  await browse('/missing');
  await expect.poll(strip).toMatch('[Missing]');
  await browse('/broken');
  await expect.poll(said).toMatch('answered with an error');
  // A screen reader says what has the keyboard.
  await expect.poll(focusedText).toMatch('answered with an error');
  // There the person is back at the page before.
  await press('.tools [title=Back]');
  await expect.poll(strip).toMatch('[Missing]');
  // The message must go along with the page that failed.
  expect(await said()).toBeNull();
});

test('of an answer to a form that nobody has kept the person hears that it was sent', async () => {
  site.serve('/order', '<title>Order</title><form method="post" action="/receipt"><button>');
  await browse('/order');
  await expect.poll(strip).toMatch('[Order]');
  await pageOf('Order')?.run("document.querySelector('button').click()");
  await expect.poll(strip).toMatch('[Receipt]');
  pageOf('Receipt')?.endProcess();
  await expect.poll(said).toBe('This page has stopped working.');
  // The same button serves twice. Its first press leads to the message that this page answered a
  // form, the second goes back to the form.
  await press('.browser-room .buttons button');
  await expect.poll(said).toBe('This page was the answer to what you sent.');
  expect(site.visits.at(-1)).toBe('sent to outside.example.com/receipt');
  await press('.browser-room .buttons button');
  await expect.poll(strip).toMatch('[Order]');
  expect(await said()).toBeNull();
});

test('who thinks better of an address and goes on by a link reads where that leads', async () => {
  // The link covers the whole page, so a click in the middle is sure to hit it.
  site.serve('/wide', '<title>Wide</title><a href="/led" style="position: fixed; inset: 0">on</a>');
  await browse('/wide');
  await expect.poll(strip).toMatch('[Wide]');
  await isInHand(pageOf('Wide'));
  xdotool('key', 'ctrl+l');
  await isInHand(main().page);
  xdotool('type', 'www.bank');
  const address = () => main().page.value('document.querySelector(".tools input").value');
  await expect.poll(address).toBe('www.bank');
  const { x, y, width, height } = main().bounds();
  xdotool('mousemove', x + Math.round(width / 2), y + Math.round(height / 2), 'click', 1);
  await expect.poll(strip).toMatch('[/led]');
  await expect.poll(address).toBe(site.url('/led'));
});

test('who writes in a page goes on there after a press on the frame or a menu, and by one click behind a smaller room', async () => {
  site.serve(
    '/writing',
    '<title>Writing</title><textarea style="position: fixed; inset: auto 0 0"></textarea>',
  );
  await browse('/writing');
  await expect.poll(strip).toMatch('[Writing]');
  const written = () => pageOf('Writing')?.value('document.querySelector("textarea").value');
  // Types without clicking, so the text arrives only if the field still has the focus within its
  // page. Earlier texts stay: after 'two' the field holds both words.
  const isWritten = async (text: string) => {
    await isInHand(pageOf('Writing'));
    xdotool('type', text);
    await expect.poll(written).toMatch(text);
  };
  const { x, y, width, height } = main().bounds();
  const clickAt = (left: number, top: number) =>
    xdotool('mousemove', x + left, y + top, 'click', 1);
  // The field is fixed to the lower edge of the page, so 20 above the bottom of the window lies
  // within it.
  const clickIntoField = () => clickAt(40, height - 20);
  // Only now it stands where it is clicked.
  await isInHand(pageOf('Writing'));
  clickIntoField();
  await isWritten('one');
  // The bar by which the window is moved.
  clickAt(width / 2, 10);
  await isWritten('two');
  await press('.title-bar .workspace > button');
  // The open menu has taken the keyboard to the workspace page; Escape must give it back to the
  // field.
  await isInHand(main().page);
  xdotool('key', 'Escape');
  await isWritten('three');
  // With the field's focus taken away, 'four' can arrive only if the one click below both brings
  // the page forward and lands in the field.
  await pageOf('Writing')?.run('document.activeElement.blur()');
  await press('nav [title=Notes]');
  await expect.poll(() => pageOf('Writing')?.value('document.visibilityState')).toBe('hidden');
  clickIntoField();
  await isWritten('four');
});

test('after the windows were lost twice no tab loads before a click, documents included', async () => {
  await browse('/at-rest');
  await expect.poll(strip).toMatch('[/at-rest]');
  const remembered = () => String(workspace.files.get(DESK_FILE));
  // The title must be in the stored desk before the workspace page is left, since the rest is
  // built upon that file.
  await expect.poll(remembered).toMatch('"title":"/at-rest"');
  await main().page.run(FORGET);
  // From then on nothing keeps it anew.
  await main().page.load('about:blank');
  const desk: DeskWindow[] = JSON.parse(remembered());
  const word = { id: 'word', kind: 'word', partition: 'persist:m365', title: 'Contract' } as const;
  const address =
    'https://linden.sharepoint.com/sites/team/_layouts/15/Doc.aspx?file=Contract.docx';
  // Adds a document as last tab to each window that has tabs. Windows without them stay as they
  // are, because JSON leaves out an undefined `tabs`.
  const withDocument = desk.map(({ tabs, ...window }) => {
    const open = [...(tabs?.open ?? []), { ...word, address }];
    return { ...window, tabs: tabs && { ...tabs, open } };
  });
  workspace.files.set(DESK_FILE, Buffer.from(JSON.stringify(withDocument)));
  beginAtRest();
  // Counted after the old page has gone and before the new one loads, so any request of a restored
  // tab would show as a difference.
  const visits = site.visits.length;
  await main().page.load(`${LOCAL_ORIGIN}/desktop`);
  // As an expression the brackets need escaping, and `$` makes sure that the document came back as
  // the last tab.
  await expect.poll(strip).toMatch(/\[\/at-rest\] Contract$/);
  await expect.poll(said).toBe('This page has stopped working.');
  // Both tabs stand in the strip, yet the workspace page is the only page that exists.
  expect(desktop.pages.all()).toEqual([main().page]);
  expect(site.visits.length).toBe(visits);
  await press('.browser-room .buttons button');
  await expect.poll(() => site.visits.at(-1)).toMatch('/at-rest');
});
