/*
 * Registers the channels through which the card's page reads its view, reports tokens to the key
 * gate and asks for actions. Every call is first checked for its sender: a stranger gets null for
 * a view and the refusal for an action.
 */
import type { ChannelEvent, Channels } from '../../../platform/channels.ts';
import {
  type LocalWindowView,
  WINDOW_ACTIONS,
  WINDOW_CHANNEL_PREFIX,
  WINDOW_KEY_SHOWN_CHANNEL,
  WINDOW_VIEW_CHANNEL,
  type WindowAction,
  type WindowAnswer,
} from '../../../shared/contracts/local-window-contract.ts';
import { together } from '../../../shared/queues.ts';
import type { KeyGate } from './key-gate.ts';
import { REFUSED } from './window-actions.ts';

interface CardCallPorts {
  readonly channels: Pick<Channels, 'handle'>;
  /** Whether it comes from the page of the card that is drawn now. */
  readonly isFromCard: (event: ChannelEvent) => boolean;
  readonly view: () => LocalWindowView | null;
  /**
   * Asked anew at each call, so a token goes to the gate that is current then.
   */
  readonly keyGate: () => KeyGate;
  readonly act: (action: WindowAction, values: readonly unknown[]) => Promise<WindowAnswer>;
}

/** Answers all that the card's page asks; answers the end of that. */
export function answerCardPage(ports: CardCallPorts): () => void {
  const { channels, isFromCard, view, keyGate, act } = ports;

  // Tells the token before it reads the view, so the answer already shows what the token changed.
  // Without exactly one value it only reads.
  const answerView =
    (tell: (token: unknown) => void) =>
    (event: ChannelEvent, ...values: unknown[]) => {
      if (!isFromCard(event)) return null;
      if (values.length === 1) tell(values[0]);
      return view();
    };
  return together([
    channels.handle(
      WINDOW_VIEW_CHANNEL,
      answerView(token => keyGate().release(token)),
    ),
    channels.handle(
      WINDOW_KEY_SHOWN_CHANNEL,
      answerView(token => keyGate().drawn(token)),
    ),
    ...WINDOW_ACTIONS.map(action =>
      channels.handle(WINDOW_CHANNEL_PREFIX + action, (event, ...values) =>
        isFromCard(event) ? act(action, values) : REFUSED,
      ),
    ),
  ]);
}
