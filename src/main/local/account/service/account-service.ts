import type { DocumentKind } from '../../../../shared/contracts/documents-view.ts';
import type { NoticeKind, RateLimitKind, ServiceRefusalCode } from './account-codes.ts';
import type { TransportFailureReason } from './account-http.ts';
import type { PersonText } from './person-text.ts';

/**
 * The account service as this program asks it: one call for each of its routes, each proved with
 * this computer's device key. What a refusal means for the sign-in is the caller's to decide.
 */
export interface AccountServiceClient {
  /** Also the issuer that a signed statement must name. */
  readonly origin: string;
  /** Whole seconds until a request of this family may leave, or null when it may at once. */
  edgeHoldSeconds(family: EdgeFamily): number | null;
  /** Now, by the service's clock as far as its answers have told it. */
  serviceTimeMs(): number;

  startSession(
    key: ProofKey,
    signIn: DirectorySignIn,
    device: DeviceRegistration,
    signal?: AbortSignal | undefined,
    invitationCode?: string | undefined,
  ): Promise<ServiceOutcome<StartedSession>>;
  issueSignInNonce(
    key: ProofKey,
    signal?: AbortSignal | undefined,
  ): Promise<ServiceOutcome<SignInNonce>>;
  startMicrosoftSession(
    key: ProofKey,
    idToken: string,
    device: DeviceRegistration,
    invitationCode?: string | undefined,
    signal?: AbortSignal | undefined,
  ): Promise<ServiceOutcome<StartedSession>>;

  listRecoveryDevices(
    key: ProofKey,
    accessToken: string,
    signal?: AbortSignal | undefined,
  ): Promise<ServiceOutcome<readonly WayBackComputer[]>>;
  recoverySession(
    key: ProofKey,
    signIn: DirectorySignIn,
    device: DeviceRegistration,
    removeDeviceId: string,
    signal?: AbortSignal | undefined,
  ): Promise<ServiceOutcome<StartedSession>>;
  listMicrosoftRecoveryDevices(
    key: ProofKey,
    idToken: string,
    signal?: AbortSignal | undefined,
  ): Promise<ServiceOutcome<readonly WayBackComputer[]>>;
  recoverMicrosoftSession(
    key: ProofKey,
    idToken: string,
    device: DeviceRegistration,
    removeDeviceId: string,
    signal?: AbortSignal | undefined,
  ): Promise<ServiceOutcome<StartedSession>>;

  renewSession(key: ProofKey, renewalHandle: string): Promise<ServiceOutcome<SessionCredentials>>;
  endSession(key: ProofKey, sessionToken: string): Promise<ServiceOutcome<true>>;

  listDevices(key: ProofKey, sessionToken: string): Promise<ServiceOutcome<Computers>>;
  renameDevice(
    key: ProofKey,
    sessionToken: string,
    deviceId: string,
    name: string,
  ): Promise<ServiceOutcome<true>>;
  removeDevice(
    key: ProofKey,
    sessionToken: string,
    deviceId: string,
  ): Promise<ServiceOutcome<true>>;
  /** The person said yes to this computer's provisional account. */
  confirmDevice(
    key: ProofKey,
    sessionToken: string,
    deviceId: string,
  ): Promise<ServiceOutcome<true>>;

  issueStatement(
    key: ProofKey,
    sessionToken: string,
    expect: StatementRequest,
  ): Promise<ServiceOutcome<IssuedStatement>>;

  readAccount(key: ProofKey, sessionToken: string): Promise<ServiceOutcome<Account>>;
  listNotices(key: ProofKey, sessionToken: string): Promise<ServiceOutcome<readonly Notice[]>>;
  acceptDocument(
    key: ProofKey,
    sessionToken: string,
    document: DocumentKind,
    version: string,
  ): Promise<ServiceOutcome<true>>;
  deleteAccount(key: ProofKey, sessionToken: string): Promise<ServiceOutcome<Deletion>>;
  /** Without a session: the one road for a suspended account, whose sessions have all ended. */
  deleteAccountByDevice(key: ProofKey): Promise<ServiceOutcome<Deletion>>;
  /** Calls the waiting deletion off and, in the same step, removes another computer. */
  keepAccount(
    key: ProofKey,
    sessionToken: string,
    thisDeviceId: string,
    removeDeviceId: string | null,
  ): Promise<ServiceOutcome<Kept>>;
  exportAccount(key: ProofKey, sessionToken: string): Promise<ServiceOutcome<AccountExport>>;
}

export type ServiceOutcome<Value> =
  | {
      readonly ok: true;
      readonly value: Value;
      /** When the answer came, by the service's clock. */
      readonly serverTimeMs: number;
    }
  | UnansweredCall;

export type UnansweredCall =
  | {
      readonly ok: false;
      readonly kind: 'refused';
      readonly code: ServiceRefusalCode;
      readonly retryAfterSeconds: number | null;
      /** Beside "rate-limited" only. */
      readonly rateLimit?: RateLimitKind;
    }
  | {
      readonly ok: false;
      readonly kind: 'failed';
      readonly reason: TransportFailureReason | 'not-service-answer' | 'invalid-answer';
      /** The request may have reached the service, so what it carried may be spent. */
      readonly sent: boolean;
      /** Of an answer that is not the service's own. */
      readonly status?: number;
    }
  | {
      readonly ok: false;
      readonly kind: 'failed';
      /** What stands before the service refused this network's address, or did a moment ago. */
      readonly reason: 'edge-blocked';
      readonly sent: false;
      readonly retryAfterSeconds: number;
    }
  /** An argument out of form: nothing was sent. */
  | { readonly ok: false; readonly kind: 'invalid-request' };

/** What the edge before the service counts apart; a hold on "requests" stops all three. */
export type EdgeFamily = 'sign-in' | 'requests' | 'statements';

/** The device key, as far as a proof needs it. */
export interface ProofKey {
  readonly publicJwk: PublicJwk;
  /** ES256 in the raw form: r and s, 32 bytes each. */
  sign(signingInput: Uint8Array): Uint8Array;
}

export interface PublicJwk {
  readonly kty: 'EC';
  readonly crv: 'P-256';
  readonly x: string;
  readonly y: string;
}

/** What a sign-in at the maker's directory gave. */
export interface DirectorySignIn {
  readonly accessToken: string;
  readonly idToken: string;
  /** Shows that the sign-in's nonce was made for this device key. */
  readonly nonceSalt: string;
}

export type ComputerPlatform = 'windows' | 'macos';

/** How this computer presents itself to the account. */
export interface DeviceRegistration {
  readonly name: string;
  readonly platform: ComputerPlatform;
  readonly appVersion: string;
}

export interface SessionCredentials {
  readonly sessionToken: string;
  /** In seconds. */
  readonly sessionExpiresIn: number;
  readonly renewalHandle: string;
  readonly renewalExpiresAt: string;
  /** So long the same handle may be presented once more; 0 is not at all. */
  readonly renewalRepeatSeconds: number;
}

export interface StartedSession extends SessionCredentials {
  readonly accountId: string;
  readonly deviceId: string;
  readonly signupCompletedVia: string | null;
  readonly deletionDueAt: string | null;
  /** A new account that counts only once the person has said yes to it. */
  readonly provisional: boolean;
}

export interface SignInNonce {
  readonly nonce: string;
  readonly issuedAtSeconds: number;
  /** In seconds. */
  readonly expiresIn: number;
}

interface RegisteredComputer {
  readonly deviceId: string;
  readonly name: string;
  readonly platform: ComputerPlatform;
  readonly appVersion: string;
  readonly createdAt: string;
  readonly lastSeenAt: string;
}

export interface Computer extends RegisteredComputer {
  /** It is this one. */
  readonly current: boolean;
}

export interface Computers {
  readonly devices: readonly Computer[];
  /** Null when the answer did not give it in shape. */
  readonly maxDevices: number | null;
}

export interface WayBackComputer extends RegisteredComputer {
  readonly removable: boolean;
}

export interface Account {
  readonly accountId: string;
  readonly state: 'active' | 'suspended' | 'deleted';
  readonly signupCompletedVia: string | null;
  readonly email: string | null;
  readonly emailVerified: boolean;
  readonly displayName: string | null;
  readonly createdAt: string;
  readonly documents: readonly {
    readonly document: DocumentKind;
    readonly version: string;
    readonly acceptedAt: string;
  }[];
  readonly deletion: WaitingDeletion | null;
  /** Absent when the answer did not give it in shape. */
  readonly freshSignInRequired?: boolean;
}

export interface WaitingDeletion {
  readonly requestedAt: string;
  readonly dueAt: string;
}

export type Deletion =
  { readonly state: 'deleted' } | ({ readonly state: 'waiting' } & WaitingDeletion);

export interface Kept {
  readonly kept: true;
  readonly removed: boolean;
}

/** What happened to the account elsewhere; null for a kind that this version does not know. */
export type Notice =
  | {
      readonly id: string;
      readonly kind: NoticeKind;
      readonly createdAt: string;
      readonly removedDevice: RemovedNoticeComputer | null;
      readonly newDevice: NoticeComputer | null;
      readonly actingDevice: NoticeComputer | null;
    }
  | { readonly id: string; readonly kind: null; readonly createdAt: string };

export interface NoticeComputer {
  readonly deviceId: string;
  readonly name: string | null;
  readonly platform: ComputerPlatform | null;
}

interface RemovedNoticeComputer {
  readonly deviceId: string;
  readonly platform: ComputerPlatform | null;
  readonly registeredAt: string | null;
}

export interface AccountExport {
  readonly accountId: string;
  readonly exportedAt: string;
  /** The person's copy, as a JSON text. */
  readonly text: string;
}

/** For whom a statement is asked, and what it must then say. */
export interface StatementRequest {
  readonly accountId: string;
  readonly deviceId: string;
  readonly audience: string;
  readonly windowJkt: string;
  readonly requestId: string | null;
}

export interface IssuedStatement {
  readonly statement: string;
  /** In seconds. */
  readonly expiresIn: number;
  readonly authTime?: number;
  readonly person?: StatementPerson;
}

export interface StatementPerson {
  readonly email?: PersonText;
  /** The address only passes mail on. */
  readonly emailRelay?: true;
  readonly name?: PersonText;
}
