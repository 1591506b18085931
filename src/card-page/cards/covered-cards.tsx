/*
 * Draws the lock card that stands over a running recording, and the one shown while that recording
 * is saved. The first takes the PIN and sends it as `uncover`, or offers to stop and lock without
 * it.
 */
import { useState } from 'preact/hooks';
import { type CardProps, useCard } from '../card-context.ts';
import { Ask, Turn } from '../parts/ask.tsx';
import { Card } from '../parts/card.tsx';
import { Steps } from '../parts/progress.tsx';
import { TypedForm } from '../parts/typed.tsx';
import { useProblem } from '../parts/waits.ts';

/** Locked while a recording goes on behind it. */
export function CoveredCard({ view }: CardProps<'covered'>) {
  const { t } = useCard();
  // Goes to true and not back while the card stands. It brings the explanation, rewords the stop
  // button and removes the link that set it; the action stays `stopRecordingAndLock`.
  const [forgot, setForgot] = useState(false);
  return (
    <Card title={t('lockedTitle')}>
      <p class="lamp">{t('coverLine')}</p>
      <TypedForm
        action="uncover"
        label={t('pinLabel')}
        kind="pin"
        button={t('lockedButton')}
        problem={useProblem(view.error)}
      />
      <p class="quiet">{t('coverBound', { time: view.coverUntil })}</p>
      {forgot && <p>{t('coverForgotPinBody')}</p>}
      <div class="buttons">
        <Ask
          action="stopRecordingAndLock"
          says={forgot ? 'coverStopSaveLock' : 'coverStopAndLock'}
        />
      </div>
      <div class="links">
        {!forgot && <Turn onTurn={() => setForgot(true)} says="forgotPin" />}
        <Ask action="quit" look="link" says="close" />
      </div>
    </Card>
  );
}

/**
 * Has neither a PIN field nor a stop button: closing is the one request left here.
 */
export function CoveredSavingCard() {
  const { t } = useCard();
  return (
    <Card title={t('lockedTitle')}>
      <Steps step={t('coverSaving')} />
      <div class="links">
        <Ask action="quit" look="link" says="close" />
      </div>
    </Card>
  );
}
