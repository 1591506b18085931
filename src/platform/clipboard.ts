import type { Host } from './host.ts';
import type { ClipboardText } from './protocol/records.ts';

export type { ClipboardText };

export type Clipboard = ReturnType<typeof createClipboard>;

export function createClipboard(host: Host) {
  const write = async (items: readonly ClipboardText[]) => {
    await host.call('clipboard.write', { items });
  };
  return Object.freeze({
    /** The texts that it offers, each under its media type. */
    read: () => host.call('clipboard.read', {}),
    /** Replaces all. */
    write,
    clear: () => write([]),
    /** On Linux the mouse's wheel pastes anywhere what was marked last. */
    forgetMarked: () => host.tell('clipboard.forget-marked', {}),
  });
}
