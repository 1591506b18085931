import { sayToOthers } from '../../shared-state.ts';
import type { Tabs } from './tabs.ts';

const CHANNEL = 'pages ended';

/** The program has ended all pages from outside, in whichever window they stood. */
export function reloadPages(tabs: Tabs): void {
  tabs.reload();
  sayToOthers(CHANNEL, null);
}

/** In a window beside the workspace's own, which alone can have them ended. */
export function followEndedPages(tabs: Tabs): void {
  new BroadcastChannel(CHANNEL).onmessage = () => tabs.reload();
}
