import { BUILD_VALUES } from '../shared/build-values.ts';
import type { PageBridge } from '../shared/contracts/page-bridge/page-bridge.ts';
import {
  appearance,
  autoStart,
  clipboard,
  doNotDisturb,
  media,
  notifications,
  power,
  spelling,
  system,
  updates,
} from '../shared/contracts/page-bridge/service-families.ts';
import { APP_IDENTITY_CHANNELS } from '../shared/contracts/shell-service-channels.ts';
import { bridgeOf } from './bridge-of.ts';
import {
  createFilesBridge,
  createPrintBridge,
  createScannerBridge,
} from './families/file-families.ts';
import { createRadioBridge } from './families/radio.ts';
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
    ...bridgeOf(notifications, main),
    ...createNavigationBridge(main),
    ...createWindowControlsBridge(main),
    ...createFilesBridge(main),
    ...bridgeOf(system, main),
    ...bridgeOf(appearance, main),
    ...bridgeOf(clipboard, main),
    ...bridgeOf(spelling, main),
    ...bridgeOf(updates, main),
    ...bridgeOf(power, main),
    ...createPrintBridge(main),
    ...createScannerBridge(main),
    ...bridgeOf(doNotDisturb, main),
    ...createPipBridge(main),
    ...createDetachedBridge(main),
    ...createPresentationBridge(main),
    ...bridgeOf(autoStart, main),
    ...createShellBridge(main),
    ...workGuard,
    ...createDisplayScaleBridge(main),
    ...createDisplayMediaPickerBridge(main),
    media: bridgeOf(media, main),
    radio: createRadioBridge(main),
  };
}

function readText({ read }: MainSide, channel: string): string | null {
  const answer = read(channel);
  return typeof answer === 'string' && answer !== '' ? answer : null;
}
