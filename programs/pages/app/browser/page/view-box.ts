import type { RefObject } from 'preact';
import { useLayoutEffect } from 'preact/hooks';
import type { Bounds } from '../../../../../src/shared/contracts/page-bridge/window-families.ts';
import { settledStep, systemClock } from '../../../../../src/shared/timers.ts';
import { beforeCover } from '../../desk/covers.ts';
import type { Desk } from '../../desk/desk.ts';
import { drawLastPicture } from './last-picture.ts';

/** Most pages are there by then. */
const FIRST_SIGHT_MS = 1_500;
/** The views that have been visible at least once since the workspace's page was loaded. */
const seen = new WeakSet<BoxedView>();

/** A view that is shown exactly above a box in the workspace's page. */
interface BoxedView {
  /** Resolves to a screenshot of the view as a JPEG file, or to null if the view shows nothing. */
  readonly picture: () => Promise<Uint8Array<ArrayBuffer> | null>;
  /** Shows the view above this part of the workspace's page, or hides it if `place` is null. */
  readonly lay: (place: Bounds | null) => void;
}

/**
 * Keeps the view exactly above its box while the box moves, scrolls or changes its size. A view is
 * always above everything that the workspace's page draws. So while another inner window overlaps
 * the box, the view is hidden and the box shows a screenshot of it.
 */
export function useViewBox(
  box: RefObject<HTMLElement | null>,
  view: BoxedView,
  desk: Desk,
  isWanted: boolean,
): void {
  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    let frame = 0;
    /** Where the page can be seen now. */
    let place: Bounds | null = null;
    let isDrawing = false;
    const over = new AbortController();
    const { signal } = over;
    /** A smaller window came back in front of it: in sight for a moment, it leaves its first picture. */
    let isFirstSight = false;
    const endFirstSight = settledStep(systemClock, FIRST_SIGHT_MS, () => {
      isFirstSight = false;
      laySoon();
    });
    const leavePicture = async () => {
      const canvas = element.querySelector('canvas');
      if (canvas && place) await drawLastPicture(canvas, view.picture(), place);
    };
    const lay = async () => {
      frame = 0;
      // What changes until the picture is drawn counts then.
      if (isDrawing || isFirstSight) return;
      if (place && isCovered(element)) {
        isDrawing = true;
        await leavePicture();
        isDrawing = false;
        if (signal.aborted) return;
      }
      const isHidden = isCovered(element);
      isFirstSight = isWanted && isHidden && !seen.has(view) && element.closest('[inert]') === null;
      if (isFirstSight) endFirstSight.later();
      place = isWanted && (!isHidden || isFirstSight) ? seenPart(element) : null;
      if (place !== null) seen.add(view);
      view.lay(place);
    };
    // Once for all that changes before the next picture, and after the page has drawn it.
    const laySoon = () => {
      frame ||= requestAnimationFrame(() => void lay());
    };
    const resized = new ResizeObserver(laySoon);
    resized.observe(element);
    const stopHearing = desk.onChange(laySoon);
    const stopPreparing = beforeCover(leavePicture);
    addEventListener('scroll', laySoon, { capture: true, passive: true, signal });
    addEventListener('resize', laySoon, { signal });
    const lookAgain = () => {
      // A card of the program lay above it until now, as after a backup, and it left no picture.
      if (place === null && element.querySelector('canvas')?.style.width === '') seen.delete(view);
      laySoon();
    };
    addEventListener('focus', lookAgain, { signal });
    laySoon();
    return () => {
      over.abort();
      cancelAnimationFrame(frame);
      endFirstSight.cancel();
      resized.disconnect();
      stopHearing();
      stopPreparing();
    };
  }, [isWanted]);
}

/** Null when the box was scrolled, or moved, out of sight. */
function seenPart(box: HTMLElement): Bounds | null {
  const rooms = [box, box.closest('.content'), box.closest('.desk')].filter(room => room !== null);
  const all = rooms.map(room => room.getBoundingClientRect());
  const x = Math.max(...all.map(({ left }) => left));
  const y = Math.max(...all.map(({ top }) => top));
  const width = Math.min(...all.map(({ right }) => right)) - x;
  const height = Math.min(...all.map(({ bottom }) => bottom)) - y;
  return width >= 1 && height >= 1 ? { x, y, width, height } : null;
}

function isCovered(box: HTMLElement): boolean {
  const own = box.closest('.desk-window');
  const level = (window: Element) => Number(getComputedStyle(window).zIndex);
  return [...document.querySelectorAll('.desk-window')].some(
    other => own !== null && level(other) > level(own) && overlap(other, box),
  );
}

function overlap(one: Element, other: Element): boolean {
  const [a, b] = [one.getBoundingClientRect(), other.getBoundingClientRect()];
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}
