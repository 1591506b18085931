import type { Clipboard, ClipboardText } from '../../../platform/clipboard.ts';
import { sha256Hex } from '../../../shared/sha256.ts';
import type { PageGate } from '../page-gate.ts';

/** The clipboard as everything that faces a page writes it: a lock can tell what is the shell's own. */
export function createPageClipboard({
  clipboard,
  gate,
}: {
  readonly clipboard: Clipboard;
  readonly gate: Pick<PageGate, 'recordOwnClipboardWrite'>;
}): Clipboard {
  return Object.freeze({
    ...clipboard,
    write(items: readonly ClipboardText[]) {
      // A write that fails may still have replaced what was there.
      const formats = new Map(items.map(({ type, text }) => [type, sha256Hex(text)]));
      gate.recordOwnClipboardWrite(formats.size > 0 ? { formats } : null);
      return clipboard.write(items);
    },
  });
}
