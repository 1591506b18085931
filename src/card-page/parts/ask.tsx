import type { ComponentChildren } from 'preact';
import type { WindowAction } from '../../shared/contracts/local-window-contract.ts';
import { useCard } from '../card-context.ts';

interface AskProps {
  readonly action: WindowAction;
  readonly values?: readonly unknown[];
  readonly look?: 'primary' | 'plain' | 'danger' | 'link';
  readonly disabled?: boolean;
  /** The id of what the button is about, where several buttons say the same. */
  readonly about?: string | undefined;
  readonly children: ComponentChildren;
}

/** A button of the main side's; it is there only while the card offers its action. */
export function Ask(props: AskProps) {
  const { action, values = [], look = 'plain', disabled = false, about, children } = props;
  const { view, act, offers } = useCard();
  if (!offers(action)) return null;
  return (
    <button
      type="button"
      class={look}
      aria-describedby={about}
      disabled={disabled || view.busy}
      onClick={() => act(action, ...values)}
    >
      {children}
    </button>
  );
}

/** A button that only turns the card's own page. */
export function Turn({
  look = 'link',
  onTurn,
  children,
}: {
  readonly look?: AskProps['look'];
  readonly onTurn: () => void;
  readonly children: ComponentChildren;
}) {
  return (
    <button type="button" class={look} onClick={onTurn}>
      {children}
    </button>
  );
}
