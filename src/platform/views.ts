import type { Host } from './host.ts';
import type { DestroyOptions, PageKeeper, PageOptions } from './pages.ts';
import type { Bounds } from './protocol/records.ts';

type Views = ReturnType<typeof createViews>;

/** A page of its own that a window shows above its page. */
export type EmbeddedView = ReturnType<Views['create']>;

export function createViews(host: Host, pages: PageKeeper) {
  return Object.freeze({
    /** Seen once a window adds it. */
    create(options: PageOptions) {
      const page = pages.create(options);
      return Object.freeze({
        page,
        /** Within the window; the corner may be negative. */
        setBounds: (bounds: Bounds) => host.tell('view.place', { page: page.id, bounds }),
        /** A hidden view runs slowly, unless its page may not be throttled. */
        setVisible: (visible: boolean) => host.tell('view.show', { page: page.id, visible }),
        /** Asks nobody; the page goes with it. */
        destroy: (options?: DestroyOptions) => pages.destroy(page, options),
      });
    },
  });
}
