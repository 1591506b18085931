/*
 * Shows the recovery key, or a waiting line until the view carries one, and takes the person's
 * word that it is written down. The window draws this card in stages: followKey fetches the view
 * with the key after two paints, then reports the key as shown. The confirm button stays disabled
 * until keyConfirmable is set.
 */
import { type CardProps, useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card, Problem } from '../parts/card.tsx';
import { Notices } from '../parts/notices.tsx';
import { useProblem } from '../parts/waits.ts';

/** Shows the key once; it may be confirmed only when it stands on the screen. */
export function RecoveryKeyCard({ view }: CardProps<'recovery-key'>) {
  const { t } = useCard();
  const { recoveryKey, replacesEarlier, firstRun } = view;
  const { keyConfirmable, screenShareWarning } = view;
  const problem = useProblem(view.error);
  // The key is split after each hyphen, and the lookbehind keeps the hyphen in its group: AB-CD-EF
  // becomes AB-, CD- and EF. Put together, the spans still give the key unchanged.
  return (
    <Card title={t('recoveryKeyTitle')}>
      <p>{t('recoveryKeyBody')}</p>
      {firstRun && <p>{t('recoveryKeyOfEarlierBackup')}</p>}
      {replacesEarlier && (
        <p class="warning">
          {t('recoveryKeyReplaces')} {!firstRun && t('recoveryKeyOfBackups')}
        </p>
      )}
      {screenShareWarning && <p class="warning">{t('macScreenShare')}</p>}
      {recoveryKey ? (
        <p id="recovery-key" class="recovery-key" dir="ltr">
          {recoveryKey.split(/(?<=-)/).map((group, place) => (
            <span key={place}>{group}</span>
          ))}
        </p>
      ) : (
        <p class="recovery-key waiting">{t('recoveryKeyWaiting')}</p>
      )}
      <Problem>{problem.text}</Problem>
      <div class="buttons">
        <Ask
          action="acknowledgeRecoveryKey"
          look="primary"
          disabled={!keyConfirmable}
          about="recovery-key"
          says="recoveryKeyWritten"
        />
        <Ask action="closeOver" says="recoveryKeyKeep" />
      </div>
      <Notices codes={view.firstRunNotices} />
    </Card>
  );
}
