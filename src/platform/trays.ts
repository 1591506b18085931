import type { Heard } from './events.ts';
import type { MenuRow } from './menus.ts';

export interface Trays {
  /** Null when the file is no readable PNG picture. */
  readPicture(path: string): Picture | null;
  create(picture: Picture, tooltip: string): Tray;
}

/** A square picture for the place near the clock. */
export interface Picture {
  readonly png: Uint8Array;
  /** Pixels of each side as shown. */
  readonly size: number;
}

export interface Tray extends Heard<{ click: readonly []; 'right-click': readonly [] }> {
  setPicture(picture: Picture): void;
  setToolTip(text: string): void;
  popUpMenu(rows: readonly MenuRow[]): void;
  isDestroyed(): boolean;
  destroy(): void;
}
