import { files, paper, scanner } from './file-families.ts';
import type { Bridge } from './page-call.ts';
import {
  appearance,
  autoStart,
  clipboard,
  doNotDisturb,
  identity,
  media,
  notifications,
  power,
  radio,
  spelling,
  system,
  updates,
} from './service-families.ts';
import { navigation, shell, workGuard } from './shell-families.ts';
import {
  detachedWindows,
  display,
  displayMediaPicker,
  presentation,
  smallWindows,
  windowControls,
} from './window-families.ts';

/** All that pages can do, in the order in which they find it. */
export const KELVORA = {
  ...identity,
  ...notifications,
  ...navigation,
  ...windowControls,
  ...files,
  ...system,
  ...appearance,
  ...clipboard,
  ...spelling,
  ...updates,
  ...power,
  ...paper,
  scanner,
  ...doNotDisturb,
  ...smallWindows,
  ...detachedWindows,
  ...presentation,
  ...autoStart,
  ...shell,
  ...workGuard,
  display,
  displayMediaPicker,
  media,
  radio,
};

/**
 * What every page in a window of the workspace finds as `kelvora`, and under its older name as
 * `tovrel`. A call that the main side does not know rejects with its error; one that the lock keeps
 * back is answered undefined, or does nothing.
 */
export interface PageBridge extends Bridge<typeof KELVORA> {
  readonly platform: NodeJS.Platform;
  readonly version: string;
}
