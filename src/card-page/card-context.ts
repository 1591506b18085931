import { createContext } from 'preact';
import { useContext } from 'preact/hooks';
import type {
  CardFrame,
  LocalWindowView,
  WindowAction,
  WindowScreen,
} from '../shared/contracts/local-window-contract.ts';
import type { Words } from './words.ts';

export interface CardProps<Screen extends WindowScreen> {
  readonly view: LocalWindowView<Screen>;
}

/** What all parts of a card may use, and its one way to do something. */
export interface CardContext extends Words {
  readonly view: CardFrame;
  /** Asks the main side; nothing happens while the card does not offer the action. */
  act(action: WindowAction, ...values: readonly unknown[]): void;
  offers(action: WindowAction): boolean;
}

export const CurrentCard = createContext<CardContext | null>(null);

export function useCard(): CardContext {
  const card = useContext(CurrentCard);
  if (!card) throw new Error('Cards are drawn inside the window.');
  return card;
}
