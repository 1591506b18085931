import { randomUUID } from 'node:crypto';
import { AtomicTargetExistsError } from '../../../../shared/atomic-file.ts';
import { buildEnvelope, parseEnvelope, readSealed } from './vault-files.ts';
import type { VaultOpening } from './vault-opening.ts';

/**
 * Marks an installation that is about to be made, and answers its id. A mark that stands already,
 * of another opening at the same moment or of one that a crash cut short, lends its id: replaced, it
 * could leave the other's key without a mark of its own.
 */
export async function beginNeverBound(opening: VaultOpening): Promise<string> {
  const installationId = randomUUID();
  try {
    await markNeverBound(opening, installationId, { noReplace: true });
    return installationId;
  } catch (error) {
    if (!(error instanceof AtomicTargetExistsError)) throw error;
  }
  const mark = await opening.files.read('neverBound');
  const standing = readSealed(opening.keyStore, mark, 'never-bound', null);
  if (standing.ok) return standing.envelope.installationId;
  await markNeverBound(opening, installationId);
  return installationId;
}

/**
 * Keeps the mark through a recovery, after which its old seal opens no more. Should it be a false
 * one, the bound workspace takes it away as soon as it starts.
 */
export async function keepNeverBound(marking: Marking, installationId: string): Promise<void> {
  const bytes = await marking.files.read('neverBound');
  const mark = bytes && parseEnvelope(bytes);
  if (mark?.purpose !== 'never-bound' || mark.installationId !== installationId) return;
  await markNeverBound(marking, installationId);
}

type Marking = Pick<VaultOpening, 'files' | 'keyStore' | 'now'>;

/** The mark is sealed, so that it can be taken away but not made by anybody else. */
async function markNeverBound(
  { files, keyStore, now }: Marking,
  installationId: string,
  options?: { readonly noReplace: boolean },
): Promise<void> {
  const mark = buildEnvelope(keyStore, 'never-bound', installationId, Buffer.alloc(0), now());
  await files.write('neverBound', mark, options);
}

/**
 * Whether a workspace may be begun without a proof. Its files may only have been put aside: whoever
 * begins another one under the same key could choose a PIN there and then put them back.
 */
export type FirstBinding = Awaited<ReturnType<typeof firstBinding>>;

export async function firstBinding({ files, keyStore }: VaultOpening, installationId: string) {
  const mark = await files.read('neverBound');
  let neverBound = readSealed(keyStore, mark, 'never-bound', installationId).ok;
  return Object.freeze({
    /** No workspace was ever bound to an account under this installation's key. */
    neverBound: () => neverBound,
    async noteBound() {
      if (!neverBound) return;
      await files.remove('neverBound');
      neverBound = false;
    },
  });
}
