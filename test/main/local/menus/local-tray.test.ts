/*
 * Installs the tray icon on a played tray and presses it, then checks the sizes of its picture.
 * The rig keeps the listeners and the last menu that popped up, so a test can press the icon and
 * then click the rows. Effects go to `done` and failures to `log`. The later tests need no tray:
 * they work out the pixels for a display scale, choose between the drawn picture and the given
 * icon, and follow a scale that changes.
 */
import { expect, it } from 'vitest';
import { installLocalTray } from '../../../../src/main/local/menus/local-tray.ts';
import {
  followScreenScale,
  makeTrayImage,
  trayImagePlan,
} from '../../../../src/main/local/menus/tray-picture.ts';
import type { MenuRow } from '../../../../src/platform/menus.ts';

/**
 * Only the signature at the start is that of a PNG, which is enough for it to be taken as an icon.
 * latin1 keeps \x89 as a single byte.
 */
const ICON = Buffer.from('\x89PNG\r\n\x1a\n...', 'latin1');

function rig({ clickOpensMenu = false } = {}) {
  const done: string[] = [];
  const log: string[] = [];
  const listeners = new Map<string, () => void>();
  let menu: readonly MenuRow[] = [];
  // Closing rejects, so that a failed action can be seen in the log.
  const failing = async () => {
    throw new Error('refused');
  };
  const tray = installLocalTray({
    create: () => ({
      on(name, listener) {
        listeners.set(name, listener);
        return () => {};
      },
      setToolTip: text => done.push(text),
      popUpMenu(rows) {
        menu = rows;
      },
      destroy: () => done.push('gone'),
    }),
    words: () => ({ tooltip: 'Kelvora 1 (dev)', show: 'Show', close: 'Close' }),
    show: () => done.push('show'),
    close: failing,
    between: () => [
      { label: 'Lock now', click: () => done.push('lock') },
      { label: '', click: () => {} },
    ],
    clickOpensMenu,
    log: line => log.push(line),
  });
  return { done, log, ...tray, press: (name: string) => listeners.get(name)?.(), menu: () => menu };
}

it('shows the program at a click, and its rows of the moment at the other', async () => {
  const { done, log, press, menu, rest, remove } = rig();
  press('click');
  // A plain click shows the program and pops up no menu.
  expect(menu()).toEqual([]);
  press('right-click');
  expect(menu()).toMatchObject([{ label: 'Show' }, { label: 'Lock now' }, { label: 'Close' }]);
  for (const row of menu()) if ('click' in row) row.click?.();
  await new Promise(setImmediate);
  // After `rest` the icon stays but no longer reacts: the two presses that follow leave nothing in
  // `done`.
  rest();
  press('click');
  press('right-click');
  remove();
  const tooltip = 'Kelvora 1 (dev)';
  // The tooltip appears twice, since it is set at the start and again when the menu is opened. The
  // second show comes from the menu row, and the failed close appears only in the log.
  expect(done).toEqual([tooltip, 'show', tooltip, 'show', 'lock', 'gone']);
  expect(log).toEqual(['the icon near the clock: LOCAL_TRAY_ACTION_FAILED']);
});

it('opens its menu at a plain click where that is the custom', () => {
  const { press, menu } = rig({ clickOpensMenu: true });
  press('click');
  expect(menu()).toHaveLength(3);
});

it('goes without an icon where none can be made', () => {
  const log: string[] = [];
  const none = () => {};
  const ports = {
    words: () => ({ tooltip: '', show: '', close: '' }),
    show: none,
    close: none,
    clickOpensMenu: false,
    log: (line: string) => log.push(line),
  };
  // `remove` can still be called when no icon was made.
  installLocalTray({ ...ports, create: () => null }).remove();
  expect(log).toEqual(['the icon near the clock could not be made: LOCAL_TRAY_UNAVAILABLE']);
});

it.each([
  [1, 16],
  [1.25, 20],
  [1.5, 24],
  [1.75, 28],
  [0.5, 16],
  [6, 80],
  [Number.NaN, 16],
])('on a display at %d it is %d pixels high', (scale, pixels) => {
  // The height is 16 times the scale, kept between 16 and 80: 1.25 gives 20, while 6 would give 96
  // and is cut to 80. A scale that is no number counts as 1.
  expect(trayImagePlan('win32', scale)).toEqual([{ scaleFactor: 1, pixels }]);
});

it('is coloured by the macOS menu bar, or shows the icon as it is', () => {
  // No icon is needed for this one. As a template image it is coloured by the system, and the
  // second part has twice the pixels for displays of scale 2.
  expect(makeTrayImage(null, 'darwin', 1)).toMatchObject({
    template: true,
    parts: [
      { scaleFactor: 1, width: 23, pixels: 18 },
      { scaleFactor: 2, width: 46, pixels: 36 },
    ],
  });
  const plain = makeTrayImage(ICON, 'darwin', 1, [
    { scaleFactor: 1, width: 23, pixels: 18, png: '' },
  ]);
  // The icon keeps its own colours, so it must not be marked as a template.
  expect(plain?.template).toBeUndefined();
  expect(plain?.parts.map(({ pixels }) => pixels)).toEqual([16, 32]);
  // Bytes that do not begin like a PNG give no image at all.
  expect(makeTrayImage(Buffer.from('no picture'), 'linux', 1)).toBeNull();
});

it('is made anew only when a display asks for another size', () => {
  let scale = 1;
  let changed = () => {};
  const applied: number[] = [];
  followScreenScale({
    platform: 'win32',
    scaleFactor: () => scale,
    apply: factor => applied.push(factor),
    watch(listener) {
      changed = listener;
      return () => {};
    },
    log: () => {},
  });
  // The scale is still 1, so this change asks for the same 16 pixels and nothing is applied. At
  // 1.25 the size becomes 20 and is applied once; the repeated change after it is passed over.
  changed();
  scale = 1.25;
  changed();
  changed();
  expect(applied).toEqual([1.25]);
});
