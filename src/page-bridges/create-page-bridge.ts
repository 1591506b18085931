import { BUILD_VALUES } from '../shared/build-values.ts';
import type { PageBridge } from '../shared/contracts/page-bridge/page-bridge.ts';
import {
  appearance,
  autoStart,
  clipboard,
  doNotDisturb,
  identity,
  media,
  notifications,
  power,
  spelling,
  system,
  updates,
} from '../shared/contracts/page-bridge/service-families.ts';
import { navigation } from '../shared/contracts/page-bridge/shell-families.ts';
import {
  presentation,
  smallWindows,
  windowControls,
} from '../shared/contracts/page-bridge/window-families.ts';
import { bridgeOf } from './bridge-of.ts';
import {
  createFilesBridge,
  createPrintBridge,
  createScannerBridge,
} from './families/file-families.ts';
import { createRadioBridge } from './families/radio.ts';
import { createShellBridge } from './families/shell-families.ts';
import {
  createDetachedBridge,
  createDisplayMediaPickerBridge,
  createDisplayScaleBridge,
} from './families/window-families.ts';
import { createWorkGuardBridge } from './families/work-guard.ts';
import type { MainSide } from './main-side.ts';

export function createPageBridge(main: MainSide, platform: NodeJS.Platform): PageBridge {
  // First of all: the main side may ask about the page's work as soon as there is a page.
  const workGuard = createWorkGuardBridge(main);
  return {
    platform,
    version: BUILD_VALUES.version,
    appName: readText(main, identity.appName.channel) ?? undefined,
    deepLinkScheme: readText(main, identity.deepLinkScheme.channel),
    ...bridgeOf(notifications, main),
    ...bridgeOf(navigation, main),
    ...bridgeOf(windowControls, main),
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
    ...bridgeOf(smallWindows, main),
    ...createDetachedBridge(main),
    ...bridgeOf(presentation, main),
    ...bridgeOf(autoStart, main),
    ...createShellBridge(main),
    ...workGuard,
    display: createDisplayScaleBridge(main),
    displayMediaPicker: createDisplayMediaPickerBridge(main),
    media: bridgeOf(media, main),
    radio: createRadioBridge(main),
  };
}

function readText({ read }: MainSide, channel: string): string | null {
  const answer = read(channel);
  return typeof answer === 'string' && answer !== '' ? answer : null;
}
