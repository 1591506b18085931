/*
 * Lists the makers of the modules that answer the pages' calls, with the extra ports that some of
 * them need already bound. Nothing is registered while the list is built; the shell's composition
 * calls each maker later with the ground of the pages. Modules that work on common state, such as
 * the guarded windows, get the same object from here.
 */
import type { TlsTrust } from '../../../platform/network/new-connection.ts';
import type { ManagedViews } from '../../browser-views/managed-views.ts';
import { registerLocalRefusals } from '../../desktop-shell/refused-calls/register-refusals.ts';
import { setupAutoUpdater } from '../../desktop-shell/refused-calls/update-stub.ts';
import { registerAccentIpc } from '../../devices/accent.ts';
import { registerAppIdentityIpc } from '../../devices/app-identity.ts';
import { registerClipboardIpc } from '../../devices/clipboard/clipboard.ts';
import { registerContextMenu } from '../../devices/context-menu/context-menu.ts';
import { registerBadgeIpc } from '../../devices/counts/badge.ts';
import { registerDisplayScaleIpc } from '../../devices/display-scale.ts';
import { registerLocalAutoStartIpc } from '../../devices/login-item/auto-start-calls.ts';
import { registerDisplayMediaPicker } from '../../devices/media/display-media-picker.ts';
import type { MediaAccess } from '../../devices/media/media-access.ts';
import { registerMediaPermissionsIpc } from '../../devices/media/media-permissions.ts';
import { startMemoryMonitor } from '../../devices/memory/memory-monitor.ts';
import type { DoNotDisturb } from '../../devices/notifications/do-not-disturb.ts';
import { registerShortcutsIpc } from '../../devices/shortcuts.ts';
import {
  registerSpellcheckIpc,
  registerSystemIpc,
  registerThemeIpc,
} from '../../devices/system-queries.ts';
import { registerCopyToThisComputerIpc } from '../../files/copying/copy-calls.ts';
import { registerFileIpc } from '../../files/file-calls.ts';
import { registerPrintCaptureIpc } from '../../files/paper/print-calls.ts';
import { registerScannerIpc } from '../../files/scanning/scan-calls.ts';
import type { ExternalAddressQuestion } from '../../outside-links/external-address-question.ts';
import { registerExternalLinkIpc } from '../../outside-links/external-links.ts';
import type { PageModuleMaker } from '../../page-gate/page-modules.ts';
import type { DetachedTable } from '../../page-windows/detached-table.ts';
import { setupDetachedHandlers } from '../../page-windows/detached-windows.ts';
import type { GuardedWindows } from '../../page-windows/guarded-windows.ts';
import { setupPipHandlers } from '../../page-windows/pip-windows.ts';
import { setupPresentationHandlers } from '../../page-windows/presentation.ts';
import { registerWindowControlsIpc } from '../../page-windows/window-controls.ts';
import { registerRadioIpc } from '../../radio/radio-calls.ts';
import { createRadioRuntime } from '../../radio/radio-runtime.ts';
import type { BundleProperties } from '../../utils/bundle-properties.ts';
import type { LocalFront } from '../front/local-front.ts';
import type { SessionFetch } from '../session/session-fetch.ts';
import type { Settings } from './compose-settings.ts';

/** Whoever answers further calls of the pages joins this list. */
export function composePageModules({
  settings,
  fetch,
  detached: table,
  guarded,
  passesFor,
  bundle,
  mediaAccess,
  externalAddress,
  doNotDisturb,
  keepZoom,
  front,
  radioTrust: tls,
  ...ports
}: PageModulePorts): readonly PageModuleMaker[] {
  // An entry that needs nothing but the ground stands bare; one that needs more is an arrow that
  // adds its ports. A bare entry is called as a plain function, so registerDndIpc, taken from its
  // object, must not rely on this. Without a setting for opening at login, the auto-start module
  // gets null.
  return [
    ground => registerLocalAutoStartIpc(ground, settings.openAtLogin ?? null),
    registerBadgeIpc,
    registerWindowControlsIpc,
    ground => registerExternalLinkIpc(ground, externalAddress),
    registerFileIpc,
    ground => registerCopyToThisComputerIpc(ground, fetch),
    registerClipboardIpc,
    registerThemeIpc,
    registerAccentIpc,
    registerSystemIpc,
    registerSpellcheckIpc,
    registerPrintCaptureIpc,
    ground => registerScannerIpc(ground, passesFor),
    doNotDisturb.registerDndIpc,
    ground => registerDisplayScaleIpc(ground, { ...ports, keepZoom }),
    ground => setupPipHandlers(ground, guarded),
    ground => setupDetachedHandlers(ground, { table, guarded, ...ports }),
    ground => setupPresentationHandlers(ground, guarded),
    ground => registerMediaPermissionsIpc(ground, mediaAccess),
    ground => registerDisplayMediaPicker(ground, ports),
    ground => registerAppIdentityIpc(ground, bundle),
    ground =>
      registerRadioIpc(ground, emitNowPlaying =>
        createRadioRuntime({ ...ground, front, tls, emitNowPlaying }),
      ),
    registerLocalRefusals,
    setupAutoUpdater,
    registerContextMenu,
    registerShortcutsIpc,
    startMemoryMonitor,
  ];
}

/**
 * The function takes these fields out by name, and what is left over in ports is views alone. So
 * the display scale gets views and keepZoom, the detached windows get views, table and guarded,
 * and the media picker gets just views. A field added here without being named there would flow
 * into all three.
 */
interface PageModulePorts {
  /** What the program's own menu lets the person set too. */
  readonly settings: Settings;
  /** The pages from outside inside the workspace's own. */
  readonly views: ManagedViews;
  /** Asks the workspace's programs in the name of its pages. */
  readonly fetch: SessionFetch;
  /**
   * The shell's check on callers of the panels asks this same table, so the module for detached
   * windows must be given this one and no copy.
   */
  readonly detached: DetachedTable;
  /**
   * Shared by the picture-in-picture, detached and presentation windows, and asked by the work
   * guard as well.
   */
  readonly guarded: GuardedWindows;
  /**
   * Goes to the scanner's calls alone.
   */
  readonly passesFor: NodeJS.Platform;
  readonly bundle: BundleProperties;
  /**
   * The system consent used by the browser views is built on the same access, so both sides speak
   * of one set of permissions.
   */
  readonly mediaAccess: MediaAccess;
  /**
   * The navigation guard asks through the same object before it opens a mail or phone address.
   */
  readonly externalAddress: ExternalAddressQuestion;
  /**
   * The shell reads isDNDEnabled from this object while the page's calls go to its registerDndIpc;
   * two separate objects would let the page's choice and the shell's view of it drift apart.
   */
  readonly doNotDisturb: DoNotDisturb;
  /**
   * The result is typed unknown, so a module cannot build on what it returns.
   */
  readonly keepZoom: (factor: number) => unknown;
  /**
   * The key is required though its value may be undefined: whoever composes the ports has to say
   * outright that there is no front. The same goes for radioTrust.
   */
  readonly front: LocalFront | undefined;
  /**
   * Reaches the radio runtime under the name tls.
   */
  readonly radioTrust: TlsTrust | undefined;
}
