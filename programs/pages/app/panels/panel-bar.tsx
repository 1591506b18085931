import { useEffect } from 'preact/hooks';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { FrameButtons, FrameEdges } from '../../../../src/shared/window-frame.tsx';
import { Notice } from '../desk/notices.tsx';
import { texts } from '../words.ts';
import type { PanelPlace } from './panel-places.ts';

interface PanelBarProps extends PanelPlace {
  readonly program: PageBridge;
  readonly foldBack: () => void;
}

/** The frame of a window that holds one room. */
export function PanelBar({ kind, room, program, foldBack }: PanelBarProps) {
  return (
    <header class="title-bar">
      <h1>{texts[room]}</h1>
      <Notice />
      {kind === 'panel' && (
        <button type="button" class="title-act" onClick={foldBack}>
          {texts.putBack}
        </button>
      )}
      {kind === 'presented' ? (
        <EndPresentation end={program.stopPresentation} />
      ) : (
        program.platform !== 'darwin' && (
          <div class="own-frame">
            <FrameButtons
              names={{ minimize: texts.minimize, zoom: texts.fillDesk, close: texts.close }}
              press={button =>
                ({ minimize: program.minimize, zoom: program.maximize, close: program.close })[
                  button
                ]()
              }
            />
            <FrameEdges />
          </div>
        )
      )}
    </header>
  );
}

function EndPresentation({ end }: { readonly end: () => void }) {
  useEffect(() => {
    const listen = ({ key }: KeyboardEvent) => {
      // A question takes the key for itself, and would come back at once.
      if (key === 'Escape' && !document.querySelector('dialog')) end();
    };
    addEventListener('keydown', listen);
    return () => removeEventListener('keydown', listen);
  }, []);
  return (
    <button type="button" class="title-act" onClick={end}>
      {texts.endPresentation}
    </button>
  );
}
