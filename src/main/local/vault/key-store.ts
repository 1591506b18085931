import type { KeyStore } from '../../../platform/key-store.ts';
import { safely } from '../../../shared/guarded.ts';
import { LocalShellError } from './shell-error.ts';

export type { KeyStore };

export function requireProtectedKeyStore(keyStore: KeyStore): void {
  const status = keyStore.status();
  if (status === 'weak') throw new LocalShellError('LOCAL_KEYSTORE_WEAK');
  if (status !== 'available') throw new LocalShellError('LOCAL_KEYSTORE_UNAVAILABLE');
}

/**
 * Seals a text and proves the seal before anybody relies on it: neither the text nor a marker of
 * eight bytes or more lies open in the result, and the result opens back to the same text.
 */
export function sealVerified(
  keyStore: KeyStore,
  text: string,
  markers: readonly (string | Uint8Array)[] = [],
): Buffer {
  requireProtectedKeyStore(keyStore);
  const sealed = seal(keyStore, text);
  const opens = () => safely(() => keyStore.open(sealed) === text, false);
  if (!isProtected(sealed, [text, ...markers]) || !opens()) {
    throw new LocalShellError('LOCAL_KEYSTORE_FAILED_SELF_CHECK');
  }
  return viewOf(sealed);
}

/** Shorter runs turn up in good seals by chance. */
const SHORTEST_MARKER = 8;

function seal(keyStore: KeyStore, text: string): Uint8Array {
  try {
    return keyStore.seal(text);
  } catch {
    throw new LocalShellError('LOCAL_KEYSTORE_UNAVAILABLE');
  }
}

function isProtected(sealed: Uint8Array, secrets: readonly (string | Uint8Array)[]): boolean {
  if (!(sealed instanceof Uint8Array) || sealed.length === 0) return false;
  const haystack = viewOf(sealed);
  return secrets.every(secret => {
    const needle = typeof secret === 'string' ? Buffer.from(secret) : viewOf(secret);
    return needle.length < SHORTEST_MARKER || !haystack.includes(needle);
  });
}

/** The same memory: a copy of a secret would stay behind unwiped. */
function viewOf(bytes: Uint8Array): Buffer {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
}
