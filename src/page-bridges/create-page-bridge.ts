import { BUILD_VALUES } from '../shared/build-values.ts';
import { KELVORA, type PageBridge } from '../shared/contracts/page-bridge/page-bridge.ts';
import { bridgeOf } from './bridge-of.ts';
import { createFilesBridge } from './families/files.ts';
import { htmlToPdf } from './families/html-to-pdf.ts';
import { createRadioBridge } from './families/radio.ts';
import { createShellBridge } from './families/shell.ts';
import { createDisplayMediaPickerBridge, createDisplayScaleBridge } from './families/windows.ts';
import { createWorkGuardBridge } from './families/work-guard.ts';
import type { MainSide } from './main-side.ts';

export function createPageBridge(main: MainSide, platform: NodeJS.Platform): PageBridge {
  // First of all: the main side may ask about the page's work as soon as there is a page.
  const workGuard = createWorkGuardBridge(main);
  const shaped = {
    appName: readText(main, KELVORA.appName.channel) ?? undefined,
    deepLinkScheme: readText(main, KELVORA.deepLinkScheme.channel),
    ...createFilesBridge(main),
    htmlToPdf: htmlToPdf(main),
    scanner: {
      async openInstallPage() {
        await main.request(KELVORA.scanner.openInstallPage.channel).catch(() => {});
      },
    },
    setDetachedCloseGuard: (armed: boolean) =>
      main.send(KELVORA.setDetachedCloseGuard.channel, armed === true),
    ...createShellBridge(main),
    ...workGuard,
    display: createDisplayScaleBridge(main),
    displayMediaPicker: createDisplayMediaPickerBridge(main),
    radio: createRadioBridge(main),
  };
  return { platform, version: BUILD_VALUES.version, ...bridgeOf(KELVORA, shaped, main) };
}

function readText({ read }: MainSide, channel: string): string | null {
  const answer = read(channel);
  return typeof answer === 'string' && answer !== '' ? answer : null;
}
