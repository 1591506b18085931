/*
 * Carries the application from its first checks through the engine, the vault and the workspace
 * update to the workspace start. What a run obtains is kept in the shared `made` record, so a
 * later run finds it and skips that work, while the checks before it are made again. Two outcomes
 * end a run early without an error: an unfinished removal and a vault that waits for the recovery
 * key, both already shown through the store. Other failures are thrown and reach startStopped,
 * which turns them into a state. `latest` holds the newest run, so that others can wait for its
 * end.
 */
import { randomBytes } from 'node:crypto';
import { SECRET_BYTES } from '../../../../shared/contracts/local-constants.ts';
import { singleFlight } from '../../../../shared/queues.ts';
import { resolveAccountSettings } from '../../account/account-settings.ts';
import { finishFirstRestore } from '../../backup/first-restore-swap.ts';
import { LAYOUT_PARTS } from '../../configuration/configuration.ts';
import { engineWorkerEntry } from '../../engine/engine-worker-client.ts';
import { buildChildEnvironment } from '../../programs/child-environment.ts';
import type { InstallationVault } from '../../vault/installation/open-vault.ts';
import { type ApplicationCore, codeOf, type WorkerEngine } from '../application-core.ts';
import type { DocumentsFlow } from '../documents-flow.ts';
import { OPERATION_FAILED, refusalOf, tellEnded } from '../operations/shown-operation.ts';
import type { RecoveryKeyFlow } from '../recovery-key-flow.ts';
import type { RemovalFlow } from '../removal/removal-flow.ts';
import { StartStopped, startStopped } from './start-stopped.ts';
import { openVault, vaultCanOpen } from './vault-opening.ts';
import type { WorkspaceStart } from './workspace-start.ts';
import { updateWorkspace } from './workspace-update.ts';

interface StartPorts {
  readonly documents: Pick<DocumentsFlow, 'load'>;
  readonly recoveryKey: Pick<RecoveryKeyFlow, 'showNew'>;
  readonly removal: Pick<RemovalFlow, 'unfinishedAtStart' | 'vaultOpened'>;
  readonly workspace: WorkspaceStart;
}

/**
 * Takes the application to a state that a window can show. What was done once stays done, so that
 * "Try again" repeats only what is missing; a start asked for while one runs joins it.
 */
export function createStart(core: ApplicationCore, ports: StartPorts) {
  const { documents, recoveryKey, removal, workspace } = ports;
  const { options, factories, folders, store, made, goOn, log } = core;
  let latest: Promise<void> = Promise.resolve();
  // Subscribed before the first run can change the state, so the moment when everything has
  // settled is not missed.
  tellSettled(core);

  async function run(): Promise<void> {
    goOn();
    store.startStepIs('preparing');
    store.set({ phase: 'starting', unavailable: null, lastError: null });
    // `false` overrules the table of retryable codes: another run in this process would meet the
    // same failed preparation. The lock check below leaves the choice to that table.
    if (!options.prepared) throw new StartStopped(codeOf(options.preparedError), false);
    if (!options.hasSingleInstanceLock()) throw new StartStopped('LOCAL_SECOND_COPY');
    // This question comes before the engine and the vault are opened. The run then returns
    // normally, and the phase stays at 'removal-unfinished' instead of turning into an error.
    if (removal.unfinishedAtStart()) {
      log('a removal of the workspace was begun and did not finish: the person is asked');
      const leftOpens = await vaultCanOpen(core);
      store.set({ phase: 'removal-unfinished', leftOpens, busy: false, lastError: null });
      return;
    }
    // Skipped once a vault is open, because its folder must not be exchanged beneath it on a
    // second try.
    if (!made.installation) await takeRestoredWorkspace(core);
    goOn();
    const proxy = await factories.proxyDecision(options.localSession);
    goOn();
    if (!proxy.direct) throw new StartStopped('LOCAL_PROXY_INTERCEPTS_ADDRESS');
    for (const part of LAYOUT_PARTS) requirePart(part, options.config.layout[part]);
    // `??=` assigns only after openEngine has succeeded. A failed load leaves the field empty, so
    // the next try loads the engine again.
    made.engine ??= await openEngine();
    goOn();
    made.settings ??= settings();
    if (!made.installation) store.startStepIs('vault');
    const vault = made.installation ?? (await openVault(core));
    // Null means that openVault has already put the 'recover-key' phase into the store. Throwing
    // here would replace that question with 'unavailable'.
    if (!vault) return;
    removal.vaultOpened();
    goOn();
    store.startStepIs('workspace');
    await afterVault(vault, made.engine);
  }

  async function afterVault(vault: InstallationVault, engine: WorkerEngine) {
    await documents.load();
    goOn();
    recoveryKey.showNew();
    for (const folder of [
      folders.engineRoot,
      folders.fileStorageRoot,
      folders.backendWorkingDirectory,
      folders.upgradeBackups,
      folders.account,
      folders.workingCopyRoot,
    ]) {
      await factories.makeFolder(folder);
    }
    // Programs that still run, as after a trouble with the key store, would keep the engine out.
    await made.workspace?.processes.stop();
    goOn();
    // The update has to end before workspace.start launches the programs, as it works on the same
    // engine folder and file storage.
    await updateWorkspace(core, engine, vault);
    goOn();
    // One secret serves the session policy and the programs alike, so a retry must reuse it. It is
    // recorded only after the policy was applied: if that call throws, the next try makes a new
    // secret and applies the policy again.
    if (!made.requestSecret) {
      const requestSecret = randomBytes(SECRET_BYTES);
      const { localSession, defaultSession } = options;
      const { pin } = vault.certificate;
      factories.applySessionPolicy(localSession, { pin, requestSecret }, { defaultSession });
      made.requestSecret = requestSecret;
    }
    await workspace.start(vault, made.requestSecret);
  }

  async function openEngine() {
    const { engineModule } = options.config.layout;
    const entry = engineWorkerEntry(engineModule, options.platform);
    requirePart('engineWorker', entry);
    // Node gives this code also when a module imported by the engine module cannot be found, so
    // the logged part name covers both cases. `missing` throws, hence `throw error` is reached
    // only for other failures.
    const engine = await options.loadEngine(engineModule).catch(error => {
      if (codeOf(error) === 'ERR_MODULE_NOT_FOUND') missing('engineModule');
      throw error;
    });
    return factories.workerEngine(engine, {
      launcher: options.baseLauncher,
      entry,
      environment: buildChildEnvironment(options.parentEnvironment, options.platform),
      log,
    });
  }

  // Any failure to read the account settings becomes one configuration code; the original error is
  // not passed on.
  function settings() {
    try {
      const { account, allowLoopbackHttp } = options.config;
      return resolveAccountSettings(account, { allowLoopbackHttp });
    } catch {
      throw new StartStopped('LOCAL_APP_CONFIG_INVALID');
    }
  }

  function requirePart(name: string, path: string) {
    if (!factories.exists(path)) missing(name);
  }

  // The name goes to the log alone, the thrown error carries just the code. The return type
  // `never` tells the compiler that nothing after a call runs.
  function missing(name: string): never {
    log(`a part of the application is missing: ${name}`);
    throw new StartStopped('LOCAL_APP_PART_MISSING');
  }

  // The catch sits inside the shared flight, so a failure is turned into a state once, however
  // many callers joined.
  const startOnce = singleFlight(() => run().catch(error => startStopped(core, error)));
  function start() {
    latest = startOnce();
    return latest;
  }

  return Object.freeze({
    start,
    /** "Try again": the programs alone where they failed, else the whole start. */
    async retry() {
      // A failed supervisor is looked at first: with a workspace made, restarting its programs is
      // enough. With phase 'unavailable', or an unavailable access, the whole start runs again. In
      // other states the call does nothing.
      const { phase, supervisor, access } = store.current();
      if (supervisor?.phase === 'failed' && made.workspace) {
        await workspace.restart(made.workspace).catch(error => startStopped(core, error));
      } else if (phase === 'unavailable' || access?.state === 'unavailable') {
        await start();
      }
    },
    /** The end of the latest start. */
    ended: () => latest,
  });
}

/** A backup that was restored in place of this workspace comes before anything that opens it. */
async function takeRestoredWorkspace(core: ApplicationCore): Promise<void> {
  const { folders, log } = core;
  try {
    // A falsy answer lets the start go on silently. Otherwise the person is told of a failed
    // restore, and the start still continues with the workspace that is there.
    if (!(await finishFirstRestore(folders.local))) return;
    log('an interrupted restore on this new computer came to nothing');
    await tellEnded(core, refusalOf('restore', OPERATION_FAILED.restore));
  } catch (error) {
    log(`a restored workspace could not take its place yet: ${codeOf(error)}`);
    // Marked retryable whatever the table says. The start must not go on, since it would open the
    // workspace whose place the restored one is to take.
    throw new StartStopped('LOCAL_RESTORE_UNFINISHED', true);
  }
}

/** Tells once in a run that its start has reached the workspace. */
function tellSettled({ store, options, log }: ApplicationCore) {
  // Three things must hold together: the workspace phase, running programs, and an access that is
  // past 'starting' and not 'unavailable'. A state that lacks one of them is passed over and the
  // next change is awaited.
  const stop = store.onState(({ phase, supervisor, access }) => {
    if (phase !== 'workspace' || supervisor?.phase !== 'running') return;
    if (!access || access.state === 'starting' || access.state === 'unavailable') return;
    // Unsubscribing comes first, so that a state change caused by the following calls cannot
    // report the start a second time.
    stop();
    store.firstStartIsOver();
    try {
      options.startInfo?.onSettled?.();
    } catch {
      log('the start settled; its record could not be told');
    }
  });
}
