import type { P256_JWK } from '../../../../shared/es256.ts';
import type { Read } from '../../../../shared/strict-read.ts';
import type { RateLimitKind, ServiceRefusalCode } from './account-codes.ts';
import type { TransportFailureReason } from './account-http.ts';
import type { ComputerPlatform } from './answers/computer-answers.ts';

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

export type PublicJwk = Read<typeof P256_JWK>;

/** What a sign-in at the maker's directory gave. */
export interface DirectorySignIn {
  readonly accessToken: string;
  readonly idToken: string;
  /** Shows that the sign-in's nonce was made for this device key. */
  readonly nonceSalt: string;
}

/** How this computer presents itself to the account. */
export interface DeviceRegistration {
  readonly name: string;
  readonly platform: ComputerPlatform;
  readonly appVersion: string;
}
