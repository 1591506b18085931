import { createCipheriv, createDecipheriv, hkdfSync } from 'node:crypto';
import { wipe } from '../../../src/shared/secret-bytes.ts';

export const SALT_BYTES = 24;
export const TAG_BYTES = 16;

const CIPHER = 'aes-256-gcm';

/** Seals a long stream frame by frame, so that no more than one frame is ever held in memory. */
export type FrameCipher = ReturnType<typeof frameCipher>;

/** Each stream has a key of its own, from the purpose key and a fresh salt: nonces may then count. */
export function frameCipher(key: Uint8Array, salt: Uint8Array, purpose: string) {
  const streamKey = new Uint8Array(hkdfSync('sha256', key, salt, purpose, 32));
  return Object.freeze({
    /** The sealed frame in pieces: joining them would cost more than the sealing. */
    seal(index: number, last: boolean, ...plain: readonly Uint8Array[]) {
      const cipher = createCipheriv(CIPHER, streamKey, nonceOf(index, last));
      const sealed = plain.map(piece => cipher.update(piece));
      return [...sealed, cipher.final(), cipher.getAuthTag()];
    },
    /** Throws when the frame was changed, moved, cut off behind, or sealed under another key. */
    open(index: number, last: boolean, sealed: Uint8Array) {
      const decipher = createDecipheriv(CIPHER, streamKey, nonceOf(index, last), {
        authTagLength: TAG_BYTES,
      });
      decipher.setAuthTag(sealed.subarray(-TAG_BYTES));
      const plain = decipher.update(sealed.subarray(0, -TAG_BYTES));
      // It only checks: this cipher holds nothing back.
      decipher.final();
      return plain;
    },
    /** Ends the use of the key. */
    close: () => wipe(streamKey),
  });
}

/** The place in the stream, and whether it ends there: a shortened stream does not open. */
function nonceOf(index: number, last: boolean): Buffer {
  const nonce = Buffer.alloc(12);
  nonce.writeUIntBE(index, 5, 6);
  nonce.writeUInt8(last ? 1 : 0, 11);
  return nonce;
}
