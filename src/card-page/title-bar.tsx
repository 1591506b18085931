import type { FrameButton } from '../shared/contracts/local-window-contract.ts';
import { FrameButtons, FrameEdges } from '../shared/window-frame.tsx';
import { useCard } from './card-context.ts';

/**
 * The frame of a window that has none: the person moves it by its bar and resizes it by its edges.
 * It comes last, so that the keyboard reaches the card first.
 */
export function TitleBar({ press }: { readonly press: (button: FrameButton) => void }) {
  const { t } = useCard();
  const names = {
    minimize: t('menuMinimize'),
    zoom: t('resizeWindow'),
    close: t('menuCloseWindow'),
  };
  return (
    <>
      <header class="title-bar">
        <FrameButtons names={names} press={press} />
      </header>
      <FrameEdges />
    </>
  );
}
