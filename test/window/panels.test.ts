import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { detachedTable } from '../../src/main/page-windows/detached-table.ts';
import { setupDetachedHandlers } from '../../src/main/page-windows/detached-windows.ts';
import { setupPipHandlers } from '../../src/main/page-windows/pip-windows.ts';
import { setupPresentationHandlers } from '../../src/main/page-windows/presentation.ts';
import type { Page } from '../../src/platform/pages.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { playedWorkspace } from '../support/played-workspace.ts';
import { SHIPPED } from '../support/shipped.ts';
import { realViews } from './real-views.ts';

const workspace = playedWorkspace(1);
const { site, main, desktop, views } = await realViews({
  answer: workspace.listener,
  bridge: join(SHIPPED, 'page-bridge.js'),
  modules: [
    ground =>
      setupDetachedHandlers(ground, {
        table: detachedTable(),
        // They are made after the modules.
        views: {
          registerManagedBrowserHostWindow: window =>
            views().registerManagedBrowserHostWindow(window),
          destroyManagedBrowserViewsForWindow: id =>
            views().destroyManagedBrowserViewsForWindow(id),
        },
        isOsSessionEnding: () => false,
      }),
    setupPipHandlers,
    setupPresentationHandlers,
  ],
});

const press = (page: Page, selector: string) =>
  page.run(`document.querySelector(${JSON.stringify(selector)})?.click()`);
/** What the open note has besides its text: `true` for a menu with its PDFs. */
const openNote = (page?: Page) =>
  page?.run(`(() => {
    document.querySelector('textarea').focus();
    const note = document.querySelector('.note.open');
    return note && note.querySelector('.text-acts') !== null;
  })()`);
const panel = () => desktop.windows.all().find(window => window !== main());

beforeAll(async () => {
  site.serve('/typed', '<title>typed</title><input>');
  await main().page.load(`${LOCAL_ORIGIN}/desktop`);
});

test('a page from outside goes to a window of its own and back with all that was typed in it', async () => {
  await press(main().page, 'nav button:nth-child(3)');
  await main().page.run(`(() => {
    const field = document.querySelector('.tools input');
    field.value = ${JSON.stringify(site.url('/typed'))};
    field.dispatchEvent(new Event('input', { bubbles: true }));
    setTimeout(() => field.form.requestSubmit());
  })()`);
  const outside = () => desktop.pages.all().find(page => page.title() === 'typed');
  await expect.poll(outside).toBeTruthy();
  const page = outside() as Page;
  await page.run('document.querySelector("input").value = "half a thought"');
  const isIn = () => desktop.windows.ofPage(page);

  await press(main().page, '.browser .elsewhere button');
  await expect.poll(() => press(main().page, '.elsewhere .entries button')).toBeNull();
  await expect.poll(() => panel() !== undefined && isIn() === panel()).toBe(true);
  const size = () => page.run('[innerWidth > 600, document.querySelector("input").value].join()');
  await expect.poll(size).toBe('true,half a thought');

  const own = panel()?.page as Page;
  await expect.poll(() => own.run('document.querySelectorAll(".title-act").length')).toBe(1);
  await press(own, '.title-act');
  await expect.poll(() => [isIn() === main(), panel()]).toEqual([true, undefined]);
  expect(await page.run('document.querySelector("input").value')).toBe('half a thought');
});

test('the last words typed in a window of its own are kept before it folds back', async () => {
  await press(main().page, 'nav button:nth-child(1)');
  await press(main().page, '.notes .elsewhere button');
  await press(main().page, '.notes .elsewhere .entries button');
  await expect.poll(() => panel()?.page.isLoading()).toBe(false);
  const own = panel()?.page as Page;
  await expect.poll(() => own.run('document.querySelectorAll("textarea").length')).toBe(1);
  expect(await main().page.run('document.querySelectorAll(".desk-window.notes").length')).toBe(0);
  await expect.poll(() => openNote(own)).toBe(true);
  await own.run(`(() => {
    const field = document.querySelector('textarea');
    field.value = 'written elsewhere';
    field.dispatchEvent(new Event('input', { bubbles: true }));
    document.querySelector('.title-act').click();
  })()`);
  const rooms = () => main().page.run('document.querySelectorAll(".desk-window.notes").length');
  await expect.poll(rooms).toBe(1);
  expect([...workspace.held.values()]).toEqual(['written elsewhere']);
});

test('what was typed in a small window outlives it, however the window closes', async () => {
  await press(main().page, '.notes .elsewhere button');
  await press(main().page, '.notes .elsewhere .entries button:nth-of-type(2)');
  await expect.poll(() => panel()?.page.isLoading()).toBe(false);
  const small = panel();
  await expect.poll(() => small?.page.run('document.querySelectorAll("textarea").length')).toBe(1);
  await small?.page.run(`(() => {
    const field = document.querySelector('textarea');
    field.value = 'written at last';
    field.dispatchEvent(new Event('input', { bubbles: true }));
  })()`);
  await expect.poll(() => openNote(small?.page)).toBe(false);
  small?.close();
  await expect.poll(panel).toBeUndefined();
  await expect.poll(() => [...workspace.held.values()]).toEqual(['written at last']);
});

test('a window whose page cannot be had goes again: it would have no button to close it', async () => {
  workspace.state.isAway = true;
  const wanted = JSON.stringify({ id: 'lost', route: '/lost', title: 'Lost' });
  await main().page.run(`lost = null;
    kelvora.onDetachedClosed(id => { lost = id; });
    kelvora.openDetachedWindow(${wanted}); 0`);
  await expect.poll(() => main().page.run('lost')).toBe('lost');
  workspace.state.isAway = false;
});

test('a note fills a display, and leaves it by a key', async () => {
  await main().page.run(`kelvora.startPresentation({ route: '/presented/notes' }); 0`);
  const text = () => panel()?.page.run('document.querySelector(".presented-note")?.textContent');
  await expect.poll(text).toBe('written at last');
  const { width, height } = desktop.displays.primary().bounds;
  expect(panel()?.bounds()).toEqual({ x: 0, y: 0, width, height });
  await panel()?.page.run('dispatchEvent(new KeyboardEvent("keydown", { key: "Escape" }))');
  await expect.poll(panel).toBeUndefined();
});
