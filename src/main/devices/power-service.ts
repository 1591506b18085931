import { POWER_CHANNELS } from '../../shared/contracts/shell-service-channels.ts';
import { safely } from '../../shared/guarded.ts';
import { tellPageNow } from '../main-window/workspace-page.ts';
import type { PageModuleGround } from '../page-gate/page-modules.ts';

/** Keeps the display awake while the workspace's page wants it, as in a call. */
export interface LocalPowerService {
  releaseKeepAwake(): void;
  keepsAwake(): boolean;
}

export function setupLocalPowerService({
  desktop: { channels, presence },
  workspacePage,
  isTrustedShellSender,
}: Pick<
  PageModuleGround,
  'desktop' | 'workspacePage' | 'isTrustedShellSender'
>): LocalPowerService {
  let release: (() => void) | null = null;

  function releaseKeepAwake() {
    const held = release;
    release = null;
    if (held) safely(held, undefined);
  }

  const tell = (channel: string) => () => tellPageNow(workspacePage, channel);
  presence.on('on-battery', tell(POWER_CHANNELS.onBattery));
  presence.on('on-mains', tell(POWER_CHANNELS.onMains));

  channels.on(POWER_CHANNELS.preventSleep, event => {
    // However often it asks, one word lets the computer sleep again.
    if (isTrustedShellSender(event)) release ??= presence.keepAwake('display');
  });
  channels.on(POWER_CHANNELS.allowSleep, event => {
    if (isTrustedShellSender(event)) releaseKeepAwake();
  });
  return Object.freeze({ releaseKeepAwake, keepsAwake: () => release !== null });
}
