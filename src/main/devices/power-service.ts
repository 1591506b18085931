import { power, system } from '../../shared/contracts/page-bridge/service-families.ts';
import { safely } from '../../shared/guarded.ts';
import { tellPageNow } from '../main-window/workspace-page.ts';
import type { PageModuleGround } from '../page-gate/page-modules.ts';

/** Keeps the display awake while the workspace's page wants it, as in a call. */
export function setupLocalPowerService({
  desktop: { channels, presence },
  workspacePage,
}: Pick<PageModuleGround, 'desktop' | 'workspacePage'>) {
  let release: (() => void) | null = null;

  function releaseKeepAwake() {
    const held = release;
    release = null;
    if (held) safely(held, undefined);
  }

  const tell = (onBattery: boolean) => () =>
    tellPageNow(workspacePage, system.onBatteryChange, onBattery);
  presence.on('on-battery', tell(true));
  presence.on('on-mains', tell(false));

  channels.answer(power.preventSleep, () => {
    // However often it asks, one word lets the computer sleep again.
    release ??= presence.keepAwake('display');
  });
  channels.answer(power.allowSleep, releaseKeepAwake);
  return Object.freeze({ releaseKeepAwake, keepsAwake: () => release !== null });
}
