import type { Page, PageOptions } from './pages.ts';
import type { Bounds } from './protocol.ts';

export interface Views {
  /** Seen once a window adds it. */
  create(options: PageOptions): EmbeddedView;
}

/** A page of its own that a window shows above its page. */
export interface EmbeddedView {
  readonly page: Page;
  /** Within the window; the corner may be negative. */
  setBounds(bounds: Bounds): void;
  /** A hidden view goes on at full speed. */
  setVisible(visible: boolean): void;
  /** Asks nobody; the page goes with it. */
  destroy(): void;
}
