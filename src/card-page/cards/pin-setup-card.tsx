/*
 * Lets the person choose a PIN once the view allows it, and until then asks for the recovery key
 * through RecoveryKeyEntry.
 */
import { type CardProps, useCard } from '../card-context.ts';
import { Card } from '../parts/card.tsx';
import { NewPin } from '../parts/new-pin.tsx';
import { AccessNotices } from '../parts/notices.tsx';
import { RecoveryKeyEntry } from './lock-cards.tsx';

export function PinSetupCard({ view }: CardProps<'pin-setup'>) {
  const { t } = useCard();
  if (view.pinSetupAllowed) {
    return (
      <Card key="choose" title={t('pinSetupTitle')}>
        <p>{t('pinSetupBody')}</p>
        <AccessNotices />
        <NewPin action="setPin" refusal={view.error} />
      </Card>
    );
  }
  // firstPin changes only the body text. Without onBack, Escape on this page asks for closeOver.
  return (
    <RecoveryKeyEntry
      key="prove"
      title="pinSetupTitle"
      body={view.firstPin ? 'pinSetupProofFirst' : 'pinSetupProof'}
      action="unlockWithRecoveryKey"
    />
  );
}
