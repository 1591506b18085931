/*
 * Stands up what modules of page calls need in a test: a desktop, the page desktop and gate over
 * it, and a main window whose page has finished loading. Each step builds on the one before. The
 * result pairs the `ground` for the modules with handles for the test, and both share one gate and
 * one log.
 */
import { createMainWindowMaker } from '../../src/main/main-window/main-window.ts';
import { createMainWindowLook } from '../../src/main/main-window/main-window-look.ts';
import type { PageModuleGround } from '../../src/main/page-gate/page-modules.ts';
import { createSiteFilter } from '../../src/main/web-safety/site-filter.ts';
import type { ChannelEvent } from '../../src/platform/channels.ts';
import type { Window } from '../../src/platform/windows.ts';
import { type Clock, systemClock } from '../../src/shared/timers.ts';
import { testDesktop } from './desktop.ts';
import { testPageDesktop } from './page-desktop.ts';

interface GroundOptions {
  readonly clock?: Clock;
  /** The word by which the modules know their system, for what this one cannot do. */
  readonly platform?: NodeJS.Platform;
}

/** What modules of page calls are made of, with the workspace's page open in its main window. */
export async function pageGround({ clock, platform }: GroundOptions = {}) {
  const made = await testDesktop(clock ? { clock } : {});
  const { host } = made;
  const application = { ...made.desktop.application, ...(platform && { platform }) };
  // Copies, so that a given platform is seen by everything built below while `made.desktop` keeps
  // its own.
  const desktop = { ...made.desktop, application };
  // Reads `main`, which is assigned further down, so it must not be called before the window is
  // created.
  const isFromMain = ({ sender, senderFrame }: ChannelEvent) =>
    sender === main.page && senderFrame.top;
  const { pageDesktop, gate, pageSession, log, setEpoch } = testPageDesktop(desktop, {
    callers: { workspace: isFromMain, panels: ({ senderFrame }) => senderFrame.top },
  });
  const workspacePage = createMainWindowMaker({
    desktop: pageDesktop,
    look: createMainWindowLook(pageDesktop),
  });
  const main: Window = workspacePage.create();
  await new Promise<void>(resolve => main.page.on('did-finish-load', resolve));
  const ground: PageModuleGround = {
    desktop: pageDesktop,
    gate,
    pageSession,
    siteFilter: createSiteFilter({ stores: pageDesktop.stores, categoryOf: () => null }),
    workspacePage,
    clock: clock ?? systemClock,
    log: line => log.push(line),
  };
  // Messages sent up to here are counted so that `told` leaves them out: with 3 at this point, it
  // begins at the fourth.
  const toldAtFirst = host.sentTo(main.page).length;
  return {
    ...{ ground, main, desktop, host, gate, log, setEpoch },
    page: host.from(main.page),
    /** What the page was told since it stands. */
    told: () => host.sentTo(main.page).slice(toldAtFirst),
  };
}
