/*
 * Carries one update check from the remembered state to a result. The signed timestamp, where the
 * trust root has a freshness key, is fetched first because it names the manifest to fetch; both
 * then go to decideUpdate with this channel's last record. The new record is written before the
 * decision is returned. A failure in fetching, deciding or writing comes back as a refused result,
 * not as a rejection.
 */
import { deepFreeze } from '../../../../shared/deep-freeze.ts';
import { sha256Hex } from '../../../../shared/sha256.ts';
import { systemClock } from '../../../../shared/timers.ts';
import {
  manifestByDigestUrl,
  manifestUrl,
  timestampUrl,
  type UpdateFeed,
} from '../feed/feed-addresses.ts';
import { fetchManifestBytes } from '../fetching/feed-document.ts';
import type { TransferOptions, UpdateFetch } from '../fetching/transfer.ts';
import {
  MAX_ENVELOPE_BYTES,
  TIMESTAMP_PAYLOAD_TYPE,
  UPDATE_PAYLOAD_TYPE,
  verifyUpdateEnvelope,
} from '../signed/signed-envelope.ts';
import type { UpdateTrustRoot } from '../signed/update-keys.ts';
import {
  MAX_MANIFEST_LIFETIME_WITH_FRESHNESS_MS,
  MAX_MANIFEST_LIFETIME_WITHOUT_FRESHNESS_MS,
  parseUpdateManifest,
  type UpdateChannel,
} from '../signed/update-manifest.ts';
import { MAX_TIMESTAMP_ENVELOPE_BYTES, parseUpdateTimestamp } from '../signed/update-timestamp.ts';
import type { Version } from '../signed/version.ts';
import { isLocalUpdateError, type LocalUpdateCode, LocalUpdateError } from '../update-error.ts';
import {
  type DecisionInput,
  decideUpdate,
  type UpdateDecision,
  type UpdateTarget,
} from './update-decision.ts';
import { readUpdateState, withChannelRecord, writeUpdateState } from './update-state.ts';

/**
 * The whole object is spread into decideUpdate and the fetches, so installed, target, channel and
 * sequenceFloor reach DecisionInput by name alone.
 */
export interface UpdateCheckOptions extends TransferOptions {
  readonly fetchImpl: UpdateFetch;
  readonly feed: UpdateFeed;
  readonly trust: UpdateTrustRoot;
  readonly channel: UpdateChannel;
  readonly installed: Version;
  readonly target: UpdateTarget;
  /**
   * With a floor of 40, a manifest of sequence 39 is refused and one of 40 passes.
   */
  readonly sequenceFloor: number;
  /** Where it is remembered what was accepted. */
  readonly folder: string;
}

export type UpdateCheckResult = CheckedUpdate | RefusedUpdate;

interface CheckedUpdate {
  readonly kind: 'checked';
  readonly accepted: AcceptedCheck;
  readonly stateWasReset: boolean;
}

/**
 * Here stateWasReset speaks of the state file alone; a channel record that was set aside is told
 * only with an accepted check.
 */
interface RefusedUpdate {
  readonly kind: 'refused';
  readonly code: LocalUpdateCode;
  readonly detail: string | null;
  readonly stateWasReset: boolean;
}

export interface AcceptedCheck {
  readonly decision: UpdateDecision;
  /** In milliseconds since 1970: nothing is installed on its word from then on. */
  readonly validUntil: number;
}

/** Fetches what the feed says now, trusts none of it unsigned, and remembers what it accepted. */
export async function checkForUpdate(options: UpdateCheckOptions): Promise<UpdateCheckResult> {
  const { trust, channel, folder, clock = systemClock } = options;
  // An unusable file gives the empty state, so the check goes on without a record, and reset
  // carries that fact into either result.
  const { state, reset } = await readUpdateState(folder);
  try {
    const timestamp = await fetchTimestamp(options);
    const { manifest, payloadDigest } = await fetchManifest(options, timestamp);
    const decision = decideUpdate({
      ...options,
      manifest,
      payloadDigest,
      timestamp,
      requireTimestamp: trust.freshness !== null,
      record: state.channels[channel] ?? null,
      keySetDigest: trust.digest,
      // Only now: a feed that answers slowly must not pass for a fresh one.
      now: clock.now(),
    });
    // Before anybody acts on it, so that a crash can't let the feed go back.
    await writeUpdateState(folder, withChannelRecord(state, channel, decision.record));
    // The earlier expiry wins: a manifest good until 5000 with a timestamp good until 3000 gives
    // 3000. Without a timestamp, Infinity leaves the manifest's own.
    const validUntil = Math.min(manifest.expiresAt, timestamp?.value.expiresAt ?? Infinity);
    return deepFreeze({
      kind: 'checked',
      accepted: { decision, validUntil },
      stateWasReset: reset || decision.recordReset,
    });
  } catch (error) {
    // Whatever else was thrown gets this one code, so that a refusal has a LocalUpdateCode to
    // show.
    const { code, detail } = isLocalUpdateError(error)
      ? error
      : new LocalUpdateError('LOCAL_UPDATE_STATE_INVALID', 'write');
    return Object.freeze({ kind: 'refused', code, detail, stateWasReset: reset });
  }
}

type Timestamp = DecisionInput['timestamp'];

async function fetchTimestamp(options: UpdateCheckOptions): Promise<Timestamp> {
  const { fetchImpl, feed, trust, channel } = options;
  // The same condition sets requireTimestamp, so decideUpdate lets this null pass.
  if (!trust.freshness) return null;
  const envelope = await fetchManifestBytes(fetchImpl, timestampUrl(feed, channel), {
    ...options,
    maxBytes: MAX_TIMESTAMP_ENVELOPE_BYTES,
  });
  // Verified before it is parsed. The digest is of the payload, which checkNotBehind compares when
  // two timestamps bear the same issue time.
  const { payload } = verifyUpdateEnvelope(envelope, trust.freshness, TIMESTAMP_PAYLOAD_TYPE);
  return { value: parseUpdateTimestamp(payload, { channel }), digest: sha256Hex(payload) };
}

async function fetchManifest(options: UpdateCheckOptions, timestamp: Timestamp) {
  const { fetchImpl, feed, trust, channel } = options;
  // The digest in the address proves nothing by itself; checkTimestamp later compares it with that
  // of the payload that came.
  const address = timestamp
    ? manifestByDigestUrl(feed, channel, timestamp.value.manifestSha256)
    : manifestUrl(feed, channel);
  const envelope = await fetchManifestBytes(fetchImpl, address, {
    ...options,
    maxBytes: MAX_ENVELOPE_BYTES,
  });
  const { payload } = verifyUpdateEnvelope(envelope, trust.release, UPDATE_PAYLOAD_TYPE);
  const maxLifetimeMs = timestamp
    ? MAX_MANIFEST_LIFETIME_WITH_FRESHNESS_MS
    : MAX_MANIFEST_LIFETIME_WITHOUT_FRESHNESS_MS;
  const manifest = parseUpdateManifest(payload, { channel, maxLifetimeMs });
  return { manifest, payloadDigest: sha256Hex(payload) };
}
