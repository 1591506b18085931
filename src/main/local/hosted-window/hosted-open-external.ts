/*
 * Answers a page that wants a link opened outside the application. The sender is checked first,
 * then the address, then the window's budget for the minute, and only after these is the opener
 * called. The log gets the exact outcome, while the page learns just whether the link was opened.
 * The budgets belong to one call of the factory, so its handler must be kept and used again for
 * the limit to hold.
 */
import type { ChannelEvent } from '../../../platform/channels.ts';
import type { Page } from '../../../platform/pages.ts';
import { succeeds } from '../../../shared/guarded.ts';
import { text } from '../../../shared/strict-read.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import { isPublicWebAddress } from '../../web-safety/network-hosts.ts';
import { isHostingPage } from './hosting-page.ts';
import { type MinuteLimit, minuteLimit } from './minute-limit.ts';

interface HostedOpenExternalPorts {
  readonly pageSession: object;
  readonly openExternal: (address: string) => Promise<void>;
  readonly clock?: Clock | undefined;
  readonly log: (
    outcome: 'sender-refused' | 'address-refused' | 'busy' | 'opened' | 'failed',
  ) => void;
}

const PER_WINDOW_PER_MINUTE = 10;

/** Opens what the partner's page links to in the person's own browser. Never rejects. */
export function hostedOpenExternal({
  pageSession,
  openExternal,
  clock = systemClock,
  log,
}: HostedOpenExternalPorts) {
  const windows = new WeakMap<Page, MinuteLimit>();

  async function open(event: ChannelEvent, given: readonly unknown[]) {
    if (!isHostingPage(event, pageSession)) return 'sender-refused';
    const address = given.length === 1 ? openableAddress(given[0]) : null;
    if (address === null) return 'address-refused';
    const waitFor = windows.get(event.sender) ?? minuteLimit();
    windows.set(event.sender, waitFor);
    // Refused senders and addresses use up nothing, but an opening that then fails still counts.
    // With ten starts at 0 s, an eleventh at 30 s gets 30 and is busy; at 60 s the old starts have
    // lapsed.
    if (waitFor(clock.elapsed(), PER_WINDOW_PER_MINUTE) > 0) return 'busy';
    return (await succeeds(openExternal(address))) ? 'opened' : 'failed';
  }

  return async (event: ChannelEvent, ...given: readonly unknown[]) => {
    const outcome = await open(event, given);
    log(outcome);
    return { opened: outcome === 'opened' };
  };
}

const isAddressText = text(4096);

/** As the browser gets it, or null for what no page may have opened. */
function openableAddress(value: unknown): string | null {
  if (!isAddressText(value) || !URL.canParse(value)) return null;
  const address = new URL(value);
  // Hands on the parsed form, so that what was checked is also what is opened.
  return isPublicWebAddress(address) ? address.href : null;
}
