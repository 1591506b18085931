import { type CardProps, useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card, Problem } from '../parts/card.tsx';
import { Notices } from '../parts/notices.tsx';
import { useProblem } from '../parts/waits.ts';

/** Shows the key once; it may be confirmed only when it stands on the screen. */
export function RecoveryKeyCard({ view }: CardProps<'recovery-key'>) {
  const { t } = useCard();
  const { recoveryKey, keyConfirmable, screenShareWarning, firstRunNotices } = view;
  const problem = useProblem(view.error);
  return (
    <Card title={t('recoveryKeyTitle')}>
      <p>{t('recoveryKeyBody')}</p>
      {screenShareWarning && <p class="warning">{t('macScreenShare')}</p>}
      {recoveryKey ? (
        <ol class="recovery-key" dir="ltr" aria-label={t('recoveryKeyLabel')}>
          {recoveryKey.split('-').map((group, place) => (
            <li key={place}>{group}</li>
          ))}
        </ol>
      ) : (
        <p class="recovery-key waiting">{t('recoveryKeyWaiting')}</p>
      )}
      {problem.text && <Problem>{problem.text}</Problem>}
      <div class="buttons">
        <Ask action="acknowledgeRecoveryKey" look="primary" disabled={!keyConfirmable}>
          {t('recoveryKeyWritten')}
        </Ask>
      </div>
      <Notices codes={firstRunNotices} />
    </Card>
  );
}
