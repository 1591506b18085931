import { sha256Hex } from '../../../shared/sha256.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import type { PageGate } from '../../page-gate/page-gate.ts';

/**
 * Empties the clipboard when it still holds what the workspace wrote last, and nothing that another
 * program has put there since. Answers whether it did.
 */
export async function clearOwnClipboardWrite(
  { clipboard }: Pick<PageDesktop, 'clipboard'>,
  gate: Pick<PageGate, 'lastOwnClipboardWrite' | 'recordOwnClipboardWrite'>,
): Promise<boolean> {
  const own = gate.lastOwnClipboardWrite();
  if (own === null) return false;
  const held = await clipboard.read();
  const isUnchanged = Array.from(own.formats).every(([type, digest]) => {
    const item = held.find(offered => offered.type === type);
    return item !== undefined && sha256Hex(item.text) === digest;
  });
  if (!isUnchanged || gate.lastOwnClipboardWrite() !== own) return false;
  await clipboard.clear();
  // The next unlock may have written something since.
  if (gate.lastOwnClipboardWrite() === own) gate.recordOwnClipboardWrite(null);
  return true;
}
