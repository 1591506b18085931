import type { FilesBridge, PrintBridge, ScannerBridge } from './file-families.ts';
import type {
  AppearanceBridge,
  AutoStartBridge,
  ClipboardBridge,
  DndBridge,
  MediaBridge,
  NotificationsBridge,
  PowerBridge,
  RadioBridge,
  SpellcheckBridge,
  SystemBridge,
  UpdatesBridge,
} from './service-families.ts';
import type { NavigationBridge, ShellBridge, WorkGuardBridge } from './shell-families.ts';
import type {
  DetachedBridge,
  DisplayMediaPickerBridge,
  DisplayScaleBridge,
  PipBridge,
  PresentationBridge,
  WindowControlsBridge,
} from './window-families.ts';

/**
 * What every page in a window of the workspace finds as `kelvora`, and under its older name as
 * `tovrel`. A call that the main side does not know rejects with its error; one that the lock keeps
 * back is answered undefined, or does nothing.
 */
export interface PageBridge
  extends Identity,
    NotificationsBridge,
    NavigationBridge,
    WindowControlsBridge,
    FilesBridge,
    SystemBridge,
    AppearanceBridge,
    ClipboardBridge,
    SpellcheckBridge,
    UpdatesBridge,
    PowerBridge,
    PrintBridge,
    ScannerBridge,
    DndBridge,
    PipBridge,
    DetachedBridge,
    PresentationBridge,
    AutoStartBridge,
    ShellBridge,
    WorkGuardBridge,
    DisplayScaleBridge,
    DisplayMediaPickerBridge,
    MediaBridge,
    RadioBridge {}

interface Identity {
  readonly platform: NodeJS.Platform;
  readonly version: string;
  /** Undefined for a page that is not the workspace's own. */
  readonly appName: string | undefined;
  readonly deepLinkScheme: string | null;
}
