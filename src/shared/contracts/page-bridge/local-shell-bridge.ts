import { refused } from '../../coded-error.ts';
import type {
  CopyProgress,
  CopyToThisComputerInput,
  CopyToThisComputerResult,
} from '../copy-to-this-computer.ts';
import {
  HOSTED_OPEN_EXTERNAL_CHANNEL,
  HOSTED_STATEMENT_CHANNEL,
  HOSTED_STATEMENT_PROTOCOL,
  type HostedStatementAnswer,
  type HostedStatementRequest,
} from '../hosted-statement.ts';
import {
  type BackupProgress,
  type ClearedBrowsingData,
  LOCAL_COPY_PROTOCOL,
  LOCAL_IDLE_LOCK_PROTOCOL,
  LOCAL_LOCK_WHEN_IDLE_PROTOCOL,
  LOCAL_MAIL_AFTER_SIGN_IN_PROTOCOL,
  LOCAL_OFFERS_PROTOCOL,
  LOCAL_SHELL_PROTOCOL,
  type LocalBackupInspectAnswer,
  type LocalLockWhenIdleAnswer,
  type LocalMailAfterSignInAnswer,
  type LocalShellOffersAnswer,
  type ShellAnswer,
} from '../local-shell-contract.ts';
import { anybody, type Bridge, callsFrom, hears, panels, workspace } from './page-call.ts';

const REFUSED = refused('LOCAL_SHELL_CALL_REFUSED');
const { asks } = callsFrom('workspace', REFUSED);

/** All that the workspace's own pages can do besides. */
export const KELVORA_LOCAL = {
  protocol: LOCAL_SHELL_PROTOCOL,
  lock: asks<() => ShellAnswer | undefined>('local-shell:lock'),
  signOut: asks<() => ShellAnswer | undefined>('local-shell:sign-out'),
  quit: asks<() => ShellAnswer | undefined>('local-shell:quit'),
  openAccount: panels
    .asks<() => ShellAnswer | undefined>('local-shell:open-account')
    .othersGet(REFUSED),
  setShellLanguage: workspace.sends<[language: string]>('local-shell:set-shell-language', 'shaped'),
  backup: {
    estimate: asks<() => ShellAnswer | undefined>('local-shell:backup-estimate'),
    /** It begins after the answer, and closes every page. */
    start: asks<() => ShellAnswer | undefined>('local-shell:backup-start'),
    inspect: asks<() => LocalBackupInspectAnswer | undefined>('local-shell:backup-inspect'),
    restore: asks<() => ShellAnswer | undefined>('local-shell:backup-restore'),
    onProgress: hears<BackupProgress>('local-shell:backup-progress', 'shaped'),
  },
  browser: {
    clearBrowsingData: asks<() => ShellAnswer<ClearedBrowsingData> | undefined>(
      'local-shell:clear-browsing-data',
    ),
  },
  files: {
    copyToThisComputerProtocol: LOCAL_COPY_PROTOCOL,
    copyToThisComputer: panels
      .asks<(input: CopyToThisComputerInput) => CopyToThisComputerResult>(
        'local-shell:files-copy-to-this-computer',
        'shaped',
      )
      .othersGet(refused('write_failed')),
    onCopyProgress: hears<CopyProgress>('local-shell:files-copy-progress'),
    cancelCopy: panels.sends('local-shell:files-cancel-copy'),
    revealCopied: panels.sends<[path: string]>('local-shell:files-reveal-copied', 'shaped'),
    openCopied: panels
      .asks<(path: string) => { readonly ok: boolean }>('local-shell:files-open-copied', 'shaped')
      .othersGet({ ok: false }),
  },
  idleLock: {
    protocol: LOCAL_IDLE_LOCK_PROTOCOL,
    /** What is being recorded now: the idle lock covers the workspace meanwhile, and does not lock. */
    report: workspace.sends<[report: { readonly kinds: readonly string[] }]>(
      'local-shell:idle-lock-report',
      1,
    ),
    /** How many recordings could not be saved before a lock. */
    outcome: workspace.sends<[outcome: { readonly failed: number }]>(
      'local-shell:idle-lock-outcome',
      1,
    ),
  },
  /** The members of the next three records never reject. */
  offers: {
    protocol: LOCAL_OFFERS_PROTOCOL,
    read: panels
      .asks<() => LocalShellOffersAnswer>('local-shell:offers', 'shaped')
      .othersGet(REFUSED),
  },
  lockWhenIdle: {
    protocol: LOCAL_LOCK_WHEN_IDLE_PROTOCOL,
    read: asks<() => LocalLockWhenIdleAnswer>('local-shell:lock-when-idle-read', 'shaped'),
    /** Null: never. */
    choose: asks<(minutes: number | null) => LocalLockWhenIdleAnswer>(
      'local-shell:lock-when-idle-choose',
      'shaped',
    ),
  },
  mailAfterSignIn: {
    protocol: LOCAL_MAIL_AFTER_SIGN_IN_PROTOCOL,
    read: asks<() => LocalMailAfterSignInAnswer>('local-shell:mail-after-sign-in-read', 'shaped'),
    /** For good. */
    decline: asks<() => LocalMailAfterSignInAnswer>(
      'local-shell:mail-after-sign-in-decline',
      'shaped',
    ),
  },
  /** A part of the program answers these, and looks itself who asks. */
  hostedApplication: {
    protocol: HOSTED_STATEMENT_PROTOCOL,
    requestStatement: anybody.asks<
      (request: HostedStatementRequest) => HostedStatementAnswer | undefined
    >(HOSTED_STATEMENT_CHANNEL, 'shaped'),
    openExternal: anybody.asks<(url: string) => { readonly opened: boolean } | undefined>(
      HOSTED_OPEN_EXTERNAL_CHANNEL,
      'shaped',
    ),
  },
} as const;

/**
 * What the workspace's own page finds as `kelvoraLocal` besides, and no page of another origin. An
 * answer is undefined when the lock keeps the call back.
 */
export type LocalShellBridge = Bridge<typeof KELVORA_LOCAL>;
