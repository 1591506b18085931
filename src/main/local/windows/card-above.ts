import type {
  LocalWindowView,
  WindowScreen,
} from '../../../shared/contracts/local-window-contract.ts';
import type { MainWindowPort } from '../../desktop-shell/main-window-port.ts';
import { shownZoom } from '../../utils/zoom-range.ts';
import { overView } from '../cards/view-decorations.ts';
import type { createLocalOverWindow } from './over-window.ts';

interface CardAbovePorts {
  readonly over: ReturnType<typeof createLocalOverWindow>;
  readonly mainWindow: Pick<MainWindowPort, 'native' | 'windowShown' | 'lastZoomFactor'>;
  readonly hideShell: () => void;
  /** Told once of each card that has something to say or to ask, and waits for the workspace to be there. */
  readonly onWaits: () => void;
}

/** The person has just asked for them, and has whatever lies before them go behind. */
const ASKED_FOR: readonly WindowScreen[] = ['question', 'account', 'remove-workspace'];

/** Which card lies above the open workspace: it may wait, and the person may close it. */
export function createCardAbove({ over, mainWindow, hideShell, onWaits }: CardAbovePorts) {
  /** Closed by the person: the state may go on giving it. */
  let closed: WindowScreen | null = null;
  let waiting: WindowScreen | null = null;

  /**
   * Asked at every drawing. A card that comes by itself while the workspace is put away would lie over
   * other programs, and take what is typed there.
   */
  function waits(card: LocalWindowView | null): boolean {
    const before = waiting;
    const isBeforePerson = over.current() !== null || mainWindow.windowShown();
    waiting = !card || isBeforePerson || ASKED_FOR.includes(card.screen) ? null : card.screen;
    // Programs that start again want nothing of the person.
    if (waiting !== null && waiting !== before && waiting !== 'restarting') onWaits();
    return waiting !== null;
  }

  return Object.freeze({
    /** False: there is no card, or no window of the workspace to stand above. */
    draw(card: LocalWindowView | null): boolean {
      const workspace = mainWindow.native();
      const isClosed = closed === card?.screen;
      const isWaiting = waits(workspace && !isClosed ? card : null);
      if (!card || !workspace) return false;
      hideShell();
      if (isWaiting) return true;
      if (isClosed) {
        over.close();
        return true;
      }
      closed = null;
      const refusedCode = over.open(workspace, {
        secret: card.takesSecret === true,
        zoomFactor: shownZoom(mainWindow.lastZoomFactor()),
        isAskedFor: ASKED_FOR.includes(card.screen),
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
