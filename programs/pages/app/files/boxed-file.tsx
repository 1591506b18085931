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
 * The box over which the program lays the view with the file. The keyboard goes through it into the
 * view.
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
    // After a card of the program, this page gets the keyboard instead of the view. It waits,
    // because a press on a button here also gives the keyboard to this page first.
    const comeBack = () => systemClock.after(0, () => view.hasKeyboard() && giveBack());
    addEventListener('focusin', noteFocus);
    addEventListener('focus', comeBack);
    return together([
      () => removeEventListener('focusin', noteFocus),
      () => removeEventListener('focus', comeBack),
      giveKeyboardBack(giveBack),
    ]);
  }, []);
  return (
    // biome-ignore-start lint/a11y/noNoninteractiveTabindex: the keyboard goes on in the view
    // biome-ignore-start lint/a11y/noStaticElementInteractions: the same
    <div
      ref={box}
      class="view-box"
      tabIndex={0}
      // The box is the last stop of the page, so Shift and Tab lead from the view to it.
      onFocus={() => (view.hasKeyboard() ? focusTools() : view.focus())}
    >
      <canvas class="last-picture" onPointerDown={({ button }) => button === 0 && view.press()} />
    </div>
    // biome-ignore-end lint/a11y/noNoninteractiveTabindex: the same
    // biome-ignore-end lint/a11y/noStaticElementInteractions: the same
  );
}
