import { LocalUpdateError } from '../update-error.ts';
import { downloadFailed, type TransferOptions, transfer, type UpdateFetch } from './transfer.ts';

/** One signed document of the feed, which is held in memory until it is judged. */
export function fetchManifestBytes(
  fetchImpl: UpdateFetch,
  url: string,
  { maxBytes, ...options }: TransferOptions & { readonly maxBytes: number },
): Promise<Uint8Array> {
  const request = {
    ...options,
    kind: 'manifest',
    headers: { accept: 'application/json' },
  } as const;
  return transfer(fetchImpl, url, request, async ({ status, declaredLength, body }) => {
    if (status !== 200) throw downloadFailed(`manifest-status-${status}`);
    if (declaredLength > maxBytes) throw tooLarge();
    const document: Uint8Array[] = [];
    let length = 0;
    for await (const piece of body) {
      length += piece.length;
      if (length > maxBytes) throw tooLarge();
      document.push(piece);
    }
    return Buffer.concat(document);
  });
}

function tooLarge(): LocalUpdateError {
  return new LocalUpdateError('LOCAL_UPDATE_ENVELOPE_TOO_LARGE');
}
