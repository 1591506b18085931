/*
 * Checks where a window is put when displays change or when it is moved. The first tests hand
 * plain rectangles to the planning functions and compare the answers. The later ones open a window
 * through mainWindowRig and report changes as the host would; where a result comes after a delay,
 * the test advances the rig's clock itself. LEFT and RIGHT, which meet at x = 1000, are shared by
 * both kinds.
 */
import { describe, expect, it, vi } from 'vitest';
import { planDisplayRefit } from '../../../src/main/main-window/refit-plan.ts';
import { groupDisplaysByRow } from '../../../src/main/page-windows/display-rows.ts';
import type { Bounds } from '../../../src/platform/windows.ts';
import { mainWindowRig } from './rig.ts';

/**
 * The work area is 40 lower than the display, so LEFT offers 760 of its 800 and RIGHT 860 of its
 * 900.
 */
const display = (id: number, bounds: Bounds, scaleFactor = 1) => ({
  ...{ id, label: '', bounds, scaleFactor, primary: id === 0 },
  workArea: { ...bounds, height: bounds.height - 40 },
});
const at = (x: number, y: number, width: number, height: number): Bounds => ({
  ...{ x, y, width, height },
});
const LEFT = display(0, at(0, 0, 1000, 800));
const RIGHT = display(1, at(1000, 0, 1000, 900));
const BOTH = [LEFT, RIGHT];

it.each([
  ['hangs a little', at(-16, 0, 900, 700), BOTH, null],
  ['hangs too far', at(-17, 0, 900, 700), BOTH, at(0, 0, 900, 700)],
  ['covers half of two displays', at(500, 0, 1000, 900), BOTH, null],
  ['is larger than its display', at(0, 0, 1900, 700), [LEFT], at(0, 0, 1000, 700)],
  ['has its middle on none', at(0, 600, 600, 700), [LEFT], at(0, 60, 600, 700)],
  ['is shown by none any more', at(2000, 100, 600, 500), [LEFT], at(400, 100, 600, 500)],
])('a window that %s', (_what, window, displays, target) => {
  // No plan means that the window may stay, which the table writes as null. Hanging out by 16 is
  // allowed, by 17 not. A window is cut only where it is too large, as 1900 to 1000, and otherwise
  // moved: y 600 becomes 760 - 700 = 60, and x 2000 becomes 1000 - 600 = 400 on LEFT.
  expect(planDisplayRefit(window, displays, LEFT)?.target ?? null).toEqual(target);
});

it('finds the displays that stand beside each other', () => {
  const upper = display(2, at(0, -600, 800, 600));
  const rows = groupDisplaysByRow([RIGHT, upper, LEFT]);
  // Rows run from top to bottom, but within the row RIGHT stays before LEFT, as in the input.
  expect(rows.map(({ displays }) => displays.map(({ id }) => id))).toEqual([[2], [1, 0]]);
  // A row is as wide as its displays together and as high as the part they share: 800 out of 800
  // and 900, and 760 out of 760 and 860.
  expect(rows[1]).toMatchObject({
    workAreaRect: at(0, 0, 2000, 760),
    fullRect: at(0, 0, 2000, 800),
  });
});

describe('a display that goes', () => {
  async function onTheRight(fill?: 'maximize' | 'full screen') {
    vi.spyOn(console, 'warn').mockReturnValue();
    const rig = await mainWindowRig();
    rig.host.fire('displays.changed', { displays: BOTH });
    const window = await rig.open();
    // Set before the window fills RIGHT, so that there is a smaller place beneath the fill that
    // must be brought over too.
    window.setBounds(at(1100, 50, 800, 700));
    window.show();
    if (fill === 'maximize') window.maximize();
    if (fill === 'full screen') window.setFullScreen(true);
    await rig.clock.advance(1000);
    rig.host.fire('displays.changed', { displays: [LEFT] });
    // As when the computer wakes beside another screen.
    window.hide();
    window.show();
    // Stops 300 ms after the display went, so that callers can look at the window halfway through
    // its move.
    await rig.clock.advance(300);
    return { ...rig, window };
  }

  it.each(['maximize', 'full screen'] as const)('takes no window along: %s', async fill => {
    const { window, clock, told } = await onTheRight(fill);
    const fills = () => [window.isMaximized(), window.isFullScreen()];
    // The fill is given up first and taken up again only once the window belongs to LEFT.
    expect(fills()).toEqual([false, false]);
    await clock.advance(400);
    // This is the place beneath the fill: x is 1000 - 800 = 200, while y and the size still suit
    // LEFT.
    expect(window.bounds()).toEqual(at(200, 50, 800, 700));
    expect(fills()).toEqual([fill === 'maximize', fill === 'full screen']);
    expect(told(window).map(([channel]) => channel)).not.toContain('window:drag-start');
  });

  it('finds the next window too, when the one it took care of has gone meanwhile', async () => {
    const { window, clock, host, open } = await onTheRight();
    // Destroyed 300 ms after the change, earlier than the 700 ms at which the test above sees its
    // window in place. Work begun for this window must not keep the next one from being fitted.
    window.destroy();
    await clock.advance(1000);
    const next = await open();
    next.setBounds(at(1100, 50, 800, 700));
    next.show();
    host.fire('displays.changed', { displays: [LEFT] });
    await clock.advance(1000);
    expect(next.bounds()).toEqual(at(200, 50, 800, 700));
  });
});

describe('a window that is moved', () => {
  async function moved(steps: readonly Partial<Bounds>[]) {
    const rig = await mainWindowRig();
    rig.host.fire('displays.changed', { displays: [LEFT, display(1, RIGHT.bounds, 2)] });
    const window = await rig.open();
    window.setBounds(at(10, 10, 600, 500));
    window.show();
    await rig.clock.advance(1000);
    // Reported as moves by the system, not asked for with setBounds, since the program treats its
    // own moves differently.
    for (const bounds of steps) rig.changed(window, { bounds });
    await rig.clock.advance(140);
    // Looked at 140 ms after the last move, to show that the window does not fill a display while
    // a drag may still be going on.
    const before = window.isMaximized();
    await rig.clock.advance(2000);
    const channels = rig.told(window).map(([channel]) => channel);
    return { ...rig, window, before, drags: channels.filter(name => `${name}`.includes('drag')) };
  }

  it('fills the display that the person drags it to, and tells its page', async () => {
    // The last step spans 800 to 1400, with 400 of its 600 on RIGHT. Its place beneath the fill is
    // then pushed to x = 1000, wholly on that display.
    const { window, before, drags, told } = await moved([{ x: 300 }, { x: 600 }, { x: 800 }]);
    expect([before, window.isMaximized()]).toEqual([false, true]);
    // There it lies too when it is made smaller again.
    expect(window.bounds()).toEqual(at(1000, 10, 600, 500));
    expect(drags).toEqual(['window:drag-start', 'window:drag-end']);
    expect(told(window)).toContainEqual([
      'display:scale-factor-changed',
      { scaleFactor: 2, reason: 'move' },
    ]);
  });

  // Two moves are too few to count as a drag, where three were enough above. In the second row the
  // width changes as well: 5 + 605 keeps the right edge at 610, where it began, so this is a
  // resize.
  it.each([
    ['by its window manager', [{ x: 30 }, { x: 40 }]],
    ['by an edge', [{ x: 9 }, { x: 8 }, { x: 5, width: 605 }]],
  ])('stays as it is when it is moved %s', async (_how, steps) => {
    const { window } = await moved(steps);
    expect(window.isMaximized()).toBe(false);
  });

  it('fills its display after the one move that some systems tell, when the person held it', async () => {
    const { window, host, clock, changed } = await moved([]);
    // After this word from the page a single move is enough, even 3000 ms later.
    host.from(window.page).drag();
    await clock.advance(3000);
    changed(window, { bounds: { x: 300 } });
    await clock.advance(200);
    expect(window.isMaximized()).toBe(true);
  });

  it('is not taken to be dragged while the program itself lays it', async () => {
    const { window, clock, changed, told } = await moved([]);
    // Four reports would be enough for a drag, but they come right after the program's own
    // setBounds and so count as its echo.
    window.setBounds({ x: 50 });
    for (const x of [60, 70, 80, 90]) changed(window, { bounds: { x } });
    await clock.advance(1000);
    expect(window.isMaximized()).toBe(false);
    expect(told(window).map(([channel]) => channel)).not.toContain('window:drag-start');
  });
});

it('leaves full screen to fill its display, with a smaller place beneath', async () => {
  const { maker, open, clock, host, settle } = await mainWindowRig();
  const window = await open();
  maker.toggleFullscreen();
  await settle();
  expect(window.isFullScreen()).toBe(true);
  maker.toggleFullscreen();
  await clock.advance(200);
  await settle();
  expect([window.isFullScreen(), window.isMaximized()]).toEqual([false, true]);
  // The numbers centre the smaller place in an area of 1920 by 1040: (1920 - 1400) / 2 = 260 and
  // (1040 - 900) / 2 = 70.
  expect(host.asked('window.place').at(-1)?.bounds).toEqual(at(260, 70, 1400, 900));
});

it('measures for the page as the page does', async () => {
  const { open, told, settle } = await mainWindowRig();
  const window = await open();
  // At zoom 2 a unit of the page covers two of the window, so 1000 by 700 reaches the page as 500
  // by 350.
  window.page.setZoom(2);
  window.setBounds({ width: 1000, height: 700 });
  await settle();
  expect(told(window).at(-1)).toEqual([
    'window:content-bounds-changed',
    { width: 500, height: 350 },
  ]);
});
