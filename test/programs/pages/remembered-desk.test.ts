import { expect, it } from 'vitest';
import { openTabs } from '../../../programs/pages/app/browser/tabs.ts';
import { type DeskWindow, openDesk } from '../../../programs/pages/app/desk/desk.ts';
import { rememberDesk } from '../../../programs/pages/app/desk/remembered-desk.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { memoryStorage } from '../../support/memory-storage.ts';
import { playedViews } from '../../support/played-views.ts';

it('after a lock all stands on the desk, with its tabs, below what was opened since', async () => {
  const clock = manualClock();
  const held = new Map<string, Blob>();
  const files = {
    read: async (id: string) => held.get(id) ?? null,
    write: async (id: string, content: Blob) => void held.set(id, content),
  };
  let out: readonly DeskWindow[] = [];
  function begin() {
    const size = () => ({ width: 1000, height: 700 });
    const desk = openDesk({ storage: memoryStorage(), size });
    const ports = { browser: playedViews().browser, zoom: () => 1, openOutside: async () => true };
    const tabs = openTabs({ ...ports, desk });
    const elsewhere = { windows: () => out, onChange: () => () => {} };
    const { keepDesk } = rememberDesk({ desk, elsewhere, files, clock });
    const rooms = () =>
      desk
        .windows()
        .toSorted((a, b) => b.level - a.level)
        .map(({ room }) => room);
    return { desk, tabs, keepDesk, rooms };
  }

  const before = begin();
  before.tabs.open({ address: 'https://a/' });
  before.tabs.open({ address: 'https://b/' });
  before.tabs.open({ address: 'https://moved/' });
  const browser = before.desk.front();
  const moved = await before.tabs.sendAway();
  if (browser && moved) {
    const radio = { ...browser, id: 'radio', room: 'radio', tabs: null } as const;
    out = [{ ...browser, tabs: { open: [moved], chosen: moved.id } }, radio];
  }
  before.desk.open('files');
  await before.keepDesk();

  const after = begin();
  after.desk.open('draft');
  await expect.poll(after.rooms).toEqual(['draft', 'files', 'browser', 'notes', 'radio']);
  expect(after.tabs.all().map(({ view }) => view.page().address)).toEqual([
    'https://a/',
    'https://b/',
    'https://moved/',
  ]);
  expect(after.tabs.chosen()?.view.page().address).toBe('https://b/');
});
