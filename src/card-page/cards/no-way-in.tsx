/*
 * Draws the last page for a person who is locked out. The primary button only calls onFoundKey, so
 * the parent decides what follows; the folder button depends on showProfileFolder being offered.
 */
import { useCard } from '../card-context.ts';
import { Ask, Turn } from '../parts/ask.tsx';
import { Card } from '../parts/card.tsx';

/** For a person who has neither the PIN nor the recovery key. */
export function NoWayIn({ onFoundKey }: { readonly onFoundKey: () => void }) {
  const { t } = useCard();
  return (
    <Card title={t('noWayInTitle')}>
      <p>{t('noWayInBody')}</p>
      <p>{t('noWayInStillBody')}</p>
      <p>{t('noWayInStartOverBody')}</p>
      <div class="buttons">
        <Turn look="primary" onTurn={onFoundKey} says="noWayInFoundKey" />
        <Ask action="showProfileFolder" says="noWayInShowFolder" />
      </div>
    </Card>
  );
}
