/*
 * These tests put document pages into the workspace's window, act on them with page scripts and
 * real key presses, and poll until a page, dialog or window reaches the expected state. They share
 * one played web and one set of views, so each page is opened under an id of its own, and a test
 * that changes the epoch or disables the main window sets it back at its end. Sign-in dialogs are
 * found as windows whose parent is the main window.
 */
import { afterAll, expect, test } from 'vitest';
import { openPlayedWeb } from '../../development/web/played-web.ts';
import { realViews } from './real-views.ts';

const web = await openPlayedWeb();
afterAll(web.close);
const { open, ask, main, views, setEpoch, editorProtection, desktop, xdotool } = await realViews({
  web,
});

/**
 * Asking yields either a function, whose result is the answer, or nothing, which counts as false.
 */
const closeAsAtQuit = async () =>
  (await (await editorProtection().askToCloseManagedEditors())?.()) ?? false;

const WORD = { editorKind: 'word', partition: 'persist:m365' };
const DOCUMENT = 'https://linden.sharepoint.com/sites/team/_layouts/15/Doc.aspx?file=Contract.docx';
const SIGN_IN = 'https://login.microsoftonline.com/common';
/** From then on nothing is saved. */
const LOSE_SIGN_IN = "fetch(location, { method: 'DELETE' })";
const GO_ASTRAY = "location = 'https://pin.example.com/card'";
/**
 * Reloads the workspace's page as after a crash. The page of this test doesn't show its document
 * again.
 */
async function reloadAfterCrash() {
  const { page } = main();
  // Has to come before the load, which replaces the workspace page; afterwards the document stands
  // in a window other than main().
  expect(editorProtection().preserveManagedEditorsBeforeRecovery(main())).toBe(true);
  await page.load(page.url());
}
const nameInFront = () => xdotool('getwindowfocus', 'getwindowname').trim();

test('a document keeps what was typed into it while its window goes, and asks before it closes', async () => {
  const page = await open('doc', DOCUMENT, WORD);
  await page.run("onbeforeunload = () => 'stay'");
  page.focus();
  const typed = () => page.value("document.querySelector('textarea').value");
  await expect
    .poll(async () => {
      // Pressed again in each round until the page takes it, so the number of letters isn't known
      // and the patterns allow for several.
      xdotool('key', 'a');
      return typed();
    })
    .toMatch(/^a/);

  await reloadAfterCrash();
  const window = desktop.windows.ofPage(page);
  await expect.poll(() => page.value('[innerWidth, innerHeight]')).toEqual([1100, 800]);
  await expect
    .poll(async () => {
      // Nothing calls page.focus() here, so the letter arrives only if the new window has the
      // keyboard by itself.
      xdotool('key', 'b');
      return typed();
    })
    .toMatch(/^a+b/);
  // A text such as "aabThe" proves that neither the typed letters nor the caret behind them were
  // lost on the way.
  expect([window === main(), await typed()]).toEqual([false, expect.stringMatching(/^a+b+The/)]);

  // The question's first button keeps the document, the second closes it.
  const hasKeyboard = () =>
    xdotool('getwindowfocus', 'getwindowname').startsWith('Close Word document');
  const answer = async (...keys: readonly string[]) => {
    // A question still open from the call before would otherwise be taken for the new one.
    await expect.poll(hasKeyboard).toBe(false);
    // Not awaited yet, because the promise waits for the keys that are pressed below.
    const asked = closeAsAtQuit();
    await expect.poll(hasKeyboard).toBe(true);
    // What is pressed before anybody can have read it doesn't count.
    xdotool('sleep', 0.6, 'key', ...keys);
    return asked;
  };
  // The array is filled from left to right, so isDestroyed is read only after the answer has come.
  expect([await answer('Escape'), page.isDestroyed()]).toEqual([false, false]);
  // The page itself asks to stay.
  expect([await answer('Tab', 'Return'), page.isDestroyed()]).toEqual([false, false]);
  await page.run('onbeforeunload = null');
  expect([await answer('Tab', 'Return'), page.isDestroyed()]).toEqual([true, true]);
  expect(window?.isDestroyed()).toBe(true);
  expect(await ask('create', { id: 'doc' })).toEqual({ success: true });
});

test("a document opens again by way of its company's own sign-in server", async () => {
  const page = await open('company', DOCUMENT, WORD);
  // The reload waits for the request to finish, or the page could still come back signed in.
  await page.run(`${LOSE_SIGN_IN}.then(() => location.reload())`);
  await expect.poll(page.title).toBe('Sign in to your account');
  await page.run('document.forms[1].submit()');
  await expect.poll(page.title).toBe('Linden: sign in');
  await page.run('document.forms[0].submit()');
  await expect.poll(page.url).toBe(DOCUMENT);
});

test('a document whose sign-in has run out is saved after a new one, which leads nowhere else', async () => {
  const page = await open('signs-in', DOCUMENT, WORD);
  await page.run(LOSE_SIGN_IN);
  const dialog = () => desktop.windows.all().find(window => window.parent() === main());
  async function signIn(how: string) {
    // The engine opens a window only for whoever has done something in the page.
    await page.run(
      `made = null; onkeydown = () => { made ??= open('${SIGN_IN}', '', 'width=900'); }`,
    );
    // Setting made to null allows one new window per call, and ??= keeps further key presses from
    // opening a second. The page asks for a width of 900, but the dialog keeps to its own 540 by
    // 720.
    await expect
      .poll(() => {
        page.focus();
        xdotool('key', 'a');
        return dialog()?.bounds();
      })
      .toMatchObject({ width: 540, height: 720 });
    await expect.poll(() => dialog()?.page.title()).toMatch('Sign in');
    await dialog()?.page.run(how);
  }
  const toCompany = 'document.forms[1].submit()';
  // Both ways out must end at the same notice: a form on the sign-in page and a plain change of
  // address.
  for (const astray of [toCompany, "location = 'https://start.example/'"]) {
    await signIn(astray);
    const said = () => dialog()?.page.value('document.querySelector("h1")?.textContent');
    await expect.poll(said).toBe('This sign-in leads to a site that cannot be shown here');
    await expect.poll(nameInFront).toBe('Vimra — Secure sign-in');
    // Left open, this dialog would be the one that the next round finds.
    dialog()?.destroy();
  }
  await signIn('document.forms[0].submit()');
  await expect.poll(dialog).toBeUndefined();
  // Each round saves again and reads the status at once, so a save that takes time shows up in a
  // later round.
  await expect.poll(() => page.value('save(), status.value')).toBe('Saved');
});

test('a document that is led to another site is a page like any, and no lock leaves it', async () => {
  const before = await open('before', DOCUMENT, WORD);
  await before.run(GO_ASTRAY);
  await expect.poll(before.title).toBe('/card');
  const during = await open('during', DOCUMENT, WORD);
  setEpoch(null);
  // The first page has left its document and goes with the other views; the second still shows its
  // document and stays until it is led away too.
  views().closeViews?.();
  expect([before.isDestroyed(), during.isDestroyed()]).toEqual([true, false]);
  await during.run(GO_ASTRAY);
  await expect.poll(during.isDestroyed).toBe(true);
  setEpoch(2);
});

test('a sign-in that its document writes itself is seen by nobody', async () => {
  const page = await open('writes', DOCUMENT, WORD);
  const dialog = () => desktop.windows.all().find(window => window.parent() === main());
  const write = "made.document.write('<title>False</title>Your password:')";
  // The window is kept in made on the page, so that the later scripts can send it to other
  // addresses.
  await page.run(`onkeydown = () => { window.made ??= open('about:blank'); ${write}; }`);
  await expect
    .poll(() => {
      page.focus();
      xdotool('key', 'a');
      return dialog()?.page.title();
    })
    .toBe('False');
  // The title proves that the window exists and was written to, though it isn't shown.
  expect(dialog()?.isVisible()).toBe(false);
  await page.run(`made.location = '${SIGN_IN}'`);
  await expect.poll(nameInFront).toBe('Vimra — Secure sign-in — login.microsoftonline.com');
  await page.run("made.location = 'about:blank'");
  await expect.poll(dialog).toBeUndefined();
});

test('a document cannot open its sign-in above a card that blocks the workspace', async () => {
  const page = await open('blocked', DOCUMENT, WORD);
  const dialog = () => desktop.windows.all().find(window => window.parent() === main());
  // The key press permits the window, and the delay of a second leaves time to disable the main
  // window before it opens.
  await page.run(`onkeydown = () => {
    onkeydown = null;
    document.title = 'pressed';
    setTimeout(() => open('${SIGN_IN}'), 1000);
  }`);
  const press = () => {
    page.focus();
    xdotool('key', 'a');
    return page.title();
  };
  await expect.poll(press).toBe('pressed');
  main().setEnabled(false);
  await expect.poll(() => dialog()?.page.title()).toMatch('Sign in');
  expect(dialog()?.isVisible()).toBe(false);
  dialog()?.destroy();
  main().setEnabled(true);
});

test('a window that shows nothing but a document says at which site that stands', async () => {
  const page = await open('named', DOCUMENT, WORD);
  await reloadAfterCrash();
  const name = 'Vimra — Word document recovery — ';
  await expect.poll(nameInFront).toBe(`${name}linden.sharepoint.com`);
  // The host begins like the real sign-in server but belongs to pin.example.com, so the title must
  // cut it at the front and keep its end.
  await page.run("location = 'https://login.microsoftonline.com.of.your.team.pin.example.com/'");
  await expect.poll(nameInFront).toMatch(/^Vimra .+ — \W*…[^ ]+pin\.example\.com$/);
  // It holds nothing by then, and nobody is asked about it.
  desktop.windows.ofPage(page)?.close();
  // No key is pressed here, so a question would keep the page alive until the poll runs out.
  await expect.poll(page.isDestroyed).toBe(true);
});
