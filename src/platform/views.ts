import type { Host } from './host.ts';
import type { DestroyOptions, Page, PageKeeper, PageOptions } from './pages.ts';
import type { Bounds } from './protocol/records.ts';

export type Views = ReturnType<typeof createViews>;

/** A page of its own that a window shows above its page. */
export interface EmbeddedView {
  readonly page: Page;
  /** Within the window; the corner may be negative. */
  setBounds(bounds: Bounds): void;
  /** A hidden view runs slowly, unless its page may not be throttled. */
  setVisible(visible: boolean): void;
  /** Asks nobody; the page goes with it. */
  destroy(options?: DestroyOptions): void;
}

export function createViews(host: Host, pages: PageKeeper) {
  return Object.freeze({
    /** Seen once a window adds it. */
    create(options: PageOptions): EmbeddedView {
      const page = pages.create(options);
      return Object.freeze({
        page,
        setBounds: (bounds: Bounds) => host.tell('view.place', { page: page.id, bounds }),
        setVisible: (visible: boolean) => host.tell('view.show', { page: page.id, visible }),
        destroy: (options?: DestroyOptions) => pages.destroy(page, options),
      });
    },
  });
}
