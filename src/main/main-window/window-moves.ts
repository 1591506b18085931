import type { Displays } from '../../platform/displays.ts';
import type { Bounds } from '../../platform/windows.ts';
import { display, windowControls } from '../../shared/contracts/page-bridge/window-families.ts';
import { settledStep } from '../../shared/timers.ts';
import { fillsDisplay } from '../utils/fullscreen-mode.ts';
import { inside } from '../utils/rectangles.ts';
import type { CurrentWindow } from './current-window.ts';
import { tellPageItsSize } from './page-size.ts';
import type { WorkspacePage } from './workspace-page.ts';

/** Fewer are a window manager's own doing, unless the person is known to hold the window. */
const MIN_DRAG_MOVES_TO_MAXIMIZE = 3;
const DRAG_END_MS = 150;
/** How long a press that moves nothing may pass for a drag. */
const FIRST_MOVE_MS = 1000;
const SIZE_AFTER_MOVE_MS = 120;
const OWN_CHANGE_MS = 250;

interface WindowMovesPorts {
  readonly displays: Displays;
  readonly page: WorkspacePage;
  readonly platform: NodeJS.Platform;
  /** The window stands on a display of another scale now. */
  readonly onScaleChange: () => void;
}

/** Tells the page how its window moves, and fills the display to which the person drags it. */
export function followMoves(current: CurrentWindow, ports: WindowMovesPorts): void {
  const { window, hear } = current;
  const { displays, page, platform } = ports;
  const scaleNow = () => displays.matching(window.bounds()).scaleFactor;
  let scaleFactor = scaleNow();
  let drag: { readonly from: Bounds; moves: number } | null = null;
  /** Where the window stood when the person took hold of it; null once it has moved. */
  let held: Bounds | null = null;
  /** What the program itself did to the window is still on its way through the window manager. */
  let isOwnChange = false;

  const ownChangeIsOver = settledStep(current, OWN_CHANGE_MS, () => {
    isOwnChange = false;
  });
  const dragIsOver = settledStep(current, DRAG_END_MS, () => {
    const ended = drag;
    drag = null;
    page.dispatchToRenderer(windowControls.onWindowDragStateChange, false);
    if (ended === null || ended.moves === 0) return;
    const isPersons = held !== null || ended.moves >= MIN_DRAG_MOVES_TO_MAXIMIZE;
    held = null;
    if (isPersons && isElsewhere(ended.from)) fillDisplay();
  });
  const placeIsKnown = settledStep(current, SIZE_AFTER_MOVE_MS, () => {
    tellPageItsSize(page);
    const now = scaleNow();
    if (now === scaleFactor) return;
    scaleFactor = now;
    page.dispatchToRenderer(display.onScaleFactorChanged, {
      scaleFactor,
      reason: 'move',
    });
    ports.onScaleChange();
  });

  /** A resized window has moved too. */
  function isElsewhere(from: Bounds) {
    const { width, height } = window.bounds();
    return width === from.width && height === from.height && !fillsDisplay(window, platform);
  }

  function beginDrag() {
    if (drag !== null) return drag;
    drag = { from: held ?? window.bounds(), moves: 0 };
    page.dispatchToRenderer(windowControls.onWindowDragStateChange, true);
    return drag;
  }

  /** On the display of its middle, where it also lies once it is made smaller again. */
  function fillDisplay() {
    const { x, y, width, height } = window.bounds();
    const centre = { x: x + Math.round(width / 2), y: y + Math.round(height / 2) };
    const { workArea } = displays.matching({ ...centre, width: 1, height: 1 });
    window.setBounds(inside(workArea, window.bounds()));
    window.maximize();
  }

  hear('resize', () => tellPageItsSize(page));
  hear('will-move', () => {
    held = window.bounds();
    beginDrag();
    dragIsOver.later(FIRST_MOVE_MS);
  });
  hear('placed', () => {
    held = null;
    isOwnChange = true;
    ownChangeIsOver.later();
  });
  hear('move', () => {
    if (isOwnChange) return;
    placeIsKnown.later();
    // Nobody drags a window that fills its display: it has only just come there.
    if (held === null && fillsDisplay(window, platform)) return;
    beginDrag().moves += 1;
    dragIsOver.later();
  });
}
