/*
 * Keeps a limited set of windows under ids that the page chooses, and answers its calls to open,
 * list and focus them. An open call is checked, then either brings up the window already standing
 * under that id or makes room and has the caller's make build one. The caller owns the map and may
 * read it, while entries are added and removed here. When a window closes, the workspace is told
 * its id.
 */
import type { Window } from '../../platform/windows.ts';
import type { PageCall, PageNews } from '../../shared/contracts/page-bridge/page-call.ts';
import type { FurtherWindowOpened } from '../../shared/contracts/page-bridge/window-families.ts';
import { type Read, readMembers, type Shape, text } from '../../shared/strict-read.ts';
import type { PageModuleGround } from '../page-gate/page-modules.ts';
import { showAndFocus } from '../utils/show-and-focus.ts';
import { type FurtherWindow, type FurtherWindows, pageAddress, ROUTE } from './further-windows.ts';

const NAMED_ROUTE = {
  ...ROUTE,
  id: text(128, { pattern: /^[A-Za-z0-9:_-]+$/ }),
  title: text(256),
};
export type WantedWindow<Optional extends Shape> = Read<typeof NAMED_ROUTE, Optional>;

type Opened = Pick<FurtherWindow, 'window' | 'guard'>;

interface NamedWindowPorts<Optional extends Shape, Entry extends Opened> {
  readonly calls: {
    readonly open: PageCall<(options: never) => Promise<FurtherWindowOpened>, number>;
    readonly list: PageCall<() => Promise<readonly string[]>, number>;
    readonly focus: PageCall<(id: string) => void, number>;
    readonly closed: PageNews<string>;
  };
  /** By their ids, the oldest first. */
  readonly windows: Map<string, Entry>;
  readonly most: number;
  /** The answer where each of so many holds work; without it there is one more for a while. */
  readonly tooMany?: string;
  /** What the page may say beside the id, the route and the title. */
  readonly optional: Optional;
  /**
   * Has to return the entry at once and not a promise, since open stores it and listens to its
   * window directly.
   */
  readonly make: (wanted: WantedWindow<Optional>, url: URL) => Entry;
}

/** Windows that the page opens, and finds again, by ids of its own. */
export function namedWindows<Optional extends Shape, Entry extends Opened>(
  { desktop: { channels } }: PageModuleGround,
  { tellWorkspace }: Pick<FurtherWindows, 'tellWorkspace'>,
  { calls, windows, most, tooMany, optional, make }: NamedWindowPorts<Optional, Entry>,
) {
  const find = (id: unknown) => windows.get(String(id))?.window ?? null;

  /** False: each of them holds work. */
  function makeRoom(): boolean {
    if (windows.size < most) return true;
    // The oldest window whose page has not armed its guard has to go. Its id is deleted before it
    // is forced shut, so the place is free even if the closing takes longer.
    const spare = [...windows].find(([, { guard }]) => !guard.isArmed());
    if (spare === undefined) return false;
    const [id, { guard }] = spare;
    windows.delete(id);
    guard.force();
    return true;
  }

  function open(wanted: WantedWindow<Optional>): FurtherWindowOpened {
    const { id, route } = wanted;
    const standing = find(id);
    // The route and the other wishes are ignored for a standing window, and the answer still says
    // created.
    if (standing !== null) showAndFocus(standing);
    else {
      // Throws for a foreign address, and does so before makeRoom, so a bad route costs no other
      // window its place.
      const url = pageAddress(route, calls.open);
      // Without a tooMany text a full set of armed windows does not refuse: the new one opens
      // beyond the limit.
      if (!makeRoom() && tooMany !== undefined) return { id, created: false, error: tooMany };
      const entry = make(wanted, url);
      // Nothing is awaited since make began, so no call from the new page can be answered before
      // its entry is here.
      windows.set(id, entry);
      entry.window.on('closed', () => {
        // Another window may have its name by now.
        if (windows.get(id) === entry) windows.delete(id);
        tellWorkspace(calls.closed, id);
      });
    }
    return { id, created: true };
  }

  function onNamed(
    call: PageCall<(id: string, value: never) => void, number>,
    act: (window: Window, value: unknown) => void,
  ) {
    channels.answer(call, (_, id, value) => {
      const window = find(id);
      if (window !== null) act(window, value);
    });
  }

  channels.answer(calls.open, (_, options) => {
    const wanted = readMembers(options, NAMED_ROUTE, optional);
    return wanted ? open(wanted) : { id: null, created: false, error: 'Invalid options' };
  });
  channels.answer(calls.list, () => [...windows.keys()]);
  onNamed(calls.focus, showAndFocus);

  return Object.freeze({
    onNamed,
    closeAll() {
      // Copied before the map is cleared, or there would be nothing left to force. No page is
      // asked.
      const all = [...windows.values()];
      windows.clear();
      for (const { guard } of all) guard.force();
    },
  });
}
