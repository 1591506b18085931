import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import {
  createPageDesktop,
  type PageDesktopPorts,
} from '../../src/main/page-gate/doors/page-desktop.ts';
import { createPageGate } from '../../src/main/page-gate/page-gate.ts';
import { PAGE_KINDS } from '../../src/main/page-gate/page-kinds.ts';
import { createSettingsStores } from '../../src/main/page-gate/settings-stores.ts';
import type { ChannelEvent } from '../../src/platform/channels.ts';
import type { Desktop } from '../../src/platform/desktop.ts';
import { LOCAL_PAGE_PARTITION } from '../../src/shared/contracts/local-constants.ts';
import { shellLanguageFrom } from '../../src/shared/texts/shell-language.ts';
import { SHIPPED } from './shipped.ts';

/**
 * The desktop as everything that faces a page gets it, over one in memory, of a workspace that is
 * open until `setEpoch(null)`.
 *
 *     const { desktop, host } = await testDesktop();
 *     const { pageDesktop, gate, log } = testPageDesktop(desktop);
 */
export function testPageDesktop(
  desktop: Desktop,
  { gate: given, ...ports }: Partial<PageDesktopPorts> = {},
) {
  const { gate: open, setEpoch } = openGate();
  const gate = given ?? open;
  const log: string[] = [];
  const pageSession = desktop.sessions.fromPartition(LOCAL_PAGE_PARTITION);
  const pageDesktop = createPageDesktop({
    desktop,
    gate,
    callers: { workspace: isTop, panels: isTop },
    language: () => shellLanguageFrom(desktop.application.languages()),
    pageBridgeScript: join(SHIPPED, 'page-bridge.js'),
    stores: createSettingsStores({
      folder: desktop.application.folder('userData'),
      packaged: desktop.application.packaged,
      log: line => log.push(line),
    }),
    log: line => log.push(line),
    ...ports,
  });
  onTestFinished(pageDesktop.stores.written);
  return {
    pageDesktop,
    gate,
    pageSession,
    /** What the application's log got. */
    log,
    setEpoch,
  };
}

/** What a window shows: the workspace, or nothing. */
export const OWN = { rule: PAGE_KINDS.workspace };
export const OTHER = { rule: PAGE_KINDS.empty };

const isTop = ({ senderFrame }: ChannelEvent) => senderFrame.top;

/** The gate of a workspace that is open. */
export function openGate() {
  const gate = createPageGate();
  let epoch: number | null = 1;
  gate.installLocalPageGate({ unlockedEpoch: () => epoch });
  return {
    gate,
    /** Null: a lock; another number: the next unlock. */
    setEpoch(next: number | null) {
      epoch = next;
    },
  };
}
