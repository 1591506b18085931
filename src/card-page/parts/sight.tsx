import { useLayoutEffect, useState } from 'preact/hooks';
import { Icon } from '../../shared/icon.tsx';
import { systemClock } from '../../shared/timers.ts';
import { useCard } from '../card-context.ts';

export type Sight = ReturnType<typeof useSight>;

/** Sent, or out of the person's sight. */
const ENDS = ['submit', 'blur', 'visibilitychange'] as const;
/** So long it stays open for somebody who types no more, and may have left. */
const LEFT_MS = 30_000;

/** Lets the person look at what they typed hidden, as in the keyboard's other language. */
export function useSight(typed: unknown) {
  const [isOpen, setOpen] = useState(false);
  // At once: whoever looks away may do so within the same moment.
  useLayoutEffect(() => {
    if (!isOpen) return;
    const close = () => setOpen(false);
    const forget = systemClock.after(LEFT_MS, close);
    for (const end of ENDS) addEventListener(end, close);
    return () => {
      forget();
      for (const end of ENDS) removeEventListener(end, close);
    };
  }, [isOpen, typed]);
  return { isOpen, toggle: () => setOpen(!isOpen) };
}

interface EyeProps {
  readonly sight: Sight;
  /** The Tab key passes it by, on to the next field. */
  readonly isPassedBy: boolean;
}

export function Eye({ sight: { isOpen, toggle }, isPassedBy }: EyeProps) {
  const { t } = useCard();
  const name = t(isOpen ? 'hidePin' : 'showPin');
  return (
    <button
      type="button"
      class="eye"
      aria-label={name}
      title={name}
      tabIndex={isPassedBy ? -1 : 0}
      // The keyboard stays in the field.
      onMouseDown={event => event.preventDefault()}
      onClick={toggle}
    >
      <Icon drawn={isOpen ? `${EYE}M3 13.5l10-11` : EYE} size={16} />
    </button>
  );
}

const EYE = 'M1.5 8Q4.5 3.5 8 3.5T14.5 8Q11.5 12.5 8 12.5T1.5 8zM6 8a2 2 0 1 0 4 0a2 2 0 1 0-4 0';
