import type {
  ClearedBrowsingData,
  LocalShellOffers,
} from '../../shared/contracts/local-shell-contract.ts';
import type { Log } from '../../shared/guarded.ts';
import type { InterfaceLanguage } from '../../shared/interface-language.ts';
import type { IdleLockHold } from '../idle-lock/idle-lock-hold.ts';
import type { LocalApplication } from '../local/application/local-application.ts';
import type { BackupRestoreChoice } from '../local/menus/backup-flows.ts';
import type { PageDesktop } from '../page-gate/doors/page-desktop.ts';

/** What the answers to the workspace page's own calls are made of; a call without its port is not offered. */
export interface LocalShellCallPorts {
  readonly desktop: Pick<PageDesktop, 'channels'>;
  readonly application: Pick<LocalApplication, 'lockNow' | 'backUp' | 'checkBackup' | 'restore'>;
  /** Null: the person cancelled. */
  readonly chooseBackupDestination: () => Promise<string | null>;
  readonly chooseBackupToRestore: () => Promise<string | null>;
  readonly chooseConfirmedBackupToRestore?: (() => Promise<BackupRestoreChoice>) | undefined;
  /** False: the account screens cannot open now. */
  readonly openAccount: () => boolean | Promise<boolean>;
  readonly clearBrowsingData: () => Promise<ClearedBrowsingData>;
  readonly recordWorkspaceLanguage?: ((language: InterfaceLanguage) => Promise<void>) | undefined;
  readonly idleLock?: Pick<IdleLockHold, 'report' | 'outcome'> | undefined;
  /** The person's quit, with its questions. */
  readonly quit?: (() => void) | undefined;
  readonly offers?: (() => LocalShellOffers) | undefined;
  readonly lockWhenIdle?: LockWhenIdle | undefined;
  readonly mailAfterSignIn?: MailAfterSignInOffer | undefined;
  readonly log: Log;
}

interface LockWhenIdle {
  readonly choices: readonly number[];
  current(): number | null;
  choose(minutes: number | null): Promise<void>;
}

interface MailAfterSignInOffer {
  offer(): { readonly provider: string; readonly shownAddress: string | null } | null;
  decline(): unknown;
}
