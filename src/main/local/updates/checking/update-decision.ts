import { deepFreeze } from '../../../../shared/deep-freeze.ts';
import type {
  Release,
  UpdateChannel,
  UpdateFile,
  UpdateManifest,
} from '../signed/update-manifest.ts';
import type { UpdateTimestamp } from '../signed/update-timestamp.ts';
import { compareVersions, parseVersion, type Version } from '../signed/version.ts';
import { type LocalUpdateCode, LocalUpdateError } from '../update-error.ts';
import { MAX_FUTURE_SKEW_MS, usableRecord } from './accepted-record.ts';
import { type AcceptedManifest, MAX_REMEMBERED_WITHDRAWN } from './update-state.ts';

/** Which of the feed's files fit this computer. */
export type UpdateTarget = Pick<UpdateFile, 'platform' | 'arch' | 'kind'>;

export interface DecisionInput {
  readonly manifest: UpdateManifest;
  /** Of the bytes that were signed. */
  readonly payloadDigest: string;
  /** The feed's word on which manifest is current, with the digest of its own bytes. */
  readonly timestamp: { readonly value: UpdateTimestamp; readonly digest: string } | null;
  readonly requireTimestamp: boolean;
  /** What was accepted last on this channel. */
  readonly record: AcceptedManifest | null;
  readonly sequenceFloor: number;
  readonly keySetDigest: string;
  readonly installed: Version;
  readonly channel: UpdateChannel;
  readonly target: UpdateTarget;
  readonly now: number;
}

export type UpdateDecision = UpdateOffer | NoUpdate;

export interface UpdateOffer extends Decided {
  readonly outcome: 'offer';
  readonly release: Release;
  /** The release's file for this computer. */
  readonly file: UpdateFile;
}

interface NoUpdate extends Decided {
  readonly outcome: 'none';
}

interface Decided {
  /** Why the installed version was withdrawn, as a code. */
  readonly installedWithdrawn: string | null;
  /** What to remember, so that the feed can't go back behind it. */
  readonly record: AcceptedManifest;
  /** What was remembered could not be relied on. */
  readonly recordReset: boolean;
}

/** Picks an update from a manifest that is current, or throws why it can't be trusted to be. */
export function decideUpdate(input: DecisionInput): UpdateDecision {
  checkManifest(input);
  checkTimestamp(input);
  if (input.manifest.sequence < input.sequenceFloor) throw refused('MANIFEST_ROLLED_BACK', 'floor');
  const record = usableRecord(input.record, input.keySetDigest, input.now) ? input.record : null;
  if (record) checkNotBehind(record, input);
  else checkNotReplayed(input);

  const withdrawn = withdrawnVersions(input.manifest, record);
  const best = bestRelease(input, withdrawn);
  const decided = {
    installedWithdrawn: withdrawn.get(input.installed.text)?.reason ?? null,
    record: nextRecord(input, withdrawn),
    recordReset: input.record !== null && record === null,
  };
  return deepFreeze(
    best ? { outcome: 'offer', ...best, ...decided } : { outcome: 'none', ...decided },
  );
}

type Withdrawn = ReadonlyMap<string, UpdateManifest['withdrawn'][number]>;

function checkManifest({ manifest, channel, now }: DecisionInput) {
  if (manifest.channel !== channel) throw refused('WRONG_CHANNEL');
  if (!Number.isFinite(now)) throw refused('MANIFEST_EXPIRED', 'clock');
  if (now >= manifest.expiresAt) throw refused('MANIFEST_EXPIRED');
  if (manifest.issuedAt > now + MAX_FUTURE_SKEW_MS) throw refused('MANIFEST_NOT_YET_VALID');
}

function checkTimestamp(input: DecisionInput) {
  const { manifest, payloadDigest, timestamp, channel, now } = input;
  if (!timestamp) {
    if (input.requireTimestamp) throw refused('TIMESTAMP_INVALID', 'missing');
    return;
  }
  const { value } = timestamp;
  if (now >= value.expiresAt) throw refused('TIMESTAMP_EXPIRED');
  if (value.issuedAt > now + MAX_FUTURE_SKEW_MS)
    throw refused('MANIFEST_NOT_YET_VALID', 'timestamp');
  if (value.channel !== channel) throw refused('WRONG_CHANNEL', 'timestamp');
  if (value.manifestSha256 !== payloadDigest || value.manifestSequence !== manifest.sequence) {
    throw refused('TIMESTAMP_MISMATCH');
  }
}

/** The feed may repeat what it said last, but neither go back nor say two things at one moment. */
function checkNotBehind(
  record: AcceptedManifest,
  { manifest, payloadDigest, timestamp }: DecisionInput,
) {
  if (manifest.issuedAt < record.manifestIssuedAtMs) throw refused('MANIFEST_ROLLED_BACK');
  if (manifest.issuedAt === record.manifestIssuedAtMs && payloadDigest !== record.manifestDigest) {
    throw refused('MANIFEST_CONFLICT');
  }
  if (!timestamp || record.timestampIssuedAtMs === null) return;
  const { value, digest } = timestamp;
  if (value.issuedAt < record.timestampIssuedAtMs) throw refused('TIMESTAMP_ROLLED_BACK');
  if (value.issuedAt === record.timestampIssuedAtMs && digest !== record.timestampDigest) {
    throw refused('MANIFEST_CONFLICT', 'timestamp');
  }
}

/** Where the clock stands before what was accepted, the running number still tells old from new. */
function checkNotReplayed({ record, keySetDigest, manifest }: DecisionInput) {
  if (record?.keySetDigest === keySetDigest && manifest.sequence < record.manifestSequence) {
    throw refused('MANIFEST_ROLLED_BACK');
  }
}

/** A withdrawal holds on after the feed no longer lists it. */
function withdrawnVersions(manifest: UpdateManifest, record: AcceptedManifest | null): Withdrawn {
  const remembered = (record?.withdrawn ?? []).map(({ version, reason }) => ({
    version: parseVersion(version, 'record.withdrawn'),
    reason,
  }));
  return new Map([...remembered, ...manifest.withdrawn].map(one => [one.version.text, one]));
}

function bestRelease({ manifest, installed, target }: DecisionInput, withdrawn: Withdrawn) {
  let best: Pick<UpdateOffer, 'release' | 'file'> | null = null;
  for (const release of manifest.releases) {
    const { version, minimumVersion } = release;
    const file = release.files.find(one => isFor(one, target));
    if (
      file &&
      compareVersions(version, best?.release.version ?? installed) > 0 &&
      !withdrawn.has(version.text) &&
      (!minimumVersion || compareVersions(installed, minimumVersion) >= 0)
    ) {
      best = { release, file };
    }
  }
  return best;
}

function isFor(file: UpdateFile, { platform, arch, kind }: UpdateTarget): boolean {
  return file.platform === platform && file.arch === arch && file.kind === kind;
}

function nextRecord(input: DecisionInput, withdrawn: Withdrawn): AcceptedManifest {
  const { manifest, payloadDigest, timestamp, keySetDigest, installed, now } = input;
  return {
    manifestIssuedAtMs: manifest.issuedAt,
    manifestDigest: payloadDigest,
    manifestSequence: manifest.sequence,
    timestampIssuedAtMs: timestamp?.value.issuedAt ?? null,
    timestampDigest: timestamp?.digest ?? null,
    keySetDigest,
    withdrawn: [...withdrawn.values()]
      .filter(({ version }) => compareVersions(version, installed) >= 0)
      .sort((a, b) => compareVersions(a.version, b.version))
      .slice(-MAX_REMEMBERED_WITHDRAWN)
      .map(({ version, reason }) => ({ version: version.text, reason })),
    acceptedAtMs: now,
  };
}

type Refusal<Code = LocalUpdateCode> = Code extends `LOCAL_UPDATE_${infer Name}` ? Name : never;

function refused(name: Refusal, detail: string | null = null): LocalUpdateError {
  return new LocalUpdateError(`LOCAL_UPDATE_${name}`, detail);
}
