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
import type { navigation, shell, workGuard } from './shell-families.ts';
import type {
  detachedWindows,
  display,
  displayMediaPicker,
  presentation,
  smallWindows,
  windowControls,
} from './window-families.ts';

/**
 * What every page in a window of the workspace finds as `kelvora`, and under its older name as
 * `tovrel`. A call that the main side does not know rejects with its error; one that the lock keeps
 * back is answered undefined, or does nothing.
 */
export interface PageBridge
  extends Identity,
    Bridge<typeof notifications>,
    Bridge<typeof navigation>,
    Bridge<typeof windowControls>,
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
    Bridge<typeof smallWindows>,
    Bridge<typeof detachedWindows>,
    Bridge<typeof presentation>,
    Bridge<typeof autoStart>,
    Bridge<typeof shell>,
    Bridge<typeof workGuard> {
  readonly display: Bridge<typeof display>;
  readonly displayMediaPicker: Bridge<typeof displayMediaPicker>;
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
