/*
 * Makes the owner of the program's login item from the desktop's items, the place of this program
 * and the preference that records the choice. The caller's changed function is handed on to the
 * owner.
 */
import type { Application } from '../../../platform/application.ts';
import { LOCAL_APPLICATION_IDENTITY } from '../../../shared/identity.ts';
import type { LoginPlace } from '../../devices/login-item/login-item.ts';
import {
  createLoginItemOwner,
  type LoginItemOwner,
} from '../../devices/login-item/login-item-owner.ts';
import type { ShellGround } from './shell-ground.ts';

/** Opens the program when the person signs in to the computer, if they want that. */
export function composeLoginItem(
  { desktop, preferences, log }: ShellGround,
  { changed }: { readonly changed: () => void },
): LoginItemOwner {
  const { application: app, loginItems, outside } = desktop;
  return createLoginItemOwner({
    items: loginItems,
    place: loginPlace(app),
    record: preferences.recordOpenAtLogin,
    openAddress: outside.openAddress,
    changed,
    log,
  });
}

/**
 * Takes three plain fields of the application, so a place can be worked out without a whole
 * desktop.
 */
export function loginPlace({
  platform,
  packaged,
  command,
}: Pick<Application, 'platform' | 'packaged' | 'command'>): LoginPlace {
  const { appId } = LOCAL_APPLICATION_IDENTITY;
  // Frozen because the owner keeps working from this one place; it is computed once, when
  // composed.
  return Object.freeze({ platform, packaged, command, appId });
}
