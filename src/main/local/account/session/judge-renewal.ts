import type { AccountRefusal } from '../account-client.ts';
import { failed } from '../account-failures.ts';
import type { ServiceRefusalCode } from '../service/account-codes.ts';
import type { UnansweredCall } from '../service/account-service.ts';
import type { SignInEnd } from './session-keeper.ts';

/** What became of a handle that brought no new session. */
export type HandleFate =
  | { readonly fate: 'over'; readonly reason: SignInEnd }
  /** The service did not look at it: it is as good as before. */
  | { readonly fate: 'unspent'; readonly refusal: AccountRefusal }
  /** It may be spent; why, in a word for the log. */
  | { readonly fate: 'unknown'; readonly code: string; readonly retryAfterSeconds?: never };

export function judgeRenewal(answer: UnansweredCall): HandleFate {
  // A handle out of form was not sent, and never will be.
  if (answer.kind === 'invalid-request') return { fate: 'over', reason: 'sign-in-needed' };
  if (answer.kind === 'refused') {
    const { code, retryAfterSeconds, rateLimit } = answer;
    const reason = TERMINAL_RENEWAL[code];
    if (reason !== undefined) return { fate: 'over', reason };
    return REFUSED_BEFORE_USE.includes(code)
      ? { fate: 'unspent', refusal: failed(code, retryAfterSeconds, rateLimit) }
      : { fate: 'unknown', code };
  }
  if (answer.reason === 'edge-blocked') {
    return { fate: 'unspent', refusal: failed('network-busy', answer.retryAfterSeconds) };
  }
  const { reason, sent, status = 0 } = answer;
  // A refusal from something else on the way, a proxy for one: the service itself heard nothing.
  const refusedOnTheWay = reason === 'not-service-answer' && status >= 400 && status < 500;
  return !sent || refusedOnTheWay
    ? { fate: 'unspent', refusal: failed('service-unreachable') }
    : { fate: 'unknown', code: reason };
}

/** The service's last words on a sign-in. */
const TERMINAL_RENEWAL: Readonly<Partial<Record<ServiceRefusalCode, SignInEnd>>> = {
  'renewal-refused': 'sign-in-needed',
  'device-removed': 'device-removed',
  'account-suspended': 'account-suspended',
  'account-deleted': 'account-deleted',
};

/** Given before the service looks at the handle. */
const REFUSED_BEFORE_USE: readonly ServiceRefusalCode[] = [
  'bad-request',
  'body-too-large',
  'unsupported-media-type',
  'not-found',
  'method-not-allowed',
  'proof-refused',
  'use-dpop-nonce',
  'rate-limited',
  'edge-refused',
];
