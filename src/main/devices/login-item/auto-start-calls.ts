/*
 * Passes the page's auto-start calls on to the login item's owner and puts its answers into the
 * states the page knows. Without an owner the calls still get an answer: the state is unknown and
 * a wish has no effect.
 */
import {
  type AutoStartState,
  autoStart,
} from '../../../shared/contracts/page-bridge/service-families.ts';
import { isBoolean } from '../../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import type { LoginItemOwner } from './login-item.ts';

const UNKNOWN: AutoStartState = Object.freeze({ openAtLogin: false, status: 'unknown' });

/** Answers the page's questions and wishes about opening the program at a sign-in. */
export function registerLocalAutoStartIpc(
  { desktop: { channels }, log }: PageModuleGround,
  owner: LoginItemOwner | null,
): PageModule {
  const read = () => localAutoStartState(owner);
  channels.answer(autoStart.getAutoStartState, read);
  channels.answer(autoStart.getAutoStart, async () => (await read()).openAtLogin);
  channels.answer(autoStart.openLoginItemsSettings, async () => {
    await owner?.openApprovalPage();
  });
  channels.answer(autoStart.setAutoStart, (_, enabled) => {
    if (isBoolean(enabled)) {
      // The page is not told how this ends; it has to read the state again. The owner queues both,
      // so a later read answers after the choice.
      owner?.choose(enabled).catch(() => log('local-shell auto-start: LOCAL_AUTO_START_FAILED'));
    } else log('local-shell auto-start ignored: LOCAL_AUTO_START_VALUE_REFUSED');
  });
  return Object.freeze({ name: 'auto-start' });
}

async function localAutoStartState(owner: LoginItemOwner | null): Promise<AutoStartState> {
  if (!owner?.offered()) return UNKNOWN;
  const answer = await owner.read().catch(() => null);
  if (answer === null) return UNKNOWN;
  // Asked before the on flag: an entry that waits for approval is told as off, even if the
  // computer calls it on.
  if (answer.needsApproval) return { openAtLogin: false, status: 'requires-approval' };
  return answer.on
    ? { openAtLogin: true, status: 'enabled' }
    : { openAtLogin: false, status: 'not-registered' };
}
