/*
 * Turns failed service calls and storage errors into the account client's own codes. failureOf
 * chooses by the kind of call, then by its reason, and builds each refusal with failed.
 * storageCodeOf works apart from them and gives a bare code.
 */
import { refused } from '../../../shared/coded-error.ts';
import type { NetworkState } from '../parts/part.ts';
import { isLocalShellError, type LocalShellCode } from '../vault/shell-error.ts';
import type { AccountRefusal } from './account-client.ts';
import type { AccountCode, RateLimitKind } from './service/account-codes.ts';
import type { UnansweredCall } from './service/account-service.ts';

export function failed(
  code: AccountCode,
  retryAfterSeconds?: number | null,
  rateLimit?: RateLimitKind,
): AccountRefusal {
  const refusal = refused(code, retryAfterSeconds ?? undefined);
  // A limit given beside another code is dropped. The copy is frozen anew, as spreading doesn't
  // carry that over.
  return code === 'rate-limited' && rateLimit ? Object.freeze({ ...refusal, rateLimit }) : refusal;
}

/** What a call that the service didn't grant means to the person. */
export function failureOf(call: UnansweredCall, network: NetworkState): AccountRefusal {
  if (call.kind === 'invalid-request') return failed('invalid-request');
  // The service's own code passes through unchanged.
  if (call.kind === 'refused') return failed(call.code, call.retryAfterSeconds, call.rateLimit);
  switch (call.reason) {
    case 'edge-blocked':
      return failed('network-busy', call.retryAfterSeconds);
    case 'invalid-answer':
      return failed('service-answer-invalid');
    case 'not-service-answer':
    case 'answer-too-large':
      return failed('service-unreachable');
    // Only here does the network state decide, since the other reasons show that something
    // answered.
    default:
      return failed(network.isOnline() ? 'service-unreachable' : 'offline');
  }
}

const KEY_STORE_CODES: Partial<Record<LocalShellCode, AccountCode>> = {
  LOCAL_KEYSTORE_UNAVAILABLE: 'keystore-unavailable',
  LOCAL_KEYSTORE_WEAK: 'keystore-weak',
  LOCAL_KEYSTORE_FAILED_SELF_CHECK: 'keystore-failed-self-check',
};

/** Why the computer's own sealed files could not be read or written. */
export function storageCodeOf(error: unknown): AccountCode {
  // Foreign errors and shell codes missing from the table both become 'storage-failed'.
  return (isLocalShellError(error) && KEY_STORE_CODES[error.code]) || 'storage-failed';
}
