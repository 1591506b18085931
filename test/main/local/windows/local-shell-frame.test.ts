/*
 * Exercises how windows enter, leave and hand on full screen, against a simulated desktop whose
 * actions finish only after settled(). The first part covers the callback that waits for a window
 * to leave full screen, the next how a place (bounds, maximized, full screen) is read from one
 * window and applied to another. The last part follows the shell window through a browser sign-in:
 * the keeper launches it, then gets each new view and decides whether full screen is given up or
 * taken back.
 */
import { describe, expect, it, vi } from 'vitest';
import {
  createShellWindowFullScreen,
  returnTarget,
} from '../../../../src/main/local/windows/local-shell-frame.ts';
import { exitDarwinFullscreenThen } from '../../../../src/main/utils/fullscreen-mode.ts';
import { borderlessMode, placeOf, takePlace } from '../../../../src/main/utils/window-place.ts';
import type { LocalWindowView } from '../../../../src/shared/contracts/local-window-contract.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';
import { exampleViews } from '../../../support/window-views.ts';

const BOUNDS = { x: 5, y: 6, width: 700, height: 500 };

async function openWindow() {
  const { desktop, host } = await testDesktop();
  const window = desktop.windows.create({ width: 800, height: 600 });
  await settled();
  const clock = manualClock();
  return { host, window, clock };
}

describe('leaving full screen', () => {
  it('goes on once, when the window has left or after two seconds', async () => {
    const { host, window, clock } = await openWindow();
    const then = vi.fn();
    // The window is not in full screen here, so the callback runs before the call returns.
    expect(exitDarwinFullscreenThen(window, then, clock)).toBe(true);
    expect(then).toHaveBeenCalledTimes(1);

    window.setFullScreen(true);
    await settled();
    expect(exitDarwinFullscreenThen(window, then, clock)).toBe(true);
    // Still one call: leaving has been requested but has not finished, and the callback waits for
    // that.
    expect(then).toHaveBeenCalledTimes(1);
    await settled();
    expect(then).toHaveBeenCalledTimes(2);
    // Passing the two-second limit must not run the callback again once the window has left in
    // time.
    await clock.advance(5000);
    expect(then).toHaveBeenCalledTimes(2);

    window.setFullScreen(true);
    await settled();
    // A reply that stays pending means the window never reports that it left, so the time limit
    // alone has to carry on: nothing at 1999 ms, the callback at 2000 ms.
    host.reply('window.do', () => new Promise(() => {}));
    exitDarwinFullscreenThen(window, then, clock);
    await clock.advance(1999);
    expect(then).toHaveBeenCalledTimes(2);
    await clock.advance(1);
    expect(then).toHaveBeenCalledTimes(3);
  });

  it('does nothing to a window that is gone by then', async () => {
    const { window, clock } = await openWindow();
    const then = vi.fn();
    window.setFullScreen(true);
    await settled();
    exitDarwinFullscreenThen(window, then, clock);
    // The window goes while the callback is still waiting, and neither the leaving nor the time
    // limit may run it afterwards.
    window.destroy();
    await clock.advance(5000);
    expect(then).not.toHaveBeenCalled();
  });
});

it.each(['linux', 'darwin'] as const)('puts a window in the place of another on %s', async on => {
  const { window, clock } = await openWindow();
  const mode = borderlessMode(on, clock);
  takePlace(window, mode, { bounds: BOUNDS, fullScreen: true });
  await settled();
  expect(mode.isOn(window)).toBe(true);
  // The mode counts as on for both systems, but on darwin it is reached through simple full
  // screen.
  expect(window.isSimpleFullScreen()).toBe(on === 'darwin');
  takePlace(window, mode, { bounds: { ...BOUNDS, x: 50 }, fullScreen: false });
  await clock.advance(0);
  expect([mode.isOn(window), window.bounds().x]).toEqual([false, 50]);
});

it('fills the screen in the place of a maximized window, and gives that up again', async () => {
  const { window, clock } = await openWindow();
  const mode = borderlessMode('linux', clock);
  takePlace(window, mode, { bounds: BOUNDS, fullScreen: false, maximized: true });
  await settled();
  // Null bounds leave the size and the maximized state as they were, so the window is still
  // maximized once full screen is off. The next call passes bounds without maximized, and that
  // does end it.
  takePlace(window, mode, { bounds: null, fullScreen: false });
  await settled();
  expect(placeOf(window, mode)).toMatchObject({ maximized: true });
  takePlace(window, mode, { bounds: BOUNDS, fullScreen: false });
  await settled();
  expect(placeOf(window, mode)).toEqual({ bounds: BOUNDS, fullScreen: false });
  // At whose edge it stood.
  const onOtherDisplay = { ...BOUNDS, x: BOUNDS.x + BOUNDS.width - 50 };
  takePlace(window, mode, { bounds: onOtherDisplay, fullScreen: false, maximized: true });
  await settled();
  expect(placeOf(window, mode)).toEqual({
    bounds: onOtherDisplay,
    fullScreen: false,
    maximized: true,
  });
});

describe('the shell window in full screen', () => {
  const views = exampleViews('en');
  const browser = views['first-run-browser'] as LocalWindowView;
  const ways = views['first-run-ways'] as LocalWindowView;

  async function launched(launchesFullscreen = true) {
    const { window } = await openWindow();
    const mode = borderlessMode('linux');
    // No clock is passed here, unlike in the tests above; these cases wait with settled() alone.
    const keeper = createShellWindowFullScreen({
      mode,
      launchesFullscreen: () => launchesFullscreen,
    });
    keeper.launch(window);
    await settled();
    return {
      keeper,
      window,
      async follow(view: LocalWindowView | null) {
        // The result is read after settling, because follow only starts the change of full screen.
        keeper.follow(view);
        await settled();
        return window.isFullScreen();
      },
    };
  }

  it('steps out while the person signs in in the browser, and comes back', async () => {
    const { keeper, window, follow } = await launched();
    expect(await follow(ways)).toBe(true);
    // A browser card that lies over something else does not make the window step out.
    expect(await follow({ ...browser, over: true })).toBe(true);
    expect(await follow(browser)).toBe(false);
    expect(await follow(ways)).toBe(true);

    expect(await follow(browser)).toBe(false);
    // returned takes full screen back while the browser view is still the current one. Drawing
    // that view again must not undo this; a different view in between makes the next browser card
    // step out afresh.
    keeper.returned(browser);
    await settled();
    expect(window.isFullScreen()).toBe(true);
    // The card that waited is drawn once more before it goes.
    expect(await follow(browser)).toBe(true);
    expect(await follow(ways)).toBe(true);
    expect(await follow(browser)).toBe(false);
  });

  it('leaves a window alone that the person took out, or that never was in', async () => {
    const { window, follow } = await launched();
    // Full screen is given back only where the keeper itself took it away, so the ways card does
    // not force it on a window that the person took out.
    window.setFullScreen(false);
    await settled();
    expect([await follow(browser), await follow(ways)]).toEqual([false, false]);
    const small = await launched(false);
    expect([await small.follow(browser), await small.follow(ways)]).toEqual([false, false]);
  });
});

it('brings the window forward that the sign-in belongs to', () => {
  const now = { covered: false, workspaceOpen: false };
  expect(returnTarget({ ...now, access: 'first-run' })).toBe('shell');
  expect(returnTarget({ ...now, access: 'locked' })).toBeNull();
  expect(returnTarget({ ...now, workspaceOpen: true, access: 'unlocked' })).toBe('main');
  // Being covered wins over everything else: the same open workspace that gave 'main' now gives
  // null.
  expect(returnTarget({ covered: true, workspaceOpen: true, access: 'unlocked' })).toBeNull();
});
