import type { Refusal } from '../../../shared/coded-error.ts';
import type { SignInWay } from '../../../shared/contracts/local-window-contract.ts';
import type { LoggedEvent } from '../log/event-line.ts';
import type { NetworkState, PowerEvents } from '../parts/part.ts';
import type { KeyStore } from '../vault/key-store.ts';
import type { AccountSettings } from './account-settings.ts';
import type { vimraAccountClient } from './client/vimra-account-client.ts';
import type { AccountCode, RateLimitKind } from './service/account-codes.ts';
import type { TransportTo } from './service/account-http.ts';
import type { Kept } from './service/answers/account-answers.ts';
import type { ComputerPlatform } from './service/answers/computer-answers.ts';
import type { IssuedStatement } from './service/answers/signed-statement.ts';
import type { PersonText } from './service/person-text.ts';

export interface AccountSignIn {
  readonly accountId: string;
  readonly deviceId: string;
  readonly issuer: string;
  /** How the account was made ("platform-email", "google", "microsoft-work"...), or empty. */
  readonly signupCompletedVia: string;
  readonly signedInAtMs: number;
}

export type AccountChangeReason =
  | 'signed-in'
  | 'signed-out'
  | 'device-removed'
  | 'account-deleted'
  | 'account-suspended'
  | 'sign-in-needed';

export interface SignInOptions {
  readonly authentication?: 'fresh' | undefined;
  readonly way?: SignInWay | undefined;
  readonly invitationCode?: string | undefined;
}

/** A sign-in the service keeps until the person gives what it asked for. */
export interface HeldSignIn {
  readonly way: SignInWay;
  readonly next: 'invitation-code' | 'way-back';
  /** In elapsed time. */
  readonly usableUntilMs: number;
}

export interface AccountRefusal extends Refusal<AccountCode> {
  /** Which limit was met: only beside the code "rate-limited". */
  readonly rateLimit?: RateLimitKind;
}

export interface SignInRefusal extends AccountRefusal {
  readonly invitationCodeNotUsed?: true;
  readonly afterAutomaticRetry?: true;
  readonly held?: HeldSignIn;
}

export type SignInResult =
  | {
      readonly ok: true;
      readonly signIn: AccountSignIn;
      /** Only when a fresh authentication was asked for. */
      readonly authentication?: { readonly requested: 'fresh'; readonly authTime: number | null };
      readonly deletionDueAt?: string;
    }
  | SignInRefusal;

export interface AccountStatement extends IssuedStatement {
  readonly ok: true;
}

interface ShownAccount {
  readonly accountId: string;
  readonly maskedEmail: string | null;
}

export interface SignedInPerson extends ShownAccount {
  readonly way: string | null;
  readonly displayName: PersonText | null;
}

/** How the sessions in force began. */
export interface ChainStart {
  /** When the deletion falls due that was waiting then. */
  readonly deletionDueAt: string | null;
  readonly fresh: boolean;
}

export interface KeptAccount extends Kept {
  readonly removalRefused?: RemovalRefused;
}

/** Why the computer stayed although the account is kept. */
export type RemovalRefused = Omit<AccountRefusal, 'ok'>;

export type AccountAnswer<Value> = { readonly ok: true; readonly value: Value } | AccountRefusal;

/** What the account client is made of. */
export interface VimraAccountClientOptions {
  readonly settings: AccountSettings;
  /** Where the sealed account files lie. */
  readonly directory: string;
  readonly installationId: string;
  readonly keyStore: KeyStore;
  readonly transportTo: TransportTo;
  openExternal(address: string): Promise<void>;
  readonly appVersion: string;
  readonly platform: NodeJS.Platform;
  /** As what a development run presents a system that the account service doesn't know. */
  readonly registerAs?: ComputerPlatform | undefined;
  /** What the person calls this computer; absent, it gets a plain name. */
  readonly deviceName?: (() => string) | undefined;
  readonly network: NetworkState;
  readonly power: PowerEvents;
  readonly log: (event: LoggedEvent) => void;
  /** Somebody signed in through a provider's door, by which a mailbox may be offered. */
  onDoorSignedIn(fact: DoorSignIn): void;
  /** Whether the workspace belongs to another account, so that it refuses this one. */
  readonly isOtherAccount?: ((accountId: string) => boolean) | undefined;
  /** Whether this computer has no workspace yet. */
  readonly isFirstRun?: (() => boolean) | undefined;
}

export interface DoorSignIn {
  readonly way: Exclude<SignInWay, 'email'>;
  readonly accountId: string;
  readonly loginHint: string | null;
}

/** The client of the account service. Every call answers a coded result and none throws. */
export type LocalVimraAccountClient = ReturnType<typeof vimraAccountClient>;
