/*
 * Describes the three local programs as data for their supervisor: what to launch, how long to
 * wait, when to restart and what to send at the start. The peers form a chain, from engine to
 * backend to pages, so each program is given the address of the one before it. Paths are checked
 * when a definition is made, while keys are derived only when a start payload is asked for. The
 * engine and the backend receive different keys, and the pages receive none.
 */
import { recordOf } from '../../../shared/record-of.ts';
import { wipe } from '../../../shared/secret-bytes.ts';
import { text, WITHOUT_CONTROLS } from '../../../shared/strict-read.ts';
import { pathRules } from '../../utils/path-rules.ts';
import { deriveLocalKey, type KeyPurpose } from '../vault/purpose-keys.ts';
import type { ChildDefinition } from './child-definition.ts';
import { buildChildEnvironment } from './child-environment.ts';

const LOCAL_ENGINE_CHILD = 'engine';
export const LOCAL_BACKEND_CHILD = 'backend';
const LOCAL_PAGES_CHILD = 'pages';

const LOCAL_WORKSPACE_SLUG = 'local';

/**
 * In milliseconds: the engine has 10 minutes to become ready and the backend 5, and a stop leaves
 * them 60 and 25 seconds.
 */
const LOCAL_CHILD_TIMING = Object.freeze({
  engineReadyTimeoutMs: 600_000,
  backendReadyTimeoutMs: 300_000,
  engineStopGraceMs: 60_000,
  backendStopGraceMs: 25_000,
});

const LOCAL_PAGES_TIMING = Object.freeze({
  readyTimeoutMs: 120_000,
  stopGraceMs: 10_000,
});

const KILL_GRACE_MS = 5_000;

const RESTART = Object.freeze({
  maxLaunches: 3,
  windowMs: 600_000,
  initialBackoffMs: 1_000,
  maxBackoffMs: 15_000,
});

/**
 * The engine answers on the thread that runs its statements, so a long one delays its answers:
 * these misses outlast the 300 s after which the engine itself ends a statement.
 */
const ENGINE_HEALTH = Object.freeze({ intervalMs: 15_000, timeoutMs: 15_000, maxMisses: 22 });
/**
 * Three misses at 5 s intervals come to about 15 s, against 22 × 15 s = 330 s for the engine.
 */
const HEALTH = Object.freeze({ intervalMs: 5_000, timeoutMs: 5_000, maxMisses: 3 });

/** With what a new workspace begins. */
export type WorkspaceLocale = Readonly<{
  language: string;
  timezone: string;
  currency: string;
  country: string;
  displayName: string;
}>;

type Surroundings = Readonly<{
  parentEnvironment: Readonly<Record<string, string | undefined>>;
  platform: NodeJS.Platform;
}>;

interface LocalChildOptions extends Surroundings {
  /** Kept as long as the definitions are. */
  readonly installationKey: Uint8Array;
  readonly paths: Readonly<{
    engineEntry: string;
    backendEntry: string;
    engineRoot: string;
    templateDir: string;
    fileStorageRoot: string;
    backendWorkingDirectory: string;
    workingCopyRoot: string;
  }>;
  readonly locale: WorkspaceLocale;
  readonly timing?: Partial<Record<keyof typeof LOCAL_CHILD_TIMING, number>> | undefined;
}

/** The engine and the backend, in the order in which they start. */
export function localChildDefinitions({
  installationKey,
  paths,
  locale,
  parentEnvironment,
  platform,
  timing,
}: LocalChildOptions): readonly [engine: ChildDefinition, backend: ChildDefinition] {
  // Comes first, so that a bad path throws before any key is derived.
  requireAbsolutePaths(paths, platform);
  // An unusable installation key fails here, before any program is started.
  wipe(deriveLocalKey(installationKey, 'database'));
  // Given times replace the defaults one by one: a timing with engineStopGraceMs alone leaves the
  // other three as they are.
  const waits = { ...LOCAL_CHILD_TIMING, ...timing };
  // Built once and shared by both definitions, so a relaunch gets the same variables even if the
  // parent's have changed since.
  const env = buildChildEnvironment(parentEnvironment, platform);
  // Derives the keys anew at every call. The receiver wipes them after sending, so a kept copy
  // would be useless at the next launch; this is also why the installation key must outlive the
  // definitions.
  const keysFor = (...purposes: readonly KeyPurpose[]) =>
    recordOf(purposes, purpose => deriveLocalKey(installationKey, purpose));

  const engine: ChildDefinition = {
    name: LOCAL_ENGINE_CHILD,
    frontUpstream: false,
    peers: [],
    launch: { entry: paths.engineEntry, args: [], env },
    readyTimeoutMs: waits.engineReadyTimeoutMs,
    stopGraceMs: waits.engineStopGraceMs,
    killGraceMs: KILL_GRACE_MS,
    restart: RESTART,
    health: ENGINE_HEALTH,
    startPayload: () => ({
      secrets: keysFor('database', 'backup'),
      settings: { root: paths.engineRoot, templateDir: paths.templateDir },
    }),
  };
  const backend: ChildDefinition = {
    name: LOCAL_BACKEND_CHILD,
    peers: [LOCAL_ENGINE_CHILD],
    launch: { entry: paths.backendEntry, args: [], env, cwd: paths.backendWorkingDirectory },
    readyTimeoutMs: waits.backendReadyTimeoutMs,
    stopGraceMs: waits.backendStopGraceMs,
    killGraceMs: KILL_GRACE_MS,
    restart: RESTART,
    health: HEALTH,
    // Four purposes of its own: the backend is handed neither the database key nor the backup key,
    // which go to the engine alone.
    startPayload: () => ({
      secrets: keysFor(
        'fileStorage',
        'sessionSigning',
        'fieldEncryption',
        'internalSessionSigning',
      ),
      settings: {
        fileStorageRoot: paths.fileStorageRoot,
        workingCopyRoot: paths.workingCopyRoot,
        workspace: LOCAL_WORKSPACE_SLUG,
        ...locale,
      },
    }),
  };
  // The order is part of the result: the backend names the engine as its peer, so the engine has
  // to be defined before it.
  return Object.freeze([Object.freeze(engine), Object.freeze(backend)]);
}

interface LocalPageServerOptions extends Surroundings {
  readonly paths: Readonly<{ pageServerEntry: string; pagesAppDirectory: string }>;
  readonly timing?: Partial<Record<keyof typeof LOCAL_PAGES_TIMING, number>> | undefined;
}

/**
 * Made apart from the other two, since it needs no installation key, but under the same path
 * checks and the same restart and health rules as the backend.
 */
export function localPageServerDefinition({
  paths,
  parentEnvironment,
  platform,
  timing,
}: LocalPageServerOptions): ChildDefinition {
  requireAbsolutePaths(paths, platform);
  const waits = { ...LOCAL_PAGES_TIMING, ...timing };
  return Object.freeze({
    name: LOCAL_PAGES_CHILD,
    peers: [LOCAL_BACKEND_CHILD],
    launch: {
      entry: paths.pageServerEntry,
      args: [],
      env: buildChildEnvironment(parentEnvironment, platform),
      // The pages may lie in a packed archive, where no process can start: this folder is real.
      cwd: pathRules(platform).dirname(paths.pageServerEntry),
    },
    readyTimeoutMs: waits.readyTimeoutMs,
    stopGraceMs: waits.stopGraceMs,
    killGraceMs: KILL_GRACE_MS,
    restart: RESTART,
    health: HEALTH,
    // No secrets member at all: the page server learns only the folder of its application.
    startPayload: () => ({ settings: { appDirectory: paths.pagesAppDirectory } }),
  });
}

/**
 * Any length will do, but a control character such as a line break is refused.
 */
const isLine = text(Number.POSITIVE_INFINITY, { pattern: WITHOUT_CONTROLS });

/**
 * Throws at the first path that fails and names its member, not the path itself. An empty path is
 * not absolute and fails too.
 */
function requireAbsolutePaths(paths: Readonly<Record<string, string>>, platform: NodeJS.Platform) {
  // The rules follow the platform that was passed in, which need not be the one this code runs on.
  const { isAbsolute } = pathRules(platform);
  for (const [member, path] of Object.entries(paths)) {
    if (!isLine(path) || !isAbsolute(path)) {
      throw new Error(`The local process path ${member} must be an absolute path.`);
    }
  }
}
