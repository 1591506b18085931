import { expect, test } from 'vitest';
import { TYPED_STORE } from '../../../src/main/browser-views/typed-pages.ts';
import {
  FILE_PAGE_PARTITION,
  LOCAL_ORIGIN,
} from '../../../src/shared/contracts/local-constants.ts';
import { fieldsOf } from '../../../src/shared/strict-read.ts';
import { managedViews } from '../../support/managed-views.ts';
import { allSettled } from '../../support/manual-clock.ts';

const PLACE = { x: 0, y: 0, width: 100, height: 100 };
const URL_A = 'https://a.example/';
const done = { success: true };
const adopted = { success: true, adopted: true };
const refused = (error: string) => ({ success: false, error });

test('a page makes, places and leads a view, and hears of it', async () => {
  const { main, newest, host, ground } = await managedViews();
  const options = { id: 'a', url: URL_A, visible: true, bounds: PLACE };
  expect(await main.ask('create', options)).toEqual(done);
  const page = newest();
  await expect.poll(() => main.events('a').map(({ type }) => type)).toContain('ready');
  expect(page.session.partition).toBe('persist:browser');
  expect(ground.desktop.windows.ofPage(page)).toBe(main.window);
  expect(host.asked('view.place')).toEqual([{ page: page.id, bounds: PLACE }]);

  expect(await main.ask('navigate', 'a', ' HTTPS://b.example')).toEqual(done);
  expect(page.url()).toBe('https://b.example/');
  expect(main.events('a').at(-1)).toMatchObject({ generation: 1, type: 'loading', loading: false });
  expect(await main.ask('destroy', 'a')).toEqual(done);
  expect(page.isDestroyed()).toBe(true);
});

test('a view is whole again once the size is known by which its page laid it', async () => {
  const { main, host } = await managedViews();
  await main.ask('create', { id: 'a', url: URL_A, visible: true, bounds: PLACE });
  const { width, height } = main.window.bounds();
  const wide = { x: 0, y: 0, width: width + 200, height };
  await main.ask('setBounds', 'a', wide);
  const last = () => host.asked('view.place').at(-1)?.bounds;
  expect(last()).toEqual({ ...wide, width });
  main.window.setBounds({ width: width + 300 });
  await expect.poll(last).toEqual(wide);
});

test('a view laid beyond the old edge comes up there once its window is known to be larger', async () => {
  const { main, host, newest } = await managedViews();
  const { width } = main.window.bounds();
  const beyond = { ...PLACE, x: width + 50 };
  await main.ask('create', { id: 'a', url: URL_A, visible: true, bounds: beyond });
  const created = newest().id;
  await main.ask('create', { id: 'b', url: URL_A, visible: false, bounds: PLACE });
  const hidden = newest().id;
  const answer = await main.ask('setBounds', 'b', { ...beyond, visible: true });
  expect(answer).toEqual(refused('Invalid bounds'));
  const isSeen = (id: number) =>
    host.asked('view.show').findLast(({ page }) => page === id)?.visible;
  expect([created, hidden].map(isSeen)).toEqual([false, false]);
  main.window.setBounds({ width: width + 300 });
  await expect.poll(() => [created, hidden].map(isSeen)).toEqual([true, true]);
  expect(host.asked('view.place').at(-1)).toEqual({ page: hidden, bounds: beyond });
});

test('a view beyond the edge comes up once its page is drawn small enough', async () => {
  const { main, host, newest, views } = await managedViews();
  const beyond = { ...PLACE, x: main.window.bounds().width + 50 };
  await main.ask('create', { id: 'a', url: URL_A, visible: true, bounds: beyond });
  const view = { page: newest().id };
  expect(host.asked('view.show').at(-1)).toEqual({ ...view, visible: false });
  main.window.page.setZoom(0.5);
  views.reapplyManagedBrowserBounds();
  expect(host.asked('view.show').at(-1)).toEqual({ ...view, visible: true });
});

test('what was typed in a page counts as lost by a quit from a lock on, until the page is back or gone for good', async () => {
  const { main, host, newest, views, clock, ground } = await managedViews();
  const open = async (id: string) => {
    await main.ask('create', { id, url: URL_A });
    await expect.poll(newest().url).toBe(URL_A);
    return newest().id;
  };
  const lock = async () => {
    void views.beforeGoing?.();
    await allSettled();
    await clock.advance(1000);
    views.closeViews?.();
    return views.losesTyped?.();
  };
  const hangs = await open('a');
  await open('b');
  host.reply('page.ask-to-leave', ({ page }) => page === hangs && new Promise(() => {}));
  expect(views.losesTyped?.()).toBe(false);
  expect(await lock()).toBe(true);
  // Its tab stands behind others, and is not loaded before the next lock.
  expect(await lock()).toBe(true);
  await open('b');
  expect(views.losesTyped?.()).toBe(false);
  expect(await lock()).toBe(true);
  const leaves = async () =>
    fieldsOf(await main.ask('askToLeave', 'b', { unattended: true })).leaves;
  expect(await leaves(), 'for good').toBe(false);
  const endReload = ground.gate.beginReload();
  expect(await leaves(), 'to come back').toBe(true);
  endReload();
  await main.ask('destroy', 'b');
  expect([views.losesTyped?.(), await leaves()]).toEqual([false, true]);
  await open('b');
  expect(await lock()).toBe(true);
  views.forgetTyped();
  expect(views.losesTyped?.()).toBe(false);
});

test('what is typed is kept for the next start while its page is open, and no longer than its tab', async () => {
  const { main, other, host, newest, views, clock, ground, desktop } = await managedViews();
  const store = ground.desktop.stores.open(TYPED_STORE);
  const kept = (id: string) => {
    const sealed = store.get(id);
    if (sealed === undefined) return null;
    return desktop.keyStore.open(Buffer.from(String(sealed), 'base64')).replace(`${id}\n`, '');
  };
  const says = async (typed: string | null) => {
    host.reply('page.typed', () => typed);
    await clock.advance(10_000);
    await allSettled();
    return kept('a');
  };
  await main.ask('create', { id: 'a', url: URL_A });
  await expect.poll(newest().url).toBe(URL_A);
  expect([await says(''), await says('one'), await says(null)]).toEqual([null, 'one', 'one']);

  // After a lock too, for its tab may stand behind others until the next start.
  host.reply('page.ask-to-leave', () => false);
  host.reply('page.typed', () => 'last words');
  await views.beforeGoing?.();
  views.closeViews?.();
  expect([await says(''), views.losesTyped?.()]).toEqual(['last words', false]);
  await main.ask('create', { id: 'a', url: URL_A });
  expect(host.asked('page.load').at(-1)).toMatchObject({ resumes: 'a', typed: 'last words' });
  // As somebody may do who has begun a workspace of their own beside a locked one.
  store.set('b', store.get('a'));
  await main.ask('create', { id: 'b', url: URL_A });
  expect(host.asked('page.load').at(-1)).toMatchObject({ resumes: 'b', typed: '' });
  await main.ask('destroy', 'b');
  await other.ask('destroy', 'a');
  expect(kept('a')).toBe('last words');
  await main.ask('destroy', 'a');
  expect(kept('a')).toBeNull();

  await main.ask('create', { id: 'a', url: URL_A });
  expect(await says('before a restore')).toBe('before a restore');
  views.forgetTyped();
  expect(kept('a')).toBeNull();
});

test.each([
  ['in its fields alone', 'mine', 'false', true],
  ['where its scripts know of more', 'mine', 'true', false],
  ['in the answer to a form', '', 'false', false],
])(
  'a page asks to stay at a reload of the page around it unless all comes back: %s',
  async (_, typed, hasEditor, leaves) => {
    const { main, host, newest, ground } = await managedViews();
    await main.ask('create', { id: 'a', url: URL_A });
    await expect.poll(newest().url).toBe(URL_A);
    host.reply('page.ask-to-leave', () => false);
    host.reply('page.typed', () => typed);
    host.reply('page.run', () => hasEditor);
    const asked = () => main.ask('askToLeave', 'a', { unattended: true });
    expect(await asked()).toEqual({ success: true, leaves: false });
    const endReload = ground.gate.beginReload();
    expect(await asked()).toEqual({ success: true, leaves });
    endReload();
    expect(await asked()).toEqual({ success: true, leaves: false });
  },
);

test('nobody but the pages of the workspace has views, and each only its own', async () => {
  const { main, other, host, newest } = await managedViews();
  await main.ask('create', { id: 'a', url: URL_A });
  const outside = host.from(newest());
  const frame = host.from(main.window.page, { top: false });
  const elsewhere = host.from(other.window.page, { origin: 'https://a.example' });
  for (const speaker of [outside, frame, elsewhere]) {
    expect(await speaker.request('managed-browser:stop', 'a')).toEqual(refused('Untrusted sender'));
    expect(await speaker.request('managed-browser:request-close', 'a')).toEqual({
      success: false,
      closed: false,
      reason: 'untrusted_sender',
    });
  }
  expect(await other.ask('create', { id: 'a' })).toEqual(refused('Invalid browser id'));
  expect(await other.ask('stop', 'a')).toEqual(refused('Invalid view'));
  expect(await other.ask('setZoom', 'a', 1)).toEqual(refused('Invalid zoom'));
});

test.each([
  ['create', [{ id: 'with space' }], 'Invalid browser id'],
  ['create', [{ id: 'b', editorKind: 'excel' }], 'Invalid editor kind'],
  ['create', [{ id: 'b', partition: 'persist:' }], 'Invalid partition'],
  ['create', [{ id: 'b', partition: `persist:${'a'.repeat(101)}` }], 'Invalid partition'],
  ['create', [{ id: 'b', partition: 'kelvora-local' }], 'Invalid partition'],
  ['destroy', ['b'], 'Invalid view'],
  ['park', [['a', 'b']], 'Invalid view'],
  ['park', [[]], 'Invalid ids'],
  ['unpark', [Array(33).fill('a')], 'Invalid ids'],
  ['setBounds', ['a', { ...PLACE, width: 0.5 }], 'Invalid bounds'],
  ['setBounds', ['a', { ...PLACE, x: 9000 }], 'Invalid bounds'],
  ['setBounds', ['a'], 'Invalid bounds'],
  ['setVisible', ['a', 'yes'], 'Invalid view'],
  ['setModalOcclusion', [1], 'Invalid state'],
  ['navigate', ['a', 'mailto:dana@example.com'], 'Invalid navigation'],
  ['navigate', ['a', 'http://a.example/'], 'Invalid navigation'],
  ['navigate', ['a', 'https://dana:secret@a.example/'], 'credentials-in-url'],
  ['back', ['a'], 'No back history'],
  ['forward', ['a'], 'No forward history'],
  ['setZoom', ['a', Number.NaN], 'Invalid zoom'],
  ['downloadUrl', ['a', 'about:blank'], 'Invalid download URL'],
  ['findInPage', ['a', ''], 'Invalid search text'],
  ['stopFindInPage', ['a', { action: 'clear' }], 'Invalid find action'],
  ['clearSiteData', ['a'], 'No clearable site origin'],
  ['findInPage', ['chats', 'text'], 'Invalid view'],
  ['stopFindInPage', ['chats'], 'Invalid view'],
] as const)('%s with %j is refused', async (name, values, error) => {
  const { main } = await managedViews();
  await main.ask('create', { id: 'a' });
  await main.ask('create', { id: 'chats', partition: ' persist:whatsapp-web ' });
  expect(await main.ask(name, ...values)).toEqual(refused(error));
});

test('a name is used anew only in its own window, and there are never more than 32', async () => {
  const { main, newest } = await managedViews();
  for (let n = 1; n <= 32; n += 1) expect(await main.ask('create', { id: `${n}` })).toEqual(done);
  const last = newest();
  expect(await main.ask('create', { id: '33' })).toEqual(refused('Too many managed browser views'));
  await main.ask('park', ['1']);
  expect(await main.ask('create', { id: '33' })).toEqual(refused('Too many managed browser views'));
  expect(await main.ask('create', { id: '32' })).toEqual(done);
  expect(last.isDestroyed()).toBe(true);
});

test('a file can be shown although 32 websites are open, unless the request for it is invalid', async () => {
  const { main, newest, host } = await managedViews();
  for (let place = 0; place < 32; place += 1) await main.ask('create', { id: `view-${place}` });
  const id = '00000000-0000-4000-8000-000000000001';
  const file = { id, name: 'a & b.txt', size: 5, background: '#ffffff' };
  for (const wrong of [null, { ...file, id: '../notes' }, { ...file, background: 'red' }]) {
    expect(await main.ask('create', { id: 'file', file: wrong })).toEqual(
      refused('Invalid file view'),
    );
  }
  expect(await main.ask('create', { id: 'file', file, visible: true, bounds: PLACE })).toEqual(
    done,
  );
  const page = newest();
  await expect.poll(page.url).toBe(`${LOCAL_ORIGIN}/file?id=${id}&name=a+%26+b.txt&size=5`);
  expect(page.session.partition).toBe(FILE_PAGE_PARTITION);

  const press = { key: 'PageDown', code: 'PageDown', control: false, alt: false, shift: false };
  host.fire('page.unused-key', { page: page.id, ...press, meta: false, composing: false });
  host.fire('page.gone', { page: page.id, reason: 'killed', code: 9 });
  const told = main.events('file').map(({ type }) => type);
  expect(told).toEqual(expect.arrayContaining(['press', 'crashed']));
});

test('a view goes on with what was typed in it once the page around it was loaded anew', async () => {
  const { main, newest, host } = await managedViews();
  await main.ask('create', { id: 'a', url: URL_A });
  const before = newest().id;
  await main.ask('create', { id: 'a', url: URL_A });
  expect(host.asked('page.destroy')).toEqual([{ page: before, keptAs: 'a' }]);
  expect(host.asked('page.load').at(-1)).toMatchObject({ page: newest().id, resumes: 'a' });
});

test('a view goes to another window with all that its page has, or ends after a while', async () => {
  const { main, other, newest, clock, ground } = await managedViews();
  await main.ask('create', { id: 'a', url: URL_A, bounds: PLACE, visible: true });
  const page = newest();
  await expect.poll(page.url).toBe(URL_A);

  expect(await main.ask('park', ['a'])).toEqual(done);
  expect(await main.ask('destroy', 'a')).toEqual({ success: true, parked: true });
  expect(await other.ask('create', { id: 'a', partition: 'persist:m365' })).toEqual(
    refused('Partition mismatch'),
  );
  await clock.advance(29_000);
  const wishes = { id: 'a', url: 'https://b.example/', bounds: PLACE, visible: true };
  expect(await other.ask('create', wishes)).toEqual(adopted);
  await clock.advance(60_000);
  expect(page.url()).toBe(URL_A);
  expect(ground.desktop.windows.ofPage(page)).toBe(other.window);
  expect(other.events('a')).toMatchObject([
    { type: 'navigated', url: URL_A, generation: 2 },
    { type: 'ready', generation: 2 },
  ]);

  await other.ask('park', ['a']);
  expect(await other.ask('unpark', ['b'])).toEqual({ success: false, restored: 0 });
  expect(await other.ask('unpark', ['b', 'a'])).toEqual({ success: true, restored: 1 });
  await other.ask('park', ['a']);
  await clock.advance(30_000);
  expect(page.isDestroyed()).toBe(true);
});

test('views lie above each other as the page says, and go on while they are covered', async () => {
  const { main, other, views, host, desktop } = await managedViews();
  const place = (zIndex: number) => ({ ...PLACE, zIndex });
  for (const [id, zIndex] of [
    ['a', 2],
    ['b', 1],
    ['c', 1],
  ] as const) {
    await main.ask('create', { id, bounds: place(zIndex), visible: true });
  }
  await other.ask('create', { id: 'd', bounds: PLACE, visible: true });
  const [a, b, c, d] = desktop.pages
    .all()
    .slice(-4)
    .map(({ id }) => id);
  expect(main.window.views().map(({ page }) => page.id)).toEqual([b, c, a]);

  const shown = () => host.asked('view.show').map(({ page, visible }) => [page, visible]);
  const slowed = () =>
    host
      .asked('page.set')
      .flatMap(({ page, throttled }) => (throttled === undefined ? [] : [[page, throttled]]));
  await main.ask('setVisible', 'a', false);
  views.hideViews?.(true);
  expect(shown()).toEqual([
    [a, false],
    [b, false],
    [c, false],
  ]);
  expect(slowed()).toEqual([
    [b, false],
    [c, false],
  ]);
  views.hideViews?.(false);
  expect(shown().slice(3)).toEqual([
    [b, true],
    [c, true],
  ]);

  // The page that covered them has gone: nobody else would uncover them.
  await other.ask('setModalOcclusion', true);
  expect(shown().at(-1)).toEqual([d, false]);
  await other.window.page.load('https://elsewhere.example/');
  expect(shown().at(-1)).toEqual([d, true]);
});

test('a page lays its views below a card too, where nothing of them is seen before it has gone', async () => {
  const { main, host, newest, gate, views } = await managedViews();
  await main.ask('create', { id: 'a', url: URL_A, visible: true, bounds: PLACE });
  const a = newest().id;
  await main.ask('create', { id: 'b', url: URL_A, visible: true, bounds: PLACE });
  const b = newest();
  const isSeen = () => host.asked('view.show').findLast(({ page }) => page === a)?.visible;
  // The card comes from a menu of the page, which lets go of the views only afterwards.
  await main.ask('setModalOcclusion', true);
  const ends = [gate.acquireBrowserViewHold(), gate.acquireSecretEntryHold()];
  views.hideViews?.(true);
  expect(await main.ask('setModalOcclusion', false)).toEqual(done);
  expect(await main.ask('destroy', 'b')).toEqual(done);
  expect([isSeen(), b.isDestroyed()]).toEqual([false, true]);
  expect(await main.ask('navigate', 'a', URL_A)).toBeUndefined();
  for (const end of ends) end();
  views.hideViews?.(false);
  expect(isSeen()).toBe(true);
});

test('views go with the page that has them, and all of them with the workspace', async () => {
  const { main, other, views, newest } = await managedViews();
  const open = async (window: typeof main, id: string) => {
    await window.ask('create', { id });
    return newest();
  };
  const [shown, parked, elsewhere] = [
    await open(main, 'a'),
    await open(other, 'b'),
    await open(other, 'c'),
  ];
  await other.ask('park', ['b']);
  const gone = () => [shown, parked, elsewhere].map(page => page.isDestroyed());
  await main.window.page.load(main.window.page.url());
  expect(gone()).toEqual([true, true, false]);
  views.closeViews?.();
  expect(gone()).toEqual([true, true, true]);
});

test('what the pages inside want outside is told, and nothing of it opens', async () => {
  const { main, newest, host, launched } = await managedViews();
  await main.ask('create', { id: 'a', url: URL_A });
  const { id: page } = newest();
  await expect.poll(() => main.events('a').at(-1)).toMatchObject({ loading: false });
  const before = main.events('a').length;
  const goes = (url: string, mainFrame = true) =>
    host.question('page.navigate', { page, url, mainFrame, redirectedFrom: null });
  const opens = (url: string) => host.question('page.window', { page, url, byPerson: true });

  expect(goes('https://b.example/')).toBe(true);
  expect(opens('https://b.example/')).toBeNull();
  expect(goes('mailto:dana@example.com')).toBe(false);
  expect(opens('tel:+4930123456')).toBeNull();
  expect(opens('about:blank')).toBeNull();
  expect(goes('ms-word:ofe|u|https://a.example/notes.docx')).toBe(false);
  expect(goes('ms-word:refused')).toBe(false);
  expect(goes('ms-word:unopened')).toBe(false);
  expect(goes('https://dana:secret@b.example/', false)).toBe(false);
  expect(goes('https://dana:secret@b.example/')).toBe(false);
  await Promise.resolve();
  expect(main.events('a').slice(before)).toMatchObject([
    { type: 'new-window', url: 'https://b.example/', partition: 'persist:browser' },
    { type: 'external-protocol-blocked', reason: 'mailto:', byPerson: false },
    { type: 'external-protocol-blocked', reason: 'tel:', byPerson: true },
    { type: 'external-protocol-blocked', reason: 'about:', byPerson: true },
    { type: 'external-protocol-launched', reason: 'ms-word:' },
    { type: 'external-protocol-blocked', reason: 'ms-word:' },
    { type: 'external-protocol-launched', reason: 'ms-word:' },
    { type: 'suspicious-url-blocked', reason: 'credentials-in-url' },
    { type: 'suspicious-url-blocked', reason: 'credentials-in-url' },
    { type: 'failed', errorCode: -2, securityError: 'security' },
    { type: 'external-protocol-blocked', reason: 'ms-word:', detail: 'no-program' },
  ]);
  expect(launched).toHaveLength(3);
});
