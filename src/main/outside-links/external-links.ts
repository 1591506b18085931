import type { ChannelEvent } from '../../platform/channels.ts';
import {
  EXTERNAL_OPEN_PROTOCOL,
  type ExternalOpenReceipt,
} from '../../shared/contracts/external-open.ts';
import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';
import { WINDOW_CHANNELS } from '../../shared/contracts/page-window-channels.ts';
import { MAIN_WINDOW_EVENTS } from '../../shared/contracts/workspace-page-channels.ts';
import type { OfficeLauncher } from '../page-gate/doors/program-launches.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { mailOrPhoneFault } from '../utils/mail-or-phone-address.ts';

const CHANNEL = WINDOW_CHANNELS.openExternal;

type Failure = 'DENIED' | 'INVALID_URL' | 'LAUNCH_FAILED';

/** Opens what the workspace's page links to: in another program, or in a panel of its own. */
export function registerExternalLinkIpc(
  { desktop: { channels, outside }, workspacePage, isTrustedShellSender }: PageModuleGround,
  officeLauncher: OfficeLauncher,
): PageModule {
  async function open(event: ChannelEvent, address: unknown): Promise<ExternalOpenReceipt> {
    if (!isTrustedShellSender(event)) fail('DENIED', 'rejected untrusted sender');
    if (typeof address !== 'string' || address === '' || address.trim() !== address) {
      fail('INVALID_URL', 'rejected malformed URL payload');
    }
    switch (address.slice(0, address.indexOf(':') + 1)) {
      case 'https:':
      case 'http:':
        return openWeb(address);
      case 'ms-word:':
      case 'ms-excel:':
      case 'ms-powerpoint:':
        return openOffice(address);
      case 'mailto:':
      case 'tel:': {
        const fault = mailOrPhoneFault(address);
        if (fault !== null) fail('INVALID_URL', fault);
        return handOff(address);
      }
      default:
        return fail('INVALID_URL', 'rejected non-allowlisted protocol');
    }
  }

  async function openWeb(address: string) {
    if (!URL.canParse(address)) fail('INVALID_URL', 'rejected malformed http(s) URL');
    const url = new URL(address);
    if (url.username !== '' || url.password !== '') {
      fail('INVALID_URL', 'rejected http(s) URL with embedded credentials');
    }
    if (url.origin === LOCAL_ORIGIN) return showInPanel(address);
    tell('external http(s) → OS browser');
    return handOff(url.href);
  }

  function showInPanel(url: string) {
    const window = workspacePage.getMainWindow();
    if (window === null) {
      fail('LAUNCH_FAILED', 'could not route internal URL because the main window is unavailable');
    }
    tell('internal http(s) → in-app panel');
    try {
      window.page.send(MAIN_WINDOW_EVENTS.openContent, { url, container: 'panel' });
    } catch {
      fail('LAUNCH_FAILED', 'in-app panel dispatch failed');
    }
    return receipt('panel');
  }

  async function openOffice(address: string) {
    const launch = officeLauncher.launchOfficeUri(address);
    if (!launch.accepted) fail('INVALID_URL', `rejected Office URI (${launch.reason})`);
    tell('launching validated Office URI');
    await launch.completion.catch(() => fail('LAUNCH_FAILED', 'Office URI launch failed'));
    return receipt('external');
  }

  async function handOff(address: string) {
    await outside.openAddress(address).catch(() => fail('LAUNCH_FAILED', 'OS handoff failed'));
    return receipt('external');
  }

  channels.handle(CHANNEL, open);
  // Older pages send the same without waiting for an answer.
  channels.on(CHANNEL, (event, address) => {
    open(event, address).catch(() => console.error(`[${CHANNEL}] legacy request failed`));
  });
  return Object.freeze({ name: 'outside links' });
}

function tell(what: string) {
  console.log(`[${CHANNEL}] ${what}`);
}

function fail(failure: Failure, reason: string): never {
  console.warn(`[${CHANNEL}] ${reason}`);
  throw new Error(`EXTERNAL_OPEN_${failure}`);
}

function receipt(destination: ExternalOpenReceipt['destination']): ExternalOpenReceipt {
  return { protocol: EXTERNAL_OPEN_PROTOCOL, opened: true, destination };
}
