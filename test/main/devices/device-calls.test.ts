/*
 * Drives the small device modules through the channels that a page uses: accent colour, zoom, idle
 * time, spelling, badges, clipboard, quiet and shortcuts. answering() registers one module on a
 * fresh ground and adds a second window, whose page shows what somebody other than the workspace
 * may ask. Events of the computer are fired at the host, and results are read from the answers,
 * from told(), or from the requests that reached the host.
 */
import { describe, expect, it } from 'vitest';
import { registerAccentIpc } from '../../../src/main/devices/accent.ts';
import { registerClipboardIpc } from '../../../src/main/devices/clipboard/clipboard.ts';
import { registerBadgeIpc } from '../../../src/main/devices/counts/badge.ts';
import { registerDisplayScaleIpc } from '../../../src/main/devices/display-scale.ts';
import { createDoNotDisturb } from '../../../src/main/devices/notifications/do-not-disturb.ts';
import { registerShortcutsIpc } from '../../../src/main/devices/shortcuts.ts';
import {
  isE2eIdleLockSuppressionEnabled,
  registerSpellcheckIpc,
  registerSystemIpc,
} from '../../../src/main/devices/system-queries.ts';
import type { PageModuleGround } from '../../../src/main/page-gate/page-modules.ts';
import { manualClock, settled } from '../../support/manual-clock.ts';
import { pageGround } from '../../support/page-ground.ts';

async function answering<Module>(
  register: (ground: PageModuleGround) => Module,
  platform: NodeJS.Platform = 'linux',
) {
  const clock = manualClock();
  const rig = await pageGround({ clock, platform });
  const module = register(rig.ground);
  // Opened after the module was registered, so messages to every window must also find one that
  // came later.
  const other = rig.desktop.windows.create({ width: 300, height: 200 });
  return { ...rig, module, clock, other, otherPage: rig.host.from(other.page) };
}

describe('accent colour', () => {
  // The colour arrives as eight hex digits. The first six are shown in capitals, so 0078d4ff gives
  // 0078D4. Linux keeps the default whatever it is told, and a value that is too short or empty
  // falls back to it as well.
  it.each<[NodeJS.Platform, colour: string, shown: string]>([
    ['linux', '0078d4ff', '6366F1'],
    ['win32', '0078d4ff', '0078D4'],
    ['darwin', '0078d', '6366F1'],
    ['win32', '', '6366F1'],
  ])('on %s with %j: %s', async (platform, colour, shown) => {
    const { host, page } = await answering(registerAccentIpc, platform);
    host.fire('accent.changed', { colour });
    expect(await page.request('accent:get')).toBe(shown);
  });

  it('is told once for all that a Mac tells of one choice', async () => {
    const { host, clock, told } = await answering(registerAccentIpc, 'darwin');
    // Changes come at 0, 30 and 60 ms, and each starts the wait again. The clock then stands at
    // 90: 69 more make 159 and nothing is told, one more makes 160, which is 100 ms after the last
    // change.
    for (const colour of ['111111ff', '222222ff', '333333ff']) {
      host.fire('accent.changed', { colour });
      await clock.advance(30);
    }
    await clock.advance(69);
    expect(told()).toEqual([]);
    await clock.advance(1);
    expect(told()).toEqual([{ channel: 'accent:changed', values: ['333333'] }]);
  });
});

describe('the size of the page', () => {
  // Shared by the tests of this group and never emptied, so the expectations look at its last
  // entry.
  const kept: number[] = [];
  const register = (ground: PageModuleGround) =>
    registerDisplayScaleIpc(ground, {
      views: { reapplyManagedBrowserBounds: () => {} },
      keepZoom: factor => kept.push(factor),
    });

  // The page may be scaled from 0.25 to 5, while the value for the cards stops at 1.5. So 9
  // becomes 5 for the page and 1.5 for them.
  it.each([
    [9, 5, 1.5],
    [0.1, 0.25, 0.25],
    [1.1, 1.1, 1.1],
  ])('asked for as %d becomes %d, and %d for the cards', async (asked, applied, shown) => {
    const { page, main, gate } = await answering(register);
    expect(await page.request('display:set-zoom-factor', asked)).toBe(true);
    expect([main.page.zoom(), kept.at(-1), gate.lastAppliedZoom()]).toEqual([
      ...[applied, applied, shown],
    ]);
  });

  it('is set by the workspace alone, and by a number', async () => {
    const { page, otherPage, main, gate } = await answering(register);
    // A number written as a string is refused, not converted. The null below shows that no zoom
    // was ever applied.
    expect(await page.request('display:set-zoom-factor', '2')).toBe(false);
    expect(await otherPage.request('display:set-zoom-factor', 2)).toBe(false);
    expect([main.page.zoom(), gate.lastAppliedZoom()]).toEqual([1, null]);
  });

  it('tells every window what changed of the displays', async () => {
    const { host, desktop, told, other } = await answering(register);
    const [first] = desktop.displays.all();
    if (!first) throw new Error('No display.');
    const fine = { ...first, scaleFactor: 2 };
    const second = { ...first, id: 2, primary: false, bounds: { ...first.bounds, x: 1920 } };
    // The reason comes from comparing each list with the one before: the same display with another
    // scale, then one more display, then one less.
    for (const displays of [[fine], [fine, second], [fine]]) {
      host.fire('displays.changed', { displays });
    }
    await settled();
    const heard = ['metrics', 'added', 'removed'].map(reason => ({
      channel: 'display:scale-factor-changed',
      values: [{ scaleFactor: 2, reason }],
    }));
    expect([told(), host.sentTo(other.page)]).toEqual([heard, heard]);
  });
});

it('tells the workspace alone how long nobody has touched the computer', async () => {
  const { host, page, otherPage, clock } = await answering(registerSystemIpc);
  expect(await page.request('system:get-idle-time')).toBe(0);
  host.fire('presence.input', { idleSeconds: 5 });
  await clock.advance(2_000);
  const ask = 'system:get-idle-time';
  // 5 idle seconds at the event and 2 on the clock make 7. The other page gets 0, the same as an
  // untouched start, while the power state below is told to it too.
  expect([await page.request(ask), await otherPage.request(ask)]).toEqual([7, 0]);
  host.fire('presence.power', { what: 'on-battery' });
  expect(await otherPage.request('system:get-power-state')).toEqual({ onBattery: true });
});

// All conditions must hold together: the switch is exactly 1, the paths are not blank, and the
// program is not packaged. Each case after the first breaks one of them.
it.each([
  [{}, false, true],
  [{}, true, false],
  [{ DESKTOP_E2E_DISABLE_IDLE_LOCK: 'true' }, false, false],
  [{ DESKTOP_E2E_USER_DATA_DIR: ' ' }, false, false],
])('a test with %j, packaged: %s, is never idle: %s', (changed, packaged, isOn) => {
  const variables: Readonly<Record<string, string>> = {
    DESKTOP_E2E_DISABLE_IDLE_LOCK: '1',
    DESKTOP_E2E_AUTH_STATE_PATH: '/a',
    DESKTOP_E2E_USER_DATA_DIR: '/b',
    ...changed,
  };
  expect(isE2eIdleLockSuppressionEnabled(name => variables[name], packaged)).toBe(isOn);
});

// Empty strings and values that are no strings are dropped. Undefined means that no languages
// reached the session: nothing was left of the list, or the platform is a Mac.
it.each<[asked: unknown, platform: NodeJS.Platform, languages: readonly string[] | undefined]>([
  [['he', '', 5, 'en-US'], 'linux', ['he', 'en-US']],
  [[''], 'linux', undefined],
  [['he'], 'darwin', undefined],
])('spelling in %j on %s: %j', async (asked, platform, languages) => {
  const { host, page } = await answering(registerSpellcheckIpc, platform);
  page.send('spellcheck:set-languages', asked);
  expect(host.asked('session.spelling').at(-1)?.languages).toEqual(languages);
});

describe('what waits for the person', () => {
  it('is added up on the icon of a Mac, and one bad count changes nothing', async () => {
    const { host, page, otherPage, module } = await answering(registerBadgeIpc, 'darwin');
    const shown = () => host.asked('app.badge').at(-1)?.count;
    // 3.9 counts as 3. The next message names no emails, so these 3 stay and 4 tasks make 7;
    // onCall adds nothing.
    page.send('tray:update-badge', { emails: 3.9 });
    page.send('tray:update-badge', { tasks: 4, onCall: true });
    expect(shown()).toBe(7);
    // One bad field spoils the whole message, so the 9 tasks beside it are not taken either. The
    // same goes for an onCall that is no boolean.
    page.send('tray:update-badge', { tasks: 9, emails: 'a' });
    page.send('tray:update-badge', { tasks: 9, onCall: 1 });
    page.send('badge:update', Number.NaN);
    otherPage.send('badge:update', 2);
    expect(shown()).toBe(7);
    page.send('badge:update', 5_000_000);
    expect(shown()).toBe(999_999);
    // A negative count is taken as 0. The 4 tasks from before are still there, and nothing is left
    // of the five million.
    page.send('tray:update-badge', { emails: -1 });
    expect(shown()).toBe(4);
    // Forgets every count: the 2 emails that follow show as 2, not as 6 with the old tasks.
    module.refuseWaiting?.();
    page.send('tray:update-badge', { emails: 2 });
    expect(shown()).toBe(2);
  });

  it('is drawn by the page for the taskbar of Windows, the last number alone', async () => {
    const { host, page } = await answering(registerBadgeIpc, 'win32');
    const drawn: string[] = [];
    // Plays the page that draws the badge. It reads the text out of the script and returns it as
    // the image data, so each overlay can be matched to its drawing.
    host.reply('page.run', ({ script }) => {
      drawn.push(/fillText\('(.*?)'/.exec(script)?.[1] ?? '');
      return JSON.stringify(`data:image/png;base64,${btoa(drawn.at(-1) ?? '')}`);
    });
    // Both counts are sent before any drawing is answered. 12 is drawn too, but its image is
    // outdated by then and never reaches the taskbar.
    page.send('badge:update', 12);
    page.send('badge:update', 150);
    await expect.poll(() => host.asked('window.overlay')).toHaveLength(1);
    page.send('badge:update', 200);
    await expect.poll(() => host.asked('window.overlay')).toHaveLength(2);
    page.send('badge:update', 0);
    // 200 has the same text as 150, so the image is used again without a third drawing, and just
    // the description changes. 0 draws nothing and clears the overlay with null.
    expect(drawn).toEqual(['12', '99+']);
    expect(host.asked('window.overlay').map(({ png, description }) => [png, description])).toEqual([
      [btoa('99+'), '150 unread'],
      [btoa('99+'), '200 unread'],
      [null, ''],
    ]);
  });
});

it('copies a text with its look, up to its limit', async () => {
  const { host, page, otherPage } = await answering(registerClipboardIpc);
  // Exactly the limit is still copied. One character more is dropped whole, not cut short.
  const most = 'x'.repeat(1_048_576);
  page.send('clipboard:copy-html', most);
  page.send('clipboard:copy-html', `${most}x`);
  otherPage.send('clipboard:copy-html', 'a');
  page.send('clipboard:copy-html', '<b>a</b>', 'a');
  // The text passes through the RTF cleaner on its way, so the picture goes and an empty group is
  // left.
  page.send('clipboard:copy-rtf', '{\\pict 00}');
  expect(host.asked('clipboard.write').map(({ items }) => items)).toEqual([
    [{ type: 'text/html', text: most }],
    [
      { type: 'text/html', text: '<b>a</b>' },
      { type: 'text/plain', text: 'a' },
    ],
    [{ type: 'text/rtf', text: '{}' }],
  ]);
});

it('knows whether the person wants quiet', async () => {
  // Made outside the registration, so the test can ask it directly as well as through the page.
  const quiet = createDoNotDisturb();
  const { page, otherPage, told } = await answering(quiet.registerDndIpc);
  page.send('dnd:set', 'true');
  otherPage.send('dnd:set', true);
  expect(quiet.isDNDEnabled()).toBe(false);
  page.send('dnd:set', true);
  // Any page may read the state, but setting it from the other page had no effect above.
  expect([quiet.isDNDEnabled(), await otherPage.request('dnd:get')]).toEqual([true, true]);
  expect(told()).toEqual([{ channel: 'dnd:changed', values: [true] }]);
});

it('tells the workspace alone which keys there are', async () => {
  const { page, otherPage } = await answering(registerShortcutsIpc, 'win32');
  expect(await otherPage.request('shortcuts:get-global')).toBeNull();
  // Checks the length and the two ends of the list, so the shortcuts between them can change
  // without breaking this test.
  expect(await page.request('shortcuts:get-global')).toMatchObject({
    platform: 'win32',
    shortcuts: {
      length: 10,
      0: { action: 'show-crm', accelerator: 'CommandOrControl+Shift+Y', registered: false },
      9: { action: 'toggle-fullscreen', accelerator: 'F11', registered: false },
    },
  });
});
