import type {
  CopyProgress,
  CopyToThisComputerInput,
  CopyToThisComputerResult,
} from '../copy-to-this-computer.ts';
import type {
  HOSTED_STATEMENT_PROTOCOL,
  HostedStatementAnswer,
  HostedStatementRequest,
} from '../hosted-statement.ts';
import type {
  BackupProgress,
  ClearedBrowsingData,
  LOCAL_COPY_PROTOCOL,
  LOCAL_IDLE_LOCK_PROTOCOL,
  LOCAL_LOCK_WHEN_IDLE_PROTOCOL,
  LOCAL_MAIL_AFTER_SIGN_IN_PROTOCOL,
  LOCAL_OFFERS_PROTOCOL,
  LOCAL_SHELL_PROTOCOL,
  LocalBackupInspectAnswer,
  LocalLockWhenIdleAnswer,
  LocalMailAfterSignInAnswer,
  LocalShellOffersAnswer,
  ShellAnswer,
} from '../local-shell-contract.ts';
import type { PageEvent } from './page-event.ts';

/**
 * What the workspace's own page finds as `kelvoraLocal` besides, and no page of another origin. An
 * answer is undefined when the lock keeps the call back.
 */
export interface LocalShellBridge {
  readonly protocol: typeof LOCAL_SHELL_PROTOCOL;
  lock(): Promise<ShellAnswer | undefined>;
  signOut(): Promise<ShellAnswer | undefined>;
  quit(): Promise<ShellAnswer | undefined>;
  openAccount(): Promise<ShellAnswer | undefined>;
  setShellLanguage(language: string): void;
  readonly backup: {
    estimate(): Promise<ShellAnswer | undefined>;
    /** It begins after the answer, and closes every page. */
    start(): Promise<ShellAnswer | undefined>;
    inspect(): Promise<LocalBackupInspectAnswer | undefined>;
    restore(): Promise<ShellAnswer | undefined>;
    readonly onProgress: PageEvent<BackupProgress>;
  };
  readonly browser: {
    clearBrowsingData(): Promise<ShellAnswer<ClearedBrowsingData> | undefined>;
  };
  readonly files: {
    readonly copyToThisComputerProtocol: typeof LOCAL_COPY_PROTOCOL;
    copyToThisComputer(input: CopyToThisComputerInput): Promise<CopyToThisComputerResult>;
    readonly onCopyProgress: PageEvent<CopyProgress>;
    cancelCopy(): void;
    revealCopied(path: string): void;
    openCopied(path: string): Promise<{ readonly ok: boolean }>;
  };
  readonly idleLock: {
    readonly protocol: typeof LOCAL_IDLE_LOCK_PROTOCOL;
    /** What is being recorded now: the idle lock covers the workspace meanwhile, and does not lock. */
    report(report: { readonly kinds: readonly string[] }): void;
    /** How many recordings could not be saved before a lock. */
    outcome(outcome: { readonly failed: number }): void;
  };
  /** The members of the last three records never reject. */
  readonly offers: {
    readonly protocol: typeof LOCAL_OFFERS_PROTOCOL;
    read(): Promise<LocalShellOffersAnswer>;
  };
  readonly lockWhenIdle: {
    readonly protocol: typeof LOCAL_LOCK_WHEN_IDLE_PROTOCOL;
    read(): Promise<LocalLockWhenIdleAnswer>;
    /** Null: never. */
    choose(minutes: number | null): Promise<LocalLockWhenIdleAnswer>;
  };
  readonly mailAfterSignIn: {
    readonly protocol: typeof LOCAL_MAIL_AFTER_SIGN_IN_PROTOCOL;
    read(): Promise<LocalMailAfterSignInAnswer>;
    /** For good. */
    decline(): Promise<LocalMailAfterSignInAnswer>;
  };
  readonly hostedApplication: {
    readonly protocol: typeof HOSTED_STATEMENT_PROTOCOL;
    requestStatement(request: HostedStatementRequest): Promise<HostedStatementAnswer | undefined>;
    openExternal(url: string): Promise<{ readonly opened: boolean } | undefined>;
  };
}
