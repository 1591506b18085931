import { safely } from '../../../../shared/guarded.ts';
import { logFrontCounters } from '../../front/local-front-counters.ts';
import { makeParts, partFolders, wrapLauncherWithParts } from '../../parts/make-parts.ts';
import type { Part, PartSetup } from '../../parts/part.ts';
import { partKeyHandout } from '../../parts/part-keys.ts';
import { localProviderOffers } from '../../parts/provider-offers.ts';
import {
  localChildDefinitions,
  localPageServerDefinition,
  type WorkspaceLocale,
} from '../../programs/child-definitions.ts';
import { restartableWorkspaceProcesses } from '../../programs/supervisor/restartable-processes.ts';
import type { SupervisorState } from '../../programs/supervisor/supervisor-state.ts';
import type { InstallationVault } from '../../vault/installation/installation-vault.ts';
import { type ApplicationCore, type Workspace, workspaceOpen } from '../application-core.ts';
import { accountLogLine } from '../application-factories.ts';
import type { MailboxOffer } from '../mailbox-offer.ts';
import type { SignInFlowActions } from '../sign-in/sign-in-flow.ts';
import { scrubbedByParts } from './running-parts.ts';

export interface WorkspaceMaking {
  readonly vault: InstallationVault;
  readonly requestSecret: Uint8Array;
  readonly signIn: Pick<SignInFlowActions, 'listen'>;
  readonly onSupervisorState: (state: SupervisorState) => void;
}

/** Makes, in this order, what lives with the open vault; nothing of it runs yet. */
export function makeWorkspace(core: ApplicationCore, making: WorkspaceMaking): Workspace {
  const { options, factories, made, clock, log } = core;
  const front = options.prepared?.front;
  if (!front || !made.engine || !made.settings) throw new Error('The start has not come this far.');
  const { engine } = made.engine;
  const { vault } = making;

  const offers = localProviderOffers(options.platform).mail;
  const mailbox = factories.createMailboxOffer({
    providerOffered: provider => offers[provider].offered,
    currentAccountId: () => client.current()?.accountId ?? null,
    canStart: () => workspaceOpen(core),
  });
  const client = factories.createAccountClient({
    settings: made.settings,
    directory: core.folders.account,
    installationId: vault.installationId,
    keyStore: options.keyStore,
    openExternal: options.openExternal,
    appVersion: options.appVersion,
    platform: options.platform,
    network: options.network,
    power: options.power,
    log: event => log(accountLogLine(event)),
    onDoorSignedIn: fact => {
      const firstSignIn = made.access?.snapshot().state === 'first-run';
      mailbox.noteSignIn({ ...fact, firstSignIn });
    },
  });
  const unlisten = [making.signIn.listen(client), client.onChange(mailbox.noteAccountChanged)];

  const channel = factories.createChannel();
  const parts = partsOf(core, vault, mailbox);
  const launcher = wrapLauncherWithParts(channel.wrap(options.baseLauncher), parts);
  const counters = logFrontCounters(front, log, { clock });
  const processes = restartableWorkspaceProcesses({
    createSupervisor: () =>
      factories.createSupervisor({
        children: childrenOf(core, vault, locale),
        launcher,
        // Stopping the programs leaves the front listening: it closes only when the run ends.
        front: {
          setUpstream: front.setUpstream,
          open: () =>
            front.open({
              certificatePem: vault.certificate.pem,
              privateKeyPem: vault.certificate.privateKeyPem,
              requestSecret: making.requestSecret,
            }),
        },
        hasSingleInstanceLock: options.hasSingleInstanceLock,
        knownSecrets: () => [vault.installationKey, making.requestSecret],
        onState: making.onSupervisorState,
        onOutputLine: (child, line) =>
          safely(() => options.processOutput(child, scrubbedByParts(parts, line)), undefined),
        clock,
      }),
  });
  const locale = workspaceLocale(core);
  const backups = factories.createBackups({
    engine,
    processes,
    paths: {
      engineRoot: core.folders.engineRoot,
      fileStorageRoot: core.folders.fileStorageRoot,
    },
    installationKey: () => vault.installationKey,
    recoveryRecord: () => vault.recoveryRecordBytes(),
    recoveryConfirmed: () => vault.status().recovery === 'confirmed',
    chain: () => made.chain,
    upgradeBackupsFolder: core.folders.upgradeBackups,
  });
  return Object.freeze({
    client,
    channel,
    parts,
    processes,
    backups,
    mailbox,
    release() {
      for (const remove of unlisten) safely(remove, undefined);
      safely(mailbox.clear, undefined);
    },
    logFinalCounters: counters.final,
  });
}

function partsOf(
  core: ApplicationCore,
  vault: InstallationVault,
  mailbox: MailboxOffer,
): readonly Part[] {
  const { options, folders, log } = core;
  const hooks = options.hooks ?? {};
  const handout = partKeyHandout(vault.installationKey);
  const setup = (): PartSetup =>
    Object.freeze({
      installationId: vault.installationId,
      workingCopyRoot: folders.workingCopyRoot,
      folderFor: partFolders(folders.parts),
      deriveKey: handout.deriveKey,
      keyStore: options.keyStore,
      openExternal: options.openExternal,
      power: options.power,
      network: options.network,
      idleSeconds: () => safely(() => hooks.idleSeconds?.() ?? 0, 0),
      windowShown: () => safely(() => hooks.windowShown?.() === true, false),
      pageSession: options.localSession,
      log: (line: string) => log(`part: ${line}`),
      mailAfterSignIn: { take: mailbox.take },
    });
  try {
    return makeParts(options.partFactories, setup, place =>
      log(`part ${place} could not be made: the workspace starts without it`),
    );
  } finally {
    handout.close();
  }
}

function childrenOf(core: ApplicationCore, vault: InstallationVault, locale: WorkspaceLocale) {
  const { options, folders } = core;
  const { layout } = options.config;
  const { parentEnvironment, platform } = options;
  return [
    ...localChildDefinitions({
      installationKey: vault.installationKey,
      paths: {
        engineEntry: layout.engineEntry,
        backendEntry: layout.backendEntry,
        engineRoot: folders.engineRoot,
        templateDir: layout.templateDir,
        fileStorageRoot: folders.fileStorageRoot,
        backendWorkingDirectory: folders.backendWorkingDirectory,
        workingCopyRoot: folders.workingCopyRoot,
      },
      locale,
      parentEnvironment,
      platform,
    }),
    localPageServerDefinition({
      paths: {
        pageServerEntry: layout.pageServerEntry,
        pagesAppDirectory: layout.pagesAppDirectory,
      },
      parentEnvironment,
      platform,
    }),
  ];
}

/** With what a new workspace begins; the person changes it there. */
function workspaceLocale({ store, options }: ApplicationCore): WorkspaceLocale {
  const timezone = safely(() => Intl.DateTimeFormat().resolvedOptions().timeZone, '');
  return Object.freeze({
    language: store.current().language,
    timezone: timezone || 'UTC',
    currency: 'USD',
    country: /^[A-Z]{2}$/.test(options.countryCode) ? options.countryCode : 'US',
    displayName: 'Kelvora',
  });
}
