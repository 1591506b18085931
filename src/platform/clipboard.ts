import type { Host } from './host.ts';
import type { ClipboardText } from './protocol/records.ts';

export type { ClipboardText };

export interface Clipboard {
  /** The texts that it offers, each under its media type. */
  read(): Promise<readonly ClipboardText[]>;
  /** Replaces all. */
  write(items: readonly ClipboardText[]): Promise<void>;
  clear(): Promise<void>;
}

export function createClipboard(host: Host): Clipboard {
  const write = async (items: readonly ClipboardText[]) => {
    await host.call('clipboard.write', { items });
  };
  return Object.freeze({
    read: () => host.call('clipboard.read', {}),
    write,
    clear: () => write([]),
  });
}
