import { render } from 'preact';
import { overCancelAction } from '../main/local/cards/view-decorations.ts';
import type {
  LocalWindowView,
  WindowAction,
  WindowBridge,
} from '../shared/contracts/local-window-contract.ts';
import { letFocusBeHeard } from '../shared/heard-focus.ts';
import { onSizeWanted } from '../shared/page-sizes.ts';
import { dropStrayPresses } from '../shared/second-press.ts';
import { isRecord } from '../shared/strict-read.ts';
import { CardWindow } from './card-window.tsx';

declare const kelvoraWindow: WindowBridge;

/** A Mac's windows keep the system's own frame. */
const pressFrame = /Mac/.test(navigator.platform) ? undefined : kelvoraWindow.pressFrame;

let view: LocalWindowView | null = null;
/** What was asked and is not answered yet: a second press of the same button is the first one. */
const underWay = new Set<WindowAction>();

function draw(next: unknown) {
  if (!isView(next)) return;
  // What kept the card busy has ended, though the word of it may still be on its way.
  if (view?.busy && !next?.busy) underWay.clear();
  view = next;
  render(next && <CardWindow view={next} act={act} pressFrame={pressFrame} />, document.body);
  afterTwoPaints(() => (next ? followKey(next) : kelvoraWindow.emptied()));
}

async function act(action: WindowAction, ...values: readonly unknown[]) {
  if (!view?.actions.includes(action) || underWay.has(action)) return;
  underWay.add(action);
  try {
    await kelvoraWindow.act(action, ...values);
  } catch {
    // How an action went is told by the next card.
  } finally {
    underWay.delete(action);
  }
}

/** The recovery key comes only after its window was painted protected, and is confirmed once drawn. */
async function followKey(drawn: LocalWindowView) {
  if (drawn !== view || drawn.screen !== 'recovery-key') return;
  const { keyPending, keyToken, keyConfirmable } = drawn;
  if (keyPending !== undefined) draw(await kelvoraWindow.view(keyPending));
  else if (keyToken !== undefined && !keyConfirmable) draw(await kelvoraWindow.keyShown(keyToken));
}

function afterTwoPaints(run: () => void) {
  requestAnimationFrame(() => requestAnimationFrame(run));
}

/** The main side is this program too: only the absence of a card needs to be told apart. */
function isView(value: unknown): value is LocalWindowView | null {
  return value === null || (isRecord(value) && typeof value.screen === 'string');
}

addEventListener('keydown', event => {
  const action = event.key === 'Escape' && overCancelAction(view);
  if (action) void act(action, ...(action === 'answerQuestion' ? ['no'] : []));
});
/** What is pressed, filled in or marked on a card. */
const TAKES_FOCUS = '.card :is(button, input, label, summary, .document, .recovery-key)';
// Any other click, also on a language, leaves the focus where the person types.
addEventListener('mousedown', event => {
  if (!(event.target instanceof Element && event.target.closest(TAKES_FOCUS))) {
    event.preventDefault();
  }
});
followCardSize();
letFocusBeHeard();
dropStrayPresses();
kelvoraWindow.onView(draw);
void kelvoraWindow.view().then(draw);

/** Lets the person draw the cards larger. */
function followCardSize(): void {
  let size = 1;
  onSizeWanted(
    () => size,
    next => {
      size = next;
      // All of a card is measured by its letters.
      document.documentElement.style.fontSize = `${next * 100}%`;
    },
  );
}
