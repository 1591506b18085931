import type { AccountSentence } from '../../../shared/contracts/account-screens-view.ts';
import type { RemovalRefused } from '../account/account-client.ts';

export function codeSentence(code: string): AccountSentence {
  return { key: 'code', code };
}

/** This computer has no connection to the account any more. */
const CONNECTION_ENDED_CODES: readonly string[] = [
  'device-removed',
  'account-suspended',
  'account-deleted',
  'renewal-refused',
  'sign-in-needed',
  'not-signed-in',
];

export function isConnectionEnd(code: string): boolean {
  return CONNECTION_ENDED_CODES.includes(code);
}

/** The account screen says that itself, as do the notices beside it. */
export function onlyTheConnectionEnded(sentence: AccountSentence): boolean {
  return sentence.key === 'code' && isConnectionEnd(sentence.code);
}

/** After these codes the service may have done what it was asked for, because its answer was lost. */
const LOST_ANSWER_CODES: readonly string[] = [
  'service-unreachable',
  'service-answer-invalid',
  'service-unavailable',
  'offline',
];

export function isAnswerLost(code: string): boolean {
  return LOST_ANSWER_CODES.includes(code);
}

/** Why a computer could not be removed from the account. */
export function removalRefusal(refusal: RemovalRefused, name: string): AccountSentence {
  return refusal.code === 'deletion-waiting'
    ? { key: 'removalFrozen', name }
    : refusedForThisComputer(refusal, name);
}

/** Why a computer stayed although the account is kept. */
export function keepRemovalReason(refusal: RemovalRefused, name: string): AccountSentence {
  return refusal.code === 'fresh-sign-in-required'
    ? { key: 'keepRemoveNeedsSignIn', name }
    : refusedForThisComputer(refusal, name);
}

function refusedForThisComputer(
  { code, rateLimit, retryAfterSeconds: seconds = 0 }: RemovalRefused,
  name: string,
): AccountSentence {
  if (code === 'device-signed-in-later') return { key: 'computersRemovalRefused', name };
  if (code === 'not-found') return { key: 'keepRemoveGone', name };
  return code === 'rate-limited' && rateLimit === 'removals-today'
    ? { key: 'keepRemoveThisComputerLimit', name, seconds }
    : codeSentence(code);
}
