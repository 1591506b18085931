import { wipe } from '../../../shared/secret-bytes.ts';
import { deriveLocalKey } from '../vault/purpose-keys.ts';

const PART_KEY_PURPOSES = Object.freeze(['mailConnections', 'fileConnections'] as const);
export type PartKeyPurpose = (typeof PART_KEY_PURPOSES)[number];

/** Hands keys to the parts while they are made, without showing them the installation key. */
export function partKeyHandout(installationKey: Uint8Array) {
  const handedOut: Uint8Array[] = [];
  let open = true;
  return Object.freeze({
    deriveKey(purpose: PartKeyPurpose) {
      if (!open) throw new Error('A part takes its key while it is made.');
      if (!PART_KEY_PURPOSES.includes(purpose)) {
        throw new Error('A part may derive only a key kept for parts.');
      }
      const key = deriveLocalKey(installationKey, purpose);
      handedOut.push(key);
      return key;
    },
    /** Wipes every key that was handed out and hands out no more. */
    close() {
      open = false;
      wipe(...handedOut.splice(0));
    },
  });
}
