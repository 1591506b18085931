/*
 * Brings the application up in a fixed order: checks, engine, settings, vault, then the workspace
 * and its programs. Each stage needs what the earlier ones left in `made`, which outlives a single
 * run; a slot that is filled already is used again, while checks, folders and the workspace update
 * are gone through each time. Trouble leaves `run` as an exception, and the one catch at the end
 * hands it to `startStopped`.
 */
import { singleFlight } from '../../../../shared/queues.ts';
import { resolveAccountSettings } from '../../account/account-settings.ts';
import { LAYOUT_PARTS } from '../../configuration/configuration.ts';
import { engineWorkerEntry } from '../../engine/worker-launch.ts';
import { buildChildEnvironment } from '../../programs/child-environment.ts';
import type { InstallationVault } from '../../vault/installation/installation-vault.ts';
import {
  type ApplicationCore,
  codeOf,
  type WorkerEngine,
  type Workspace,
} from '../application-core.ts';
import type { DocumentsFlow } from '../documents-flow.ts';
import type { RecoveryKeyCard } from '../recovery-key-card.ts';
import type { RemovalFlow } from '../removal/removal-flow.ts';
import { StartStopped, startStopped } from './start-stopped.ts';
import { openVault } from './vault-opening.ts';
import { updateWorkspace } from './workspace-update.ts';

export interface StartPorts {
  readonly core: ApplicationCore;
  readonly documents: DocumentsFlow;
  readonly recoveryKey: RecoveryKeyCard;
  readonly removal: RemovalFlow;
  /** Makes the components that live with the vault, once. */
  readonly makeWorkspace: (vault: InstallationVault, requestSecret: Uint8Array) => Workspace;
  /** Starts the programs and, when they run, what needs them. */
  readonly startWorkspace: (workspace: Workspace) => Promise<void>;
}

/**
 * Takes the application to a state that a window can show. What was done once stays done, so that
 * "Try again" repeats only what is missing; a start asked for while one runs joins it.
 */
export function createStart(ports: StartPorts): () => Promise<void> {
  const { core, documents, recoveryKey, removal } = ports;
  const { options, factories, folders, store, made, goOn, log } = core;

  async function run(): Promise<void> {
    goOn();
    store.startStepIs('preparing');
    store.set({ phase: 'starting', unavailable: null, lastError: null });
    if (!options.prepared) throw new StartStopped(codeOf(options.preparedError), false);
    if (!options.hasSingleInstanceLock()) throw new StartStopped('LOCAL_SECOND_COPY');
    // This ends the run by a plain return, not by an exception, so `startStopped` is not called
    // and the phase set here stays. It stands before the engine and the vault, so neither is
    // opened beside an unfinished removal.
    if (removal.unfinishedAtStart()) {
      log('a removal of the workspace was begun and did not finish: the person is asked');
      store.set({ phase: 'removal-unfinished', busy: false, lastError: null });
      return;
    }
    const proxy = await factories.proxyDecision(options.localSession);
    goOn();
    if (!proxy.direct) throw new StartStopped('LOCAL_PROXY_INTERCEPTS_ADDRESS');
    for (const part of LAYOUT_PARTS) requirePart(part, options.config.layout[part]);
    // The slot is filled only when `openEngine` succeeds; after a failure it stays empty and the
    // next run tries again.
    made.engine ??= await openEngine();
    goOn();
    made.settings ??= settings();
    if (!made.installation) store.startStepIs('vault');
    // A null from `openVault` ends the run quietly: nothing is thrown, and no later stage runs.
    const vault = made.installation ?? (await openVault(core));
    if (!vault) return;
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
    await updateWorkspace(core, engine, vault);
    goOn();
    // The secret is kept only after the session policy was applied with it. If that throws, the
    // slot stays empty and the next run draws a new secret; once kept, the same one goes to the
    // policy and to `makeWorkspace`, and they must not differ.
    if (!made.requestSecret) {
      const requestSecret = factories.randomSecret();
      const { localSession, defaultSession } = options;
      const { pin } = vault.certificate;
      factories.applySessionPolicy(localSession, { pin, requestSecret }, { defaultSession });
      made.requestSecret = requestSecret;
    }
    // The workspace is made once, but its programs are started in every run that gets here, since
    // they were stopped above.
    made.workspace ??= ports.makeWorkspace(vault, made.requestSecret);
    await ports.startWorkspace(made.workspace);
  }

  async function openEngine() {
    const { engineModule } = options.config.layout;
    const entry = engineWorkerEntry(engineModule, options.platform);
    requirePart('engineWorker', entry);
    const engine = await options.loadEngine(engineModule).catch(error => {
      // `missing` throws, so this code becomes `LOCAL_APP_PART_MISSING`; other errors go on
      // unchanged. Node also gives it when the module is there but something it imports is not.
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

  function missing(name: string): never {
    log(`a part of the application is missing: ${name}`);
    throw new StartStopped('LOCAL_APP_PART_MISSING');
  }

  // The catch sits inside the single flight, so a failure is handled once, however many callers
  // joined the run.
  return singleFlight(async () => {
    try {
      await run();
    } catch (error) {
      startStopped(core, error);
    }
  });
}
