import { DND_CHANNELS } from '../../../shared/contracts/shell-service-channels.ts';
import { isBoolean } from '../../../shared/strict-read.ts';
import { tellPageNow } from '../../main-window/workspace-page.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';

export type DoNotDisturb = ReturnType<typeof createDoNotDisturb>;

/** The person's wish for quiet; it ends with the run. */
export function createDoNotDisturb() {
  let isWanted = false;

  function registerDndIpc({
    desktop: { channels },
    workspacePage,
    isTrustedShellSender,
  }: PageModuleGround): PageModule {
    channels.on(DND_CHANNELS.set, (event, value) => {
      if (!isTrustedShellSender(event) || !isBoolean(value)) return;
      isWanted = value;
      tellPageNow(workspacePage, DND_CHANNELS.changed, isWanted);
    });
    channels.handle(DND_CHANNELS.read, () => isWanted);
    return Object.freeze({ name: 'do not disturb' });
  }
  return Object.freeze({ isDNDEnabled: () => isWanted, registerDndIpc });
}
