import { createContext } from 'preact';
import { useContext } from 'preact/hooks';
import type { LocalWindowView, WindowAction } from '../shared/contracts/local-window-contract.ts';
import type { Words } from './words.ts';

/** What every card is drawn from, and its one way to do something. */
export interface CardContext extends Words {
  readonly view: LocalWindowView;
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
