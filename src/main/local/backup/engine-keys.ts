import type { EngineKeySource } from '../engine/engine-facade.ts';
import { deriveLocalKey } from '../vault/purpose-keys.ts';

/** The engine's keys, derived afresh each time and only while the vault is open. */
export function engineKeysFrom(installationKey: Uint8Array): EngineKeySource {
  return Object.freeze({
    readEngineKeys: () => ({
      database: deriveLocalKey(installationKey, 'database'),
      backup: deriveLocalKey(installationKey, 'backup'),
    }),
  });
}
