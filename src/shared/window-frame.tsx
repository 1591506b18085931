import { FRAME_BUTTONS, type FrameButton } from './contracts/local-window-contract.ts';
import { Icon } from './icon.tsx';

const DRAWN: Readonly<Record<FrameButton, string>> = {
  minimize: 'M2 6h8',
  zoom: 'M2.5 2.5h7v7h-7z',
  close: 'M2.5 2.5l7 7m0-7l-7 7',
};
const EDGES = ['top', 'right', 'bottom', 'left'] as const;

/** The buttons of a window that has no frame of the system's. */
export function FrameButtons({
  names,
  press,
}: {
  readonly names: Readonly<Record<FrameButton, string>>;
  readonly press: (button: FrameButton) => void;
}) {
  return (
    <div class="frame-buttons">
      {FRAME_BUTTONS.map(button => (
        <button
          key={button}
          type="button"
          class={button}
          title={names[button]}
          aria-label={names[button]}
          // The keyboard stays where the person writes, also if they then stay after all.
          onMouseDown={event => event.preventDefault()}
          onClick={() => press(button)}
        >
          <Icon drawn={DRAWN[button]} />
        </button>
      ))}
    </div>
  );
}

/** By them the person resizes it. */
export function FrameEdges() {
  return (
    <>
      {EDGES.map(edge => (
        <div key={edge} class={`edge ${edge}`} />
      ))}
    </>
  );
}
