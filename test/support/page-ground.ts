import type { PageModuleGround } from '../../src/main/local/shell-profile/desktop-shell/page-modules.ts';
import { createSiteFilter } from '../../src/main/web-safety/site-filter.ts';
import { LOCAL_ORIGIN } from '../../src/shared/contracts/local-constants.ts';
import { type Clock, systemClock } from '../../src/shared/timers.ts';
import { testDesktop } from './desktop.ts';
import { testPageDesktop } from './page-desktop.ts';

/** What modules of page calls are made of, with the workspace's page open in its main window. */
export async function pageGround({ clock }: { readonly clock?: Clock } = {}) {
  const { desktop, host } = await testDesktop(clock ? { clock } : {});
  const { pageDesktop, gate, pageSession, log, setEpoch } = testPageDesktop(desktop);
  const main = pageDesktop.windows.create({
    width: 800,
    height: 600,
    page: { session: pageSession },
  });
  await main.page.load(`${LOCAL_ORIGIN}/`);
  const ground: PageModuleGround = {
    desktop: pageDesktop,
    gate,
    pageSession,
    siteFilter: createSiteFilter({ stores: pageDesktop.stores, categoryOf: () => null }),
    mainWindow: () => (main.isDestroyed() ? null : main),
    isTrustedShellSender: ({ sender, senderFrame }) => sender === main.page && senderFrame.top,
    clock: clock ?? systemClock,
    log: line => log.push(line),
  };
  return { ground, main, desktop, host, gate, log, setEpoch, page: host.from(main.page) };
}
