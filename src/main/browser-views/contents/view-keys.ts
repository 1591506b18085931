import type { Page } from '../../../platform/pages.ts';
import { type BrowserAct, browserActOf, isAlwaysBrowsers } from '../../../shared/browser-keys.ts';
import { navigation } from '../../../shared/contracts/page-bridge/shell-families.ts';
import type { KeyPress } from '../../../shared/key-press.ts';
import { overlayActionOf } from '../../main-window/key-chords.ts';
import { tellPage } from '../../utils/tell-page.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

interface KeyPorts {
  readonly registry: Pick<ViewRegistry, 'sendRecordEvent'>;
  readonly platform: NodeJS.Platform;
}

/** After these the person writes in the page around the view. */
const NEEDS_KEYBOARD: ReadonlySet<BrowserAct> = new Set([
  ...(['find', 'find-next', 'find-previous', 'address', 'new-tab', 'menu'] as const),
]);

/**
 * Makes the Browser's shortcuts work while the user types in a website. The website may use a
 * shortcut itself, for example Ctrl+F for its own search, unless the shortcut is for tabs or
 * windows.
 */
export function forwardBrowserShortcuts(
  record: ViewRecord,
  { registry, platform }: KeyPorts,
): void {
  const { page } = record.view;

  function actBy(press: KeyPress) {
    const act = browserActOf(press);
    if (act === null) return;
    if (NEEDS_KEYBOARD.has(act)) hostPageOf(record)?.focus();
    registry.sendRecordEvent(record, { type: 'key', act });
  }

  page.setKeyRule(press => {
    if (movesInnerWindow(record, press, platform)) return false;
    const isBrowsers = isAlwaysBrowsers(browserActOf(press));
    if (isBrowsers) actBy(press);
    return !isBrowsers;
  });
  page.on('unused-key', actBy);
  page.on('focused', () => registry.sendRecordEvent(record, { type: 'focused' }));
}

/**
 * Sends every key that a file's page doesn't use to the page around the view. That page handles the
 * key as if it had been pressed there.
 */
export function forwardUnusedKeys(record: ViewRecord, { registry, platform }: KeyPorts): void {
  const { page } = record.view;
  page.setKeyRule(press => !movesInnerWindow(record, press, platform));
  page.on('unused-key', press => {
    // This key moves the keyboard focus to a title bar, which is in the page around the view.
    if (browserActOf(press) === 'menu') hostPageOf(record)?.focus();
    registry.sendRecordEvent(record, { type: 'press', press });
  });
  page.on('focused', () => registry.sendRecordEvent(record, { type: 'focused' }));
}

/**
 * Sends the key to the page around the view if it moves or switches the inner windows there.
 * Returns whether it does.
 */
function movesInnerWindow(record: ViewRecord, press: KeyPress, platform: NodeJS.Platform): boolean {
  const action = overlayActionOf(press, platform);
  const host = hostPageOf(record);
  if (action !== null && host) tellPage(host, navigation.onOverlayWindowAction, action);
  return action !== null;
}

function hostPageOf({ host }: ViewRecord): Page | null {
  return host === null || host.isDestroyed() ? null : host.page;
}
