import type { Page } from '../../../platform/pages.ts';
import { type BrowserAct, browserActOf, isAlwaysBrowsers } from '../../../shared/browser-keys.ts';
import { navigation } from '../../../shared/contracts/page-bridge/shell-families.ts';
import type { KeyPress } from '../../../shared/key-press.ts';
import { overlayActionOf } from '../../main-window/key-chords.ts';
import { tellPage } from '../../utils/tell-page.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

/** After these the person writes in the page around the view. */
const NEEDS_KEYBOARD: ReadonlySet<BrowserAct> = new Set([
  ...(['find', 'find-next', 'find-previous', 'address', 'new-tab', 'menu'] as const),
]);

/**
 * What the person presses inside a view is for the browser around it too. The page inside comes first,
 * as with a search of its own, but for what leads to another tab or window.
 */
export function answerViewKeys(
  record: ViewRecord,
  {
    registry,
    platform,
  }: {
    readonly registry: Pick<ViewRegistry, 'sendRecordEvent'>;
    readonly platform: NodeJS.Platform;
  },
): void {
  const { page } = record.view;

  function actBy(press: KeyPress) {
    const act = browserActOf(press);
    if (act === null) return;
    if (NEEDS_KEYBOARD.has(act)) hostPage()?.focus();
    registry.sendRecordEvent(record, { type: 'key', act });
  }

  function hostPage(): Page | null {
    return record.host === null || record.host.isDestroyed() ? null : record.host.page;
  }

  page.setKeyRule(press => {
    const action = overlayActionOf(press, platform);
    const isBrowsers = isAlwaysBrowsers(browserActOf(press));
    const host = hostPage();
    if (action !== null && host) tellPage(host, navigation.onOverlayWindowAction, action);
    else if (isBrowsers) actBy(press);
    return action === null && !isBrowsers;
  });
  page.on('unused-key', actBy);
  page.on('focused', () => registry.sendRecordEvent(record, { type: 'focused' }));
}
