/*
 * Builds the frozen description, with name, platform and app version, under which this computer is
 * registered with the account service.
 */
import { PLAIN_NAMES, safeDeviceName } from '../../../../shared/computer-names.ts';
import { safely } from '../../../../shared/guarded.ts';
import type { VimraAccountClientOptions } from '../account-client.ts';
import type { DeviceRegistration } from '../service/account-service.ts';
import type { ComputerPlatform } from '../service/answers/computer-answers.ts';

const SERVICE_PLATFORMS: Partial<Record<NodeJS.Platform, ComputerPlatform>> = {
  win32: 'windows',
  darwin: 'macos',
};

/** How this computer presents itself to the account; null on a system the service doesn't know. */
export function thisComputer({
  platform: system,
  registerAs = SERVICE_PLATFORMS[system],
  deviceName = () => '',
  appVersion,
}: Pick<
  VimraAccountClientOptions,
  'platform' | 'registerAs' | 'deviceName' | 'appVersion'
>): DeviceRegistration | null {
  // An explicit registerAs takes precedence over the system's own entry, so null is answered only
  // when neither gives a platform.
  if (registerAs === undefined) return null;
  // The platform's plain name goes along for when deviceName gives nothing usable.
  const name = safeDeviceName(safely(deviceName, ''), PLAIN_NAMES[registerAs]);
  return Object.freeze({ name, platform: registerAs, appVersion });
}
