import type { ChannelEvent, Channels } from '../../../platform/channels.ts';
import type { Session } from '../../../platform/sessions.ts';
import type { EngineModule } from '../../../shared/contracts/engine-module.ts';
import type { ProviderOffers } from '../../../shared/contracts/local-shell-contract.ts';
import type { Log } from '../../../shared/guarded.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { LockSignals, WorkspaceAccessOptions } from '../access/access-ports.ts';
import type { ConnectionLossReason } from '../access/access-snapshot.ts';
import type { AccountSettingsInput } from '../account/account-settings.ts';
import type { TransportTo } from '../account/service/account-http.ts';
import type { LocalConfiguration } from '../configuration/configuration.ts';
import type { LocalFront } from '../front/local-front.ts';
import type { NetworkState, PartFactory, PowerEvents } from '../parts/part.ts';
import type { LocalShellSettings } from '../preferences/local-shell-settings.ts';
import type { ProcessLauncher } from '../programs/process-launcher.ts';
import type { KeyStore } from '../vault/key-store.ts';
import type { ApplicationFactories } from './application-factories.ts';
import type { RemovalHooks } from './removal/removal-ports.ts';

/** All that the application is given; the process entry makes it once. */
export interface ApplicationOptions {
  readonly config: LocalConfiguration & { readonly account: AccountSettingsInput };
  readonly startInfo?: StartInfo | undefined;
  readonly settings: Pick<
    LocalShellSettings,
    'shellLanguage' | 'workspaceLanguage' | 'recordShellLanguage' | 'recordWorkspaceLanguage'
  >;
  readonly profile: { readonly userData: string };
  /** The front that listens since before the runtime was ready, or why there is none. */
  readonly prepared: { readonly front: LocalFront } | null;
  readonly preparedError?: unknown;
  readonly platform: NodeJS.Platform;
  readonly appVersion: string;
  readonly preferredLanguages: readonly string[];
  readonly countryCode: string;
  readonly hasSingleInstanceLock: () => boolean;
  readonly localSession: Session;
  readonly defaultSession: Session;
  readonly keyStore: KeyStore;
  readonly transportTo: TransportTo;
  readonly baseLauncher: ProcessLauncher;
  readonly loadEngine: (file: string) => Promise<EngineModule>;
  readonly parentEnvironment: Readonly<Record<string, string | undefined>>;
  /** Opens an address in the person's own browser. */
  readonly openExternal: (address: string) => Promise<void>;
  readonly network: NetworkState;
  readonly power: PowerEvents;
  readonly lockSignals: LockSignals;
  readonly channels: Pick<Channels, 'handle'>;
  readonly partFactories: readonly PartFactory[];
  /** The mailboxes that the person may connect. */
  readonly mailOffers?: ProviderOffers | undefined;
  readonly hooks?: ApplicationHooks | undefined;
  /** The person's quit, with its questions. */
  readonly quit: () => void;
  /** Ends the program without a question, and opens it again. */
  readonly restart: () => void;
  readonly log: Log;
  /** Gets each line of a local program, free of secrets. */
  readonly processOutput: (child: string, line: string) => void;

  readonly factories: Partial<ApplicationFactories> &
    Pick<ApplicationFactories, 'createAccountClient'>;
  readonly clock?: Clock | undefined;
  readonly pid?: number | undefined;
  readonly removeThisComputerWaitMs?: number | undefined;
}

interface StartInfo {
  readonly startedAtMs?: number | undefined;
  readonly firstStartAfterInstall?: boolean | undefined;
  /** The start has reached the workspace. */
  readonly onSettled?: (() => void) | undefined;
}

/** What needs the workspace's pages gone. */
export type PageOperation = 'backup' | 'restore' | 'removal';
export type ClosePages = () => Promise<void>;

/** What the windows of the program bring in; without a hook its question is answered with no. */
export interface ApplicationHooks
  extends Pick<
    WorkspaceAccessOptions,
    'idleLockMinutes' | 'beforeLock' | 'idleLockWaits' | 'lockCovers'
  > {
  readonly idleSeconds?: (() => number) | undefined;
  readonly windowShown?: (() => boolean) | undefined;
  /** Says that the account let this computer go, which nobody here asked for. */
  readonly tellConnectionLost?: ((reason: ConnectionLossReason) => void) | undefined;
  /** Asks the person before this computer leaves the account. */
  readonly confirmDisconnect?: (() => Promise<boolean>) | undefined;
  /** Answers how to close the workspace's pages; null: the person would lose something, and stays. */
  readonly askToClosePages?: ((operation: PageOperation) => Promise<ClosePages | null>) | undefined;
  /** Whether the lock keeps this page from calling now. */
  readonly refusesPageCall?: ((event: ChannelEvent, channel: string) => boolean) | undefined;
  /** Shows the profile folder once the program has ended, and ends it. */
  readonly showProfileFolder?: (() => void) | undefined;
  readonly removal?: RemovalHooks | undefined;
}
