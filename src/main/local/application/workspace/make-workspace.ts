/*
 * Puts together the objects that live with the open vault and ties them to each other. Sign-ins
 * that the account client reports go to `mailAfterSignIn`, from which the parts can take; the
 * parts in turn wrap the launcher that the programs get. Much is passed as functions that read
 * `made`, the vault or the client when called, because some of it is filled or changes only later.
 * `release` ends the listening that was set up here.
 */
import { safely } from '../../../../shared/guarded.ts';
import type { LocalVimraAccountClient } from '../../account/account-client.ts';
import { publishedKeys } from '../../account/service/published-keys.ts';
import { accountForBackup } from '../../backup/account-in-backup.ts';
import { logFrontCounters } from '../../front/front-counters.ts';
import { eventLine } from '../../log/event-line.ts';
import { createMailAfterSignIn, type MailAfterSignIn } from '../../mail/mail-after-sign-in.ts';
import { makeParts, partFolders, wrapLauncherWithParts } from '../../parts/make-parts.ts';
import type { Part, PartSetup } from '../../parts/part.ts';
import { partKeyHandout } from '../../parts/part-keys.ts';
import { localProviderOffers } from '../../parts/provider-offers.ts';
import { LocalAccountChannel } from '../../programs/account-channel.ts';
import type { InstallationVault } from '../../vault/installation/open-vault.ts';
import { localPinStore } from '../../vault/unlock/pin-store.ts';
import { type ApplicationCore, type Workspace, workspaceOpen } from '../application-core.ts';
import { workspacePrograms } from './workspace-programs.ts';

export interface WorkspaceMaking {
  readonly vault: InstallationVault;
  readonly requestSecret: Uint8Array;
  /** Follows the account client's sign-ins; answers the end of it. */
  readonly listen: (client: LocalVimraAccountClient) => () => void;
}

/** Makes, in this order, what lives with the open vault; nothing of it runs yet. */
export function makeWorkspace(core: ApplicationCore, making: WorkspaceMaking): Workspace {
  const { options, factories, made, clock, log } = core;
  const front = options.prepared?.front;
  if (!front || !made.engine || !made.settings) throw new Error('The start has not come this far.');
  const { engine } = made.engine;
  const { vault } = making;

  const offers = options.mailOffers ?? localProviderOffers(options.platform).mail;
  const mailAfterSignIn = createMailAfterSignIn({
    providerOffered: provider => offers[provider].offered,
    // `client` is declared further down, so this may be called only after that line has run; an
    // earlier call would throw.
    currentAccountId: () => client.current()?.accountId ?? null,
    canStart: () => workspaceOpen(core),
  });
  // Read at each call, because `makeAccess` needs the finished workspace and so comes later. While
  // `made.access` is empty the answer is false.
  const isFirstRun = () => made.access?.snapshot().state === 'first-run';
  const client = factories.createAccountClient({
    settings: made.settings,
    directory: core.folders.account,
    installationId: vault.installationId,
    keyStore: options.keyStore,
    transportTo: options.transportTo,
    openExternal: options.openExternal,
    appVersion: options.appVersion,
    platform: options.platform,
    network: options.network,
    power: options.power,
    log: event => log(eventLine('account:', event)),
    // `firstSignIn` stands after the spread, so the value worked out here wins over one that the
    // fact might carry.
    onDoorSignedIn: fact => mailAfterSignIn.noteSignIn({ ...fact, firstSignIn: isFirstRun() }),
    isOtherAccount: accountId => made.access?.isOtherAccount(accountId) === true,
    isFirstRun,
  });
  // Both entries are functions that end a listening; `release` calls them.
  const unlisten = [making.listen(client), client.onChange(mailAfterSignIn.noteAccountChanged)];

  const channel = new LocalAccountChannel({
    onUnkeptNotes: hasUnkeptNotes => core.store.set({ hasUnkeptNotes }),
    publishedKeys: publishedKeys(options.transportTo([made.settings.serviceOrigin])),
  });
  const pins = localPinStore({
    directory: core.folders.unlock,
    keyStore: options.keyStore,
    installationId: vault.installationId,
    keyId: vault.keyId,
    now: clock.now,
    platform: options.platform,
  });
  const parts = partsOf(core, vault, mailAfterSignIn);
  // The order is binding: the channel wraps the base launcher, the parts wrap that result, and
  // only then can the programs be given the launcher.
  const launcher = wrapLauncherWithParts(channel.wrap(options.baseLauncher), parts);
  const processes = workspacePrograms(core, { ...making, front, launcher, parts });
  const counters = logFrontCounters(front, log, { clock });
  const backups = factories.createBackups({
    engine,
    processes,
    paths: core.folders,
    // The backups get functions instead of values, so a recovery confirmed after the workspace was
    // made is seen by the next backup.
    installationKey: () => vault.installationKey,
    recoveryRecord: () => vault.recoveryRecordBytes(),
    recoveryConfirmed: () => vault.status().recovery === 'confirmed',
    account: () => accountForBackup(pins, client),
    chain: () => made.chain,
    upgradeBackupsFolder: core.folders.upgradeBackups,
  });
  return Object.freeze({
    client,
    channel,
    pins,
    parts,
    processes,
    backups,
    mailAfterSignIn,
    // Each step is guarded by itself, so one that throws does not keep the following ones from
    // running.
    release() {
      for (const remove of unlisten) safely(remove, undefined);
      safely(mailAfterSignIn.clear, undefined);
    },
    logFinalCounters: counters.final,
  });
}

function partsOf(
  core: ApplicationCore,
  vault: InstallationVault,
  mailAfterSignIn: MailAfterSignIn,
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
      transportTo: options.transportTo,
      openExternal: options.openExternal,
      power: options.power,
      network: options.network,
      // A hook that is absent, answers nothing or throws counts as 0 idle seconds, so a part gets
      // a number in those cases too.
      idleSeconds: () => safely(() => hooks.idleSeconds?.() ?? 0, 0),
      // Only a plain true counts as shown; an absent or throwing hook gives false.
      windowShown: () => safely(() => hooks.windowShown?.() === true, false),
      pageSession: options.localSession,
      log: (line: string) => log(`part: ${line}`),
      mailAfterSignIn: { take: mailAfterSignIn.take },
    });
  try {
    return makeParts(options.partFactories, setup, place =>
      log(`part ${place} could not be made: the workspace starts without it`),
    );
  } finally {
    // The handout is closed as soon as `makeParts` returns or throws. Nothing is awaited in
    // between, so a part has to derive its keys while it is being made, not later when it starts.
    handout.close();
  }
}
