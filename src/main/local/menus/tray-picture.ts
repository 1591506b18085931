import type { Picture, PicturePart } from '../../../platform/trays.ts';
import type { Log } from '../../../shared/guarded.ts';
import { MENU_BAR_PICTURES } from './menu-bar-pictures.ts';

/** Of the place near the clock on a display at 100 %. */
const TRAY_BASE_SIZE = 16;
const MOST_SCALE = 5;
const PNG = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');

type PlannedPart = Omit<PicturePart, 'png'>;

/** For which scales, and in which sizes, the picture is made. */
export function trayImagePlan(
  platform: NodeJS.Platform,
  primaryScaleFactor: number,
): readonly PlannedPart[] {
  // macOS picks the part for each display itself.
  if (platform === 'darwin') {
    return MENU_BAR_PICTURES.map(({ png: _, ...part }) => part);
  }
  const scale = Number.isFinite(primaryScaleFactor) ? primaryScaleFactor : 1;
  const pixels = Math.round(TRAY_BASE_SIZE * Math.min(MOST_SCALE, Math.max(1, scale)));
  return [{ scaleFactor: 1, pixels }];
}

/** Null: there is no picture to show. `source` is the program's icon as a PNG file. */
export function makeTrayImage(
  source: Uint8Array | null,
  platform: NodeJS.Platform,
  primaryScaleFactor: number,
  menuBar = MENU_BAR_PICTURES,
): Picture | null {
  if (platform !== 'darwin') return scaled(source, trayImagePlan(platform, primaryScaleFactor));
  const parts = menuBar.map(part => ({ ...part, png: Buffer.from(part.png, 'base64') }));
  if (parts.every(({ png }) => isPng(png))) return { parts, template: true };
  return colourMacImage(source);
}

function colourMacImage(source: Uint8Array | null): Picture | null {
  return scaled(
    source,
    [1, 2].map(scaleFactor => ({ scaleFactor, pixels: TRAY_BASE_SIZE * scaleFactor })),
  );
}

function scaled(source: Uint8Array | null, plan: readonly PlannedPart[]): Picture | null {
  return source && isPng(source) ? { parts: plan.map(part => ({ ...part, png: source })) } : null;
}

function isPng(bytes: Uint8Array): boolean {
  return PNG.equals(bytes.subarray(0, PNG.length));
}

interface ScreenScalePorts {
  readonly platform: NodeJS.Platform;
  /** Of the primary display now. */
  readonly scaleFactor: () => number;
  /** Makes the picture anew. */
  readonly apply: (scaleFactor: number) => void;
  /** Tells of every change of a display; answers the removal. */
  readonly watch: (changed: () => void) => () => void;
  readonly log: Log;
}

/** Makes the picture anew only when the displays ask for other sizes; answers the end of it. */
export function followScreenScale(ports: ScreenScalePorts): () => void {
  const { platform, scaleFactor, apply, watch, log } = ports;
  const planKey = () =>
    trayImagePlan(platform, scaleFactor())
      .map(part => `${part.pixels}@${part.scaleFactor}`)
      .join();
  let last = planKey();
  return watch(() => {
    try {
      const key = planKey();
      if (key === last) return;
      last = key;
      apply(scaleFactor());
    } catch {
      log('the icon near the clock keeps its picture: LOCAL_TRAY_IMAGE_NOT_REMADE');
    }
  });
}
