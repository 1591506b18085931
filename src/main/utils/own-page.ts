import type { ChannelEvent } from '../../platform/channels.ts';
import type { Window } from '../../platform/windows.ts';
import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';

/** Whether the workspace's page that fills the window speaks, and no frame inside it. */
export function isOwnPage(
  window: Window | null | undefined,
  { sender, senderFrame }: ChannelEvent,
): boolean {
  return (
    window?.isDestroyed() === false &&
    sender === window.page &&
    senderFrame.top &&
    senderFrame.origin === LOCAL_ORIGIN
  );
}
