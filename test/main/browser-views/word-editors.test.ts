/*
 * Follows Word documents that are open in a workspace window through closing, crashes, locks,
 * quits and sign-ins. The rule behind the tests is that a document with a living page is not lost
 * without the person's consent: requests that would replace it are refused, and if its surrounding
 * window goes, it moves to a window of its own. The workspace side speaks through main.ask,
 * recovery and quit through editorProtection, and the engine through host. Waiting periods pass
 * only when the test advances the clock, so pending work often has to settle first.
 */
import { expect, test } from 'vitest';
import { managedViews } from '../../support/managed-views.ts';
import { settled } from '../../support/manual-clock.ts';
import { OWN } from '../../support/page-desktop.ts';

const DOCUMENT = 'https://contoso.sharepoint.com/sites/a/Notes.docx';
const PLACE = { x: 10, y: 20, width: 300, height: 200 };
const WISHES = {
  ...{ id: 'doc', editorKind: 'word', partition: 'persist:m365' },
  ...{ url: DOCUMENT, bounds: PLACE, visible: true },
};
const CLOSED = { success: true, closed: true };
/**
 * These are the positions of the buttons in the question dialog, as the host reports them back.
 */
const [KEEP, CLOSE] = [0, 1];

/** A document that is open in the workspace, whose person answers every question about it alike. */
async function openDocument(answer = KEEP) {
  const views = await managedViews();
  const { main, host, newest, desktop } = views;
  async function open(id: string) {
    expect(await main.ask('create', { ...WISHES, id })).toEqual({ success: true });
    // The getter itself is passed on, so that each poll reads the address anew; calling it here
    // would compare one early value for ever.
    await expect.poll(newest().url).toBe(DOCUMENT);
    return newest();
  }
  const page = await open('doc');
  host.reply('dialog.message', () => ({ button: answer, checked: false }));
  return {
    ...views,
    open,
    page,
    // Counts from the start of the test, so expected numbers grow from one request to the next.
    questions: () => host.asked('dialog.message').length,
    /** The window in which it stands now. */
    window: () => desktop.windows.ofPage(page),
    // Looks the window up at each call, because a document may move to another one during a test.
    isSeen: () => desktop.windows.ofPage(page)?.isVisible() === true,
  };
}

test.each([
  { partition: 'persist:browser' },
  { url: 'http://contoso.sharepoint.com/Notes.docx' },
  { url: 'https://contoso.sharepoint.com:8443/Notes.docx' },
])('a document is not opened with %j, and its page may forget it', async change => {
  const { main } = await managedViews();
  expect(await main.ask('create', { ...WISHES, ...change })).toEqual({
    success: false,
    error: 'Invalid Word editor origin or partition',
  });
  // Closing an id that was never opened answers as closed, so the workspace page is not left with
  // an entry it cannot get rid of.
  expect(await main.ask('requestClose', 'doc')).toEqual(CLOSED);
});

test('a document is neither led away nor replaced, and found again by its own page', async () => {
  const { main, other, page } = await openDocument();
  const refused = { success: false, error: 'editor-close-required' };
  expect([
    await main.ask('destroy', 'doc'),
    await main.ask('park', ['doc']),
    await main.ask('navigate', 'doc', 'https://a.example/'),
    await main.ask('reload', 'doc'),
  ]).toEqual([refused, refused, refused, refused]);
  // A plain view in the same partition, belonging to another window, may not clear the partition's
  // data either, since the open document depends on it.
  await other.ask('create', { id: 'b', partition: 'persist:m365', url: DOCUMENT });
  expect(await other.ask('clearSiteData', 'b', { scope: 'partition' })).toEqual(refused);

  // Asking again with the same address takes over the living document instead of loading it a
  // second time. Another address under the same id is refused, and the open page stays as it was.
  expect(await main.ask('create', WISHES)).toEqual({ success: true, adopted: true });
  const replaced = await main.ask('create', { ...WISHES, url: `${DOCUMENT}?2` });
  expect(replaced).toMatchObject({ success: false });
  expect([page.isDestroyed(), page.url()]).toEqual([false, DOCUMENT]);
});

test('wherever a page leads to a document, the page around it opens the editor', async () => {
  const { main, newest, host } = await managedViews();
  const url = 'https://contoso.sharepoint.com/:w:/s/team/Ea1';
  await main.ask('create', { id: 'mail', url: 'https://mail.example/' });
  const page = newest();
  await expect.poll(page.url).toBe('https://mail.example/');
  // Here a navigation counts as the person's own exactly when it comes from a redirect, so the
  // first call is the one that is reported as isUnasked.
  const goes = (mainFrame: boolean, redirectedFrom: string | null) =>
    host.question('page.navigate', {
      ...{ page: page.id, url, mainFrame, redirectedFrom },
      byPerson: redirectedFrom !== null,
    });
  // Both attempts of the main frame are stopped and turned into new-window events. The one in an
  // inner frame is let through and tells the workspace nothing, which is why four events follow
  // from five attempts.
  expect([goes(true, null), goes(true, 'https://short.example/'), goes(false, null)]).toEqual([
    ...[false, false, true],
  ]);
  host.question('page.window', { page: page.id, url, byPerson: true, behind: true });
  await main.ask('navigate', 'mail', url);
  const wanted = { type: 'new-window', url, partition: 'persist:m365', editorKind: 'word' };
  const told = main.events('mail').filter(({ type }) => type === 'new-window');
  expect(told).toEqual([
    expect.objectContaining({ ...wanted, isUnasked: true }),
    expect.objectContaining(wanted),
    expect.objectContaining({ ...wanted, isBehind: true }),
    expect.objectContaining(wanted),
  ]);
  expect(page.url()).toBe('https://mail.example/');
  // The navigate request led to an editor instead of a load in this view, so loading must end as
  // false or the mail page would seem to load for ever.
  expect(main.events('mail').at(-1)).toMatchObject({ type: 'loading', loading: false });
});

test('a document whose page has fallen holds nobody, and can be loaded anew', async () => {
  const { main, host, page, questions, editorProtection } = await openDocument();
  // Once its page is gone there is nothing left to protect, so the navigate that a living document
  // refuses is accepted. The new load brings the protection back.
  host.fire('page.gone', { page: page.id, reason: 'killed', code: 9 });
  expect(editorProtection.hasOpenManagedEditors()).toBe(false);
  expect(await main.ask('navigate', 'doc', DOCUMENT)).toEqual({ success: true });
  expect(editorProtection.hasOpenManagedEditors()).toBe(true);
  host.fire('page.gone', { page: page.id, reason: 'killed', code: 9 });
  // With the page fallen again, closing asks neither the person nor Word.
  expect([await main.ask('requestClose', 'doc'), questions()]).toEqual([CLOSED, 0]);
});

test('a document closes once the person and Word let it, after one question', async () => {
  const { main, page, questions } = await openDocument(CLOSE);
  // Two requests made at the same time share one question and both get its result. A request after
  // the close still answers as closed.
  const answers = [main.ask('requestClose', 'doc'), main.ask('requestClose', 'doc')];
  expect([await Promise.all(answers), questions()]).toEqual([[CLOSED, CLOSED], 1]);
  expect(page.isDestroyed()).toBe(true);
  expect(main.events('doc').at(-1)).toMatchObject({ type: 'editor-closed', generation: 1 });
  expect(await main.ask('requestClose', 'doc')).toEqual(CLOSED);
});

// The third value is what Word's page answers when it is asked to close. A refusal by the person
// or by Word is a successful request with a reason; only silence makes success false.
test.each([
  ['the person goes on', KEEP, () => true, { success: true, reason: 'cancelled' }],
  ['Word keeps it', CLOSE, () => false, { success: true, reason: 'document_prevented_close' }],
  [
    'Word says nothing for 15 s',
    CLOSE,
    () => new Promise<boolean>(() => {}),
    { success: false, reason: 'close_unconfirmed' },
  ],
])('a document stays when %s', async (_, answer, leaves, expected) => {
  const { main, host, page, clock } = await openDocument(answer);
  host.reply('page.ask-to-close', leaves);
  const asked = main.ask('requestClose', 'doc');
  // Gives the request time to get past the person's question and reach Word. If the clock jumped
  // earlier, a wait that had not begun could not run out.
  for (let step = 0; step < 5; step += 1) await settled();
  await clock.advance(15_000);
  expect(await asked).toEqual({ closed: false, ...expected });
  expect(page.isDestroyed()).toBe(false);
});

test('Word holds a document back once; then the person may let what is not saved go', async () => {
  const { main, host, page, questions } = await openDocument();
  host.reply('page.ask-to-close', () => false);
  // The first request uses one answer, and Word's refusal ends it. From then on a second question
  // follows the first: CLOSE then KEEP leaves the document open, CLOSE then CLOSE closes it
  // although Word still refuses. That makes 1, 3 and 5 questions in all.
  const answers = [CLOSE, CLOSE, KEEP, CLOSE, CLOSE];
  // Should more questions come than expected, KEEP is answered, so a surplus one cannot close the
  // document by accident.
  host.reply('dialog.message', () => ({ button: answers.shift() ?? KEEP, checked: false }));
  const stays = { success: true, closed: false, reason: 'document_prevented_close' };
  expect([await main.ask('requestClose', 'doc'), questions()]).toEqual([stays, 1]);
  expect([await main.ask('requestClose', 'doc'), questions()]).toEqual([stays, 3]);
  expect([await main.ask('requestClose', 'doc'), questions()]).toEqual([CLOSED, 5]);
  expect(page.isDestroyed()).toBe(true);
});

test('a document outlives the page around it, in a window that asks before it closes', async () => {
  const { main, page, window, isSeen, questions, editorProtection, clock } =
    await openDocument(CLOSE);
  expect(editorProtection.preserveManagedEditorsBeforeRecovery(main.window)).toBe(true);
  // The document has already left this window, so a reload of the window no longer endangers it
  // and is not blocked.
  expect(editorProtection.blockManagedEditorHostReload(main.window)).toBe(false);
  const recovered = window();
  expect([recovered === main.window, page.isDestroyed()]).toEqual([false, false]);
  // The user gets the document back even if the workspace's page never loads again.
  await clock.advance(30_000);
  expect(isSeen()).toBe(true);

  // Closing the recovered window goes through the same question as a request from the workspace;
  // the window goes only together with its document.
  recovered?.close();
  await expect.poll(page.isDestroyed).toBe(true);
  expect([questions(), recovered?.isDestroyed()]).toEqual([1, true]);
});

test('a document is not shown in its own window while the page around it reloads', async () => {
  const { main, window, isSeen, ground, setEpoch, editorProtection, clock } = await openDocument();
  // Loads the workspace's own address again, which stands for its recovery after a crash.
  const reload = () => main.window.page.load(main.window.page.url());
  // The workspace's page crashes soon after an unlock.
  setEpoch(2);
  const workspace = ground.desktop.windows.create({ width: 800, height: 600, page: OWN });
  workspace.show();
  await settled();
  editorProtection.preserveManagedEditorsBeforeRecovery(main.window);
  await clock.advance(10_000);
  expect(isSeen()).toBe(false);
  // Showing the workspace again must not bring the document up either, as long as the page around
  // it has not finished loading.
  workspace.hide();
  workspace.show();
  await settled();
  expect(isSeen()).toBe(false);
  // The page crashes two more times, each time soon after it has loaded.
  for (const _ of [1, 2]) {
    await reload();
    await clock.advance(2_000);
    expect(isSeen()).toBe(false);
  }
  // The page asks for its document in the end, and it returns to the workspace window without
  // having been seen elsewhere.
  expect(await main.ask('create', WISHES)).toEqual({ success: true, adopted: true });
  expect(window()).toBe(main.window);

  // This time the page loads and stays up for 3 s without asking for the document, so it is shown
  // in its own window.
  editorProtection.preserveManagedEditorsBeforeRecovery(main.window);
  await reload();
  await clock.advance(3_000);
  expect([window() === main.window, isSeen()]).toEqual([false, true]);
});

test('a document whose window goes at a lock comes back with the workspace, as it stands', async () => {
  const { main, other, newest, setEpoch, ground, desktop, host, clock } = await managedViews();
  await other.ask('create', WISHES);
  const page = newest();
  await expect.poll(page.url).toBe(DOCUMENT);
  const isSeen = () => desktop.windows.ofPage(page)?.isVisible() === true;
  // A null epoch stands for the locked state. The document's page must survive the loss of its
  // window, but may not be seen while the lock lasts.
  setEpoch(null);
  page.setMuted(true);
  other.window.destroy();
  expect([page.isDestroyed(), isSeen()]).toEqual([false, false]);

  // Two rounds show that the return is not a one-time event: a new epoch with a new workspace
  // brings the document up again.
  for (const epoch of [2, 3]) {
    setEpoch(epoch);
    const workspace = ground.desktop.windows.create({
      ...{ width: 800, height: 600, show: false },
      page: OWN,
    });
    await settled();
    // An unlock alone is not enough; the document waits until the workspace is visible.
    expect(isSeen()).toBe(false);
    workspace.show();
    workspace.focus();
    await settled();
    // The workspace's page may have a place for it.
    await clock.advance(3_000);
    expect(isSeen()).toBe(true);
    // Not below the workspace, which may fill the screen.
    const isBrought = { window: desktop.windows.ofPage(page)?.id, action: 'focus' };
    expect(host.asked('window.do').at(-1)).toMatchObject(isBrought);
    // The page gets the keyboard focus and its sound back along with its window.
    expect([host.asked('page.focus').at(-1), page.isMuted()]).toEqual([
      { page: page.id, pressed: false },
      false,
    ]);
    // Then it stays where the person puts it, whatever else comes up.
    workspace.hide();
    workspace.show();
    await settled();
    expect(host.asked('window.do').at(-1)).not.toMatchObject(isBrought);
    // The next lock takes everything off the screen.
    desktop.windows.ofPage(page)?.hide();
  }
  const recovered = desktop.windows.ofPage(page);
  // The document was created from the other window, yet this one may take it over with the same
  // request. The window that held it in between is then removed, so no empty one remains.
  expect(await main.ask('create', WISHES)).toEqual({ success: true, adopted: true });
  expect([desktop.windows.ofPage(page), recovered?.isDestroyed()]).toEqual([main.window, true]);
});

test('a quit asks about each document until one stays, and closes none before all may', async () => {
  const { main, host, page, open, editorProtection } = await openDocument();
  await open('second');
  // The first quit uses CLOSE and KEEP, so it ends with null and closes neither document. The
  // second uses CLOSE twice and gets a function that does the closing.
  const answers = [CLOSE, KEEP, CLOSE, CLOSE];
  host.reply('dialog.message', () => ({ button: answers.shift() ?? KEEP, checked: false }));
  expect(await editorProtection.askToCloseManagedEditors()).toBeNull();
  const close = await editorProtection.askToCloseManagedEditors();
  // The order inside the array matters: the page is checked before close is called, which proves
  // that consent alone destroys nothing.
  expect([page.isDestroyed(), await close?.()]).toEqual([false, true]);
  expect([page.isDestroyed(), editorProtection.hasOpenManagedEditors()]).toEqual([true, false]);
  // With comesBack the workspace can tell a close at a quit from one the person asked for on its
  // own.
  const closed = { type: 'editor-closed', comesBack: true };
  expect(main.events('doc').at(-1)).toMatchObject(closed);
});

test('a document that has something to save holds up a quit before another one closes', async () => {
  const { main, host, page, open, editorProtection } = await openDocument(CLOSE);
  await open('second');
  // The person agrees to both, but the second page has something to save. The pages are asked
  // before any is closed, so the first document, which was ready to go, stays open as well.
  const answers = [true, false];
  host.reply('page.ask-to-leave', () => answers.shift() ?? true);
  expect(await editorProtection.askToCloseManagedEditors()).toBeNull();
  const stays = { type: 'editor-stays', reason: 'document_prevented_close' };
  expect([page.isDestroyed(), main.events('second').at(-1)]).toMatchObject([false, stays]);
});

test.each([
  ['leads to another site', 'site that cannot be shown here'],
  ['does not load', 'Check your internet connection'],
])('a sign-in that %s shows the message "%s"', async (reason, text) => {
  const { host, page, desktop, clock } = await openDocument();
  const url = 'https://login.microsoftonline.com/common';
  // The host gets the id of the new page, or null if the window is refused; 0 then matches no
  // window and the test fails at the text.
  const dialog = host.question('page.window', { page: page.id, url }) ?? 0;
  const shown = desktop.windows.all().find(window => window.page.id === dialog)?.page;
  if (reason === 'does not load') host.fire('page.failed', { page: dialog, code: -105, url });
  else {
    const other = { page: dialog, url: 'https://sts.contoso.example/', redirectedFrom: url };
    expect(host.question('page.navigate', { ...other, mainFrame: true })).toBe(false);
    // The browser engine also reports the refused navigation as a failed load.
    host.fire('page.failed', { page: dialog, code: -20, url });
  }
  await clock.advance(0);
  // The message is looked for in the decoded address of the page that the sign-in window shows.
  await expect.poll(() => decodeURIComponent(shown?.url() ?? '')).toContain(text);
});

test('a document may ask for a sign-in, which leads nowhere else and goes with it', async () => {
  const { main, host, page, desktop, ground } = await openDocument();
  const wants = (url: string) => host.question('page.window', { page: page.id, url });
  // A document that is not visible may not open a window, and a visible one only for an accepted
  // address.
  await main.ask('setVisible', 'doc', false);
  expect(wants('about:blank')).toBeNull();
  await main.ask('setVisible', 'doc', true);
  expect(wants('https://example.com/')).toBeNull();

  const opened = () => {
    const dialog = wants('https://login.microsoftonline.com/common') ?? 0;
    return { dialog, window: desktop.windows.all().find(made => made.page.id === dialog) };
  };
  const hidden = opened();
  // Hiding the document takes its sign-in window away, so none is left standing without the
  // document it belongs to.
  await main.ask('setVisible', 'doc', false);
  expect(hidden.window?.isDestroyed()).toBe(true);
  await main.ask('setVisible', 'doc', true);
  // One that got nowhere is not in the way of the next.
  const lost = opened();
  // The earlier window never loaded anything, so it is replaced. The new one stays invisible until
  // its page has loaded.
  const { dialog, window } = opened();
  expect([lost.window?.isDestroyed(), window?.isVisible()]).toEqual([true, false]);
  // It has to share the document's session, or the sign-in would not reach the document.
  expect([window?.parent(), window?.page.session]).toEqual([main.window, page.session]);
  await window?.page.load('https://login.microsoftonline.com/common');
  // Now that a sign-in is on screen, a further request is refused instead of replacing it.
  expect([window?.isVisible(), wants('about:blank')]).toEqual([true, null]);
  const mayGo = (url: string) =>
    host.question('page.navigate', { page: dialog, url, mainFrame: true, redirectedFrom: null });
  expect([mayGo('https://login.live.com/'), mayGo('https://example.com/')]).toEqual([true, false]);

  // Minimizing the workspace also ends the sign-in, while the document stays in its window.
  main.window.minimize();
  await expect.poll(() => window?.isDestroyed()).toBe(true);
  expect(ground.desktop.windows.ofPage(page)).toBe(main.window);
});
