import type { PageBridge } from '../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { type Desk, type Fill, ROOMS } from './desk/desk.ts';

const FILL_OF: Readonly<Record<string, Fill | null>> = {
  left: 'left',
  right: 'right',
  up: 'whole',
  down: null,
};

/** What the program wants to see on the desk: pages to open, and keys that move its windows. */
export function hearProgram(program: PageBridge, desk: Desk): void {
  const browse = (address: string, partition = '') => desk.open('browser', { address, partition });

  function showRoom(path: string) {
    const room = ROOMS.find(name => path === `/${name}`);
    if (room) desk.open(room);
  }

  program.onOpenContent(({ url, container, partition }) => {
    if (container === 'panel') showRoom(new URL(url).pathname);
    else browse(url, partition);
  });
  program.onBrowserOpenTab(browse);
  program.managedBrowser.onEvent(event => {
    if (event.type === 'new-window') browse(event.url, event.partition);
  });
  program.onNavigate(showRoom);
  program.onOverlayWindowAction(action => {
    const front = desk.front();
    if (action.type === 'cycle') desk.cycle(action.reverse);
    else if (front) desk.fill(front.id, FILL_OF[action.direction] ?? null);
  });
}
