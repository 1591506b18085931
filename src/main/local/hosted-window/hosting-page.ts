import type { ChannelEvent } from '../../../platform/channels.ts';
import { HOSTED_STATEMENT_PAGE_ORIGIN } from '../../../shared/contracts/hosted-statement.ts';

/** Whether a page of the workspace itself speaks, and none that it shows in a frame. */
export function isHostingPage(
  { sender, senderFrame: { url, origin, top } }: ChannelEvent,
  pageSession: object,
): boolean {
  return (
    top &&
    origin === HOSTED_STATEMENT_PAGE_ORIGIN &&
    // A blank page may have the origin of whoever opened it.
    URL.canParse(url) &&
    new URL(url).origin === HOSTED_STATEMENT_PAGE_ORIGIN &&
    sender.session === pageSession &&
    !sender.isDestroyed()
  );
}
