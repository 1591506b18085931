import { DesktopError } from './desktop-error.ts';
import { type Emitter, emitter, heard } from './events.ts';
import type { Host } from './host.ts';
import type { MenuKeeper, MenuRow } from './menus.ts';

type Trays = ReturnType<typeof createTrays>;

/** What stands near the clock, once for each scale of a display that it was made for. */
export interface Picture {
  readonly parts: readonly PicturePart[];
  /** macOS gives it the colours of its menu bar. */
  readonly template?: boolean;
}

export interface PicturePart {
  readonly png: Uint8Array;
  readonly scaleFactor: number;
  /** The height to which it is scaled, and the width too unless that is given. */
  readonly pixels: number;
  readonly width?: number;
}

interface TrayEvents {
  click: readonly [];
  'right-click': readonly [];
}

export type Tray = ReturnType<Trays['create']>;

export function createTrays(host: Host, menus: MenuKeeper) {
  const trays = new Map<number, Emitter<TrayEvents>>();
  let lastTray = 0;

  host.on('tray.pressed', ({ tray, button }) =>
    trays.get(tray)?.tell(button === 'left' ? 'click' : 'right-click'),
  );

  return Object.freeze({
    /** Whether the desktop shows such icons now. */
    hasPlace: () => host.call('tray.has-place', {}),
    create(picture: Picture, tooltip: string) {
      lastTray += 1;
      const tray = lastTray;
      const events = emitter<TrayEvents>();
      trays.set(tray, events);
      host.tell('tray.create', { tray, ...pictureArgs(picture), tooltip });
      const requireAlive = () => {
        if (!trays.has(tray)) throw new DesktopError('DESKTOP_GONE');
      };
      return Object.freeze({
        ...heard(events),
        setPicture(next: Picture) {
          requireAlive();
          host.tell('tray.set', { tray, ...pictureArgs(next) });
        },
        setToolTip(text: string) {
          requireAlive();
          host.tell('tray.set', { tray, tooltip: text });
        },
        popUpMenu: (rows: readonly MenuRow[]) => menus.popup(rows, null),
        isDestroyed: () => !trays.has(tray),
        destroy() {
          if (trays.delete(tray)) host.tell('tray.destroy', { tray });
        },
      });
    },
  });
}

function pictureArgs({ parts, template = false }: Picture) {
  return {
    picture: {
      template,
      parts: parts.map(({ png, scaleFactor, pixels, width = pixels }) => ({
        png: Buffer.from(png).toString('base64'),
        scaleFactor,
        width,
        height: pixels,
      })),
    },
  };
}
