import type { Page } from '../../../../platform/pages.ts';
import { wait } from '../../../../shared/timers.ts';
import type { PageModuleGround, WorkGuard } from './page-modules.ts';

/** Far more than the workspace takes to keep a few words. */
const KEEPING_MS = 300;
/** What a page hears when it goes: it keeps at once what was typed last. */
const TELL_TO_KEEP = "dispatchEvent(new Event('pagehide'))";

/** Pages that ask nothing: they keep everything by themselves, and only need the time for it. */
export function keepingPages({ clock }: Pick<PageModuleGround, 'clock'>): WorkGuard {
  return Object.freeze<WorkGuard>({
    async keepWork(page: Page, deadlineAtMs: number) {
      if (page.isDestroyed()) return;
      page.run(TELL_TO_KEEP).catch(() => {});
      await wait(clock, Math.max(0, Math.min(KEEPING_MS, deadlineAtMs - clock.now())));
    },
    confirmBeforeQuit: async () => true,
    approveQuit() {},
    withdrawApproval() {},
  });
}
