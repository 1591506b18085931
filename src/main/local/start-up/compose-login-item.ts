import { LOCAL_APPLICATION_IDENTITY } from '../configuration/identity.ts';
import {
  createLoginItemOwner,
  type LoginItemOwner,
} from '../shell-profile/login-item/login-item-owner.ts';
import type { ShellGround } from './shell-ground.ts';

/** Opens the program when the person signs in to the computer, if they want that. */
export function composeLoginItem(
  { desktop, preferences, log }: ShellGround,
  { changed }: { readonly changed: () => void },
): LoginItemOwner {
  const { application: app, loginItems, outside } = desktop;
  return createLoginItemOwner({
    items: loginItems,
    place: {
      platform: app.platform,
      execPath: app.command[0],
      appId: LOCAL_APPLICATION_IDENTITY.appId,
      packaged: app.packaged,
    },
    record: preferences.recordOpenAtLogin,
    openAddress: outside.openAddress,
    changed,
    log,
  });
}
