import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import {
  existsSync,
  linkSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname } from 'node:path';
import { Entry } from '@napi-rs/keyring';
import { wipe } from '../shared/secret-bytes.ts';

/** Seals small secrets so that only this user on this computer can open them. */
export interface KeyStore {
  /** A short fixed word for what keeps the key. */
  readonly kind: string;
  /** `weak`: it would keep them unprotected. May change during the run. */
  status(): KeyStoreStatus;
  seal(text: string): Uint8Array;
  open(sealed: Uint8Array): string;
}

type KeyStoreStatus = 'available' | 'weak' | 'unavailable';

/**
 * The store of the operating system keeps one random key; what is sealed with it stays with the
 * program. The key is read anew each time, so a store that was locked meanwhile keeps it.
 */
export function systemKeyStore(programName: string): KeyStore {
  // Never the kernel's own keyring: it is empty after the next start of the computer.
  const entry = () =>
    new Entry(`${programName} Safe Storage`, programName, { linux: { store: 'secret-service' } });
  const readKey = () => {
    const secret = entry().getSecret();
    const key = secret && Buffer.from(secret);
    secret?.fill(0);
    return key;
  };
  return keyStoreOver({
    kind: KINDS[process.platform] ?? 'system',
    readKey,
    keepKey: key => entry().setSecret(key),
  });
}

/**
 * For development on a computer without a key store: a key file that its owner alone can read.
 * Whoever has the disk has the key, so a packaged program must never take it.
 */
export function developmentKeyStore(file: string): KeyStore {
  return keyStoreOver({
    kind: 'development-file',
    readKey: () => (existsSync(file) ? readFileSync(file) : null),
    keepKey(key) {
      mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
      const beside = `${file}.${process.pid}`;
      try {
        writeFileSync(beside, key, { mode: 0o600, flush: true });
        linkSync(beside, file);
      } finally {
        rmSync(beside, { force: true });
      }
    },
    isExposed: () => (statSync(file).mode & 0o077) !== 0,
  });
}

const KINDS: Partial<Record<NodeJS.Platform, string>> = {
  linux: 'secret-service',
  darwin: 'keychain',
  win32: 'credential-manager',
};

interface KeyPlace {
  readonly kind: string;
  /** Null: none was made yet. */
  readKey(): Buffer | null;
  /** Whole or not at all. */
  keepKey(key: Buffer): void;
  /** Others can read it. */
  isExposed?(): boolean;
}

const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

function keyStoreOver(place: KeyPlace): KeyStore {
  return Object.freeze({
    kind: place.kind,
    status() {
      try {
        // A store that answers but can keep nothing shows only when it is given a key.
        wipe(readOrMakeKey(place));
        return place.isExposed?.() ? 'weak' : 'available';
      } catch {
        return 'unavailable';
      }
    },
    seal(text: string) {
      const key = readOrMakeKey(place);
      try {
        const nonce = randomBytes(NONCE_BYTES);
        const cipher = createCipheriv(CIPHER, key, nonce);
        const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
        return Buffer.concat([nonce, cipher.getAuthTag(), body]);
      } finally {
        wipe(key);
      }
    },
    open(sealed: Uint8Array) {
      const key = requireWhole(place.readKey());
      try {
        const bodyAt = NONCE_BYTES + TAG_BYTES;
        const decipher = createDecipheriv(CIPHER, key, sealed.subarray(0, NONCE_BYTES), {
          authTagLength: TAG_BYTES,
        });
        decipher.setAuthTag(sealed.subarray(NONCE_BYTES, bodyAt));
        return decipher.update(sealed.subarray(bodyAt), undefined, 'utf8') + decipher.final('utf8');
      } finally {
        wipe(key);
      }
    },
  });
}

/** Never to open something: a new key could not open what an older one sealed. */
function readOrMakeKey(place: KeyPlace): Buffer {
  const known = place.readKey();
  if (known !== null) return requireWhole(known);
  const key = randomBytes(KEY_BYTES);
  place.keepKey(key);
  return key;
}

function requireWhole(key: Buffer | null): Buffer {
  if (key?.length !== KEY_BYTES) throw new Error('The key store holds no key of ours.');
  return key;
}
