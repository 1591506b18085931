import { Fragment, type TargetedKeyboardEvent } from 'preact';
import { useEffect, useId, useState } from 'preact/hooks';
import type { CodedProblem } from '../../shared/contracts/local-window-contract.ts';
import { plainPin } from '../../shared/plain-pin.ts';
import { useCard } from '../card-context.ts';
import { Problem } from './card.tsx';
import { useSight } from './sight.tsx';
import { Field } from './typed.tsx';
import { useProblem, useSending } from './waits.ts';

interface NewPinProps {
  /** To change it takes the one of now too. */
  readonly action: 'setPin' | 'changePin';
  readonly refusal: CodedProblem | null;
}

const NOTHING_TYPED = { now: '', pin: '', again: '' };
const NO_PROBLEM = { code: null, text: null };
/** They are about the PIN of now. */
const NOT_PROVED = /^LOCAL_PIN_(?:WRONG|WAIT)$/;

/** Typed twice, since a slip would lock the person out until the recovery key is found. */
export function NewPin({ action, refusal }: NewPinProps) {
  const { view, t } = useCard();
  const { isSent, send } = useSending();
  const [typed, setTyped] = useState(NOTHING_TYPED);
  const [tries, setTries] = useState(0);
  const [isMismatch, setMismatch] = useState(false);
  const standing = useProblem(refusal);
  const sight = useSight(typed);
  const problemId = useId();
  const changes = action === 'changePin';
  const { now, pin, again } = typed;
  const isWhole = pin !== '' && again !== '' && (now !== '' || !changes);
  const maySend = isWhole && !isSent && !view.busy && !view.pageDialogOpen;
  const problem = isMismatch ? { code: `mismatch ${tries}`, text: t('pinMismatch') } : standing;
  const isNotProved = changes && NOT_PROVED.test(problem.code ?? '');
  // What is being typed now is another PIN than the one refused.
  const isAnother = isSent || (isNotProved ? now : pin || again);
  const { code, text } = isAnother && !standing.waits ? NO_PROBLEM : problem;
  const isRefused = standing.code !== null && !isSent && !view.busy;
  useEffect(() => {
    if (isRefused) typeAnew(isNotProved ? { ...typed, now: '' } : { ...NOTHING_TYPED, now });
  }, [isRefused]);

  function save(event?: Event) {
    event?.preventDefault();
    if (!maySend) return;
    const isSame = plainPin(pin) === plainPin(again);
    setMismatch(!isSame);
    if (isSame) send(action, ...(changes ? [now, pin] : [pin]));
    else typeAnew({ ...NOTHING_TYPED, now });
  }
  /** Hidden letters cannot be mended. What is left has nothing wrong with it. */
  function typeAnew(left: typeof typed) {
    setTyped(left);
    setTries(tries + 1);
  }
  /** Whoever ends a field with Enter types on in the next. */
  function goOn({ key, target, currentTarget }: TargetedKeyboardEvent<HTMLFormElement>) {
    if (key !== 'Enter' || !(target instanceof HTMLInputElement)) return;
    if (isWhole) {
      // During a wait no button hears it, and the answer tells of the wait alone.
      if (standing.waits) save();
      return;
    }
    const fields = [...currentTarget.querySelectorAll('input')];
    fields.find(({ value }) => value === '')?.focus();
  }
  const field = (name: keyof typeof typed) => ({
    kind: 'pin' as const,
    value: typed[name],
    sight,
    problemId,
    hasNext: name !== 'again',
    onValue: (value: string) => setTyped({ ...typed, [name]: value }),
  });
  const told = text && (
    <Problem key={code} id={problemId}>
      {text}
    </Problem>
  );
  return (
    <form onSubmit={save} onKeyDown={goOn}>
      {/* Undoing would bring the PINs back into the same fields. */}
      <Fragment key={tries}>
        {changes && (
          <Field {...field('now')} label={t('pinNowLabel')} problem={isNotProved ? code : null} />
        )}
        {isNotProved && told}
        <Field
          {...field('pin')}
          label={t(changes ? 'pinNewLabel' : 'pinLabel')}
          problem={isNotProved ? null : code}
        />
        <Field {...field('again')} label={t('pinRepeatLabel')} />
      </Fragment>
      {!isNotProved && told}
      {view.pageDialogOpen && <Problem>{t('pageDialogOpenBody')}</Problem>}
      <button type="submit" class="primary" disabled={!maySend || standing.waits}>
        {view.busy ? t('busy') : t(changes ? 'pinChangeButton' : 'pinSetupButton')}
      </button>
    </form>
  );
}
