import { BUILD_VALUES } from '../shared/build-values.ts';
import type { PageBridge } from '../shared/contracts/page-bridge/page-bridge.ts';
import { APP_IDENTITY_CHANNELS } from '../shared/contracts/shell-service-channels.ts';
import {
  createFilesBridge,
  createPrintBridge,
  createScannerBridge,
} from './families/file-families.ts';
import { createRadioBridge } from './families/radio.ts';
import {
  createAppearanceBridge,
  createAutoStartBridge,
  createClipboardBridge,
  createDndBridge,
  createMediaBridge,
  createNotificationsBridge,
  createPowerBridge,
  createSpellcheckBridge,
  createSystemBridge,
  createUpdatesBridge,
} from './families/service-families.ts';
import { createNavigationBridge, createShellBridge } from './families/shell-families.ts';
import {
  createDetachedBridge,
  createDisplayMediaPickerBridge,
  createDisplayScaleBridge,
  createPipBridge,
  createPresentationBridge,
  createWindowControlsBridge,
} from './families/window-families.ts';
import { createWorkGuardBridge } from './families/work-guard.ts';
import type { MainSide } from './main-side.ts';

export function createPageBridge(main: MainSide, platform: NodeJS.Platform): PageBridge {
  // First of all: the main side may ask about the page's work as soon as there is a page.
  const workGuard = createWorkGuardBridge(main);
  return {
    platform,
    version: BUILD_VALUES.version,
    appName: readText(main, APP_IDENTITY_CHANNELS.installedName) ?? undefined,
    deepLinkScheme: readText(main, APP_IDENTITY_CHANNELS.deepLinkScheme),
    ...createNotificationsBridge(main),
    ...createNavigationBridge(main),
    ...createWindowControlsBridge(main),
    ...createFilesBridge(main),
    ...createSystemBridge(main),
    ...createAppearanceBridge(main),
    ...createClipboardBridge(main),
    ...createSpellcheckBridge(main),
    ...createUpdatesBridge(main),
    ...createPowerBridge(main),
    ...createPrintBridge(main),
    ...createScannerBridge(main),
    ...createDndBridge(main),
    ...createPipBridge(main),
    ...createDetachedBridge(main),
    ...createPresentationBridge(main),
    ...createAutoStartBridge(main),
    ...createShellBridge(main),
    ...workGuard,
    ...createDisplayScaleBridge(main),
    ...createDisplayMediaPickerBridge(main),
    ...createMediaBridge(main),
    ...createRadioBridge(main),
  };
}

function readText({ read }: MainSide, channel: string): string | null {
  const answer = read(channel);
  return typeof answer === 'string' && answer !== '' ? answer : null;
}
