import type { FirstBinding, VaultOpening } from './installation-vault.ts';
import { buildEnvelope, readSealed } from './vault-files.ts';

/** The mark is sealed, so that it can be taken away but not made by anybody else. */
export async function markNeverBound(
  { files, keyStore, now }: VaultOpening,
  installationId: string,
): Promise<void> {
  const mark = buildEnvelope(keyStore, 'never-bound', installationId, Buffer.alloc(0), now());
  await files.write('neverBound', mark);
}

export async function firstBinding(
  { files, keyStore }: VaultOpening,
  installationId: string,
): Promise<FirstBinding> {
  const mark = await files.read('neverBound');
  let neverBound = readSealed(keyStore, mark, 'never-bound', installationId).ok;
  return Object.freeze({
    neverBound: () => neverBound,
    async noteBound() {
      if (!neverBound) return;
      await files.remove('neverBound');
      neverBound = false;
    },
  });
}
