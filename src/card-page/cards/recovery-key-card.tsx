import { type CardProps, useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card, Problem } from '../parts/card.tsx';
import { Notices } from '../parts/notices.tsx';
import { useProblem } from '../parts/waits.ts';

/** Shows the key once; it may be confirmed only when it stands on the screen. */
export function RecoveryKeyCard({ view }: CardProps<'recovery-key'>) {
  const { t } = useCard();
  const { recoveryKey, replacesEarlier, keyConfirmable, screenShareWarning } = view;
  const problem = useProblem(view.error);
  return (
    <Card title={t('recoveryKeyTitle')}>
      <p>{t('recoveryKeyBody')}</p>
      {replacesEarlier && <p class="warning">{t('recoveryKeyReplaces')}</p>}
      {screenShareWarning && <p class="warning">{t('macScreenShare')}</p>}
      {recoveryKey ? (
        <p class="recovery-key" dir="ltr">
          {linesOf(recoveryKey).map(line => (
            <span key={line}>{line}</span>
          ))}
        </p>
      ) : (
        <p class="recovery-key waiting">{t('recoveryKeyWaiting')}</p>
      )}
      {problem.text && <Problem>{problem.text}</Problem>}
      <div class="buttons">
        <Ask action="acknowledgeRecoveryKey" look="primary" disabled={!keyConfirmable}>
          {t('recoveryKeyWritten')}
        </Ask>
      </div>
      <Notices codes={view.firstRunNotices} />
    </Card>
  );
}

/** Joined, since whoever reads from the right would write groups that stand apart in that order. */
function linesOf(key: string): readonly string[] {
  return key.match(/.{1,20}/g) ?? [];
}
