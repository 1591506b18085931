import { useEffect, useRef } from 'preact/hooks';
import { together } from '../../../../src/shared/queues.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { useViewBox } from '../browser/page/view-box.ts';
import { giveKeyboardBack } from '../browser/page/view-keyboard.ts';
import type { Desk } from '../desk/desk.ts';
import type { FileView } from './file-view.ts';

interface BoxedFileProps {
  readonly desk: Desk;
  readonly view: FileView;
  /** Called when the user leaves the file with Shift and Tab. */
  readonly focusTools: () => void;
}

/**
 * The box above which the view with the file is shown. When the box gets the keyboard focus, it
 * passes the focus on to the view.
 */
export function BoxedFile({ desk, view, focusTools }: BoxedFileProps) {
  const box = useRef<HTMLDivElement>(null);
  useViewBox(box, view, desk, true);
  useEffect(() => {
    const giveBack = () => {
      const { activeElement } = document;
      const isFree = activeElement === document.body || activeElement === box.current;
      if (isFree && box.current?.closest('.front')) view.focus();
    };
    const noteFocus = ({ target }: FocusEvent) => {
      if (target !== box.current) view.loseKeyboard();
    };
    // Called when this page gets the keyboard focus, for example after a card of the app has
    // closed. Gives the focus back if the view had it before. Waits a moment, because the user may
    // have clicked on a button of this page, which then needs the focus.
    const comeBack = () => systemClock.after(0, () => view.hasKeyboard() && giveBack());
    // Takes the focus from the box as soon as the view has the keyboard, but not earlier, because
    // key presses would be lost. Otherwise the box would get the focus again when the user clicks
    // on a button next to it.
    const leaveBox = ({ target }: FocusEvent) => target === window && box.current?.blur();
    addEventListener('focusin', noteFocus);
    addEventListener('focus', comeBack);
    addEventListener('blur', leaveBox);
    return together([
      () => removeEventListener('focusin', noteFocus),
      () => removeEventListener('focus', comeBack),
      () => removeEventListener('blur', leaveBox),
      giveKeyboardBack(giveBack),
    ]);
  }, []);
  return (
    // biome-ignore-start lint/a11y/noNoninteractiveTabindex: it passes the focus on to the view
    // biome-ignore-start lint/a11y/noStaticElementInteractions: the view is interactive
    <div
      ref={box}
      class="view-box"
      tabIndex={0}
      // If the user presses Shift and Tab in the view, the focus returns to this box, which passes
      // it on to the tools.
      onFocus={() => (view.hasKeyboard() ? focusTools() : view.focus())}
    >
      <canvas class="last-picture" onPointerDown={({ button }) => button === 0 && view.press()} />
    </div>
    // biome-ignore-end lint/a11y/noNoninteractiveTabindex: it passes the focus on to the view
    // biome-ignore-end lint/a11y/noStaticElementInteractions: the view is interactive
  );
}
