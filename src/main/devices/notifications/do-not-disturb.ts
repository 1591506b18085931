/*
 * Keeps one flag in memory, which the page sets and reads over its channels and the main process
 * reads through isDNDEnabled. Both sides must come from the same createDoNotDisturb call, since
 * each call has a flag of its own.
 */
import { doNotDisturb } from '../../../shared/contracts/page-bridge/service-families.ts';
import { isBoolean } from '../../../shared/strict-read.ts';
import { tellPageNow } from '../../main-window/workspace-page.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';

export type DoNotDisturb = ReturnType<typeof createDoNotDisturb>;

/** The person's wish for quiet; it ends with the run. */
export function createDoNotDisturb() {
  let isWanted = false;

  function registerDndIpc({ desktop: { channels }, workspacePage }: PageModuleGround): PageModule {
    channels.answer(doNotDisturb.setDND, (_, value) => {
      // Any other value leaves the flag as it was, and the page hears of no change.
      if (!isBoolean(value)) return;
      isWanted = value;
      tellPageNow(workspacePage, doNotDisturb.onDNDChange, isWanted);
    });
    channels.answer(doNotDisturb.getDND, () => isWanted);
    return Object.freeze({ name: 'do not disturb' });
  }
  return Object.freeze({ isDNDEnabled: () => isWanted, registerDndIpc });
}
