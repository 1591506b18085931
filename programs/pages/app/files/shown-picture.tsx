import type { TargetedEvent, TargetedMouseEvent } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';

/** The letters of a whole page on a photograph are as large as in print then. */
const TIMES = 2.5;
/** Whoever moves the picture this far did not mean to click. */
const MOVED_PX = 5;

interface ShownPictureProps {
  readonly src: string;
  readonly name: string;
  readonly onError: () => void;
  readonly onLoad: (event: TargetedEvent<HTMLImageElement>) => void;
}

interface Point {
  readonly x: number;
  readonly y: number;
}

/** `at`: what the person pointed at stays there on the screen; null: they pressed a key. */
interface Enlarged {
  readonly width: number;
  readonly at: Point | null;
}

/** It fits its room until a click, or Enter, enlarges it; then it can be moved about there. */
export function ShownPicture({ src, name, ...listeners }: ShownPictureProps) {
  const room = useRef<HTMLDivElement>(null);
  const picture = useRef<HTMLImageElement>(null);
  /** Where the hand took the picture, and where this stood then. */
  const taken = useRef({ x: 0, y: 0, left: 0, top: 0 });
  const [enlarged, setEnlarged] = useState<Enlarged | null>(null);

  useLayoutEffect(() => {
    if (!enlarged?.at || !room.current || !picture.current) return;
    const { at } = enlarged;
    // It was in the middle of its room.
    const middle = middleOf(room.current);
    const now = middleOf(picture.current);
    room.current.scrollBy(
      now.x - middle.x + (at.x - middle.x) * (TIMES - 1),
      now.y - middle.y + (at.y - middle.y) * (TIMES - 1),
    );
  }, [enlarged]);

  function click({ detail, clientX: x, clientY: y }: TargetedMouseEvent<HTMLButtonElement>) {
    const isByKey = detail === 0;
    if (!isByKey && Math.hypot(x - taken.current.x, y - taken.current.y) > MOVED_PX) return;
    // Of one that is still on its way nobody knows the size.
    if (enlarged || !picture.current?.naturalWidth) return setEnlarged(null);
    const { naturalWidth, naturalHeight, clientWidth, clientHeight } = picture.current;
    const fits = Math.min(1, clientWidth / naturalWidth, clientHeight / naturalHeight);
    setEnlarged({ width: naturalWidth * fits * TIMES, at: isByKey ? null : { x, y } });
  }

  return (
    <div ref={room} class="shown-picture">
      <button
        type="button"
        aria-pressed={enlarged !== null}
        style={{ '--enlarged-width': enlarged && `${enlarged.width}px` }}
        onClick={click}
        onPointerDown={({ clientX: x, clientY: y }) => {
          const { scrollLeft: left = 0, scrollTop: top = 0 } = room.current ?? {};
          taken.current = { x, y, left, top };
        }}
        onPointerMove={({ buttons, clientX, clientY }) => {
          const { x, y, left, top } = taken.current;
          if (buttons === 1) room.current?.scrollTo(left + x - clientX, top + y - clientY);
        }}
      >
        <img ref={picture} {...{ src, ...listeners }} alt={name} draggable={false} />
      </button>
    </div>
  );
}

function middleOf(element: Element): Point {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}
