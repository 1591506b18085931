/*
 * Draws the warning on an account that is due for deletion, and the fixed list of what a deletion
 * takes and leaves.
 */
import { useCard } from '../../card-context.ts';
import { Ask } from '../../parts/ask.tsx';
import type { AccountProps } from './account-screen.tsx';

/** An account that waits to be deleted, and the ways to keep it. */
export function WaitingDeletion({ account }: AccountProps) {
  const { t } = useCard();
  const { deletionDueOn: date, deletionAskedBy, computers } = account;
  // Draws nothing without a due date, so callers need no check of their own.
  if (!date) return null;
  // Found only if the asking device is listed and is not this one. If B asked and this is A, the
  // text names B and a second button sends B's id with `keepAccount`; on B itself the general text
  // and one button remain.
  const asker = computers.find(
    ({ deviceId, current }) => deviceId === deletionAskedBy?.deviceId && !current,
  );
  return (
    <div class="warning">
      <strong>{t('deletionRequestedTitle', { date })}</strong>
      <p>
        {asker
          ? t('deletionRequestedElsewhereBody', { name: asker.name })
          : t('deletionRequestedBody')}
      </p>
      <div class="buttons">
        <Ask action="keepAccount" says="deletionKeep" />
        {asker && (
          <Ask action="keepAccount" values={[asker.deviceId]}>
            {t('deletionKeepAndRemove', { name: asker.name })}
          </Ask>
        )}
      </div>
    </div>
  );
}

/** What a deleted account takes along and what it leaves. */
export function DeletionFacts() {
  const { t } = useCard();
  return (
    <dl class="facts">
      <dt>{t('deleteGoesTitle')}</dt>
      <dd>{t('deleteGoes')}</dd>
      <dt>{t('deleteKeptTitle')}</dt>
      <dd>{t('deleteKept')}</dd>
      <dt>{t('deleteStaysTitle')}</dt>
      <dd>{t('deleteStays')}</dd>
    </dl>
  );
}
