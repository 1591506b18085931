import type { UiKey } from '../main/local/texts/window-texts.ts';
import { FRAME_BUTTONS, type FrameButton } from '../shared/contracts/local-window-contract.ts';
import { useCard } from './card-context.ts';

const BUTTONS: Readonly<Record<FrameButton, { readonly name: UiKey; readonly drawn: string }>> = {
  minimize: { name: 'menuMinimize', drawn: 'M2 6h8' },
  zoom: { name: 'menuZoom', drawn: 'M2.5 2.5h7v7h-7z' },
  close: { name: 'menuCloseWindow', drawn: 'M2.5 2.5l7 7m0-7l-7 7' },
};
const EDGES = ['top', 'right', 'bottom', 'left'] as const;

/**
 * The frame of a window that has none: the person moves it by its bar and resizes it by its edges.
 * It comes last, so that the keyboard reaches the card first.
 */
export function TitleBar({ press }: { readonly press: (button: FrameButton) => void }) {
  const { t } = useCard();
  return (
    <>
      <header class="title-bar">
        {FRAME_BUTTONS.map(button => (
          <button
            key={button}
            type="button"
            class={button}
            aria-label={t(BUTTONS[button].name)}
            onClick={() => press(button)}
          >
            <svg viewBox="0 0 12 12" aria-hidden="true">
              <path d={BUTTONS[button].drawn} />
            </svg>
          </button>
        ))}
      </header>
      {EDGES.map(edge => (
        <div key={edge} class={`edge ${edge}`} />
      ))}
    </>
  );
}
