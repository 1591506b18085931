import type { TargetedKeyboardEvent } from 'preact';
import { useState } from 'preact/hooks';
import { type CardProps, useCard } from '../card-context.ts';
import { Card, Problem } from '../parts/card.tsx';
import { AccessNotices } from '../parts/notices.tsx';
import { Field } from '../parts/typed.tsx';
import { useProblem, useSending } from '../parts/waits.ts';
import { RecoveryKeyEntry } from './lock-cards.tsx';

export function PinSetupCard({ view }: CardProps<'pin-setup'>) {
  if (view.pinSetupAllowed) return <ChoosePin key="choose" />;
  return (
    <RecoveryKeyEntry
      key="prove"
      title="pinSetupTitle"
      body={view.firstPin ? 'pinSetupProofFirst' : 'pinSetupProof'}
      action="unlockWithRecoveryKey"
    />
  );
}

const NO_PROBLEM = { code: null, text: null };

/** Typed twice, since a slip would lock the person out until the recovery key is found. */
function ChoosePin() {
  const { view, t } = useCard();
  const { isSent, send } = useSending();
  const [pin, setPin] = useState('');
  const [again, setAgain] = useState('');
  const [mismatches, setMismatches] = useState(0);
  const refusal = useProblem(view.error);
  const problem =
    mismatches > 0 ? { code: `mismatch ${mismatches}`, text: t('pinMismatch') } : refusal;
  // What is being typed now is another PIN than the one refused.
  const { code, text } = pin || again || isSent ? NO_PROBLEM : problem;

  function save(event: Event) {
    event.preventDefault();
    if (!pin || !again || view.busy) return;
    setMismatches(pin === again ? 0 : mismatches + 1);
    if (pin === again) send('setPin', pin);
    // Hidden letters cannot be mended, only typed anew.
    setPin('');
    setAgain('');
  }
  /** Whoever ends the first with Enter types on in the second. */
  function goOn({ key, currentTarget }: TargetedKeyboardEvent<HTMLFormElement>) {
    if (key === 'Enter' && pin && !again) currentTarget.querySelectorAll('input')[1]?.focus();
  }
  return (
    <Card title={t('pinSetupTitle')}>
      <p>{t('pinSetupBody')}</p>
      <AccessNotices />
      <form onSubmit={save} onKeyDown={goOn}>
        <Field label={t('pinLabel')} kind="pin" value={pin} onValue={setPin} problem={code} />
        <Field label={t('pinRepeatLabel')} kind="pin" value={again} onValue={setAgain} />
        {text && <Problem key={code}>{text}</Problem>}
        <button type="submit" class="primary" disabled={!pin || !again || view.busy}>
          {view.busy ? t('busy') : t('pinSetupButton')}
        </button>
      </form>
    </Card>
  );
}
