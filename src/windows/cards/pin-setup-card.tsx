/*
 * Lets a person set a PIN, but only while the view says it is allowed; until then the card asks
 * for the recovery key. Which half shows depends on the view alone, so nothing here remembers that
 * a proof was given. The typed PINs stay in local state until a matching pair goes out through
 * act.
 */
import { useState } from 'preact/hooks';
import { useCard } from '../card-context.ts';
import { Card, Problem } from '../parts/card.tsx';
import { Field } from '../parts/typed.tsx';
import { useProblem } from '../parts/waits.ts';
import { RecoveryKeyEntry } from './lock-cards.tsx';

export function PinSetupCard() {
  const { view } = useCard();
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

/** Typed twice, since a slip would lock the person out until the recovery key is found. */
function ChoosePin() {
  const { view, act, t } = useCard();
  const [pin, setPin] = useState('');
  const [again, setAgain] = useState('');
  const [differs, setDiffers] = useState(false);
  const refusal = useProblem(view.error);
  // A mismatch found here hides a refusal in the view's error, until the next submit compares the
  // two again.
  const problem = differs ? t('pinMismatch') : refusal.text;

  function save(event: Event) {
    event.preventDefault();
    // Set on every submit, so 1234 and 1243 show the mismatch and send nothing, and a corrected
    // pair clears it.
    setDiffers(pin !== again);
    if (pin === again && pin !== '') act('setPin', pin);
  }
  return (
    <Card title={t('pinSetupTitle')}>
      <p>{t('pinSetupBody')}</p>
      <form onSubmit={save}>
        <Field label={t('pinLabel')} kind="pin" value={pin} onValue={setPin} problem={problem} />
        <Field label={t('pinRepeatLabel')} kind="pin" value={again} onValue={setAgain} />
        {problem && <Problem>{problem}</Problem>}
        <button type="submit" class="primary" disabled={!pin || !again || view.busy}>
          {view.busy ? t('busy') : t('pinSetupButton')}
        </button>
      </form>
    </Card>
  );
}
