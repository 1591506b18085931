import type { LocalShellBridge } from '../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import type { PageBridge } from '../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { PANEL_PLACES } from './panels/panel-places.ts';

/** What the program gives the pages in its windows; a page that stands elsewhere has neither. */
export const { kelvora, kelvoraLocal } = window as {
  readonly kelvora?: PageBridge;
  readonly kelvoraLocal?: LocalShellBridge;
};

const place = PANEL_PLACES.get(location.pathname);

/** There are things that the program does for the workspace's own window alone. */
export const isMainWindow = place === undefined;

/** It makes and saves documents for panels too, but not for small windows and presentations. */
export const savesDocuments = isMainWindow || place?.kind === 'panel';
