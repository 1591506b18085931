import { join } from 'node:path';
import { deepFreeze } from '../../../../shared/deep-freeze.ts';
import { type Log, safely, succeeds } from '../../../../shared/guarded.ts';
import { serialQueue } from '../../../../shared/queues.ts';
import { isBoolean, listOf, oneOf, text, whole } from '../../../../shared/strict-read.ts';
import type { Clock } from '../../../../shared/timers.ts';
import { readStateFile, writeStateFile } from '../../../utils/state-file.ts';
import { form, is, orNull, readPart } from '../signed/document-form.ts';
import { parseStrictJson } from '../signed/strict-json.ts';
import { parseReleaseNotes, parseUpdateFile } from '../signed/update-manifest.ts';
import { compareVersions, readVersion, type Version } from '../signed/version.ts';

/** What the update service must not forget between runs; it belongs to one installed version. */
export type ServiceState = Omit<ReturnType<typeof STATE>, 'format'>;
export type PendingUpdate = NonNullable<ServiceState['pending']>;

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
  /** Of that version on this computer. */
  firstStartAtMs: time,
  /** Since when the feed was silent, where the person was told so. */
  silentNoticeFor: orNull(time),
  /** The version that was installed before, where this service installed the one here. */
  updated: orNull(form({ from: version, notes: parseReleaseNotes, told: is(isBoolean) })),
  /** Downloaded, checked and waiting to be installed. */
  pending: orNull(
    form({
      version,
      file: parseUpdateFile,
      /** How long the check that offered it holds. */
      validUntilMs: time,
      readyAtMs: time,
      notes: parseReleaseNotes,
    }),
  ),
  /** Digests of the files whose code signature was refused here, the oldest first. */
  refused: is(listOf(isDigest, MAX_REFUSED_FILES)),
  /** The starts of one version's installer. */
  attempts: orNull(form({ version, count: is(whole(1, 1000)), lastAtMs: time })),
  remindedAtMs: orNull(time),
  /** Versions of which the person was told. */
  toldAvailable: orNull(version),
  toldInstallFailed: orNull(version),
});

function readForm(value: unknown) {
  return readPart(value, { code: 'LOCAL_UPDATE_STATE_INVALID', form: STATE, place: '' });
}

/** What the service remembers: changed in memory at once, and on the disk right after. */
export type KeptState = ReturnType<typeof keptState>;

export function keptState({
  folder,
  installed,
  clock,
  log,
}: {
  readonly folder: string;
  readonly installed: Version;
  readonly clock: Clock;
  readonly log: Log;
}) {
  const writes = serialQueue();
  let state = freshServiceState(installed.text, clock.now());

  async function write(): Promise<boolean> {
    const isWritten = await writes.run(() => succeeds(writeServiceState(folder, state)));
    if (!isWritten) log('update: the service state could not be written');
    return isWritten;
  }

  return Object.freeze({
    /**
     * Reads it from the disk, before anything changes it; true: this version starts here for the first time.
     */
    async open() {
      const stored = await readServiceState(folder);
      const isFirstStart = stored?.version !== installed.text;
      if (stored && !isFirstStart) {
        state = stored;
        return false;
      }
      if (stored) {
        const { refused } = stored;
        state = withState(state, { refused, updated: updatedFrom(stored, installed) });
      }
      await write();
      return true;
    },
    current: () => state,
    /** False: it couldn't be written, and holds for this run alone. */
    change(change: Parameters<typeof withState>[1]) {
      state = withState(state, change);
      return write();
    },
  });
}

/** Only a version that waited here while an older one ran was installed by this service. */
function updatedFrom(
  { version, pending }: ServiceState,
  installed: Version,
): ServiceState['updated'] {
  const before = readVersion(version);
  const came =
    before && pending?.version === installed.text && compareVersions(before, installed) < 0;
  return came ? { from: version, notes: pending.notes, told: false } : null;
}
