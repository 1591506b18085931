import { join } from 'node:path';
import { deepFreeze } from '../../../../shared/deep-freeze.ts';
import { safely } from '../../../../shared/guarded.ts';
import { recordOf } from '../../../../shared/record-of.ts';
import {
  type Guarded,
  hexOf,
  listOf,
  nullable,
  oneOf,
  readRecord,
  record,
  text,
  whole,
} from '../../../../shared/strict-read.ts';
import { readStateFile, writeStateFile } from '../../../utils/state-file.ts';
import { parseStrictJson } from '../signed/strict-json.ts';
import {
  UPDATE_CHANNELS,
  type UpdateChannel,
  WITHDRAWAL_REASON,
} from '../signed/update-manifest.ts';
import { compareVersions, readVersion } from '../signed/version.ts';

/** What this computer has accepted, by channel: no feed can turn it back behind that. */
interface UpdateState {
  readonly channels: { readonly [Channel in UpdateChannel]?: AcceptedManifest };
}

export type AcceptedManifest = Guarded<typeof hasForm>;

export const MAX_REMEMBERED_WITHDRAWN = 256;
export const EMPTY_UPDATE_STATE: UpdateState = deepFreeze({ channels: {} });

/** `reset` says that there was a file, but not one to rely on. */
export async function readUpdateState(
  folder: string,
): Promise<{ readonly state: UpdateState; readonly reset: boolean }> {
  const { state, found } = await readStateFile({
    path: join(folder, UPDATE_STATE_FILE),
    mostBytes: MAX_STATE_BYTES,
    parse: parseUpdateState,
  });
  return { state: state ?? EMPTY_UPDATE_STATE, reset: found && state === null };
}

export function writeUpdateState(folder: string, state: UpdateState): Promise<void> {
  return writeStateFile(join(folder, UPDATE_STATE_FILE), serializeUpdateState(state));
}

/** One wrong member sets all of it aside: who changed that one may have changed others. */
export function parseUpdateState(source: string): UpdateState | null {
  const document = safely(() => parseStrictJson(source, { maxDepth: 5 }), null);
  const read = readRecord(document, STATE);
  return read && deepFreeze({ channels: read.channels });
}

export function serializeUpdateState({ channels }: UpdateState): string {
  return `${JSON.stringify({ format: UPDATE_STATE_FORMAT, channels }, WRITTEN_IN_ORDER)}\n`;
}

export function withChannelRecord(
  { channels }: UpdateState,
  channel: UpdateChannel,
  accepted: AcceptedManifest,
): UpdateState {
  return deepFreeze({ channels: { ...channels, [channel]: accepted } });
}

const UPDATE_STATE_FILE = 'update-state.json';
const UPDATE_STATE_FORMAT = 'kelvora-local-update-state/3';
const MAX_STATE_BYTES = 131_072;

const WITHDRAWAL = {
  version: (value: unknown): value is string => readVersion(value) !== null,
  reason: text(64, { pattern: WITHDRAWAL_REASON }),
};

const ACCEPTED_MANIFEST = {
  manifestIssuedAtMs: whole(0),
  manifestDigest: hexOf(32),
  manifestSequence: whole(1),
  /** Null, as its digest, where the check used no freshness statement. */
  timestampIssuedAtMs: nullable(whole(0)),
  timestampDigest: nullable(hexOf(32)),
  /** Of the keys that this build pinned then. */
  keySetDigest: hexOf(32),
  /** In ascending order of their versions. */
  withdrawn: listOf(record(WITHDRAWAL), MAX_REMEMBERED_WITHDRAWN),
  acceptedAtMs: whole(0),
};

const hasForm = record(ACCEPTED_MANIFEST);

const STATE = {
  format: oneOf([UPDATE_STATE_FORMAT]),
  channels: record(
    {},
    recordOf(UPDATE_CHANNELS, () => isAcceptedManifest),
  ),
};

/** Every member that is written, in the order of the file. */
const WRITTEN_IN_ORDER = [
  ...Object.keys(STATE),
  ...UPDATE_CHANNELS,
  ...Object.keys(ACCEPTED_MANIFEST),
  ...Object.keys(WITHDRAWAL),
];

function isAcceptedManifest(value: unknown): value is AcceptedManifest {
  return (
    hasForm(value) &&
    (value.timestampIssuedAtMs === null) === (value.timestampDigest === null) &&
    value.withdrawn.every(({ version }, index, all) => isAbove(version, all[index - 1]?.version))
  );
}

function isAbove(text: string, before: string | undefined): boolean {
  const [version, other] = [readVersion(text), readVersion(before)];
  return version !== null && (other === null || compareVersions(version, other) > 0);
}
