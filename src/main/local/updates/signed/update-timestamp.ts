/*
 * Reads the freshness statement out of a payload and hands back a frozen, flat record that names
 * one manifest by digest and sequence. The form, built anew for the caller's channel, checks head,
 * members and lifetime in one pass.
 */
import { whole } from '../../../../shared/strict-read.ts';
import { form, is, like, readDocument } from './document-form.ts';
import { documentHead, livesAtMost, time, type UpdateChannel } from './update-manifest.ts';

/** The feed's short-lived word on which manifest is the current one. */
export type UpdateTimestamp = ReturnType<typeof parseUpdateTimestamp>;

export const MAX_TIMESTAMP_ENVELOPE_BYTES = 16_384;
/**
 * Two days. A statement issued at 0 may expire at 172 800 000 at the latest, and one that expires
 * at its own issue time fails as well.
 */
const MAX_TIMESTAMP_LIFETIME_MS = 172_800_000;

export function parseUpdateTimestamp(
  payload: Uint8Array,
  { channel }: { readonly channel: UpdateChannel },
) {
  const { manifest, issuedAt, expiresAt } = readDocument(payload, {
    code: 'LOCAL_UPDATE_TIMESTAMP_INVALID',
    maxDepth: 3,
    form: timestampForm(channel),
  });
  return Object.freeze({
    channel,
    manifestSha256: manifest.sha256,
    manifestSequence: manifest.sequence,
    issuedAt,
    expiresAt,
  });
}

/**
 * The detail `timestamp` tells a wrong product or channel here from the same code thrown for a
 * manifest, whose detail is null.
 */
const timestampForm = (channel: UpdateChannel) =>
  form(
    {
      ...documentHead('kelvora-local-update-timestamp/1', channel, 'timestamp'),
      manifest: form(
        { sha256: like(/^[0-9a-f]{64}$/), sequence: is(whole(1)) },
        { named: 'sha256' },
      ),
      issuedAt: time,
      expiresAt: time,
    },
    { rules: { expiresAt: statement => livesAtMost(MAX_TIMESTAMP_LIFETIME_MS, statement) } },
  );
