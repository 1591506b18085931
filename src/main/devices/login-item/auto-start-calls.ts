import type { ChannelEvent } from '../../../platform/channels.ts';
import type { AutoStartState } from '../../../shared/contracts/page-bridge/service-families.ts';
import { AUTO_START_CHANNELS } from '../../../shared/contracts/shell-service-channels.ts';
import { safely } from '../../../shared/guarded.ts';
import { isBoolean } from '../../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import type { LoginItemOwner } from './login-item-owner.ts';

const UNKNOWN: AutoStartState = Object.freeze({ openAtLogin: false, status: 'unknown' });

/** Answers the page's questions and wishes about opening the program at a sign-in. */
export function registerLocalAutoStartIpc(
  { desktop: { channels }, log, ...ground }: PageModuleGround,
  owner: LoginItemOwner | null,
): PageModule {
  const isTrusted = (event: ChannelEvent) =>
    safely(() => ground.isTrustedShellSender(event) === true, false);
  const stateFor = async (event: ChannelEvent) =>
    isTrusted(event) ? localAutoStartState(owner) : UNKNOWN;

  channels.handle(AUTO_START_CHANNELS.readState, stateFor);
  channels.handle(AUTO_START_CHANNELS.read, async event => (await stateFor(event)).openAtLogin);
  channels.handle(AUTO_START_CHANNELS.openSettings, async event => {
    if (isTrusted(event)) await owner?.openApprovalPage();
  });
  channels.on(AUTO_START_CHANNELS.set, (event, enabled) => {
    if (!isTrusted(event)) log('local-shell auto-start ignored: LOCAL_SHELL_CALL_REFUSED');
    else if (!isBoolean(enabled)) {
      log('local-shell auto-start ignored: LOCAL_AUTO_START_VALUE_REFUSED');
    } else {
      owner?.choose(enabled).catch(() => log('local-shell auto-start: LOCAL_AUTO_START_FAILED'));
    }
  });
  return Object.freeze({ name: 'auto-start' });
}

async function localAutoStartState(owner: LoginItemOwner | null): Promise<AutoStartState> {
  if (!owner?.offered()) return UNKNOWN;
  const answer = await owner.read().catch(() => null);
  if (answer === null) return UNKNOWN;
  if (answer.needsApproval) return { openAtLogin: false, status: 'requires-approval' };
  return answer.on
    ? { openAtLogin: true, status: 'enabled' }
    : { openAtLogin: false, status: 'not-registered' };
}
