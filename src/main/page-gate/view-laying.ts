import { MANAGED_BROWSER_CHANNELS } from '../../shared/contracts/workspace-page-channels.ts';

const { create, destroy, park, unpark, stop, stopFindInPage } = MANAGED_BROWSER_CHANNELS;
const { setBounds, setVisible, setModalOcclusion, setZoom } = MANAGED_BROWSER_CHANNELS;

const LAYING: ReadonlySet<string> = new Set([
  ...[create, destroy, park, unpark, stop, stopFindInPage],
  ...[setBounds, setVisible, setModalOcclusion, setZoom],
]);

/**
 * By these a page says once where its views are, and whether they are. A card above the workspace
 * keeps them out of sight by a mark of its own: what it refused would stay undone after it.
 */
export function laysViews(channel: string): boolean {
  return LAYING.has(channel);
}
