import type { WorkspacePage } from '../../main-window/workspace-page.ts';

const MOST_SHOWN = 99;
const PNG_ADDRESS = 'data:image/png;base64,';
/** For one character, for two and for three. */
const FONT_SIZES = [12, 10, 8];

export function badgeIcons({ getMainWindow }: Pick<WorkspacePage, 'getMainWindow'>) {
  /** Also those that are being drawn. */
  const icons = new Map<string, Promise<Uint8Array>>();

  async function draw(label: string): Promise<Uint8Array> {
    const page = getMainWindow()?.page;
    const drawn = await page?.value(drawing(label));
    if (typeof drawn !== 'string' || !drawn.startsWith(PNG_ADDRESS)) throw new Error('no picture');
    return Buffer.from(drawn.slice(PNG_ADDRESS.length), 'base64');
  }

  /** The number as a small picture; null when no page stands there to draw it. */
  return async (count: number) => {
    const label = count > MOST_SHOWN ? `${MOST_SHOWN}+` : String(count);
    const icon = icons.get(label) ?? draw(label);
    icons.set(label, icon);
    try {
      return await icon;
    } catch {
      icons.delete(label);
      return null;
    }
  };
}

/** Twice as fine as the taskbar's 16 points, for displays that can show it. */
const drawing = (label: string) => `(() => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 32, height: 32 });
  const pen = canvas.getContext('2d');
  pen.scale(2, 2);
  pen.fillStyle = '#dc2626';
  pen.arc(8, 8, 7.5, 0, 2 * Math.PI);
  pen.fill();
  pen.fillStyle = '#ffffff';
  pen.font = '700 ${FONT_SIZES[label.length - 1]}px "Segoe UI", system-ui, sans-serif';
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
  pen.fillText('${label}', 8, 8.5);
  return canvas.toDataURL('image/png');
})()`;
