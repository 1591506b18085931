import type { Bounds } from '../../../../../src/shared/contracts/page-bridge/window-families.ts';
import { systemClock, within } from '../../../../../src/shared/timers.ts';

/** Whoever opens a menu waits no longer for the picture below it. */
const MOST_MS = 250;

/**
 * Draws what the page from outside shows now where it stands, so that it can go out of sight without
 * leaving a hole. Ends when the person would see the picture.
 */
export async function drawLastPicture(
  canvas: HTMLCanvasElement,
  picture: Promise<Uint8Array<ArrayBuffer> | null>,
  { x, y, width, height }: Bounds,
): Promise<void> {
  const draw = async () => {
    const bytes = await picture;
    if (bytes === null) return;
    const drawn = await createImageBitmap(new Blob([bytes]));
    const box = canvas.parentElement?.getBoundingClientRect();
    if (!box) return;
    Object.assign(canvas, { width: drawn.width, height: drawn.height });
    Object.assign(canvas.style, {
      left: `${x - box.left}px`,
      top: `${y - box.top}px`,
      width: `${width}px`,
      height: `${height}px`,
    });
    canvas.getContext('2d')?.drawImage(drawn, 0, 0);
    drawn.close();
    await new Promise(requestAnimationFrame);
  };
  await within(
    draw().catch(() => {}),
    MOST_MS,
    { clock: systemClock },
  );
}
