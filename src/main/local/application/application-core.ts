import { codeOf as anyCodeOf } from '../../../shared/coded-error.ts';
import { type Log, safely } from '../../../shared/guarded.ts';
import { isCode } from '../../../shared/strict-read.ts';
import { shellLanguageFrom } from '../../../shared/texts/shell-language.ts';
import { systemClock } from '../../../shared/timers.ts';
import type { LocalWorkspaceAccess } from '../access/workspace-access.ts';
import type { LocalVimraAccountClient } from '../account/account-client.ts';
import type { AccountSettings } from '../account/account-settings.ts';
import type { LocalWorkspaceBackups } from '../backup/workspace-backup.ts';
import { localDataFolders } from '../configuration/folders.ts';
import type { MigrationChain, workerEngine } from '../engine/engine-facade.ts';
import type { MailAfterSignIn } from '../mail/mail-after-sign-in.ts';
import type { Part } from '../parts/part.ts';
import type { LocalAccountChannel } from '../programs/account-channel.ts';
import type { RestartableProcesses } from '../programs/supervisor/restartable-processes.ts';
import type { InstallationVault } from '../vault/installation/open-vault.ts';
import type { NewRecoveryKey } from '../vault/installation/vault-recovery.ts';
import { LocalShellError } from '../vault/shell-error.ts';
import type { LocalPinStore } from '../vault/unlock/pin-store.ts';
import { DEFAULT_FACTORIES } from './application-factories.ts';
import type { ApplicationOptions, ClosePages, PageOperation } from './application-options.ts';
import { createStateStore } from './state-store.ts';

/** A start that stopped with one of these may be tried again. */
export const RETRYABLE_CODES: readonly string[] = Object.freeze([
  'LOCAL_KEYSTORE_UNAVAILABLE',
  'LOCAL_PROXY_INTERCEPTS_ADDRESS',
  'LOCAL_ENGINE_LOCKED',
  'LOCAL_ENGINE_UPGRADE_FAILED',
  'LOCAL_APP_START_FAILED',
]);

export type WorkerEngine = ReturnType<typeof workerEngine>;

/** What the run has made so far. Each member is made once; a later start finds it done. */
interface Made {
  engine: WorkerEngine | null;
  chain: MigrationChain | null;
  settings: AccountSettings | null;
  installation: InstallationVault | null;
  /** Waits to be written down. */
  pendingKey: NewRecoveryKey | null;
  recoveryKeyMadeThisRun: boolean;
  /** It brought the installation back, and may bring a new PIN where that is lost too. */
  recoveryKeyTypedAt: number | null;
  requestSecret: Uint8Array | null;
  workspace: Workspace | null;
  access: LocalWorkspaceAccess | null;
}

/** The components that live as long as the open vault. */
export interface Workspace {
  readonly client: LocalVimraAccountClient;
  readonly channel: LocalAccountChannel;
  readonly pins: LocalPinStore;
  readonly parts: readonly Part[];
  readonly processes: RestartableProcesses;
  readonly backups: LocalWorkspaceBackups;
  readonly mailAfterSignIn: MailAfterSignIn;
  /** Ends what listens to the account client and counts at the front. */
  readonly release: () => void;
  readonly logFinalCounters: () => void;
}

export type ApplicationCore = ReturnType<typeof applicationCore>;

/** What the application's own modules share. */
export function applicationCore(options: ApplicationOptions, stopping: () => boolean) {
  const { config, settings, startInfo, clock = systemClock } = options;
  const language =
    config.language ?? settings.shellLanguage() ?? shellLanguageFrom(options.preferredLanguages);
  const made: Made = {
    engine: null,
    chain: null,
    settings: null,
    installation: null,
    pendingKey: null,
    recoveryKeyMadeThisRun: false,
    recoveryKeyTypedAt: null,
    requestSecret: null,
    workspace: null,
    access: null,
  };
  const log: Log = line => safely(() => options.log(line), undefined);
  return Object.freeze({
    options,
    factories: { ...DEFAULT_FACTORIES, ...options.factories },
    folders: localDataFolders(options.profile.userData, options.platform),
    store: createStateStore({
      language,
      folderRoad: options.hooks?.showProfileFolder !== undefined,
      clock,
      startedAtMs: startInfo?.startedAtMs ?? null,
      firstStart: startInfo?.firstStartAfterInstall === true,
    }),
    made,
    clock,
    log,
    stopping,
    /** Throws once the stop has begun: nothing may be made that it would not end any more. */
    goOn() {
      if (stopping()) throw new LocalShellError('LOCAL_SUPERVISOR_STOPPED');
    },
  });
}

/** Nothing stands before the open workspace: only then may a backup or an account change begin. */
export function workspaceOpen({ store }: Pick<ApplicationCore, 'store'>): boolean {
  const { phase, access, operation, recoveryKey } = store.current();
  return (
    phase === 'workspace' &&
    access?.state === 'unlocked' &&
    operation === null &&
    recoveryKey === null
  );
}

/** Null: the person stays. No operation waits for a page that does not close. */
export async function askToClosePages(
  { options, log }: ApplicationCore,
  operation: PageOperation,
): Promise<ClosePages | null> {
  const ask = options.hooks?.askToClosePages ?? (async () => async () => {});
  const close = await ask(operation);
  return (
    close &&
    (() =>
      close().catch(() => log('the page windows could not all be closed before the operation')))
  );
}

/** The code by which the state and the log name a failure. */
export function codeOf(error: unknown): string {
  const code = anyCodeOf(error, '');
  return isCode(code) ? code : 'LOCAL_APP_START_FAILED';
}
