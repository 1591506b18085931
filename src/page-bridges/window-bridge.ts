/*
 * Gives a window's page its frozen bridge to the main side. Members that need an answer use
 * request, the others send and expect none. The view channel serves both ways: the page asks on it
 * and hears later views.
 */
import { door } from '../platform/bridge/door.ts';
import {
  WINDOW_CHANNEL_PREFIX,
  WINDOW_EMPTIED_CHANNEL,
  WINDOW_FRAME_CHANNEL,
  WINDOW_KEY_SHOWN_CHANNEL,
  WINDOW_VIEW_CHANNEL,
  type WindowAction,
  type WindowBridge,
} from '../shared/contracts/local-window-contract.ts';

const bridge: WindowBridge = {
  view: (...keyPending) => door.request(WINDOW_VIEW_CHANNEL, ...keyPending),
  keyShown: keyToken => door.request(WINDOW_KEY_SHOWN_CHANNEL, keyToken),
  emptied: () => door.send(WINDOW_EMPTIED_CHANNEL),
  pressFrame: button => door.send(WINDOW_FRAME_CHANNEL, button),
  // Each action has a channel of its own, made of the prefix and the action's name.
  act: (action: WindowAction, ...values) => door.request(WINDOW_CHANNEL_PREFIX + action, ...values),
  onView(hear) {
    door.on(WINDOW_VIEW_CHANNEL, hear);
  },
};

door.expose('kelvoraWindow', bridge);
