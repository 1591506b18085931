import type { ClipboardText } from './protocol.ts';

export type { ClipboardText };

export interface Clipboard {
  /** The texts that it offers, each under its media type. */
  read(): Promise<readonly ClipboardText[]>;
  /** Replaces all. */
  write(items: readonly ClipboardText[]): Promise<void>;
  clear(): Promise<void>;
}
