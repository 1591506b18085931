import {
  type Fields,
  isCode,
  isPlainRecord,
  listOf,
  oneOf,
  readMembers,
  whole,
} from '../strict-read.ts';

/** What the main side and the engine's worker say to each other on the worker's port. */
export const ENGINE_WORK_MESSAGE = Object.freeze({
  work: 'kelvora-local/engine-work',
  cancel: 'kelvora-local/engine-work-cancel',
  end: 'kelvora-local/engine-work-end',
  progress: 'kelvora-local/engine-work-progress',
  done: 'kelvora-local/engine-work-done',
  failed: 'kelvora-local/engine-work-failed',
});

/** Under this name a backup is written; it gets its own once it was read back whole. */
export const unfinishedBackup = (archivePath: string) => `${archivePath}.unfinished`;

/** The operations, and the keys that each may be given. */
export const ENGINE_WORK_SECRETS = Object.freeze({
  'chain-summary': Object.freeze([]),
  'upgrade-workspace': Object.freeze(['database', 'backup']),
  'upgrade-database': Object.freeze(['database', 'backup']),
  'complete-switch': Object.freeze(['database', 'backup']),
  'back-up': Object.freeze(['database', 'backup']),
  restore: Object.freeze(['database', 'backup', 'fileStorage']),
  'check-archive': Object.freeze(['backup']),
  'estimate-backup': Object.freeze([]),
} as const satisfies Readonly<Record<string, readonly EngineKeyName[]>>);

export type EngineKeyName = 'database' | 'backup' | 'fileStorage';
export type EngineOperation = keyof typeof ENGINE_WORK_SECRETS;

const ENGINE_WORK_PHASES = Object.freeze([
  'preparing',
  'converting',
  'sealing',
  'backing-up',
  'copying',
  'migrating',
  'verifying',
  'restoring',
  'opening',
] as const);
export type EnginePhase = (typeof ENGINE_WORK_PHASES)[number];

const ENGINE_WORK_STEPS = Object.freeze([
  'measuring',
  'database',
  'files',
  'finishing',
  'verifying',
  'reading',
  'checking-database',
  'updating',
  'checking-files',
  'committed',
  'store-set-aside',
  'store-placed',
  'pointer-moved',
  'previous-removed',
  'finished',
] as const);
export type EngineStep = (typeof ENGINE_WORK_STEPS)[number];

const MAX_SPACE_VOLUMES = 16;

export const isCount = whole(0);
const isWorkId = whole(1);
const isPhase = oneOf(ENGINE_WORK_PHASES);
const isStep = oneOf(ENGINE_WORK_STEPS);

export type VolumeSpace = Readonly<{ neededBytes: number; availableBytes: number }>;
/** The volumes that an operation would write to. */
export type SpaceReport = Readonly<{ volumes: readonly VolumeSpace[] }>;

export type WorkMessage = Readonly<{
  type: typeof ENGINE_WORK_MESSAGE.work;
  protocol: 1;
  id: number;
  operation: EngineOperation;
  secrets: Readonly<Partial<Record<EngineKeyName, Uint8Array>>>;
  settings: Fields;
  /** The caller had given up before the work was sent. */
  cancelled?: true;
}>;

/** How far an operation is, where it can tell. */
export type Amounts = Readonly<{ done?: number; total?: number }>;

export type WorkProgress = Amounts &
  (
    | Readonly<{ via: 'phase'; name: EnginePhase }>
    | Readonly<{ via: 'step'; name: EngineStep }>
    | Readonly<{ via: 'bytes' }>
  );

type WorkerMessage =
  | (Readonly<{ type: typeof ENGINE_WORK_MESSAGE.progress; id: number }> & WorkProgress)
  | Readonly<{ type: typeof ENGINE_WORK_MESSAGE.done; id: number; result: Fields }>
  | Readonly<{
      type: typeof ENGINE_WORK_MESSAGE.failed;
      id: number;
      code?: string;
      space?: SpaceReport;
    }>;

/** Reads one message of the worker; whatever breaks its form is dropped as null. */
export function parseWorkerMessage(raw: unknown): WorkerMessage | null {
  if (!isPlainRecord(raw) || !isWorkId(raw.id)) return null;
  const { type, id } = raw;
  switch (type) {
    case ENGINE_WORK_MESSAGE.progress: {
      const progress = readProgress(raw);
      return progress && Object.freeze({ type, id, ...progress });
    }
    case ENGINE_WORK_MESSAGE.done:
      return isPlainRecord(raw.result) ? Object.freeze({ type, id, result: raw.result }) : null;
    case ENGINE_WORK_MESSAGE.failed: {
      // The operation has ended, whatever else the message holds: its caller must not wait on.
      const space = workSpaceOf(raw.space);
      return Object.freeze({
        type,
        id,
        ...(isCode(raw.code) ? { code: raw.code } : {}),
        ...(space ? { space } : {}),
      });
    }
    default:
      return null;
  }
}

function readProgress(raw: Fields): WorkProgress | null {
  const { via, name } = raw;
  const amounts = readMembers(raw, {}, { done: isCount, total: isCount });
  if (!amounts) return null;
  if (via === 'bytes') return Object.hasOwn(raw, 'name') ? null : { via, ...amounts };
  if (via === 'phase' && isPhase(name)) return { via, name, ...amounts };
  if (via === 'step' && isStep(name)) return { via, name, ...amounts };
  return null;
}

const areVolumes = listOf(
  (volume): volume is VolumeSpace =>
    isPlainRecord(volume) && isCount(volume.neededBytes) && isCount(volume.availableBytes),
  MAX_SPACE_VOLUMES,
);

export function workSpaceOf(value: unknown): SpaceReport | null {
  if (!isPlainRecord(value) || !areVolumes(value.volumes) || value.volumes.length === 0)
    return null;
  return Object.freeze({
    volumes: Object.freeze(
      value.volumes.map(({ neededBytes, availableBytes }) =>
        Object.freeze({ neededBytes, availableBytes }),
      ),
    ),
  });
}
