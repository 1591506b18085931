import type { SignInWay } from '../../../../shared/contracts/local-window-contract.ts';
import { wipe } from '../../../../shared/secret-bytes.ts';
import { isSignInWay } from '../../../../shared/sign-in-ways.ts';
import { oneOf, parseJson, readRecord } from '../../../../shared/strict-read.ts';
import type { AccountFiles } from './account-files.ts';

const MEMBERS = { v: oneOf([1]), way: isSignInWay };

/** The way of the last sign-in; whatever cannot be read is none. */
export async function readSignInWay(files: AccountFiles): Promise<SignInWay | null> {
  try {
    const read = await files.read('sign-in-way');
    if (!read.ok) return null;
    const way = readRecord(parseJson(read.value), MEMBERS)?.way ?? null;
    wipe(read.value);
    return way;
  } catch {
    return null;
  }
}

export async function writeSignInWay(files: AccountFiles, way: SignInWay): Promise<void> {
  await files.write('sign-in-way', Buffer.from(JSON.stringify({ v: 1, way })));
}
