import type { ComponentChildren } from 'preact';
import { useEffect, useId, useRef, useState } from 'preact/hooks';
import { MOST_DEVICE_NAME, plainDeviceName } from '../../shared/computer-names.ts';
import type { WindowAction } from '../../shared/contracts/local-window-contract.ts';
import { plainInvitationCode } from '../../shared/sign-in-ways.ts';
import { useCard } from '../card-context.ts';
import { Problem } from './card.tsx';
import { type StandingProblem, useSending } from './waits.ts';

interface FieldProps {
  readonly label: string;
  /** A PIN is hidden; a key and a code are read from paper and must be seen. */
  readonly kind: 'pin' | 'key' | 'code' | 'name';
  readonly value: string;
  readonly onValue: (value: string) => void;
  /** Names what is wrong; draws the person back to the field whenever it changes. */
  readonly problem?: string | null | undefined;
}

export function Field({ label, kind, value, onValue, problem = null }: FieldProps) {
  // An empty field stands as the page does; a name then has the direction of its own letters.
  const direction = value === '' ? undefined : 'auto';
  const { view } = useCard();
  const id = useId();
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (problem !== null && !view.busy) input.current?.focus();
  }, [problem, view.busy]);
  return (
    <div class="field">
      <label for={id}>{label}</label>
      <input
        id={id}
        ref={input}
        class={`typed ${kind}`}
        {...(kind === 'pin' ? { type: 'password' } : { type: 'text' })}
        dir={kind === 'name' ? direction : 'ltr'}
        autocomplete="off"
        autocapitalize="off"
        spellcheck={false}
        maxLength={256}
        value={value}
        readOnly={view.busy}
        disabled={view.pageDialogOpen === true}
        aria-invalid={problem !== null}
        onInput={({ currentTarget }) => onValue(currentTarget.value)}
      />
    </div>
  );
}

/** What is sent of it. A PIN may begin or end with a space; around anything else it is a slip. */
const READ: Readonly<Record<FieldProps['kind'], (typed: string) => string>> = {
  pin: typed => typed,
  key: typed => typed.trim(),
  code: plainInvitationCode,
  name: plainDeviceName,
};

/** What stands in a field, and what changes it. */
export type Typed = readonly [string, (value: string) => void];

interface TypedFormProps {
  readonly action: WindowAction;
  readonly label: string;
  readonly kind: FieldProps['kind'];
  readonly button: string;
  readonly look?: 'primary' | 'danger';
  readonly problem?: StandingProblem;
  /** For a text that outlives the form. */
  readonly typed?: Typed;
  readonly children?: ComponentChildren;
}

/** One typed text and the button that sends it. */
export function TypedForm(props: TypedFormProps) {
  const { action, label, kind, button, look = 'primary', problem, children } = props;
  const { view, offers, t } = useCard();
  const { isSent, send } = useSending();
  const own = useState('');
  const [value, setValue] = props.typed ?? own;
  const [sent, setSent] = useState('');
  if (!offers(action)) return null;
  const text = READ[kind](value);
  const isTooLong = kind === 'name' && text.length > MOST_DEVICE_NAME;
  const maySend =
    text !== '' && !isTooLong && !problem?.waits && !view.busy && !view.pageDialogOpen;
  // What is being typed now is another text than the one refused.
  const standing = (value === sent && !isSent) || problem?.waits ? problem : null;

  function submit(event: Event) {
    event.preventDefault();
    if (!maySend) return;
    send(action, text);
    // A mistyped key is mended in place; a PIN is typed anew and stays nowhere.
    const left = kind === 'pin' ? '' : value;
    setValue(left);
    setSent(left);
  }
  return (
    <form onSubmit={submit}>
      <Field label={label} kind={kind} value={value} onValue={setValue} problem={standing?.code} />
      {standing?.text && <Problem>{standing.text}</Problem>}
      {isTooLong && <Problem>{t('nameTooLong', { n: MOST_DEVICE_NAME })}</Problem>}
      {view.pageDialogOpen && <Problem>{t('pageDialogOpenBody')}</Problem>}
      {children}
      <button type="submit" class={look} disabled={!maySend}>
        {view.busy ? t('busy') : button}
      </button>
    </form>
  );
}
