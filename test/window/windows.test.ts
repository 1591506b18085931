/*
 * Tests windows on a real desktop with a real window manager: stacking, focus, size, hiding and
 * what a person may do to them. Most tests open a page that sets its title to 'touched' on a mouse
 * press, so a click on the screen tells which window really lies there. Since the window manager
 * acts in its own time, an act is repeated until its effect shows, or an event is awaited that was
 * listened for beforehand. The figures count on a screen of 1400 by 900, and each test destroys
 * its windows, as later ones click at the same places.
 */
import { isDeepStrictEqual } from 'node:util';
import { expect, test } from 'vitest';
import type { WindowOptions } from '../../src/platform/windows.ts';
import { realDesktop } from './real-desktop.ts';

const { desktop, xdotool } = realDesktop();

const TOUCHED = `data:text/html,<script>onmousedown = () => { document.title = 'touched'; }</script>`;
/**
 * Unless told otherwise the window covers 100 to 500 across and 100 to 400 down, which the clicks
 * at fixed points below rely on.
 */
const shown = async (options: Partial<WindowOptions>) => {
  const window = desktop.windows.create({ width: 400, height: 300, x: 100, y: 100, ...options });
  await window.page.load(TOUCHED);
  return window;
};

/** Does it until it has worked: the window manager may still be busy with the last change. */
const until = (hasWorked: () => boolean, act: () => unknown) =>
  expect.poll(() => hasWorked() || void act(), { interval: 500 }).toBe(true);

test.each([
  ['a child stays above its parent, and takes input when that takes none', true],
  ['a window on top stays above the others', false],
])('%s', async (_, isChild) => {
  const below = await shown({ width: 600, height: 500 });
  // A child is tested with its parent disabled, a window on top with the other one still taking
  // input.
  const above = await shown(isChild ? { parent: below } : { alwaysOnTop: true });
  if (isChild) below.setEnabled(false);
  // Before it stands there, a click would reach the one below.
  await until(above.isFocused, above.focus);
  // Each try raises the lower window first and then clicks where both overlap, so the click
  // arrives above only if the order holds against that.
  const touched = () => {
    below.moveTop();
    xdotool('mousemove', 300, 250, 'click', 1);
    return above.page.title();
  };
  await expect.poll(touched).toBe('touched');
  expect(below.page.title()).not.toBe('touched');
  below.destroy();
  // Destroying the parent may already have taken the child along.
  if (!above.isDestroyed()) above.destroy();
});

test('a window tells what the person and the program do with it', async () => {
  const window = await shown({ minWidth: 300, minHeight: 200 });
  const bounds = window.bounds();
  window.maximize();
  // Gives false until the window is maximized and its width after that, so one poll waits for
  // both.
  await expect.poll(() => window.isMaximized() && window.bounds().width).toBe(1400);
  window.minimize();
  await expect.poll(() => window.isMinimized() && !window.isFocused()).toBe(true);
  // The first restore brings the window back from minimized to maximized. It takes the second one,
  // below, to return to the plain bounds.
  window.restore();
  await expect.poll(() => window.isMaximized() && window.isFocused()).toBe(true);
  await until(() => isDeepStrictEqual(window.bounds(), bounds), window.restore);
  // The window manager closes the window here, and nobody prevents it, so it ends up destroyed.
  await until(window.isDestroyed, () => xdotool('key', 'alt+F4'));
});

test('a window that stays though its page would let it close is as large as before', async () => {
  const window = await shown({});
  const size = () => window.page.value('devicePixelRatio');
  window.page.setZoom(1.5);
  await expect.poll(size).toBe(1.5);
  // The promise settles inside the close event, just after the closing was prevented, so the size
  // is read when the window has already decided to stay.
  const asked = new Promise(resolve => {
    window.on('close', event => resolve(event.preventDefault()));
  });
  window.close();
  await asked;
  // The page has agreed to close by now, and its zoom must have survived that.
  await expect.poll(size).toBe(1.5);
  window.destroy();
});

test('a window as high as the screen keeps its title bar in reach', async () => {
  const window = desktop.windows.create({ width: 1000, height: 900, minHeight: 400 });
  await until(window.isFocused, window.focus);
  // 900 is cut to 820 and starts at 40, which leaves room above for the title bar. Across, (1400 -
  // 1000) / 2 gives 200.
  expect(window.bounds()).toEqual({ x: 200, y: 40, width: 1000, height: 820 });
  // A point at 30 lies above the content, which starts at 40, so the double click hits the title
  // bar and maximizes.
  await until(window.isMaximized, () => xdotool('mousemove', 700, 30, 'click', '--repeat', 2, 1));
  window.destroy();
});

test('a window as large as the screen fills it, title bar and all', async () => {
  const window = desktop.windows.create({ width: 1400, height: 900, minHeight: 400 });
  await until(window.isFocused, window.focus);
  // Asking for the full size of the screen is taken as a wish to be maximized.
  expect(window.isMaximized()).toBe(true);
  const { x, y, width, height } = window.bounds();
  // The content reaches the lower edge, as y and height add up to 900, while y above 0 is what the
  // title bar takes.
  expect([x, width, y + height]).toEqual([0, 1400, 900]);
  expect(y).toBeGreaterThan(0);
  await until(() => window.bounds().y === 40, window.restore);
  window.destroy();
});

test('a maximized window that is given a smaller place takes it', async () => {
  const window = await shown({});
  const bounds = window.bounds();
  const width = () => window.page.value('innerWidth');
  window.maximize();
  await expect.poll(width).toBe(1400);
  window.setBounds(bounds);
  await expect.poll(width).toBe(bounds.width);
  // Taking a smaller place must also end the maximized state, and not just change the size.
  expect([window.isMaximized(), window.bounds()]).toEqual([false, bounds]);
  window.destroy();
});

test('a minimized window comes back when it is shown', async () => {
  const window = await shown({});
  await until(window.isFocused, window.focus);
  // The listener is added when told is called, so each promise is made before its act, or an event
  // that comes at once would be missed.
  const told = (name: 'blur' | 'focus') => new Promise<void>(resolve => window.on(name, resolve));
  const isAway = told('blur');
  window.minimize();
  await isAway;
  const isBack = told('focus');
  window.show();
  await isBack;
  window.destroy();
});

test('a window that the person brought back is not minimized the next time it is shown', async () => {
  const window = await shown({});
  await until(window.isFocused, window.focus);
  window.minimize();
  await expect.poll(window.isMinimized).toBe(true);
  // The window manager brings the window back here, without a call to restore() or show(), so the
  // program has to notice by itself that it is no longer minimized.
  await until(window.isFocused, () => xdotool('key', 'alt+Tab'));
  window.hide();
  // Showing it again before the hiding has reached the page would prove nothing.
  await expect.poll(() => window.page.value('document.visibilityState')).toBe('hidden');
  window.show();
  // A click reaches the page only if the window really stands on the screen, which its own state
  // could get wrong.
  const isThere = () => {
    xdotool('mousemove', 300, 250, 'click', 1);
    return window.page.title();
  };
  await expect.poll(isThere).toBe('touched');
  window.destroy();
});

test('a window has no focus from the moment that it is hidden', async () => {
  const window = await shown({});
  await until(window.isFocused, window.focus);
  // The focus is read inside the hide event, as a moment later it would be gone in any case.
  const focus = new Promise<boolean>(resolve =>
    window.on('hide', () => resolve(window.isFocused())),
  );
  window.hide();
  expect(await focus).toBe(false);
  window.destroy();
});

test.each(['maximized', 'in full screen'])('a hidden window is %s once it is shown', async how => {
  const window = desktop.windows.create({ width: 400, height: 300, show: false });
  // The state is asked for while the window is hidden, and must neither show it early nor be
  // forgotten when it is shown.
  if (how === 'maximized') window.maximize();
  else window.setFullScreen(true);
  await window.page.load(TOUCHED);
  expect(window.isVisible()).toBe(false);
  window.show();
  // Both states give the page the whole width of the screen.
  await expect.poll(() => window.page.value('innerWidth')).toBe(1400);
  window.destroy();
});

test('a window that waits to be seen paints its page already', async () => {
  const window = desktop.windows.create({ width: 400, height: 300, show: false });
  // A frame callback runs only if the engine draws frames, so the title proves that painting goes
  // on out of sight.
  const painted = `requestAnimationFrame(() => { document.title = 'painted'; })`;
  await window.page.load(`data:text/html,<script>${painted}</script>`);
  await expect.poll(() => window.page.title()).toBe('painted');
  expect(window.isVisible()).toBe(false);
  window.destroy();
});

test.each([true, false])('the person moves, closes and minimizes a window: %s', async may => {
  const window = await shown({ movable: may, closable: may, minimizable: may });
  const told = new Set<string>();
  // With alt held down the window manager moves a window by a drag that starts anywhere in it. The
  // drag goes from 300,300 in two moves to 400,350.
  const drag = ['mousedown', 1, 'mousemove', 320, 330, 'mousemove', 400, 350, 'mouseup', 1];
  const acts = {
    move: () => xdotool('mousemove', 300, 300, 'keydown', 'alt', ...drag, 'keyup', 'alt'),
    close: () => xdotool('key', 'alt+F4'),
    minimize: () => xdotool('getactivewindow', 'windowminimize'),
  };
  const names = ['move', 'close', 'minimize'] as const;
  for (const name of names) window.on(name, () => told.add(name));
  // Kept from closing, so that the window is still there to be minimized.
  window.on('close', event => event.preventDefault());
  await until(window.isFocused, window.focus);
  for (const name of names) {
    // An allowed act is repeated until its event has come. A forbidden one is done once, and must
    // leave no event.
    if (may) await until(() => told.has(name), acts[name]);
    else acts[name]();
  }
  if (!may) {
    // This click comes after the three acts, so when the page hears it they have had their turn.
    // It also shows that the window is neither minimized nor moved away from 110,110.
    const isThere = () => {
      xdotool('mousemove', 110, 110, 'click', 1);
      return window.page.title();
    };
    await expect.poll(isThere).toBe('touched');
    expect([told.size, window.bounds().x]).toEqual([0, 100]);
  }
  window.destroy();
});

test('a window that nobody can move still fills the screen, and comes back to its place', async () => {
  const window = await shown({ movable: false });
  const bounds = window.bounds();
  window.maximize();
  const touched = () => {
    // The point lies far outside the window's own place, which ends at 500,400, so the page gets
    // the click only while it fills the screen.
    xdotool('mousemove', 1300, 800, 'click', 1);
    return window.page.title();
  };
  await expect.poll(touched).toBe('touched');
  window.restore();
  // The place must come back exactly, though the window can't be moved by hand.
  await expect.poll(window.bounds).toEqual(bounds);
  window.destroy();
});

test('a window may open above one whose page has not begun', async () => {
  // The parent gets no page at all, and the child opens above it while that is so.
  const parent = desktop.windows.create({ width: 900, height: 700 });
  const { page } = desktop.windows.create({ width: 500, height: 400, parent });
  await page.load(TOUCHED);
  // What the engine lost with the window beneath, it missed at the next frame.
  await new Promise(resolve => setTimeout(resolve, 500));
  // An answer shows that the child's page outlived the pause.
  expect(await page.value('1 + 1')).toBe(2);
  parent.destroy();
});
