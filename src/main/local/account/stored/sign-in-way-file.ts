/*
 * Keeps one small versioned JSON record in the sealed account folder; reading turns every failure
 * into null, while writing passes it on to the caller.
 */
import type { SignInWay } from '../../../../shared/contracts/local-window-contract.ts';
import { isSignInWay } from '../../../../shared/sign-in-ways.ts';
import { oneOf, parseJson, readRecord } from '../../../../shared/strict-read.ts';
import { type AccountFiles, storedSecret } from './account-files.ts';

const MEMBERS = { v: oneOf([1]), way: isSignInWay };

/** The way of the last sign-in; whatever cannot be read is none. */
export async function readSignInWay(files: AccountFiles): Promise<SignInWay | null> {
  // Another version or an unknown way gives null here, which storedSecret reports as unusable.
  const read = (bytes: Buffer) => readRecord(parseJson(bytes), MEMBERS)?.way ?? null;
  // A refusing key store or disk counts as no way too.
  const stored = await storedSecret(files, 'sign-in-way', read, 'malformed').catch(() => null);
  return stored?.state === 'ok' ? stored.value : null;
}

export async function writeSignInWay(files: AccountFiles, way: SignInWay): Promise<void> {
  await files.write('sign-in-way', Buffer.from(JSON.stringify({ v: 1, way })));
}
