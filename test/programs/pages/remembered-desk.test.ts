import { expect, it, vi } from 'vitest';
import { openTabs } from '../../../programs/pages/app/browser/tabs/tabs.ts';
import { type DeskWindow, openDesk } from '../../../programs/pages/app/desk/desk.ts';
import type { Written } from '../../../programs/pages/app/desk/written.ts';
import { manualClock, settled } from '../../support/manual-clock.ts';
import { memoryStorage } from '../../support/memory-storage.ts';
import { playedViews } from '../../support/played-views.ts';

vi.stubGlobal('sessionStorage', memoryStorage());
const { rememberDesk } = await import('../../../programs/pages/app/desk/remembered-desk.ts');

/** What stands in windows of its own. */
interface Elsewhere {
  windows: readonly DeskWindow[];
  front?: DeskWindow;
  /** The page alone was loaded anew. */
  stayed?: boolean;
}

/** A workspace that outlives the page, which begins anew as after a lock. */
function remembering() {
  const clock = manualClock();
  const held = new Map<string, Blob>();
  let isAway = false;
  const files = {
    async read(id: string) {
      if (isAway) throw new Error('away');
      return held.get(id) ?? null;
    },
    async write(id: string, content: Blob) {
      await settled();
      await settled();
      held.set(id, content);
    },
  };
  function begin(out: Elsewhere = { windows: [] }, atRest = false) {
    const size = () => ({ width: 1000, height: 700 });
    const desk = openDesk({ storage: memoryStorage(), size });
    const { browser, answers, live } = playedViews();
    answers.beginsAtRest = { success: true, atRest };
    const ports = { browser, zoom: () => 1, openOutside: async () => true };
    const tabs = openTabs({ ...ports, desk });
    const elsewhere = {
      begin: async () => out.stayed === true,
      windows: () => out.windows,
      front: () => out.front ?? null,
      onChange: () => () => {},
    };
    const places = new Map<string, Written | undefined>();
    const written = {
      in: (room: string) => places.get(room),
      bringBack(windows: readonly DeskWindow[]) {
        for (const { room, written } of windows) places.set(room, written);
      },
      onChange: () => () => {},
    };
    const { keepDesk } = rememberDesk({ desk, elsewhere, browser, written, files, clock });
    const rooms = () =>
      desk
        .windows()
        .toSorted((a, b) => b.level - a.level)
        .map(({ room }) => room);
    const addresses = () => tabs.all().map(({ view }) => view.page().address);
    return { desk, tabs, places, keepDesk, rooms, addresses, live };
  }
  return {
    ...{ begin, clock },
    goAway() {
      isAway = true;
    },
    comeBack() {
      isAway = false;
    },
  };
}

it('after a lock all stands on the desk, with its tabs, below what was opened since', async () => {
  const { begin } = remembering();
  const out: Elsewhere = { windows: [] };
  const before = begin(out);
  before.tabs.open({ address: 'https://a/' });
  before.tabs.open({ address: 'https://b/' });
  before.tabs.open({ address: 'https://moved/' });
  const browser = before.desk.front();
  const moved = await before.tabs.sendAway();
  if (browser && moved) {
    const radio = { ...browser, id: 'radio', room: 'radio', tabs: null } as const;
    out.windows = [{ ...browser, tabs: { open: [moved], chosen: moved.id } }, radio];
  }
  await settled();
  // While it is being kept, the person goes on.
  void before.keepDesk();
  await settled();
  before.desk.open('files');
  before.places.set('notes', { text: 'shopping', at: 12 });
  await before.keepDesk();

  const after = begin();
  after.desk.open('scan');
  await expect.poll(after.rooms).toEqual(['scan', 'files', 'browser', 'notes', 'radio']);
  expect(after.addresses()).toEqual(['https://a/', 'https://b/', 'https://moved/']);
  expect(after.places.get('notes')).toEqual({ text: 'shopping', at: 12 });
  expect(after.tabs.chosen()?.view.page().address).toBe('https://b/');
});

it('whoever opens the browser before the earlier desk is back goes on in its pages', async () => {
  const { begin } = remembering();
  const before = begin();
  for (const page of ['a', 'b', 'c']) before.tabs.open({ address: `https://${page}/` });
  before.tabs.step(-1);
  await settled();
  await before.keepDesk();

  const quick = begin();
  quick.desk.open('browser');
  await expect.poll(quick.addresses).toEqual(['https://a/', 'https://b/', 'https://c/']);
  expect(quick.tabs.chosen()?.view.page().address).toBe('https://b/');
  const typing = begin();
  typing.desk.open('browser');
  typing.tabs.chosen()?.view.type('exam');
  await expect.poll(typing.addresses).toEqual(['', 'https://a/', 'https://b/', 'https://c/']);
  expect(typing.tabs.chosen()?.view.page().typed).toBe('exam');
});

it('a room in whose own window the person worked comes back in front, on the page that it showed', async () => {
  const { begin } = remembering();
  const out: Elsewhere = { windows: [] };
  const before = begin(out);
  for (const page of ['a', 'b', 'moved']) before.tabs.open({ address: `https://${page}/` });
  const browser = before.desk.front();
  const moved = await before.tabs.sendAway();
  if (!browser || !moved) throw new Error('No page went.');
  out.front = { ...browser, tabs: { open: [moved], chosen: moved.id } };
  out.windows = [out.front];
  before.desk.open('files');
  await settled();
  await before.keepDesk();

  const after = begin();
  await expect.poll(after.rooms).toEqual(['browser', 'files', 'notes']);
  expect(after.tabs.chosen()?.view.page().address).toBe('https://moved/');
});

it('what stands in windows of its own does not come back to a desk that was cleared by that', async () => {
  const { begin, clock } = remembering();
  const before = begin();
  before.desk.open('files');
  await settled();
  await before.keepDesk();
  const after = begin({ windows: [], stayed: true });
  await clock.advance(5_000);
  await after.keepDesk();
  expect(after.rooms()).toEqual(['notes']);
});

it('what the person has in front is there again after a power cut a moment later', async () => {
  const { begin, clock } = remembering();
  const { desk } = begin();
  await clock.advance(5_000);
  for (const room of ['files', 'notes'] as const) desk.open(room);
  await clock.advance(200);
  for (let step = 0; step < 3; step += 1) await settled();
  const after = begin();
  await expect.poll(after.rooms).toEqual(['notes', 'files']);
});

it('opens a file again after a lock, but not after the whole app was killed', async () => {
  const { begin, clock } = remembering();
  const before = begin();
  await settled();
  before.desk.open('files');
  before.places.set('files', { text: 'picture', at: 0 });
  await clock.advance(5_000);
  for (let step = 0; step < 3; step += 1) await settled();
  const afterKill = begin();
  await expect.poll(afterKill.rooms).toEqual(['files', 'notes']);
  expect(afterKill.places.get('files')?.isClosed).toBe(true);

  afterKill.places.set('files', { text: 'film', at: 12 });
  await afterKill.keepDesk();
  // The video continues to play while other pages save their work.
  afterKill.places.set('files', { text: 'film', at: 17 });
  afterKill.desk.open('notes');
  await clock.advance(5_000);
  for (let step = 0; step < 3; step += 1) await settled();
  const afterLock = begin();
  await expect.poll(afterLock.rooms).toEqual(['notes', 'files']);
  expect(afterLock.places.get('files')).toEqual({ text: 'film', at: 17 });
});

it('a workspace that is away when the page begins forgets no tab', async () => {
  const { begin, clock, goAway, comeBack } = remembering();
  const before = begin();
  before.tabs.open({ address: 'https://a/' });
  await settled();
  await before.keepDesk();

  goAway();
  const after = begin();
  after.tabs.open({ address: 'https://since/' });
  await clock.advance(5_000);
  await after.keepDesk();
  expect(after.rooms()).toEqual(['browser', 'notes']);
  comeBack();
  await clock.advance(5_000);
  expect(after.addresses()).toEqual(['https://since/', 'https://a/']);
  expect(after.tabs.chosen()?.view.page().address).toBe('https://since/');
});

it('an empty tab never says that its page has stopped working', async () => {
  const { begin } = remembering();
  const before = begin();
  before.tabs.open({ address: 'https://page/' });
  before.tabs.open({});
  await settled();
  await before.keepDesk();

  const after = begin(undefined, true);
  await expect.poll(after.addresses).toEqual(['https://page/', '']);
  expect(after.tabs.all().map(({ view }) => view.page().failure)).toEqual(['crashed', null]);
});

it('at rest no page, document or file comes by itself, not even after a further lock', async () => {
  const { begin } = remembering();
  const before = begin();
  before.tabs.open({ address: 'https://document/', kind: 'word' });
  before.tabs.open({ address: 'https://page/' });
  before.desk.open('files');
  await settled();
  await before.keepDesk();
  before.places.set('files', { text: 'film', at: 12 });
  await before.keepDesk();

  for (const atRest of [true, false]) {
    const after = begin(undefined, atRest);
    await expect.poll(after.addresses).toEqual(['https://document/', 'https://page/']);
    expect([after.live(), after.places.get('files')?.isClosed]).toEqual([[], true]);
    await after.keepDesk();
    if (atRest) continue;
    for (const { view } of after.tabs.all()) view.go(view.page().address);
    await expect.poll(after.live).toEqual(['https://document/', 'https://page/']);
  }
});
