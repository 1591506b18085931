import type { ChannelEvent } from '../../../platform/channels.ts';
import type { Refusal } from '../../../shared/coded-error.ts';
import type { Log } from '../../../shared/guarded.ts';
import { text } from '../../../shared/strict-read.ts';
import type { LocalAccessSnapshot } from '../access/access-snapshot.ts';
import type { AccountStatement, LocalVimraAccountClient } from '../account/account-client.ts';
import type { TransportTo } from '../account/service/account-http.ts';
import type { MailAfterSignIn } from '../mail/mail-after-sign-in.ts';
import type { ProcessLauncher } from '../programs/process-launcher.ts';
import type { KeyStore } from '../vault/key-store.ts';
import type { PartKeyPurpose } from './part-keys.ts';

/**
 * A unit of the application that is made once the vault is open, starts after the local programs
 * and the workspace access, and is stopped before them.
 */
export interface Part {
  readonly name: string;
  /** Lets the part use the message ports of the local programs. */
  wrapLauncher?(launcher: ProcessLauncher): ProcessLauncher;
  /** May be called again in a run, when the application's whole start runs again. */
  start?(context: PartContext): void | Promise<void>;
  stop?(): void | Promise<void>;
  /** A line of a local program's output without the part's secrets. */
  scrubOutputLine?(line: string): string;
  /** Codes of what to tell the person when the installation is new. */
  firstRunNotices?(): readonly string[] | Promise<readonly string[]>;
  /** The main window was shown, hidden, minimized or restored. */
  notifyWindowChanged?(): void;
}

export type PartFactory = (setup: PartSetup) => Part;

/** What a part is made with; never the installation key itself. */
export interface PartSetup {
  readonly installationId: string;
  readonly workingCopyRoot?: string | undefined;
  folderFor(name: string): string;
  /** Works only while the factory runs: a part keeps a copy of a key it needs later. */
  deriveKey(purpose: PartKeyPurpose): Uint8Array;
  readonly keyStore: KeyStore;
  readonly transportTo: TransportTo;
  /** Opens an address in the person's own browser. */
  openExternal(address: string): Promise<void>;
  readonly power: PowerEvents;
  readonly network: NetworkState;
  /** 0 when it cannot be read. */
  idleSeconds(): number;
  windowShown(): boolean;
  /** The session of the workspace's pages, by which a part knows its callers. */
  readonly pageSession: object;
  readonly log: Log;
  readonly mailAfterSignIn?: Pick<MailAfterSignIn, 'take'> | undefined;
}

export interface PowerEvents {
  onSuspend(listener: () => void): () => void;
  onResume(listener: () => void): () => void;
}

export interface NetworkState {
  isOnline(): boolean;
}

/** What a part may use while it runs. */
export interface PartContext {
  accessSnapshot(): LocalAccessSnapshot | null;
  onAccessChange(listener: (snapshot: LocalAccessSnapshot) => void): () => void;
  /** At once, at every lock; the snapshot that says so comes later. */
  onLockStarted(listener: () => void): () => void;
  /** At every lock and every cover: nothing may stay open in the browser for whoever comes next. */
  onBrowserEnded(listener: () => void): () => void;
  requestHostedStatement(
    audience: string,
    windowJkt: string,
    requestId: string | null,
  ): Promise<AccountStatement | Refusal>;
  readonly account: Pick<LocalVimraAccountClient, 'current' | 'onChange'>;
  /** Answers the page calls on the part's own channel of that name. */
  handle(call: string, handler: PartCallHandler): void;
}

/** The handler checks the sender itself: pages of every session reach it. */
type PartCallHandler = (event: ChannelEvent, ...given: readonly unknown[]) => unknown;

export const isPartName = text(41, { pattern: /^[a-z][a-z0-9-]*$/ });
const isCallName = text(61, { pattern: /^[a-z][a-zA-Z0-9-]*$/ });

export function partChannel(part: string, call: string): string {
  if (!isPartName(part) || !isCallName(call)) {
    throw new Error('A part channel needs a plain part name and a plain call name.');
  }
  return `kelvora-local-part:${part}:${call}`;
}
