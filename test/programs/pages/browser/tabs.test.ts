/*
 * Checks the strip of tabs together with the desk whose browser window holds it. Tabs are opened,
 * closed and chosen through tabs, while the played views send the events of the program and list
 * which pages are live. Storage is the only thing that outlives a reload, so a second call of
 * opened with the same storage plays the page loaded anew. Most tests compare the strip as one
 * line of text, where order and choice show together.
 */
import { expect, it } from 'vitest';
import { openTabs } from '../../../../programs/pages/app/browser/tabs/tabs.ts';
import { openDesk } from '../../../../programs/pages/app/desk/desk.ts';
import { memoryStorage } from '../../../support/memory-storage.ts';
import { arrived, playedViews } from '../../../support/played-views.ts';

/**
 * The value most limits how many views the played program keeps live at once.
 */
function opened({ most = 32, storage = memoryStorage() } = {}) {
  const views = playedViews(most);
  const desk = openDesk({ storage, size: () => ({ width: 1000, height: 700 }) });
  const tabs = openTabs({
    ...{ browser: views.browser, zoom: () => 1, desk, openOutside: async () => true },
  });
  // Returns the id of the last tab in the strip, so it fits only tabs that are added at the end.
  // One opened with from stands beside its page, and its id has to be read from chosen().
  const go = (address: string, more = {}) => {
    tabs.open({ address, ...more });
    return tabs.all().at(-1)?.id ?? '';
  };
  /** The strip, with the chosen one in brackets. */
  const strip = () =>
    tabs
      .all()
      .map(tab => [tab === tabs.chosen(), tab.view.page().address || '-'] as const)
      .map(([isChosen, name]) => (isChosen ? `[${name}]` : name))
      .join(' ');
  return { views, desk, tabs, go, strip, storage };
}

it('the browser opens with an empty tab, and goes with its last one', async () => {
  const { desk, tabs, strip } = opened();
  desk.open('browser');
  expect(strip()).toBe('[-]');
  desk.open('browser');
  expect(strip()).toBe('[-]');
  await tabs.closeAll();
  expect(desk.windows().map(({ room }) => room)).toEqual(['notes']);
});

it('a link opens beside its page, which comes back when the new tab closes', async () => {
  const { tabs, go, strip } = opened();
  const from = go('a');
  go('z');
  tabs.choose(from);
  // Opened behind, b stands next to a without being chosen. c then goes after b and not directly
  // after a, which keeps links in the order in which they were opened.
  tabs.open({ address: 'b', from, isBehind: true });
  tabs.open({ address: 'c', from });
  expect(strip()).toBe('a b [c] z');
  // Choice returns to a, which was chosen before c, and not to the neighbour z.
  await tabs.close(tabs.chosen()?.id ?? '');
  expect(strip()).toBe('[a] b z');
  // Steps go round: from the first tab back to the last, and from there on to the first.
  tabs.step(-1);
  expect(strip()).toBe('a b [z]');
  tabs.step(1);
  await tabs.close(from);
  expect(strip()).toBe('[b] z');
});

it('what was closed comes back to its place, one after the other', async () => {
  const { desk, tabs, go, strip } = opened();
  go('https://a/');
  const b = go('https://b/');
  go('https://c/');
  await tabs.close(b);
  await tabs.reopen();
  expect(strip()).toBe('https://a/ [https://b/] https://c/');
  await tabs.close(b);
  await tabs.closeAll();
  desk.open('browser');
  // closeAll counts as one step, so a and c return together and no empty tab is left beside them.
  // The next call puts b back between them, and the last finds nothing more.
  await tabs.reopen();
  expect(strip()).toBe('https://a/ [https://c/]');
  await tabs.reopen();
  await tabs.reopen();
  expect(strip()).toBe('https://a/ [https://b/] https://c/');
});

/**
 * An end of loading without an address, as when a tab never got to a page of its own.
 */
const STOPPED = {
  ...({ type: 'loading', loading: false, url: '', title: '' } as const),
  ...{ canGoBack: false, canGoForward: false },
};

it('a tab that a link opened for a file goes once the file comes', async () => {
  const { views, tabs, go, strip } = opened();
  const from = go('a');
  views.tell(from, arrived('https://a/', 'A'));
  const typed = go('b');
  tabs.open({ address: 'https://c/', from });
  // Too early: the tab of the link is still loading, so nothing may close yet.
  tabs.closeEmpty();
  for (const id of [typed, tabs.chosen()?.id ?? '']) views.tell(id, STOPPED);
  expect(strip()).toBe('https://a/ [https://c/] b');
  // Both tabs have stopped without a page, but only c was opened from another one. b was typed, so
  // it stays, and is chosen again as it was before c.
  tabs.closeEmpty();
  await expect.poll(strip).toBe('https://a/ [b]');
});

it('after the page was loaded anew all tabs stand there, and only the chosen one loads', () => {
  const { views, go, storage } = opened();
  const id = go('a');
  views.tell(id, arrived('https://a/', 'A'));
  go('b');
  const again = opened({ storage });
  expect(again.strip()).toBe('https://a/ [b]');
  expect(again.tabs.all()[0]?.view.page().title).toBe('A');
  // The sleeping tab shows its address and title from storage; only the chosen one costs a live
  // view.
  expect(again.views.live()).toEqual(['b']);
});

it('the page unseen for longest makes room, but none that plays sound or asks to stay', async () => {
  const { views, tabs, go } = opened({ most: 4 });
  const playing = go('a');
  views.tell(playing, { type: 'audio-state', audible: true });
  views.unsaved.add(go('form'));
  const unseen = go('b');
  go('c');
  go('d');
  // Five pages for four places. a plays sound and form has unsaved work, so b goes, the longest
  // unseen of the others.
  await expect.poll(views.live).toEqual(['a', 'form', 'c', 'd']);
  // Choosing b wakes it, and now c is the one that has to make room.
  tabs.choose(unseen);
  await expect.poll(views.live).toEqual(['a', 'form', 'd', 'b']);
});

it('a page with unsaved work comes before the person, who may keep it and all others', async () => {
  const { views, tabs, desk, go, strip } = opened();
  go('a');
  const form = go('form');
  go('b');
  desk.open('notes');
  views.unsaved.add(form);
  // One refusal keeps every tab, also a and b, which had nothing to lose. The form is chosen and
  // the browser comes before the notes, so the person sees what is asked.
  expect([await tabs.closeAll(), strip(), desk.front()?.room]).toEqual([
    ...[false, 'a [form] b', 'browser'],
  ]);
  expect([await tabs.close(form), views.live()]).toEqual([false, ['a', 'form', 'b']]);
  views.unsaved.delete(form);
  expect([await tabs.closeAll(), views.live()]).toEqual([true, []]);
});

it('one that a lock has put to sleep is seen and asked once it has come, before its tab closes', async () => {
  const before = opened();
  const form = before.go('form');
  before.views.tell(form, arrived('https://form/'));
  before.go('b');
  const { views, tabs, strip } = opened({ storage: before.storage });
  views.unsaved.add(form);
  // Not awaited, so the test can watch the sleeping form come to the front while the close is
  // still undecided.
  const closed = tabs.close(form);
  await expect.poll(strip).toBe('[https://form/] b');
  expect(views.orders.filter(order => order === 'askToLeave')).toHaveLength(1);
  views.tell(form, STOPPED);
  expect([await closed, strip()]).toEqual([false, '[https://form/] b']);
});

it('a document takes the place of the tab that only led to it, and stays until Word lets it go', async () => {
  const { views, tabs, go, strip, storage } = opened();
  const mail = go('mail');
  views.tell(mail, arrived('https://mail/'));
  const from = go('short');
  // 'short' never arrived anywhere, so the document replaces its tab. The mail page had arrived
  // and stays.
  tabs.open({ address: 'document', kind: 'word', from });
  await expect.poll(strip).toBe('https://mail/ [document]');

  const { id = '', view } = tabs.chosen() ?? {};
  const notice = () => view?.page().notice?.is;
  // The program reports that closing was cancelled, so close() must answer false and keep the tab.
  views.answers.requestClose = { success: true, closed: false, reason: 'cancelled' };
  expect(await tabs.close(id)).toBe(false);
  // The program also closes it by itself, as at a quit that goes no further.
  tabs.choose(mail);
  views.tell(id, { type: 'editor-asked' });
  expect([strip(), notice()]).toEqual(['https://mail/ [document]', undefined]);
  views.tell(id, { type: 'editor-closing' });
  expect(notice()).toBe('documentCloses');
  views.tell(id, { type: 'editor-stays', reason: 'document_prevented_close' });
  expect(notice()).toBe('documentUnsaved');
  views.tell(id, { type: 'editor-stays', reason: 'cancelled' });
  expect(notice()).toBeUndefined();
  // For a quit that is called off, since the person stays at another page.
  views.tell(id, { type: 'editor-closed', comesBack: true });
  // With comesBack the tab stays and only its view sleeps, until reopenDocuments wakes it. Without
  // it, as further below, the tab goes for good.
  expect([strip(), view?.isAwake()]).toEqual(['https://mail/ [document]', false]);
  tabs.reopenDocuments();
  expect(view?.isAwake()).toBe(true);
  views.tell(id, { type: 'editor-closed' });
  expect(strip()).toBe('[https://mail/]');

  // A page that leads there by itself takes nobody away from it, and does so once, also after a lock.
  const leadFrom = (page: typeof tabs, address: string) =>
    page.open({ address, kind: 'word', from: mail, isUnasked: true });
  leadFrom(tabs, 'first');
  leadFrom(tabs, 'second');
  const after = opened({ storage });
  after.views.tell(mail, arrived('https://mail/'));
  // The mail page has already led to 'first', and that is remembered in storage. So neither
  // 'second' in the same page nor 'third' after the reload opens a tab.
  leadFrom(after.tabs, 'third');
  expect([strip(), after.strip()]).toEqual(Array(2).fill('[https://mail/] first'));
});

it('a document comes back where it lies, though its page has gone to ask who the person is', () => {
  const { views, tabs, strip, storage } = opened();
  tabs.open({ address: 'https://document/', kind: 'word' });
  views.tell(tabs.chosen()?.id ?? '', arrived('https://sign-in/'));
  // The strip shows where the tab is now, while storage keeps the address of the document.
  // Otherwise a reload would end at the sign-in page.
  expect([strip(), opened({ storage }).strip()]).toEqual([
    ...['[https://sign-in/]', '[https://document/]'],
  ]);
});

it('whoever was asked about a document at a quit that is called off goes on where they were', () => {
  const { views, tabs, desk } = opened();
  tabs.open({ address: 'document', kind: 'word' });
  const id = tabs.chosen()?.id ?? '';
  // The question brings the document to the front, away from the notes if the person was there.
  // Once the quit is called off, the room from before has to be in front again.
  const roomAfterQuitFrom = (room: 'notes' | 'browser') => {
    desk.open(room);
    views.tell(id, { type: 'editor-asked' });
    views.tell(id, { type: 'editor-closed', comesBack: true });
    tabs.reopenDocuments();
    return desk.front()?.room;
  };
  expect(roomAfterQuitFrom('notes')).toBe('notes');
  expect(roomAfterQuitFrom('browser')).toBe('browser');
});

it('a page that hung is not loaded anew by itself when the workspace opens again', async () => {
  const { views, go, storage } = opened();
  views.tell(go('https://a/'), { type: 'responsive-state', responsive: false });
  // Opened twice, because opening must not use up the mark: the page stays asleep each time until
  // somebody asks for it.
  for (const _lock of [1, 2]) {
    const again = opened({ storage });
    expect([again.strip(), again.views.live()]).toEqual(['[https://a/]', []]);
  }
  const { views: last, tabs } = opened({ storage });
  const view = tabs.chosen()?.view;
  expect(view?.page().failure).toBe('crashed');
  // An address given by the person is a new try, and loads the page in spite of the crash.
  view?.go('https://a/');
  await expect.poll(last.live).toEqual(['https://a/']);
});
