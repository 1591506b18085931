/*
 * Fetches one manifest through transfer and resolves to its bytes only if the status is 200 and
 * the size stays within maxBytes.
 */
import { readUpTo } from '../../../../shared/read-up-to.ts';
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
    // An unreadable length counts as infinite and is refused here; a missing one counts as 0 and
    // passes, so readUpTo gets the limit too.
    if (declaredLength > maxBytes) refuseSize();
    return readUpTo(maxBytes, body, refuseSize);
  });
}

function refuseSize(): never {
  throw new LocalUpdateError('LOCAL_UPDATE_ENVELOPE_TOO_LARGE');
}
