/*
 * Sends messages as a page would and checks what they do to its window: snapping, spreading over
 * displays, full screen, maximizing, closing and progress. Each test gets its ground from
 * controls, which registers the handlers under test and opens a second window beside the main one.
 * The outcome is read from the window's state, from what the host was asked or sent, or from the
 * answer to a request. Window changes run on a manual clock, so it is advanced before bounds are
 * read.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { registerWindowControlsIpc } from '../../../src/main/page-windows/window-controls.ts';
import type { Bounds } from '../../../src/platform/windows.ts';
import { manualClock } from '../../support/manual-clock.ts';
import { OTHER } from '../../support/page-desktop.ts';
import { pageGround } from '../../support/page-ground.ts';

/** Beside each other unless told otherwise, each with a taskbar of 40 at its lower edge. */
const display = (id: number, x: number, y = 0, { width = 1920, height = 1080 } = {}) => ({
  id,
  label: `Display ${id}`,
  bounds: { x, y, width, height },
  workArea: { x, y, width, height: height - 40 },
  scaleFactor: 1,
  primary: id === 1,
});
const [LEFT, RIGHT] = [display(1, 0), display(2, 1920)];

async function controls(
  platform: NodeJS.Platform = 'linux',
  displays: readonly ReturnType<typeof display>[] = [LEFT],
) {
  const clock = manualClock();
  const rig = await pageGround({ clock });
  const { ground, host, main } = rig;
  host.fire('displays.changed', { displays: [...displays] });
  // The platform is replaced in copies, so the handlers registered below see the one the test
  // asked for while ground.desktop keeps its own.
  const application = { ...ground.desktop.application, platform };
  registerWindowControlsIpc({ ...ground, desktop: { ...ground.desktop, application } });
  const other = ground.desktop.windows.create({
    width: 600,
    height: 500,
    minWidth: 300,
    page: OTHER,
  });
  return {
    ...rig,
    main,
    other,
    otherPage: host.from(other.page),
    /** Where the main window ends after the message. */
    async moved(channel: string, ...values: readonly unknown[]): Promise<Bounds> {
      rig.page.send(channel, ...values);
      // Advancing by 0 runs what is due without time passing. The bounds are read after two such
      // turns, so that what the first leaves for the second counts too.
      await clock.advance(0);
      await clock.advance(0);
      return main.bounds();
    },
    clock,
  };
}

describe('snapping', () => {
  // A share is in percent of the work area, not of the whole display: 50 of 1920 is 960, and 100
  // of the height is 1080 - 40 = 1040. In the second row the least size of 560 by 400 wins, and
  // the window is moved back to x = 1920 - 560 = 1360 and y = 1040 - 400 = 640.
  it.each<[share: object, area: Bounds]>([
    [
      { x: 50, y: 0, width: 50, height: 100 },
      { x: 960, y: 0, width: 960, height: 1040 },
    ],
    // Never smaller than the window may be, and still on the display.
    [
      { x: 100, y: 100, width: 10, height: 0 },
      { x: 1360, y: 640, width: 560, height: 400 },
    ],
  ])('puts the window on %j of its display', async (share, area) => {
    const { moved } = await controls();
    expect(await moved('window:snap-bounds', share)).toEqual(area);
  });

  // 100 is still a share, as the table above shows, so 100.5 tries the upper edge. A number sent
  // as text is not converted, and one bad value leaves the whole message without effect.
  it.each([100.5, -1, '50', Number.NaN, undefined])('ignores a share with %j in it', async x => {
    const { moved, main } = await controls();
    const before = main.bounds();
    expect(await moved('window:snap-bounds', { x, y: 0, width: 50, height: 100 })).toEqual(before);
  });

  it('leaves full screen first', async () => {
    const { moved, main, clock } = await controls();
    main.setFullScreen(true);
    await clock.advance(0);
    await moved('window:snap-bounds', { x: 0, y: 0, width: 50, height: 100 });
    expect([main.isFullScreen(), main.bounds().width]).toEqual([false, 960]);
  });
});

describe('several displays', () => {
  // Displays 1 and 2 form row 0, 3840 wide, and display 3 below them is row 1. Spreading over all
  // takes row 0 here. The borderless forms also cover the taskbar, hence 1080 in place of 1040.
  it.each<[channel: string, values: readonly unknown[], area: Partial<Bounds>]>([
    ['window:span-all-displays', [], { x: 0, y: 0, width: 3840, height: 1040 }],
    ['window:span-all-displays-borderless', [], { x: 0, y: 0, width: 3840, height: 1080 }],
    ['window:span-display-row', [1], { x: 0, y: 1080, width: 1920, height: 1040 }],
    ['window:span-display-row-borderless', [1], { y: 1080, height: 1080 }],
  ])('%s %j', async (channel, values, area) => {
    const { moved } = await controls('linux', [LEFT, RIGHT, display(3, 0, 1080)]);
    expect(await moved(channel, ...values)).toMatchObject(area);
  });

  it.each([1.5, -1, 2, '0'])('there is no row %j', async row => {
    const { moved, main } = await controls('linux', [LEFT, RIGHT, display(3, 0, 1080)]);
    const before = main.bounds();
    expect(await moved('window:span-display-row', row)).toEqual(before);
  });

  it('of two above each other only the upper one is covered', async () => {
    // Display 1 is the primary one and first in the list but lies lower, so it is the place that
    // decides, not the id or the order.
    const { moved } = await controls('linux', [display(1, 0, 1080), display(2, 0, 0)]);
    expect(await moved('window:span-all-displays')).toMatchObject({ y: 0, height: 1040 });
  });

  it('goes back to the display from which it was spread, also when that was done twice', async () => {
    const { moved, main } = await controls('linux', [LEFT, RIGHT]);
    main.setBounds(RIGHT.bounds);
    await moved('window:span-display-row', 0);
    // The second spread starts from a window that already lies over both displays from x = 0. The
    // display remembered must stay the one from before the first spread, or the way back to RIGHT
    // is lost.
    await moved('window:span-display-row-borderless', 0);
    expect(await moved('window:fullscreen-borderless-this')).toEqual(RIGHT.bounds);
    expect(main.isFullScreen()).toBe(true);
  });

  it('a Mac covers none but one, and its page hears why', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    onTestFinished(() => warn.mockRestore());
    const { moved, main, host, page } = await controls('darwin', [LEFT, RIGHT]);
    const before = main.bounds();
    expect(await moved('window:span-display-row', 0)).toEqual(before);
    // The page learns of the refusal in two ways: as a message when it tries to spread, and from
    // the snap metrics, which it can read beforehand.
    const refusal = { mode: 'span-display-row', reason: 'macos-separate-spaces' };
    expect(host.sentTo(main.page)).toContainEqual({
      channel: 'window:span-refused',
      values: [refusal],
    });
    expect(await page.request('window:get-snap-metrics')).toMatchObject({
      spanSupport: { supported: false, reason: 'macos-separate-spaces' },
    });
  });
});

it('a window that fills its display on Windows has a place to come back to', async () => {
  const { moved, host } = await controls('win32');
  expect(await moved('window:fullscreen-this-display')).toEqual(LEFT.workArea);
  // The first place is the one to come back to, 60 percent of the work area and centred: 0.6 *
  // 1920 = 1152 and (1920 - 1152) / 2 = 384, likewise 624 and 208 for the height. It has to be set
  // before the window fills the work area.
  expect(host.asked('window.place').map(({ bounds }) => bounds)).toEqual([
    { x: 384, y: 208, width: 1152, height: 624 },
    LEFT.workArea,
  ]);
});

it('a page moves its own window and no other', async () => {
  const { otherPage, page, main, other, clock } = await controls();
  const before = main.bounds();
  otherPage.send('window:maximize');
  otherPage.send('window:snap-bounds', { x: 0, y: 0, width: 50, height: 100 });
  await clock.advance(0);
  // The other window is maximized yet still 600 wide, so it took the first message and not the
  // share.
  expect([other.isMaximized(), other.bounds().width, main.bounds()]).toEqual([true, 600, before]);
  expect(await otherPage.request('window:get-screen-bounds')).toBeNull();
  expect(await otherPage.request('window:get-snap-metrics')).toMatchObject({ minWidth: 300 });
  expect(await page.request('window:get-screen-bounds')).toEqual(before);
  otherPage.send('window:close');
  await expect.poll(other.isDestroyed).toBe(true);
  expect(main.isDestroyed()).toBe(false);
});

it('the main window goes into full screen where others are maximized, and comes back smaller', async () => {
  const { page, main, clock } = await controls();
  page.send('window:maximize');
  await clock.advance(0);
  expect([main.isMaximized(), await page.request('window:is-fullscreen')]).toEqual([false, true]);
  page.send('window:set-fullscreen', false);
  await clock.advance(0);
  expect([main.isFullScreen(), main.bounds().width]).toEqual([false, 1400]);
});

it('only a number shows progress', async () => {
  const { page, host } = await controls();
  for (const fraction of [0.5, '0.5', Number.POSITIVE_INFINITY]) {
    page.send('window:set-progress', fraction);
  }
  // Text and infinity are not dropped but passed on as -1.
  expect(host.asked('window.progress').map(({ fraction }) => fraction)).toEqual([0.5, -1, -1]);
});
