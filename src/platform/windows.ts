import { emitter, heard } from './events.ts';
import type { Host } from './host.ts';
import type { Page, PageKeeper } from './pages.ts';
import { openWindow, type Window, type WindowControl, type WindowOptions } from './window.ts';

export type { Bounds, Size } from './protocol/records.ts';
export type { ShowingCall, Window, WindowEvents, WindowOptions } from './window.ts';

export type Windows = ReturnType<typeof createWindows>['windows'];

/** What the rest of the layer does with windows, beside what everybody may. */
export type WindowKeeper = ReturnType<typeof createWindows>;

interface WindowPorts {
  readonly host: Host;
  readonly pages: PageKeeper;
  readonly onLastClosed: () => void;
}

export function createWindows({ host, pages, onLastClosed }: WindowPorts) {
  const controls = new Map<number, WindowControl>();
  const announcements = emitter<{ created: readonly [window: Window] }>();
  let lastId = 0;

  host.on('window.changed', ({ window, state }) => controls.get(window)?.changed(state));
  host.on('window.closing', ({ window }) => controls.get(window)?.window.close());

  const controlOf = (page: Page) => [...controls.values()].find(({ shows }) => shows(page));

  return Object.freeze({
    windows: Object.freeze({
      ...heard(announcements),
      create(options: WindowOptions) {
        lastId += 1;
        const id = lastId;
        const control = openWindow(id, options, {
          host,
          pages,
          onEnd(tellClosed) {
            controls.delete(id);
            tellClosed();
            if (controls.size === 0) onLastClosed();
          },
        });
        controls.set(id, control);
        announcements.tell('created', control.window);
        control.begin();
        return control.window;
      },
      all: () => [...controls.values()].map(({ window }) => window),
      /** The window that shows the page, as its own or as a view. */
      ofPage: (page: Page) => controlOf(page)?.window ?? null,
      /** By then all is done that was ordered before, or every window is given up: `host-lost` follows. */
      insist: host.mustAnswer,
    }),
    /** The person presses where the page lets its window be moved. */
    dragWindowOf: (page: Page) => controlOf(page)?.drag(),
    /** Asks the pages and the listeners of `close`, one window after the other; false: one refused. */
    async closeAll() {
      for (const control of [...controls.values()]) {
        if (!(await control.askToClose())) return false;
      }
      return controls.size === 0;
    },
    /** The host is gone and every window with it. */
    lost() {
      for (const control of [...controls.values()]) control.ended();
    },
  });
}
