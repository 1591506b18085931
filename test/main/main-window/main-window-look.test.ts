/*
 * Checks the size and place with which the main window opens, and whether it starts in full
 * screen. Each test reports its displays first, then puts settings in the stores, and only then
 * asks the look for its options.
 */
import { expect, it } from 'vitest';
import { createMainWindowLook } from '../../../src/main/main-window/main-window-look.ts';
import { SHELL_STORE } from '../../../src/main/page-gate/settings-stores.ts';
import type { Bounds } from '../../../src/platform/windows.ts';
import { testDesktop } from '../../support/desktop.ts';
import { testPageDesktop } from '../../support/page-desktop.ts';

const LEFT = { x: 0, y: 0, width: 1000, height: 800 };
const RIGHT = { x: 1000, y: 100, width: 1600, height: 900 };

/**
 * The first display given becomes the primary one, so the order of the arguments matters.
 */
async function look(...displays: readonly Bounds[]) {
  const { desktop, host } = await testDesktop();
  host.fire('displays.changed', {
    displays: displays.map((bounds, id) => ({
      id,
      label: '',
      bounds,
      workArea: { ...bounds, height: bounds.height - 40 },
      scaleFactor: 1,
      primary: id === 0,
    })),
  });
  const { stores } = testPageDesktop(desktop).pageDesktop;
  return { stores, look: createMainWindowLook({ displays: desktop.displays, stores }) };
}

// Together the work areas reach from 0 to 2600 and down to 960, the lower edge of RIGHT's. So x
// 2500 becomes 2600 - 800 = 1800, and y 900 becomes 960 - 600 = 360.
it.each([
  ['where it was', { x: 1100, y: 200, width: 800, height: 600 }, null],
  ['no wider than all displays', { x: 50, y: 0, width: 9000, height: 600 }, { x: 0, width: 2600 }],
  ['back inside', { x: 2500, y: 900, width: 800, height: 600 }, { x: 1800, y: 360 }],
  ['in full where no size was kept', { x: 10, y: 10 }, { x: 0, y: 0, width: 2600, height: 960 }],
])('opens the window %s', async (_how, saved, changed) => {
  const { stores, look: main } = await look(LEFT, RIGHT);
  stores.open().set('main-window-bounds', saved);
  expect(main.mainWindowLookOptions()).toMatchObject({ ...saved, ...changed });
});

// A window at x = 2600 begins just where RIGHT ends and shares no area with it, so its place is
// dropped as if the display were gone.
it.each([
  ['nothing was kept', undefined],
  ['its display is gone', { x: 3000, y: 0, width: 800, height: 600 }],
  ['it only touched its display', { x: 2600, y: 200, width: 800, height: 600 }],
  ['the file holds no place', 'left'],
])('opens smaller than the main display when %s', async (_why, saved) => {
  const { stores, look: main } = await look(LEFT, RIGHT);
  stores.open().set('main-window-bounds', saved);
  const { x, width, height } = main.mainWindowLookOptions();
  // Four fifths of the work area of LEFT: 1000 gives 800, and 760 gives 608. No x is set.
  expect([x, width, height]).toEqual([undefined, 800, 608]);
});

it('opens at its usual size as far as its display is larger, and in full screen unless the person chose otherwise', async () => {
  const { stores, look: main } = await look(RIGHT, LEFT);
  // Each side is judged alone. The usual width of 1400 fits into 1600 and stays, while the height
  // becomes four fifths of 860, which is 688.
  expect(main.mainWindowLookOptions()).toMatchObject({ width: 1400, height: 688 });
  expect(main.launchesFullscreen()).toBe(true);
  stores.open(SHELL_STORE).set('launchFullscreen', false);
  expect(main.launchesFullscreen()).toBe(false);
});
