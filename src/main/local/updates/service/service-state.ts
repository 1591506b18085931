import { join } from 'node:path';
import { deepFreeze } from '../../../../shared/deep-freeze.ts';
import { safely } from '../../../../shared/guarded.ts';
import { isBoolean, listOf, oneOf, text, whole } from '../../../../shared/strict-read.ts';
import { readStateFile, writeStateFile } from '../../../utils/state-file.ts';
import { form, is, orNull, readPart } from '../signed/document-form.ts';
import { parseStrictJson } from '../signed/strict-json.ts';
import {
  parseReleaseNotes,
  parseUpdateFile,
  type ReleaseNotes,
  type UpdateFile,
} from '../signed/update-manifest.ts';
import { readVersion } from '../signed/version.ts';

/** What the update service must not forget between runs; it belongs to one installed version. */
export interface ServiceState {
  readonly version: string;
  /** Of that version on this computer. */
  readonly firstStartAtMs: number;
  /** Since when the feed was silent, where the person was told so. */
  readonly silentNoticeFor: number | null;
  /** Only where this service installed the version. */
  readonly updated: UpdatedFrom | null;
  readonly pending: PendingUpdate | null;
  /** Digests of the files whose code signature was refused here, the oldest first. */
  readonly refused: readonly string[];
  readonly attempts: InstallAttempts | null;
  readonly remindedAtMs: number | null;
  /** Versions of which the person was told. */
  readonly toldAvailable: string | null;
  readonly toldInstallFailed: string | null;
}

interface UpdatedFrom {
  /** The version that was installed before. */
  readonly from: string;
  readonly notes: ReleaseNotes | null;
  readonly told: boolean;
}

/** Downloaded, checked and waiting to be installed. */
export interface PendingUpdate {
  readonly version: string;
  readonly file: UpdateFile;
  /** How long the check that offered it holds. */
  readonly validUntilMs: number;
  readonly readyAtMs: number;
  readonly notes: ReleaseNotes | null;
}

/** The starts of one version's installer. */
interface InstallAttempts {
  readonly version: string;
  readonly count: number;
  readonly lastAtMs: number;
}

export function freshServiceState(
  version: string,
  nowMs: number,
  { updated = null, refused = [] }: Partial<Pick<ServiceState, 'updated' | 'refused'>> = {},
): ServiceState {
  return deepFreeze({
    version,
    firstStartAtMs: Number.isFinite(nowMs) ? Math.max(0, Math.trunc(nowMs)) : 0,
    silentNoticeFor: null,
    updated,
    pending: null,
    refused: refused.slice(-MAX_REFUSED_FILES),
    attempts: null,
    remindedAtMs: null,
    toldAvailable: null,
    toldInstallFailed: null,
  });
}

export function withState(
  state: ServiceState,
  change: Partial<Omit<ServiceState, 'version' | 'firstStartAtMs'>>,
): ServiceState {
  const { refused = state.refused } = change;
  return deepFreeze({ ...state, ...change, refused: refused.slice(-MAX_REFUSED_FILES) });
}

/** How often this version's installer was started. */
export function attemptsFor({ attempts }: ServiceState, version: string): number {
  return attempts?.version === version ? attempts.count : 0;
}

export function withAttempt(state: ServiceState, version: string, lastAtMs: number): ServiceState {
  const count = attemptsFor(state, version) + 1;
  return withState(state, { attempts: { version, count, lastAtMs } });
}

/** The update no longer waits; a digest given here is never downloaded again. */
export function withoutPending(state: ServiceState, refusedSha512?: string): ServiceState {
  const refused = refusedSha512 === undefined ? [] : [refusedSha512];
  return withState(state, {
    pending: null,
    attempts: null,
    refused: [...state.refused, ...refused],
  });
}

/** Null also for a file to which anything is wrong: the service then begins anew. */
export async function readServiceState(folder: string): Promise<ServiceState | null> {
  const { state } = await readStateFile({
    path: join(folder, SERVICE_STATE_FILE),
    mostBytes: MAX_SERVICE_STATE_BYTES,
    parse: parseServiceState,
  });
  return state;
}

export async function writeServiceState(folder: string, state: ServiceState): Promise<void> {
  await writeStateFile(join(folder, SERVICE_STATE_FILE), serializeServiceState(state));
}

export function parseServiceState(source: string): ServiceState | null {
  const read = safely(() => readForm(parseStrictJson(source, { maxDepth: 6 })), null);
  if (!read) return null;
  const { format, ...state } = read;
  return Object.freeze(state);
}

/** Goes through the reader: members in their order, and no file that couldn't be read again. */
export function serializeServiceState(state: ServiceState): string {
  return `${JSON.stringify(readForm({ format: SERVICE_STATE_FORMAT, ...state }))}\n`;
}

const SERVICE_STATE_FILE = 'update-service.json';
const SERVICE_STATE_FORMAT = 'kelvora-local-update-service/2';
const MAX_SERVICE_STATE_BYTES = 32_768;
const MAX_REFUSED_FILES = 16;

const version = is((value): value is string => readVersion(value) !== null);
const time = is(whole(0));
const isDigest = text(88, { pattern: /^[A-Za-z0-9+/]{86}==$/ });

const STATE = form({
  format: is(oneOf([SERVICE_STATE_FORMAT])),
  version,
  firstStartAtMs: time,
  silentNoticeFor: orNull(time),
  updated: orNull(form({ from: version, notes: parseReleaseNotes, told: is(isBoolean) })),
  pending: orNull(
    form({
      version,
      file: parseUpdateFile,
      validUntilMs: time,
      readyAtMs: time,
      notes: parseReleaseNotes,
    }),
  ),
  refused: is(listOf(isDigest, MAX_REFUSED_FILES)),
  attempts: orNull(form({ version, count: is(whole(1, 1000)), lastAtMs: time })),
  remindedAtMs: orNull(time),
  toldAvailable: orNull(version),
  toldInstallFailed: orNull(version),
});

function readForm(value: unknown) {
  return readPart(value, { code: 'LOCAL_UPDATE_STATE_INVALID', form: STATE, place: '' });
}
