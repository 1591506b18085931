/*
 * Answers the page's requests to open an address. Each request is judged by its address, then by
 * its sender, and then goes one of three ways: mail and phone addresses to the person's consent,
 * the workspace's own pages to a panel, other web addresses to the system. Success comes back as a
 * receipt that names the destination; failure is thrown as an error that carries only a code,
 * while the reason goes to the log.
 */
import type { ChannelEvent } from '../../platform/channels.ts';
import type { Page } from '../../platform/pages.ts';
import {
  EXTERNAL_OPEN_PROTOCOL,
  type ExternalOpenReceipt,
} from '../../shared/contracts/external-open.ts';
import { shell } from '../../shared/contracts/page-bridge/shell-families.ts';
import {
  openExternalUnanswered,
  windowControls,
} from '../../shared/contracts/page-bridge/window-families.ts';
import type { PageModule, PageModuleGround } from '../page-gate/page-modules.ts';
import { isOwnPage } from '../utils/own-page.ts';
import { tellPage } from '../utils/tell-page.ts';
import type { ExternalAddressQuestion } from './external-address-question.ts';
import { localOpenExternalDecision, mailOrPhoneFault } from './outside-address.ts';

const CHANNEL = windowControls.openExternalUrl.channel;

type Failure = 'DENIED' | 'INVALID_URL' | 'LAUNCH_FAILED';

/** Opens what the workspace's page links to: in another program, or in a panel of its own. */
export function registerExternalLinkIpc(
  { desktop: { channels, outside }, gate, workspacePage, log }: PageModuleGround,
  question: ExternalAddressQuestion,
): PageModule {
  /** Nothing is answered to a page whose workspace was locked meanwhile. */
  async function open(
    event: ChannelEvent,
    value: unknown,
  ): Promise<ExternalOpenReceipt | undefined> {
    const address = typeof value === 'string' ? value : '';
    const decision = localOpenExternalDecision(address);
    if (decision === 'refuse') {
      log(`local-shell ${CHANNEL} refused: LOCAL_OPEN_EXTERNAL_REFUSED`);
      throw failure('INVALID_URL');
    }
    // Whoever asks, what is wrong with the address comes first.
    if (!isOwnPage(workspacePage.getMainWindow(), event))
      fail('DENIED', 'rejected untrusted sender');
    if (decision === 'mail-or-phone') return openOnceAgreed(event.sender, address);
    if (decision === 'own-page') return showInPanel(address);
    tell('external http(s) → OS browser');
    // The parsed form is handed on, not the text as the page wrote it, so a host in capitals
    // leaves in lower case.
    return handOff(new URL(address).href);
  }

  async function openOnceAgreed(page: Page, address: string) {
    const fault = mailOrPhoneFault(address);
    if (fault !== null) fail('INVALID_URL', fault);
    // Taken before the question, which may stand open for long. If the second call gives another
    // number, nothing is opened and the page gets undefined instead of a receipt.
    const epoch = gate.admitPageCall(CHANNEL);
    // Both "refuse" and "not-asked" end here as DENIED; only a clear "open" goes on.
    if ((await question.ask(page, address)) !== 'open') throw failure('DENIED');
    // What was agreed to before a lock does not count after the next unlock.
    return gate.admitPageCall(CHANNEL) === epoch ? handOff(address) : undefined;
  }

  function showInPanel(url: string) {
    const window = workspacePage.getMainWindow();
    if (window === null) {
      fail('LAUNCH_FAILED', 'could not route internal URL because the main window is unavailable');
    }
    tell('internal http(s) → in-app panel');
    try {
      tellPage(window.page, shell.onOpenContent, { url, container: 'panel' });
    } catch {
      fail('LAUNCH_FAILED', 'in-app panel dispatch failed');
    }
    // Says that the message was sent without an error, not that the page has shown the panel.
    return receipt('panel');
  }

  async function handOff(address: string) {
    // The catch handler throws again through fail, so the receipt is reached only when the system
    // took the address.
    await outside.openAddress(address).catch(() => fail('LAUNCH_FAILED', 'OS handoff failed'));
    return receipt('external');
  }

  channels.answer(windowControls.openExternalUrl, open);
  // This way in runs the same checks, but the caller gets neither receipt nor error. The catch
  // keeps a refusal from becoming an unhandled rejection.
  channels.answer(openExternalUnanswered, (event, address) => {
    open(event, address).catch(() => console.error(`[${CHANNEL}] legacy request failed`));
  });
  return Object.freeze({ name: 'outside links' });
}

function tell(what: string) {
  console.log(`[${CHANNEL}] ${what}`);
}

/**
 * The return type matters: after the null check in showInPanel it lets the compiler treat the
 * window as present.
 */
function fail(code: Failure, reason: string): never {
  console.warn(`[${CHANNEL}] ${reason}`);
  throw failure(code);
}

function failure(code: Failure): Error {
  return new Error(`EXTERNAL_OPEN_${code}`);
}

function receipt(destination: ExternalOpenReceipt['destination']): ExternalOpenReceipt {
  return { protocol: EXTERNAL_OPEN_PROTOCOL, opened: true, destination };
}
