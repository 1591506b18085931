/*
 * Gives the main side one frozen engine object: the members of the in-process module, with the
 * long operations laid over them that run in a worker process. Each of these goes through one
 * inner function, which picks the settings the operation may send, passes the keys as a function
 * to be called later, and checks the shape of the answer. A migration chain has to be loaded
 * through the same facade before an upgrade or a restore can name it, because the folder behind it
 * is remembered only there.
 */
import type {
  EngineKeys,
  EngineModule,
  WorkspaceRoots,
} from '../../../shared/contracts/engine-module.ts';
import { ENGINE_RESULTS } from '../../../shared/contracts/engine-results.ts';
import type { EngineOperation } from '../../../shared/contracts/engine-work.ts';
import { given } from '../../../shared/given.ts';
import type { Fields } from '../../../shared/strict-read.ts';
import {
  EngineWorkError,
  LOCAL_ENGINE_CONFIG_INVALID,
  LOCAL_ENGINE_WORKER_ENDED,
} from './engine-work-error.ts';
import {
  EngineWorkerClient,
  type EngineWorkerOptions,
  type WorkCallbacks,
  type WorkKeys,
} from './engine-worker-client.ts';

/** Makes the engine's keys anew each time it is asked; the reader wipes them. */
export interface EngineKeySource {
  /**
   * Called when the operation's turn in the queue comes, not when the caller asks for it. If it
   * fails, the operation fails before anything is sent.
   */
  readEngineKeys(): EngineKeys | Promise<EngineKeys>;
}

/** Names the migrations that were read from one folder; only the engine that gave it takes it. */
export type MigrationChain = Readonly<{
  /**
   * What the worker reported about the folder. The folder's path is deliberately not part of it;
   * the facade keeps that beside the chain.
   */
  summary: Readonly<{ migrationCount: number; chainSha256: string; lastMigration: string }>;
}>;

/**
 * The readers in ENGINE_RESULTS give a falsy value for an answer they do not accept. That case is
 * thrown below, so callers see the type without it.
 */
type Result<Operation extends EngineOperation> = NonNullable<
  ReturnType<(typeof ENGINE_RESULTS)[Operation]>
>;

interface Keyed {
  readonly keys: EngineKeySource;
}
interface Cancellable {
  readonly signal?: AbortSignal | undefined;
}
interface OnSteps {
  readonly onWorkspaceProgress?: WorkCallbacks['step'] | undefined;
}
interface OnPhases {
  readonly onProgress?: WorkCallbacks['phase'] | undefined;
}
interface Locking {
  readonly allowAdvisoryLock?: boolean | undefined;
}
interface Recoverable {
  readonly recoveryRecord?: Uint8Array | null | undefined;
}
interface Archived {
  readonly archivePath: string;
}

export type EngineFacade = ReturnType<typeof engineWithWorker>;

/** The one record of all that the main side asks of the engine. */
export function engineWithWorker(inProcess: EngineModule, client: Pick<EngineWorkerClient, 'run'>) {
  // Looked up by object identity: a copy of a chain, or one from another facade, is not found even
  // if its summary is equal. Entries vanish with their chains.
  const chains = new WeakMap<object, Fields>();

  // Being async, it turns a refused chain into a rejected promise instead of a throw. The chain is
  // resolved before the client is called, so a foreign one never enters the queue.
  const ask = async <Operation extends EngineOperation>(
    operation: Operation,
    asked: Asked,
    keys: () => WorkKeys | Promise<WorkKeys> = () => ({}),
  ) => {
    // A null or undefined chain passes through as it is; a known one is replaced by its folder and
    // checksum.
    const members: Fields = { ...asked, chain: asked.chain && referenceTo(asked.chain) };
    // Only names listed in SETTINGS are copied, so callbacks, signals and key sources stay on this
    // side. For 'estimate-backup' that leaves root, fileStoreRoot and archivePath.
    const answer = await client.run(
      operation,
      keys,
      given(Object.fromEntries(SETTINGS[operation].map(name => [name, members[name]]))),
      { phase: asked.onProgress, step: asked.onWorkspaceProgress, bytes: asked.onBytes },
      asked.signal,
    );
    // An answer that cannot be read is reported like a worker that ended, since the caller
    // likewise cannot tell whether the operation took effect.
    const result = ENGINE_RESULTS[operation](answer);
    if (!result) throw new EngineWorkError({ code: LOCAL_ENGINE_WORKER_ENDED });
    return result as Result<Operation>;
  };
  const referenceTo = (chain: MigrationChain) => {
    const reference = chains.get(chain);
    if (!reference) throw new EngineWorkError({ code: LOCAL_ENGINE_CONFIG_INVALID });
    return reference;
  };

  // The spread stands first so that the methods below win over in-process ones of the same name.
  return Object.freeze({
    ...inProcess,
    // The checksum found now travels with each later use of the chain, next to the folder it was
    // read from.
    async loadRepositoryMigrationChain(migrationsRoot: string): Promise<MigrationChain> {
      const summary = await ask('chain-summary', { migrationsRoot });
      const chain = Object.freeze({ summary });
      chains.set(chain, Object.freeze({ migrationsRoot, chainSha256: summary.chainSha256 }));
      return chain;
    },
    upgradeLocalWorkspace: (
      options: WorkspaceRoots &
        Keyed &
        Recoverable &
        OnPhases &
        OnSteps & {
          readonly backupFolder: string;
          readonly chain: MigrationChain;
          readonly keepBackups?: number | undefined;
        },
    ) => ask('upgrade-workspace', options, keysToSend(options)),
    upgradeLocalDatabase: (
      options: Keyed &
        Recoverable &
        OnPhases & {
          readonly root: string;
          readonly backupPath: string;
          readonly chain: MigrationChain;
        },
    ) => ask('upgrade-database', options, keysToSend(options)),
    completeLocalWorkspaceSwitch: (
      options: WorkspaceRoots & Keyed & Locking & OnSteps & Cancellable,
    ) => ask('complete-switch', options, keysToSend(options)),
    backupLocalWorkspace: (
      options: WorkspaceRoots &
        Keyed &
        Archived &
        Recoverable &
        Locking &
        OnSteps &
        Cancellable & { readonly account?: Fields | null | undefined },
    ) => ask('back-up', options, keysToSend(options)),
    restoreLocalWorkspace: (
      options: WorkspaceRoots &
        Keyed &
        Archived &
        Locking &
        OnSteps &
        Cancellable & {
          readonly chain?: MigrationChain | null | undefined;
          /**
           * Missing from the settings of 'restore' on purpose: it travels among the keys, which
           * are wiped after sending.
           */
          readonly fileStorageKey?: Uint8Array | undefined;
        },
    ) => ask('restore', options, keysToSend(options, options.fileStorageKey)),
    // Takes the backup key itself instead of a key source. The copy is made only when the
    // operation's turn comes, so the caller must leave its array intact until the promise settles.
    checkLocalWorkspaceArchive: (
      options: Archived &
        Cancellable & {
          readonly backupKey: Uint8Array;
          readonly onBytes?: WorkCallbacks['bytes'] | undefined;
        },
    ) => ask('check-archive', options, () => ({ backup: Uint8Array.from(options.backupKey) })),
    estimateLocalWorkspaceBackup: (options: WorkspaceRoots & Archived) =>
      ask('estimate-backup', options),
  });
}

/** The facade over its worker, with the two ways to end that worker. */
export function workerEngine(inProcess: EngineModule, options: EngineWorkerOptions) {
  // One client serves the engine and both ways to end it, so stopping it also fails every later
  // operation of this facade.
  const client = new EngineWorkerClient(options);
  return Object.freeze({
    engine: engineWithWorker(inProcess, client),
    // Wrapped in arrow functions because the client's methods need their own object to reach its
    // private fields.
    release: () => client.release(),
    stop: () => client.stop(),
  });
}

/** What any of the operations may be asked with; the types above say which is for which. */
type Asked = Partial<Cancellable & OnSteps & OnPhases & Archived> & {
  readonly migrationsRoot?: string;
  readonly chain?: MigrationChain | null | undefined;
  readonly onBytes?: WorkCallbacks['bytes'] | undefined;
};

/**
 * Has to stand above SETTINGS, which spreads it while the module loads. The functions further up
 * read SETTINGS only when called.
 */
const WORKSPACE = ['root', 'fileStoreRoot'];

/** What the worker is sent of it. */
const SETTINGS: Readonly<Record<EngineOperation, readonly string[]>> = {
  'chain-summary': ['migrationsRoot'],
  'upgrade-workspace': [...WORKSPACE, 'backupFolder', 'chain', 'keepBackups', 'recoveryRecord'],
  'upgrade-database': ['root', 'backupPath', 'chain', 'recoveryRecord'],
  'complete-switch': [...WORKSPACE, 'allowAdvisoryLock'],
  'back-up': [...WORKSPACE, 'archivePath', 'recoveryRecord', 'account', 'allowAdvisoryLock'],
  restore: [...WORKSPACE, 'archivePath', 'chain', 'allowAdvisoryLock'],
  'check-archive': ['archivePath'],
  'estimate-backup': [...WORKSPACE, 'archivePath'],
};

/** The client wipes what it is given, so it gets copies of the keys that belong to the caller. */
function keysToSend({ keys }: Keyed, fileStorage?: Uint8Array) {
  // As with the backup key above, the file storage key is copied at this later moment, so the
  // caller may not wipe it before the operation is over.
  return async (): Promise<WorkKeys> => {
    const { database, backup } = await keys.readEngineKeys();
    // The name is left out rather than set to undefined, because the client refuses any key entry
    // that is not bytes.
    if (!fileStorage) return { database, backup };
    return { database, backup, fileStorage: Uint8Array.from(fileStorage) };
  };
}
