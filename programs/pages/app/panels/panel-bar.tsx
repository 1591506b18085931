import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { FrameButtons, FrameEdges } from '../../../../src/shared/window-frame.tsx';
import { Notice } from '../desk/notices.tsx';
import { texts } from '../words.ts';
import type { PanelPlace } from './panel-places.ts';
import { Pin } from './pin.tsx';
import { PresentationBar } from './presentation-bar.tsx';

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
      {kind === 'small' && <Pin room={room} />}
      {kind === 'presented' ? (
        <PresentationBar program={program} />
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
