/*
 * Draws the cards for when the app or a page cannot be shown. The first words itself by the code
 * in the view; the second has a fixed text and keeps locking, backup and restore within reach.
 */
import { type CardProps, useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card } from '../parts/card.tsx';

export function UnavailableCard({ view }: CardProps<'unavailable'>) {
  const { t, sentence, offers } = useCard();
  // A lost key is read from the offered actions, not from the code. Offering `showProfileFolder`
  // in any other case would bring up the lost-key texts and hide the sentence for the code, which
  // would then appear only as the reference.
  const isLostForGood = offers('showProfileFolder');
  const { unavailableCode: code, unavailablePart: part, unavailableSpace: space } = view;
  return (
    <Card title={t('unavailableTitle')} first=".primary">
      <p>{isLostForGood ? t('keyLostBody') : sentence(code, { part, space })}</p>
      {isLostForGood && <p>{t('keyLostStartOverBody')}</p>}
      <div class="buttons">
        <Ask action="retry" look="primary" says="retry" />
        <Ask action="showProfileFolder" says="noWayInShowFolder" />
        <Ask action="quit" says="close" />
      </div>
      <p class="quiet">{t('reference', { code })}</p>
    </Card>
  );
}

export function PageUnavailableCard() {
  const { t } = useCard();
  return (
    <Card title={t('unavailableTitle')} first=".primary">
      <p>{t('pageUnavailable')}</p>
      <div class="buttons">
        <Ask action="retry" look="primary" says="retry" />
        <Ask action="lockNow" says="menuLockNow" />
      </div>
      <div class="links">
        <Ask action="backUp" look="link" says="menuBackUp" />
        <Ask action="restore" look="link" says="menuRestore" />
      </div>
    </Card>
  );
}
