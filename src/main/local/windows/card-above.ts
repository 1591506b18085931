import type {
  LocalWindowView,
  WindowScreen,
} from '../../../shared/contracts/local-window-contract.ts';
import type { MainWindowPort } from '../../desktop-shell/main-window-port.ts';
import { shownZoom } from '../../utils/zoom-range.ts';
import { overView } from '../cards/view-decorations.ts';
import type { createLocalOverWindow } from './over-window.ts';
import { createWaitingCard, isAskedFor } from './waiting-card.ts';

interface CardAbovePorts {
  readonly over: ReturnType<typeof createLocalOverWindow>;
  readonly mainWindow: Pick<MainWindowPort, 'native' | 'windowShown' | 'lastZoomFactor'>;
  readonly hideShell: () => void;
  /** Told once of each card that waits for the workspace to be on the screen. */
  readonly onWaits: () => void;
}

/** Which card lies above the open workspace: it may wait, and the person may close it. */
export function createCardAbove({ over, mainWindow, hideShell, onWaits }: CardAbovePorts) {
  /** Closed by the person: the state may go on giving it. */
  let closed: WindowScreen | null = null;
  const waiting = createWaitingCard({
    isBeforePerson: () => over.current() !== null || mainWindow.windowShown(),
    onWaits,
  });

  return Object.freeze({
    /** False: there is no card, or no window of the workspace to stand above. */
    draw(card: LocalWindowView | null): boolean {
      const workspace = mainWindow.native();
      const isClosed = closed === card?.screen;
      const waits = waiting.waits(workspace && !isClosed ? card : null);
      if (!card || !workspace) return false;
      hideShell();
      if (waits) return true;
      if (isClosed) {
        over.close();
        return true;
      }
      closed = null;
      const refusedCode = over.open(workspace, {
        secret: card.takesSecret === true,
        zoomFactor: shownZoom(mainWindow.lastZoomFactor()),
        isAskedFor: isAskedFor(card),
      });
      over.draw(overView(card, refusedCode));
      return true;
    },
    close() {
      over.close();
      closed = null;
    },
    /** It stays away while the state gives it. */
    closeByPerson() {
      const { screen = null } = over.view() ?? {};
      over.close();
      closed = screen;
    },
  });
}
