import type { ChainStart } from './account-client.ts';
import type { WaitingDeletion } from './service/answers/account-answers.ts';

/**
 * Whether this computer signed in after the waiting deletion was asked for: only then may it remove
 * another computer while the account waits.
 */
export function signedInAfterDeletionAsked(
  { deletionDueAt, fresh }: ChainStart,
  deletion: WaitingDeletion | null,
  freshSignInRequired: boolean | undefined,
): boolean {
  if (deletionDueAt === null || deletion === null) return false;
  // An instant that cannot be read is NaN, which equals nothing.
  if (Date.parse(deletionDueAt) !== Date.parse(deletion.dueAt)) return false;
  return freshSignInRequired !== true || fresh;
}
