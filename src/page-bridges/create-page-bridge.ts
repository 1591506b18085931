/*
 * Puts together the whole object a page receives: the platform, the build's version, and what
 * bridgeOf makes of the KELVORA rows with the members gathered in `shaped`. The app name and link
 * scheme are read while it is built, so they do not follow later changes.
 */
import { BUILD_VALUES } from '../shared/build-values.ts';
import { KELVORA, type PageBridge } from '../shared/contracts/page-bridge/page-bridge.ts';
import type { PageCall } from '../shared/contracts/page-bridge/page-call.ts';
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
  // A member here reaches the page only if the row at the same path takes 'shaped'; under other
  // rows bridgeOf passes it over.
  const shaped = {
    appName: readText(main, KELVORA.appName) ?? undefined,
    deepLinkScheme: readText(main, KELVORA.deepLinkScheme),
    ...createFilesBridge(main),
    htmlToPdf: htmlToPdf(main),
    scanner: {
      async openInstallPage() {
        await main.request(KELVORA.scanner.openInstallPage).catch(() => {});
      },
    },
    // Anything but true itself, such as 1, is sent as false.
    setDetachedCloseGuard: (armed: boolean) =>
      main.send(KELVORA.setDetachedCloseGuard, armed === true),
    ...createShellBridge(main),
    ...workGuard,
    display: createDisplayScaleBridge(main),
    displayMediaPicker: createDisplayMediaPickerBridge(main),
    radio: createRadioBridge(main),
  };
  // The rows are spread last, so one named `platform` or `version` would replace the value before
  // it.
  return { platform, version: BUILD_VALUES.version, ...bridgeOf(KELVORA, main, shaped) };
}

function readText({ read }: MainSide, call: PageCall): string | null {
  const answer = read(call);
  return typeof answer === 'string' && answer !== '' ? answer : null;
}
