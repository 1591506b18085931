import type { ComponentChildren } from 'preact';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { FrameButtons, FrameEdges } from '../../../../src/shared/window-frame.tsx';
import { texts } from '../words.ts';

interface OwnFrameProps {
  readonly program: PageBridge;
  /** The names of its last two buttons. */
  readonly zoom: string;
  readonly close: string;
  readonly fillsScreen?: boolean;
  /** What stands before the buttons. */
  readonly children?: ComponentChildren;
}

/** In place of the system's frame, which a Mac's windows keep. */
export function OwnFrame({ program, zoom, close, fillsScreen, children }: OwnFrameProps) {
  if (program.platform === 'darwin') return null;
  const press = { minimize: program.minimize, zoom: program.maximize, close: program.close };
  return (
    <div class="own-frame">
      {children}
      <FrameButtons
        names={{ minimize: texts.minimize, zoom, close }}
        press={button => press[button]()}
      />
      {!fillsScreen && <FrameEdges />}
    </div>
  );
}
