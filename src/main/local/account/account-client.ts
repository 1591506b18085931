import type { Refusal } from '../../../shared/coded-error.ts';
import type { SignInWay } from '../../../shared/contracts/local-window-contract.ts';
import type { NetworkState, PowerEvents } from '../parts/part.ts';
import type { KeyStore } from '../vault/key-store.ts';
import type { AccountSettings } from './account-settings.ts';
import type { AccountLog } from './service/account-log.ts';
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
  readonly usableUntilMs: number;
}

export interface SignInRefusal extends Refusal {
  readonly rateLimit?: string;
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

export interface AccountStatement {
  readonly ok: true;
  readonly statement: string;
  readonly expiresIn: number;
  readonly authTime?: number;
  readonly person?: unknown;
}

export interface WayBackDevice {
  readonly deviceId: string;
  readonly name: string;
  readonly platform: string;
  readonly appVersion: string;
  readonly createdAt: string;
  readonly lastSeenAt: string;
  readonly removable: boolean;
}

export interface ShownAccount {
  readonly accountId: string;
  readonly maskedEmail: string | null;
}

export interface SignedInPerson extends ShownAccount {
  readonly way: string;
  readonly displayName: PersonText | null;
}

export type AccountAnswer<Value> = { readonly ok: true; readonly value: Value } | Refusal;
type Done = { readonly ok: true };

/** What the account client is made of. */
export interface VimraAccountClientOptions {
  readonly settings: AccountSettings;
  /** Where the sealed account files lie. */
  readonly directory: string;
  readonly installationId: string;
  readonly keyStore: KeyStore;
  openExternal(address: string): Promise<void>;
  readonly appVersion: string;
  readonly platform: NodeJS.Platform;
  readonly network: NetworkState;
  readonly power: PowerEvents;
  readonly log: AccountLog;
  /** Somebody signed in through a provider's door, by which a mailbox may be offered. */
  onDoorSignedIn(fact: DoorSignIn): void;
}

export interface DoorSignIn {
  readonly way: SignInWay;
  readonly accountId: string;
  readonly loginHint: string;
}

/** The client of the account service. Every call answers a coded result and none throws. */
export interface LocalVimraAccountClient {
  start(): Promise<{ readonly signIn: AccountSignIn | null; readonly code: string | null }>;
  stop(): Promise<void>;
  /** The sign-in in force, or null: not signed in, signing out, or closed. */
  current(): AccountSignIn | null;
  /** Told after each change is complete, never inside the call that made it. */
  onChange(listener: (signIn: AccountSignIn | null, reason: AccountChangeReason) => void): Unlisten;
  onSignInWaiting(listener: (seconds: number) => void): Unlisten;
  onSignInOpeningAgain(listener: () => void): Unlisten;
  onSignInBrowserOpened(listener: () => void): Unlisten;

  availableWays(): readonly SignInWay[];
  lastSignInWay(): Promise<SignInWay | null>;
  signIn(options?: SignInOptions): Promise<SignInResult>;
  continueSignUp(invitationCode: string): Promise<SignInResult>;
  listWayBackDevices(): Promise<
    | { readonly ok: true; readonly value: readonly WayBackDevice[] }
    | (Refusal & { readonly held?: HeldSignIn })
  >;
  takeWayBack(removeDeviceId: string): Promise<SignInResult>;
  heldSignIn(): HeldSignIn | null;
  dropHeldSignIn(): void;
  cancelSignIn(): void;
  signOut(): Promise<void>;

  requestStatement(
    audience: string,
    windowJkt: string,
    requestId?: string | null,
  ): Promise<AccountStatement | Refusal>;
  removeDevice(deviceId: string): Promise<Done | Refusal>;
  /** Reports that the person confirmed this computer's registration. */
  confirmThisComputer(): Promise<AccountAnswer<true>>;
  signedInAs(): Promise<AccountAnswer<ShownAccount>>;
  whoSignedIn(): Promise<AccountAnswer<SignedInPerson>>;
  acceptDocument(document: 'terms' | 'privacy', version: string): Promise<Done | Refusal>;
}

type Unlisten = () => void;
