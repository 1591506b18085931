/*
 * Subscribes once to what the program sends and turns each event into a call on the desk or the
 * tabs, with no state kept in between. Paths from navigation and from content meant for the panel
 * meet in `showRoom`; other content and the browser's requests become tabs.
 */
import type { PageBridge } from '../../../src/shared/contracts/page-bridge/page-bridge.ts';
import type { Tabs } from './browser/tabs/tabs.ts';
import { type Desk, type Fill, ROOMS } from './desk/desk.ts';
import { takeBack } from './desk/notices.tsx';
import { showFilesList } from './files/files-window.tsx';
import { texts } from './words.ts';

/**
 * `down` and a direction missing here both end as null in the call of `desk.fill`.
 */
const FILL_OF: Readonly<Record<string, Fill | null>> = {
  left: 'left',
  right: 'right',
  up: 'whole',
  down: null,
};

/** What the program wants to see on the desk: pages to open, and keys that move its windows. */
export function hearProgram(program: PageBridge, desk: Desk, tabs: Tabs): void {
  function showRoom(path: string) {
    // Only a whole path matches: with a room `notes`, `/notes` opens it and `/notes/1` does
    // nothing.
    const room = ROOMS.find(name => path === `/${name}`);
    if (room === 'files') showFilesList(desk);
    else if (room) desk.open(room);
  }

  program.onOpenContent(({ url, container, partition }) => {
    if (container === 'panel') showRoom(new URL(url).pathname);
    else tabs.open({ address: url, partition });
  });
  program.onBrowserOpenTab(address => tabs.open({ address }));
  program.managedBrowser.onEvent(event => {
    if (event.type !== 'new-window') return;
    const { url: address, editorKind: kind, id: from, partition, isBehind, isUnasked } = event;
    tabs.open({ address, kind, from, partition, isBehind, isUnasked });
  });
  program.onNavigate(showRoom);
  // The person stays at a page that would have had to close.
  program.onWorkGuardCancelled(() => {
    for (const waits of [texts.backupWaits, texts.restoreWaits]) takeBack(waits);
  });
  program.onOverlayWindowAction(action => {
    // Without a window in front there is nothing to fill, but cycling is still passed on.
    const front = desk.front();
    if (action.type === 'cycle') desk.cycle(action.reverse);
    else if (front) desk.fill(front.id, FILL_OF[action.direction] ?? null);
  });
}
