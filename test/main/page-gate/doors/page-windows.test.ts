import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import {
  createPageWindows,
  type PageWindowPorts,
} from '../../../../src/main/page-gate/doors/page-windows.ts';
import type { WindowOptions } from '../../../../src/platform/windows.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { settled } from '../../../support/manual-clock.ts';
import { openGate } from '../../../support/page-desktop.ts';

const SIZE = { width: 800, height: 600 };

async function rig(ports: Partial<PageWindowPorts> = {}) {
  const { desktop, host, folder } = await testDesktop();
  const { gate, setEpoch } = openGate();
  const pageSession = desktop.sessions.fromPartition('workspace');
  const pageBridgeScript = join(folder, 'page-bridge.js');
  writeFileSync(pageBridgeScript, '');
  const log: string[] = [];
  const made: unknown[][] = [];
  const windows = createPageWindows({
    windows: desktop.windows,
    gate,
    pageSession,
    pageBridgeScript,
    platform: 'linux',
    onPageWindow: (window, facts) => made.push(['page', window.id, facts]),
    onOtherWindow: (window, facts) => made.push(['other', window.id, facts]),
    log: line => log.push(line),
    ...ports,
  });
  return {
    desktop,
    host,
    gate,
    pageSession,
    log,
    made,
    windows,
    lock: () => setEpoch(null),
    unlock: () => setEpoch(2),
    bridge: { bridgeScript: pageBridgeScript },
  };
}

const refused = (code: string) => expect.objectContaining({ code });

it('gives a window with the page bridge the session of the workspace, and no other', async () => {
  const { windows, pageSession, bridge, desktop, made } = await rig();
  const window = windows.create({ ...SIZE, page: bridge });
  expect([window.page.session, window.isVisible()]).toEqual([pageSession, true]);
  expect(windows.ofPage(window.page)).toBe(window);
  expect(made).toEqual([['page', window.id, { hiddenForHold: false, hiddenForCover: false }]]);

  const other = { ...bridge, session: desktop.sessions.default };
  expect(() => windows.create({ ...SIZE, page: other })).toThrow(
    refused('LOCAL_PAGE_WINDOW_OTHER_SESSION'),
  );
  expect(windows.all()).toEqual([window]);
});

it.each<[NodeJS.Platform, string, string]>([
  ['win32', 'C:\\Kelvora\\page-bridge.js', 'c:\\kelvora\\PAGE-bridge.js'],
  ['linux', '/kelvora/page-bridge.js', '/kelvora/windows/../page-bridge.js'],
])('knows the page bridge on %s however its path is written', async (platform, path, asked) => {
  const { windows, lock } = await rig({ platform, pageBridgeScript: path });
  lock();
  expect(() => windows.create({ ...SIZE, page: { bridgeScript: asked } })).toThrow(
    refused('LOCAL_PAGE_WINDOW_WHILE_LOCKED'),
  );
});

it('makes no window of the workspace while it is closed or closing, and others all the same', async () => {
  const { windows, gate, lock, pageSession, bridge } = await rig();
  const tries = () =>
    [bridge, { session: pageSession }].map(page => () => windows.create({ ...SIZE, page }));
  gate.beginLockPhaseZero();
  for (const attempt of tries()) expect(attempt).toThrow(refused('LOCAL_PAGE_WINDOW_WHILE_LOCKED'));
  lock();
  for (const attempt of tries()) expect(attempt).toThrow(refused('LOCAL_PAGE_WINDOW_WHILE_LOCKED'));
  expect(windows.create(SIZE).isVisible()).toBe(true);
});

it('keeps every window out of sight while the workspace is covered', async () => {
  const { windows, gate, log, made, bridge } = await rig();
  const before = windows.create(SIZE);
  gate.beginCoverMode();
  const hidden = [windows.create({ ...SIZE, page: bridge }), windows.create(SIZE)];
  windows.create({ ...SIZE, show: false });
  expect(made.map(([kind, , facts]) => [kind, facts])).toEqual([
    ['other', { hiddenForCover: false }],
    ['page', { hiddenForHold: false, hiddenForCover: true }],
    ['other', { hiddenForCover: true }],
    ['other', { hiddenForCover: false }],
  ]);
  before.maximize();
  for (const window of hidden) window.show();
  expect(hidden.map(window => window.isVisible())).toEqual([false, false]);
  expect(before.isMaximized()).toBe(false);
  expect(log[0]).toBe('local-shell maximize refused: LOCAL_PAGE_WINDOW_KEPT_HIDDEN');
  gate.endCoverMode();
  before.maximize();
  expect(before.isMaximized()).toBe(true);
});

it.each<[boolean, boolean]>([
  [true, true],
  [false, false],
])('hides a window made while a PIN is typed, if it asks to be shown: %s', async (show, isHeld) => {
  const { windows, gate, made, bridge } = await rig();
  gate.acquireSecretEntryHold();
  const options: WindowOptions = { ...SIZE, show, page: bridge };
  const window = windows.create(options);
  expect(window.isVisible()).toBe(false);
  expect(made[0]?.[2]).toEqual({ hiddenForHold: isHeld, hiddenForCover: false });
});

it('lets a page refuse to be left, but not during a lock', async () => {
  const { windows, host, lock, bridge } = await rig();
  const { page } = windows.create({ ...SIZE, page: bridge });
  expect(host.question('page.leave', { page: page.id })).toBe(false);
  lock();
  expect(host.question('page.leave', { page: page.id })).toBe(true);
});

it('gets a window ready while the workspace is locked, and gives it only once that is open', async () => {
  const { windows, host, made, pageSession, lock, unlock, bridge } = await rig();
  lock();
  const asked = { ...SIZE, page: bridge };
  const [early, other] = [windows.makeReady(asked), windows.makeReady(asked)];
  await settled();
  const urls = () => host.asked('page.load').map(({ url }) => url);
  expect([urls(), made]).toEqual([['about:blank', 'about:blank'], []]);
  expect(windows.all().map(window => [window.isVisible(), window.page.session])).toEqual([
    [false, pageSession],
    [false, pageSession],
  ]);
  expect(() => early.take()).toThrow(refused('LOCAL_PAGE_WINDOW_WHILE_LOCKED'));
  unlock();
  expect(early.take()).toBeNull();
  const window = other.take();
  expect(windows.all()).toEqual([window]);
  expect(made).toEqual([['page', window?.id, { hiddenForHold: false, hiddenForCover: false }]]);
});
