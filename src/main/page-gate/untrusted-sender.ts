import { MANAGED_BROWSER_CHANNELS } from '../../shared/contracts/workspace-page-channels.ts';

/** What a page hears that has no embedded views, and every page while a card stands above them. */
export function untrustedSender(channel: string) {
  return channel === MANAGED_BROWSER_CHANNELS.requestClose
    ? Object.freeze({ success: false, closed: false, reason: 'untrusted_sender' })
    : Object.freeze({ success: false, error: 'Untrusted sender' });
}
