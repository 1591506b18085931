import { managedBrowser } from '../../shared/contracts/page-bridge/managed-browser.ts';

const { create, destroy, park, unpark, stop, stopFindInPage } = managedBrowser;
const { setBounds, setVisible, setModalOcclusion, setZoom } = managedBrowser;

const LAYING: ReadonlySet<string> = new Set(
  [
    ...[create, destroy, park, unpark, stop, stopFindInPage],
    ...[setBounds, setVisible, setModalOcclusion, setZoom],
  ].map(({ channel }) => channel),
);

/**
 * By these a page says once where its views are, and whether they are. A card above the workspace
 * keeps them out of sight by a mark of its own: what it refused would stay undone after it.
 */
export function laysViews(channel: string): boolean {
  return LAYING.has(channel);
}
