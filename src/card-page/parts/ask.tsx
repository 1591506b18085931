import type { ComponentChildren } from 'preact';
import type { WindowAction } from '../../shared/contracts/local-window-contract.ts';
import type { UiKey } from '../../shared/texts/window-texts.ts';
import { useCard } from '../card-context.ts';

interface AskProps {
  readonly action: WindowAction;
  readonly values?: readonly unknown[];
  readonly look?: 'primary' | 'plain' | 'danger' | 'link';
  readonly disabled?: boolean;
  /** The id of what the button is about, where several buttons say the same. */
  readonly about?: string | undefined;
  readonly says?: UiKey;
  /** In place of words of the program's own. */
  readonly children?: ComponentChildren;
}

/** A button of the main side's; it is there only while the card offers its action. */
export function Ask({ action, values = [], look = 'plain', says, children, ...props }: AskProps) {
  const { view, act, offers, t } = useCard();
  if (!offers(action)) return null;
  return (
    <button
      type="button"
      class={look}
      aria-describedby={props.about}
      disabled={props.disabled || view.busy}
      onClick={() => act(action, ...values)}
    >
      {says ? t(says) : children}
    </button>
  );
}

interface TurnProps {
  readonly look?: AskProps['look'];
  readonly onTurn: () => void;
  readonly says: UiKey;
}

/** A button that only turns the card's own page. */
export function Turn({ look = 'link', onTurn, says }: TurnProps) {
  const { t } = useCard();
  return (
    <button type="button" class={look} onClick={onTurn}>
      {t(says)}
    </button>
  );
}
