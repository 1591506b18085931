/*
 * Runs `createLocalApplication` over in-memory fakes and checks in which order the vault, the
 * update, the programs and the access come up, what the state says when one of them refuses, and
 * what a retry repeats. `make` builds the fakes, and a test bends them through the mocks or the
 * mutable `world`. The fakes share one array, `seen`, so an order of steps is compared as a plain
 * list. `world.options` is read once, in `build`, so it has to be set before that call;
 * `world.programs` and `world.access` are read later, whenever the application asks.
 */
import { describe, expect, it, vi } from 'vitest';
import type { LocalWorkspaceAccess } from '../../../../src/main/local/access/workspace-access.ts';
import type { ApplicationFactories } from '../../../../src/main/local/application/application-factories.ts';
import type { ApplicationOptions } from '../../../../src/main/local/application/application-options.ts';
import { createLocalApplication } from '../../../../src/main/local/application/local-application.ts';
import type { LocalWorkspaceBackups } from '../../../../src/main/local/backup/workspace-backup.ts';
import type { EngineFacade } from '../../../../src/main/local/engine/engine-facade.ts';
import { engineWorkerEntry } from '../../../../src/main/local/engine/engine-worker-client.ts';
import type { Part } from '../../../../src/main/local/parts/part.ts';
import type { LocalSupervisor } from '../../../../src/main/local/programs/supervisor/local-supervisor.ts';
import type { SupervisorPhase } from '../../../../src/main/local/programs/supervisor/supervisor-state.ts';
import type { InstallationVault } from '../../../../src/main/local/vault/installation/open-vault.ts';
import { LocalShellError } from '../../../../src/main/local/vault/shell-error.ts';
import { accessSnapshot } from '../../../support/application-state.ts';
import { SHIPPED_LAYOUT } from '../../../support/shipped.ts';
import { PIN, rig } from '../access/rig.ts';
import { applicationOptions } from './application-options.ts';

/**
 * The code doubles as the message, and `more` adds further fields to the error, such as the
 * `space` that `noSpace` needs.
 */
const failure = (code: string, more = {}) => Object.assign(new Error(code), { code, ...more });
/**
 * Gives a function, not a promise, so the rejection comes into being only when the application
 * calls the fake, and no unhandled rejection precedes it.
 */
const rejects = (error: unknown) => async () => {
  throw error;
};

/** The application over fakes that all do what they should. */
function make() {
  // The fakes hold on to this very array. A test that wants to forget the start must empty it in
  // place, with `seen.length = 0` or `splice`, and not replace it.
  const seen: string[] = [];
  // Writes the name down at the moment of the call and then answers. A mock that is given another
  // implementation writes nothing, which is why a failed update is absent from the expected lists.
  const noted =
    <T>(name: string, answer: T) =>
    async () => {
      seen.push(name);
      return answer;
    };
  // The knobs a test may turn after `make`. The fakes look at these fields when they are called,
  // so a change between a start and a retry takes effect.
  const world = {
    options: {} as Partial<ApplicationOptions>,
    /** What the programs come to at each of their starts. */
    programs: 'running' as SupervisorPhase,
    access: accessSnapshot({ state: 'locked' }),
    /** Lets the programs that run now fail for good. */
    breakPrograms: () => {},
    /** Ends a backup under way. */
    backupDone: () => {},
  };

  const engine = {
    inspectLocalWorkspace: () => ({ database: true, switchPending: false, fileStore: true }),
    localDatabaseExists: () => true,
    loadRepositoryMigrationChain: vi.fn(async () => ({ summary: {} })),
    upgradeLocalWorkspace: vi.fn(noted('update', { upgraded: false })),
  };
  const vault = {
    installationKey: new Uint8Array(32).fill(1),
    certificate: {},
    status: () => ({ recovery: 'confirmed' }),
    takeNewRecoveryKey: () => null,
    recoveryRecordBytes: () => null,
    // The entry that proves the vault was disposed of, and after what.
    dispose: () => seen.push('wipe'),
  } as unknown as InstallationVault;
  const access = {
    start: async () => {
      seen.push('access');
      return { ok: true, snapshot: world.access } as const;
    },
    stop: async () => {},
    // Reads `world.access` anew at each call, so the snapshot and the answer of `start` agree.
    snapshot: () => world.access,
    unlockedEpoch: () => null,
    onLockStarted: () => () => {},
  } as unknown as LocalWorkspaceAccess;

  // Checked with `satisfies` and not annotated, so the mocks keep their own type and tests can
  // still call `mockImplementation` on them.
  const factories = {
    exists: vi.fn((_: string) => true),
    proxyDecision: vi.fn(async () => ({ direct: true, decision: 'DIRECT' })),
    applySessionPolicy: () => {},
    // Each call hands out the same `engine`, so a refusal arranged before the start also holds for
    // a worker that is made later.
    workerEngine: () => ({
      engine: engine as unknown as EngineFacade,
      release: () => {},
      stop: () => {},
    }),
    openVault: vi.fn(noted('vault', vault)),
    inspectVault: vi.fn(async () => ({ recovery: 'none' }) as never),
    documentsStore: { read: async () => null, write: async () => {}, removeStale: async () => {} },
    makeFolder: async () => {},
    finishRestore: vi.fn(async () => ({
      finished: false,
      abandoned: false,
      previousStoreKept: false,
    })),
    // A supervisor reduced to its phase: each change is logged and reported through `onState`, as
    // the application learns of it that way too when nobody called `start` or `stop`.
    createSupervisor({ onState }) {
      let phase: SupervisorPhase = 'idle';
      const become = (next: SupervisorPhase) => {
        phase = next;
        seen.push(`programs ${phase}`);
        const broken = { child: 'engine', reason: 'never-ready', launches: 5 } as const;
        // The failure is present only in the phase `failed`; in the others the spread of `false`
        // adds no field.
        onState?.({ phase, children: [], ...(phase === 'failed' && { failure: broken }) });
      };
      // Does nothing until the application has created its supervisor, so a test calls it after
      // the start and through `world`, not through a copy taken earlier.
      world.breakPrograms = () => become('failed');
      return {
        state: () => ({ phase, children: [] }),
        async start() {
          // The outcome is chosen per call: `failed` at the first start and `running` at the
          // retry, if the test changes `world.programs` in between.
          become(world.programs);
          return phase;
        },
        async stop() {
          // A second stop leaves no second entry. The test of the shutdown during a backup counts
          // on this, since both of them stop the programs.
          if (phase !== 'stopped') become('stopped');
        },
      } as unknown as LocalSupervisor;
    },
    createAccess: vi.fn<ApplicationFactories['createAccess']>(() => access),
    // A backup that stops the programs, waits until the test lets it go on, and starts them again.
    // Both calls go through the `processes` the application passed in, so the application can
    // refuse the second one.
    createBackups: ({ processes }) =>
      ({
        async backUp() {
          await processes.stop();
          await new Promise<void>(resolve => {
            world.backupDone = resolve;
          });
          await processes.start();
          return { ok: true } as never;
        },
      }) as unknown as LocalWorkspaceBackups,
  } satisfies Partial<ApplicationFactories>;

  function build() {
    // The options of the test are spread last and therefore win over the harmless `loadEngine`,
    // which is how a row can make the loading fail.
    const options = applicationOptions({ loadEngine: async () => ({}) as never, ...world.options });
    return createLocalApplication({
      ...options,
      factories: { ...options.factories, ...factories },
    });
  }
  return { seen, world, engine, factories, build };
}
type Fakes = ReturnType<typeof make>;

/**
 * Short by 1024 bytes: 2048 needed, 1024 there.
 */
const volume = { neededBytes: 2048, availableBytes: 1024 };
const noSpace = (volumes: readonly object[]) => (fakes: Fakes) =>
  fakes.engine.upgradeLocalWorkspace.mockImplementation(
    rejects(failure('LOCAL_ENGINE_NO_SPACE', { space: { volumes } })),
  );
/**
 * Replaces the options as a whole. A second `given` in the same test would drop those of the
 * first.
 */
const given = (options: Partial<ApplicationOptions>) => (fakes: Fakes) => {
  fakes.world.options = options;
};
/**
 * Compares the whole path, so a row must name exactly the path that the application looks for.
 */
const missing = (lost: string) => (fakes: Fakes) =>
  fakes.factories.exists.mockImplementation(path => path !== lost);
/**
 * Sets two answers that belong together: why the vault did not open, and what is known of its
 * recovery key. A damaged key with `unconfirmed` leads to the card for the recovery key, while a
 * missing key with `none` ends as unavailable.
 */
const vaultRefuses =
  (code: ConstructorParameters<typeof LocalShellError>[0], recovery = 'none') =>
  ({ factories }: Fakes) => {
    factories.openVault.mockImplementation(rejects(new LocalShellError(code)));
    factories.inspectVault.mockResolvedValue({ recovery } as never);
  };

it.each([
  [{ finished: true }, { kind: 'restore', ok: true, code: null }],
  [{ abandoned: true }, { kind: 'restore', ok: false, code: 'LOCAL_RESTORE_UNDONE' }],
  [{ brokeOff: true as const }, { kind: 'restore', ok: false, code: 'LOCAL_RESTORE_FAILED' }],
])('the start after a restore was interrupted says how it ended: %o', async (end, result) => {
  const fakes = make();
  // The answer when no restore was pending; each row turns on one outcome over it.
  const none = { finished: false, abandoned: false, previousStoreKept: false };
  fakes.factories.finishRestore.mockResolvedValue({ ...none, ...end });
  const application = fakes.build();
  await application.start();
  expect(application.current().result).toEqual(result);
});

describe('a start that cannot go on', () => {
  // Each row holds a name, what to bend, the code shown and whether trying again is offered. Some
  // codes pass through unchanged, such as `ERR_DLOPEN_FAILED`, and others are translated:
  // `LOCAL_ENGINE_WORKER_ENDED` becomes `LOCAL_APP_START_FAILED` during a restore and
  // `LOCAL_ENGINE_UPGRADE_FAILED` before the update.
  it.each<[string, (fakes: Fakes) => void, string, boolean]>([
    [
      'no front',
      given({ prepared: null, preparedError: failure('LOCAL_FRONT_NOT_LOOPBACK') }),
      'LOCAL_FRONT_NOT_LOOPBACK',
      false,
    ],
    ['no front for no known reason', given({ prepared: null }), 'LOCAL_APP_START_FAILED', false],
    ['a second copy', given({ hasSingleInstanceLock: () => false }), 'LOCAL_SECOND_COPY', false],
    [
      'a proxy before the private host',
      ({ factories }) =>
        factories.proxyDecision.mockResolvedValue({ direct: false, decision: 'PROXY p:1' }),
      'LOCAL_PROXY_INTERCEPTS_ADDRESS',
      true,
    ],
    ['a program missing', missing(SHIPPED_LAYOUT.backendEntry), 'LOCAL_APP_PART_MISSING', false],
    [
      'the worker missing',
      missing(engineWorkerEntry(SHIPPED_LAYOUT.engineModule, process.platform)),
      'LOCAL_APP_PART_MISSING',
      false,
    ],
    [
      'a module missing that the engine needs',
      given({ loadEngine: rejects(failure('ERR_MODULE_NOT_FOUND')) }),
      'LOCAL_APP_PART_MISSING',
      false,
    ],
    [
      'an engine that breaks while it loads',
      given({ loadEngine: rejects(failure('ERR_DLOPEN_FAILED')) }),
      'ERR_DLOPEN_FAILED',
      false,
    ],
    [
      'an account service without an address',
      given({ config: { ...applicationOptions().config, account: { serviceOrigin: 'x' } } }),
      'LOCAL_APP_CONFIG_INVALID',
      false,
    ],
    [
      'no key store',
      vaultRefuses('LOCAL_KEYSTORE_UNAVAILABLE', 'confirmed'),
      'LOCAL_KEYSTORE_UNAVAILABLE',
      true,
    ],
    ['a key lost for good', vaultRefuses('LOCAL_KEY_MISSING'), 'LOCAL_KEY_MISSING', false],
    [
      'a worker that ends while it finishes a restore',
      ({ factories }) =>
        factories.finishRestore.mockImplementation(rejects(failure('LOCAL_ENGINE_WORKER_ENDED'))),
      'LOCAL_APP_START_FAILED',
      true,
    ],
    [
      'a worker that ends before the update',
      ({ engine }) =>
        engine.loadRepositoryMigrationChain.mockImplementation(
          rejects(failure('LOCAL_ENGINE_WORKER_ENDED')),
        ),
      'LOCAL_ENGINE_UPGRADE_FAILED',
      true,
    ],
    [
      'a workspace in use',
      ({ engine }) =>
        engine.upgradeLocalWorkspace.mockImplementation(rejects(failure('LOCAL_ENGINE_LOCKED'))),
      'LOCAL_ENGINE_LOCKED',
      true,
    ],
    ['more volumes than can be', noSpace(Array(17).fill(volume)), 'LOCAL_ENGINE_NO_SPACE', false],
  ])('says so: %s', async (_, arrange, code, retryable) => {
    const fakes = make();
    arrange(fakes);
    const application = fakes.build();
    // Resolves although the start failed: the failure is told through the state, not by a
    // rejection.
    await application.start();
    expect(application.current()).toMatchObject({ phase: 'unavailable', busy: false });
    // Compares the whole object, so the row with 17 volumes also proves that its list is left out
    // and only the code remains.
    expect(application.current().unavailable).toEqual({ code, part: null, retryable });
  });

  it('says how much room is missing', async () => {
    const fakes = make();
    given({ platform: 'win32' })(fakes);
    noSpace([volume])(fakes);
    const application = fakes.build();
    await application.start();
    // With `win32` the unit is 1024 bytes, so the volume reads as two units needed and one
    // available.
    expect(application.current().unavailable).toMatchObject({
      code: 'LOCAL_ENGINE_NO_SPACE',
      space: { volumes: [volume], unitBytes: 1024 },
    });
  });

  it('asks for the recovery key where it can still help', async () => {
    const fakes = make();
    vaultRefuses('LOCAL_KEY_DAMAGED', 'unconfirmed')(fakes);
    const application = fakes.build();
    await application.start();
    // The code stands in `lastError` here, as the phase is a card that asks for something and not
    // `unavailable`.
    expect(application.current()).toMatchObject({
      phase: 'recover-key',
      lastError: { code: 'LOCAL_KEY_DAMAGED' },
    });
  });
});

describe('"Try again"', () => {
  it('repeats only what is missing', async () => {
    const { engine, seen, build } = make();
    // Refuses once, after which the mock falls back to the noted answer, so the `update` in the
    // list is the one of the retry.
    engine.upgradeLocalWorkspace.mockImplementationOnce(rejects(failure('LOCAL_ENGINE_LOCKED')));
    const application = build();
    await application.start();
    // Two calls at the same time must come to one attempt, or `update` and what follows would
    // stand in the list twice.
    await Promise.all([application.retry(), application.retry()]);
    expect(seen).toEqual(['vault', 'update', 'programs running', 'access']);
  });

  it('starts failed programs alone, and what never stood over them', async () => {
    const { world, seen, build } = make();
    const application = build();
    world.programs = 'failed';
    await application.start();
    world.programs = 'running';
    await application.retry();
    // `splice(0)` returns the entries and empties the array. Failed programs are stopped before
    // they start again, and the access comes last because it had never started.
    expect(seen.splice(0)).toEqual([
      'vault',
      'update',
      'programs failed',
      'programs stopped',
      'programs running',
      'access',
    ]);
  });

  it('leaves what stands over programs that ran before', async () => {
    const { world, seen, build } = make();
    const application = build();
    await application.start();
    world.breakPrograms();
    seen.length = 0;
    await application.retry();
    // No `access` in the list: it was up before the programs broke, and a restart of them leaves
    // it alone.
    expect(seen).toEqual(['programs stopped', 'programs running']);
  });

  it('takes the workspace from running programs before it looks at it anew', async () => {
    const { world, seen, build } = make();
    // The programs run while the access is unavailable, so the retry has to stop them before the
    // update may touch the workspace. The vault stays open and is not in the list.
    world.access = accessSnapshot({ state: 'unavailable', unavailableCode: 'LOCAL_ACCESS_FAILED' });
    const application = build();
    await application.start();
    seen.length = 0;
    await application.retry();
    expect(seen).toEqual(['programs stopped', 'update', 'programs running', 'access']);
  });
});

it('starts no programs after the stop, whoever stopped them for a while', async () => {
  const { world, seen, build } = make();
  world.access = accessSnapshot({ state: 'unlocked' });
  const application = build();
  await application.start();
  seen.length = 0;
  const saved = application.backUp('/backup');
  // Waits until the backup has taken the programs down, so the shutdown falls into the middle of
  // it.
  await expect.poll(() => seen).toEqual(['programs stopped']);
  await application.shutdown();
  // Only now does the backup go on and ask for the programs again, after the shutdown is complete.
  // A `programs running` behind `wipe` would mean that they started over a disposed vault.
  world.backupDone();
  await saved;
  expect(seen).toEqual(['programs stopped', 'wipe']);
});

it('a part hears each change of the lock once', async () => {
  const fakes = make();
  const heard: string[] = [];
  const part: Part = {
    name: 'part',
    // `void` drops what the subscription returns, so `start` gives nothing back to the
    // application.
    start: ({ onAccessChange }) => void onAccessChange(({ state }) => heard.push(state)),
  };
  given({ partFactories: [() => part] })(fakes);
  // Puts the access of the rig in place of the fake, joined to the application's own `onChange`,
  // so that a real unlock and lock run through to the part.
  fakes.factories.createAccess.mockImplementation(({ onChange }) => rig({ onChange }).access);
  const application = fakes.build();
  await application.start();
  await application.unlock(PIN);
  await application.lockNow();
  // The locked state at the start is no change and is not reported.
  expect(heard).toEqual(['unlocked', 'locked']);
});
