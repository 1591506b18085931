import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { KeyStore } from '../../src/main/local/vault/key-store.ts';

interface MemoryKeyStore extends KeyStore {
  /** What `status` answers; the store itself goes on working. */
  protection: ReturnType<KeyStore['status']>;
  /** Makes these calls throw. */
  failing: readonly ('seal' | 'open')[];
  /** As after a reset, or on another computer: what was sealed no longer opens. */
  loseKey(): void;
}

/** Stores made with the same key open each other's seals, as two runs on one computer do. */
export function memoryKeyStore(key: Uint8Array = randomBytes(32)): MemoryKeyStore {
  let current = key;
  const store: MemoryKeyStore = {
    kind: 'memory',
    protection: 'available',
    failing: [],
    status: () => store.protection,
    seal(text) {
      if (store.failing.includes('seal')) throw new Error('The key store cannot seal.');
      const nonce = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', current, nonce);
      const data = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), data]);
    },
    open(bytes) {
      if (store.failing.includes('open')) throw new Error('The key store cannot open.');
      const decipher = createDecipheriv('aes-256-gcm', current, bytes.subarray(0, 12));
      decipher.setAuthTag(bytes.subarray(12, 28));
      return decipher.update(bytes.subarray(28), undefined, 'utf8') + decipher.final('utf8');
    },
    loseKey() {
      current = randomBytes(32);
    },
  };
  return store;
}
