import type { Fields } from '../../../../shared/strict-read.ts';
import { jsonObjectOf, type TransportOutcome } from '../../account/service/account-http.ts';
import { isOverloaded } from '../tokens/token-answer.ts';

export const MAX_PROFILE_ANSWER_BYTES = 65_536;

/**
 * What a provider tells of the signed-in account, its members of any form. Null for an answer that
 * is none; "unavailable" where asking later may help.
 */
export type AccountProfile = Fields | 'unavailable' | null;

export function readAccountProfile(outcome: TransportOutcome): AccountProfile {
  if (outcome.kind === 'failed')
    return outcome.reason === 'address-not-allowed' ? null : 'unavailable';
  if (isOverloaded(outcome)) return 'unavailable';
  return outcome.status === 200 ? jsonObjectOf(outcome) : null;
}
