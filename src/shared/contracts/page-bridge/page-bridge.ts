import type { FilesBridge, PrintBridge, ScannerBridge } from './file-families.ts';
import type { Bridge } from './page-call.ts';
import type {
  appearance,
  autoStart,
  clipboard,
  doNotDisturb,
  media,
  notifications,
  power,
  radio,
  spelling,
  system,
  updates,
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
    Bridge<typeof notifications>,
    NavigationBridge,
    WindowControlsBridge,
    FilesBridge,
    Bridge<typeof system>,
    Bridge<typeof appearance>,
    Bridge<typeof clipboard>,
    Bridge<typeof spelling>,
    Bridge<typeof updates>,
    Bridge<typeof power>,
    PrintBridge,
    ScannerBridge,
    Bridge<typeof doNotDisturb>,
    PipBridge,
    DetachedBridge,
    PresentationBridge,
    Bridge<typeof autoStart>,
    ShellBridge,
    WorkGuardBridge,
    DisplayScaleBridge,
    DisplayMediaPickerBridge {
  readonly media: Bridge<typeof media>;
  readonly radio: Bridge<typeof radio>;
}

interface Identity {
  readonly platform: NodeJS.Platform;
  readonly version: string;
  /** Undefined for a page that is not the workspace's own. */
  readonly appName: string | undefined;
  readonly deepLinkScheme: string | null;
}
