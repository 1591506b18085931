/*
 * Drives createPageWindows with a gate whose state the tests set by hand. `rig` joins the two on a
 * test desktop and gathers what the module reports in two arrays, `made` for new windows and `log`
 * for its lines. The tests put the gate into a state (locked, covered, or held for a PIN) and then
 * create, show or take windows, so what they check is how that state decides on refusal,
 * visibility and the reported facts. `OWN` is used for a page of the workspace and `OTHER` for a
 * page outside it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import {
  createPageWindows,
  type PageWindowPorts,
} from '../../../../src/main/page-gate/doors/page-windows.ts';
import { LOCAL_PAGE_PARTITION } from '../../../../src/shared/contracts/local-constants.ts';
import { testDesktop } from '../../../support/desktop.ts';
import { settled } from '../../../support/manual-clock.ts';
import { OTHER, OWN, openGate } from '../../../support/page-desktop.ts';

const SIZE = { width: 800, height: 600, page: OTHER };

/**
 * The given ports are spread last into the call, so a port passed by a test replaces the default
 * one of the same name.
 */
async function rig(ports: Partial<PageWindowPorts> = {}) {
  const { desktop, host, folder } = await testDesktop();
  const { gate, setEpoch } = openGate();
  const pageSession = desktop.sessions.fromPartition(LOCAL_PAGE_PARTITION);
  const pageBridgeScript = join(folder, 'page-bridge.js');
  writeFileSync(pageBridgeScript, '');
  const log: string[] = [];
  const made: unknown[][] = [];
  const windows = createPageWindows({
    windows: desktop.windows,
    gate,
    sessions: desktop.sessions,
    pageBridgeScript,
    // Both callbacks push into one array, so a test can check the order across the two kinds as
    // well as the facts.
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
    // The epoch is the lock itself: null means locked, and a number means open.
    lock: () => setEpoch(null),
    unlock: () => setEpoch(2),
  };
}

const refused = (code: string) => expect.objectContaining({ code });

it('gives a window of the workspace its session and the page bridge', async () => {
  const { windows, pageSession, made } = await rig();
  const window = windows.create({ ...SIZE, page: OWN });
  expect([window.page.session, window.isVisible()]).toEqual([pageSession, true]);
  expect(windows.ofPage(window.page)).toBe(window);
  expect(made).toEqual([['page', window.id, { hiddenForHold: false, hiddenForCover: false }]]);
});

it('while the workspace is locked, refuses to create windows for it and keeps other windows hidden', async () => {
  const { windows, gate, lock, unlock } = await rig();
  const attempt = () => windows.create({ ...SIZE, page: OWN });
  // Phase zero starts while the epoch is still a number, so the refusal has to hold at this stage
  // too and not just once the epoch is null.
  gate.beginLockPhaseZero();
  expect(attempt).toThrow(refused('LOCAL_PAGE_WINDOW_WHILE_LOCKED'));
  lock();
  expect(attempt).toThrow(refused('LOCAL_PAGE_WINDOW_WHILE_LOCKED'));
  // A window for another page may be made during the lock, but its show() has no effect. After the
  // unlock the test calls show() again before it expects to see the window.
  const other = windows.create(SIZE);
  other.show();
  expect(other.isVisible()).toBe(false);
  unlock();
  other.show();
  expect(other.isVisible()).toBe(true);
});

it('keeps every window out of sight while the workspace is covered', async () => {
  const { windows, gate, log, made } = await rig();
  const before = windows.create(SIZE);
  gate.beginCoverMode();
  const hidden = [windows.create({ ...SIZE, page: OWN }), windows.create(SIZE)];
  // This window never asks to be shown, so its `hiddenForCover` is false: the fact marks a window
  // that cover held back, not one that is merely invisible.
  windows.create({ ...SIZE, show: false });
  expect(made.map(([kind, , facts]) => [kind, facts])).toEqual([
    ['other', { hiddenForCover: false }],
    ['page', { hiddenForHold: false, hiddenForCover: true }],
    ['other', { hiddenForCover: true }],
    ['other', { hiddenForCover: false }],
  ]);
  // `before` was made ahead of the cover and is still refused, so the rule looks at the gate at
  // the time of the call, not at the creation of the window.
  before.maximize();
  for (const window of hidden) window.show();
  expect(hidden.map(window => window.isVisible())).toEqual([false, false]);
  expect(before.isMaximized()).toBe(false);
  expect(log[0]).toBe('local-shell maximize refused: LOCAL_PAGE_WINDOW_KEPT_HIDDEN');
  gate.endCoverMode();
  before.maximize();
  expect(before.isMaximized()).toBe(true);
});

// The window is invisible in both rows. The fact `hiddenForHold` is true just for the one that
// asked to be shown.
it.each<[boolean, boolean]>([
  [true, true],
  [false, false],
])('hides a window made while a PIN is typed, if it asks to be shown: %s', async (show, isHeld) => {
  const { windows, gate, made } = await rig();
  gate.acquireSecretEntryHold();
  const options = { ...SIZE, show, page: OWN };
  const window = windows.create(options);
  expect(window.isVisible()).toBe(false);
  expect(made[0]?.[2]).toEqual({ hiddenForHold: isHeld, hiddenForCover: false });
});

it('lets a page refuse to be left, but not during a lock', async () => {
  const { windows, host, lock } = await rig();
  const { page } = windows.create({ ...SIZE, page: OWN });
  // The answer false keeps the page where it is. Under a lock the answer turns to true, so a page
  // cannot hold up the lock.
  expect(host.question('page.leave', { page: page.id })).toBe(false);
  lock();
  expect(host.question('page.leave', { page: page.id })).toBe(true);
});

it('gets a window ready while the workspace is locked, and gives it only once that is open', async () => {
  const { windows, host, made, pageSession, lock, unlock } = await rig();
  lock();
  const asked = { ...SIZE, page: OWN };
  // Two windows are prepared because a refused take uses one up; the second shows what a take
  // after the unlock gives.
  const [early, other] = [windows.makeReady(asked), windows.makeReady(asked)];
  await settled();
  const urls = () => host.asked('page.load').map(({ url }) => url);
  // Both windows have loaded a blank page and not their own address, and `made` is still empty:
  // the callback waits until a window is taken.
  expect([urls(), made]).toEqual([['about:blank', 'about:blank'], []]);
  expect(windows.all().map(window => [window.isVisible(), window.page.session])).toEqual([
    [false, pageSession],
    [false, pageSession],
  ]);
  expect(() => early.take()).toThrow(refused('LOCAL_PAGE_WINDOW_WHILE_LOCKED'));
  unlock();
  // The refused take above has spent `early`, so it gives null even now that the workspace is
  // open, and its window is gone from the list below.
  expect(early.take()).toBeNull();
  const window = other.take();
  expect(windows.all()).toEqual([window]);
  expect(made).toEqual([['page', window?.id, { hiddenForHold: false, hiddenForCover: false }]]);
});
