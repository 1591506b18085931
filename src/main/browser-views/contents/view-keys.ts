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
 * What the person presses inside a view is for the browser around it too. The page inside comes
 * first, as with a search of its own, but for what leads to another tab or window.
 */
export function answerViewKeys(record: ViewRecord, { registry, platform }: KeyPorts): void {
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
 * Hands every key for which a file's page has no use to the page around it, which treats it as if
 * it had been pressed there.
 */
export function answerAllKeys(record: ViewRecord, { registry, platform }: KeyPorts): void {
  const { page } = record.view;
  page.setKeyRule(press => !movesInnerWindow(record, press, platform));
  page.on('unused-key', press => {
    // There the keyboard goes on in the title bar.
    if (browserActOf(press) === 'menu') hostPageOf(record)?.focus();
    registry.sendRecordEvent(record, { type: 'press', press });
  });
  page.on('focused', () => registry.sendRecordEvent(record, { type: 'focused' }));
}

/**
 * Returns true if the key is for the inner windows of the page around the view, which is told of
 * it.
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
