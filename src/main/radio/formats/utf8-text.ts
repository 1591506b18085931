import { safely } from '../../../shared/guarded.ts';

/** Without a mark at the beginning; null for bytes that are no UTF-8. */
export function utf8Text(bytes: Uint8Array): string | null {
  return safely(() => UTF8.decode(bytes), null);
}

const UTF8 = new TextDecoder('utf-8', { fatal: true });
