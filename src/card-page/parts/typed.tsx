import type { ComponentChildren, TargetedKeyboardEvent } from 'preact';
import { useEffect, useId, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { MOST_DEVICE_NAME, plainDeviceName } from '../../shared/computer-names.ts';
import type { WindowAction } from '../../shared/contracts/local-window-contract.ts';
import { plainInvitationCode } from '../../shared/sign-in-ways.ts';
import { useCard } from '../card-context.ts';
import { Problem } from './card.tsx';
import { Eye, type Sight, useSight } from './sight.tsx';
import { type StandingProblem, useSending } from './waits.ts';

interface FieldProps {
  readonly label: string;
  /** A PIN is hidden; a key and a code are read from paper and must be seen. */
  readonly kind: 'pin' | 'key' | 'code' | 'name';
  readonly value: string;
  readonly onValue: (value: string) => void;
  /** Names what is wrong; draws the person back to the field whenever it changes. */
  readonly problem?: string | null | undefined;
  /** The id of the words that say it. */
  readonly problemId?: string;
  /** A PIN's. */
  readonly sight?: Sight;
  /** Another field follows. */
  readonly hasNext?: boolean;
  readonly readOnly?: boolean;
  /** It takes the place of a field that had the keyboard. */
  readonly isAnew?: boolean;
}

export function Field(props: FieldProps) {
  const { label, kind, value, onValue, problem = null, problemId, sight, hasNext = false } = props;
  // A name has the direction of its own letters, and stands as the page does before there are any.
  const nameDirection = value === '' ? undefined : 'auto';
  const { view } = useCard();
  const { readOnly = view.busy, isAnew = false } = props;
  const id = useId();
  const input = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => {
    if (isAnew) input.current?.focus();
  }, []);
  useEffect(() => {
    if (problem === null || view.busy) return;
    // A screen reader says it with the field, once that has the keyboard anew.
    input.current?.blur();
    input.current?.focus();
  }, [problem, view.busy]);
  useLayoutEffect(() => {
    if (input.current && sight) become(input.current, sight.isOpen ? 'text' : 'password');
  }, [sight?.isOpen]);
  return (
    <div class="field">
      <label for={id}>{label}</label>
      <div class="entry">
        <input
          id={id}
          ref={input}
          class={`typed ${kind}`}
          {...(kind === 'pin' ? { type: 'password' } : { type: 'text' })}
          dir={kind === 'name' ? nameDirection : sight?.isOpen ? 'auto' : 'ltr'}
          autocomplete="off"
          autocapitalize="off"
          spellcheck={false}
          maxLength={256}
          value={value}
          readOnly={readOnly}
          disabled={view.pageDialogOpen === true}
          aria-invalid={problem !== null}
          aria-describedby={problem === null ? undefined : problemId}
          onInput={({ currentTarget }) => onValue(currentTarget.value)}
        />
        {sight && <Eye sight={sight} isPassedBy={hasNext} />}
      </div>
    </div>
  );
}

/** In a field that has the keyboard the engine would put the caret before the text. */
function become(field: HTMLInputElement, type: 'text' | 'password') {
  const { selectionStart: caret } = field;
  const hasKeyboard = document.activeElement === field && field.type !== type;
  if (hasKeyboard) field.blur();
  field.type = type;
  if (!hasKeyboard) return;
  field.focus();
  field.setSelectionRange(caret, caret);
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

/** One typed text and the button that sends it, while the card offers that. */
export function TypedForm(props: TypedFormProps) {
  const { view, offers } = useCard();
  const isOffered = useRef(false);
  // Some cards offer nothing while they are busy, and whoever types goes on typing.
  if (!view.busy || offers(props.action)) isOffered.current = offers(props.action);
  return isOffered.current ? <OfferedForm {...props} /> : null;
}

function OfferedForm(props: TypedFormProps) {
  const { action, label, kind, button, look = 'primary', problem, children } = props;
  const { view, t } = useCard();
  const { isSent, send } = useSending();
  const own = useState('');
  const [value, setValue] = props.typed ?? own;
  const [sent, setSent] = useState('');
  const [isNext, setNext] = useState(false);
  const [pinsEmptied, setPinsEmptied] = useState(0);
  const [hadLetters, setHadLetters] = useState(false);
  const sight = useSight(value);
  const problemId = useId();
  const isPin = kind === 'pin';
  const text = READ[kind](value);
  const isTooLong = kind === 'name' && text.length > MOST_DEVICE_NAME;
  // Nobody waits for the check of a wrong PIN before typing the right one.
  const isTaken = isPin || !view.busy;
  const maySend = text !== '' && !isTooLong && !problem?.waits && isTaken && !view.pageDialogOpen;
  // What is being typed now is another text than the one refused.
  const standing = (value === sent && !isSent) || problem?.waits ? problem : null;
  useEffect(() => {
    if (!isNext || view.busy) return;
    setNext(false);
    submit();
  }, [isNext, view.busy]);

  function submit(event?: Event) {
    event?.preventDefault();
    if (!maySend) return;
    if (view.busy) {
      setNext(true);
      return;
    }
    send(action, text);
    // A mistyped key is mended in place; a PIN is typed anew and stays nowhere.
    if (isPin) emptyPin();
    else setSent(value);
    setHadLetters(/\p{L}/u.test(text));
  }
  function emptyPin() {
    setValue('');
    setPinsEmptied(pinsEmptied + 1);
  }
  /** During a wait no button hears it. The answer tells of the wait alone, not of a wrong PIN. */
  function hearEnter({ key, target }: TargetedKeyboardEvent<HTMLFormElement>) {
    const isOfField = key === 'Enter' && target instanceof HTMLInputElement;
    if (!isOfField || !isPin || !problem?.waits || text === '') return;
    send(action, text);
    emptyPin();
  }
  return (
    <form onSubmit={submit} onKeyDown={hearEnter}>
      <Field
        // Undoing would bring the PIN back into the same field.
        key={pinsEmptied}
        isAnew={pinsEmptied > 0}
        label={label}
        kind={kind}
        value={value}
        onValue={next => {
          setValue(next);
          setNext(false);
        }}
        problem={standing?.code}
        problemId={problemId}
        readOnly={!isTaken}
        {...(isPin && { sight })}
      />
      {standing?.text && (
        <Problem id={problemId}>
          {standing.text}
          {/* Behind the dots nobody sees that the keyboard types another language. */}
          {standing.code === 'LOCAL_PIN_WRONG' && hadLetters && ` ${t('pinHadLetters')}`}
        </Problem>
      )}
      {isTooLong && <Problem>{t('nameTooLong', { n: MOST_DEVICE_NAME })}</Problem>}
      {view.pageDialogOpen && <Problem>{t('pageDialogOpenBody')}</Problem>}
      {children}
      <button type="submit" class={look} disabled={!maySend}>
        {view.busy ? t('busy') : button}
      </button>
    </form>
  );
}
