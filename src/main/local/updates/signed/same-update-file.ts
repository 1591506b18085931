import type { UpdateFile } from './update-manifest.ts';

/** Whether two entries, of different manifests perhaps, name one file. */
export function sameUpdateFile(a: UpdateFile, b: UpdateFile): boolean {
  return identityOf(a) === identityOf(b);
}

/** The order of the certificates says nothing. */
function identityOf({ platform, arch, kind, path, size, sha512, signer }: UpdateFile): string {
  const thumbprints = signer && [...signer.thumbprints].sort();
  return JSON.stringify([platform, arch, kind, path, size, sha512, thumbprints]);
}
