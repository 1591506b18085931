import { expect, test } from 'vitest';
import { managedViews } from '../../support/managed-views.ts';

const PLACE = { x: 0, y: 0, width: 100, height: 100 };
const done = { success: true };

test('a page makes, places and leads a view, and hears of it', async () => {
  const { main, newest, host, ground } = await managedViews();
  const options = { id: 'a', url: 'https://a.example/', visible: true, bounds: PLACE };
  expect(await main.ask('create', options)).toEqual(done);
  const page = newest();
  await expect.poll(() => main.events('a').map(({ type }) => type)).toContain('ready');
  expect(page.session.partition).toBe('persist:browser');
  expect(ground.desktop.windows.ofPage(page)).toBe(main.window);
  expect(host.asked('view.place')).toEqual([{ page: page.id, bounds: PLACE }]);

  expect(await main.ask('navigate', 'a', ' HTTPS://b.example')).toEqual(done);
  expect(page.url()).toBe('https://b.example/');
  expect(main.events('a').at(-1)).toMatchObject({ id: 'a', generation: 1, loading: false });
  expect(await main.ask('destroy', 'a')).toEqual(done);
  expect(page.isDestroyed()).toBe(true);
});
