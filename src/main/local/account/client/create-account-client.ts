/*
 * Builds the account client from the options of a run by wiring up its real ports. The service
 * client is made first, because both browser doors take their time from it. Each transport is
 * requested for a single origin: the service, the directory authority or the microsoft login.
 * Platform and device name are turned into a registration whenever the client asks for one.
 */
import { refused } from '../../../../shared/coded-error.ts';
import { PLAIN_NAMES, safeDeviceName } from '../../../../shared/computer-names.ts';
import { safely } from '../../../../shared/guarded.ts';
import type { VimraAccountClientOptions } from '../account-client.ts';
import { runBrowserSignIn } from '../browser/browser-sign-in.ts';
import { runMicrosoftSignIn } from '../browser/microsoft-sign-in.ts';
import { safeAccountLog } from '../service/account-log.ts';
import type { DeviceRegistration } from '../service/account-service.ts';
import { createAccountServiceClient } from '../service/account-service-client.ts';
import type { ComputerPlatform } from '../service/answers/computer-answers.ts';
import { SYSTEM_SCHEDULER } from '../session/scheduler.ts';
import { accountFiles } from '../stored/account-files.ts';
import { osSealedDeviceKeyStore } from '../stored/device-key-store.ts';
import { sealedAccountRecordStore } from '../stored/sign-in-record-store.ts';
import { readSignInWay, writeSignInWay } from '../stored/sign-in-way-file.ts';
import type { AccountClientPorts } from './client-core.ts';
import { vimraAccountClient } from './vimra-account-client.ts';

export function createVimraAccountClient(options: VimraAccountClientOptions) {
  return vimraAccountClient(accountClientPorts(options));
}

/** The true service, browser and files of a run. */
export function accountClientPorts(options: VimraAccountClientOptions): AccountClientPorts {
  const { settings, keyStore, openExternal, transportTo } = options;
  const scheduler = SYSTEM_SCHEDULER;
  const files = accountFiles(options);
  const service = createAccountServiceClient({
    origin: settings.serviceOrigin,
    transport: transportTo([settings.serviceOrigin]),
    timeoutMs: settings.timing.requestTimeoutMs,
  });
  const shared = { settings, openExternal, now: service.serviceTimeMs };
  const directory = { ...shared, transport: transportTo([settings.authorityOrigin]) };
  // Stays falsy when the settings have no microsoft door, which the browser port below checks.
  const microsoft = settings.doorM && {
    ...shared,
    transport: transportTo([settings.doorM.loginOrigin]),
  };
  return {
    settings,
    service,
    browser: {
      // The fixed parts are spread last, so nothing in a visit can replace the settings, transport
      // or clock.
      directory: visit => runBrowserSignIn({ ...visit, ...directory }),
      microsoft: async visit =>
        microsoft ? runMicrosoftSignIn({ ...visit, ...microsoft }) : refused('sign-in-failed'),
    },
    deviceKeys: osSealedDeviceKeyStore(files, keyStore),
    records: sealedAccountRecordStore(files),
    lastWay: { read: () => readSignInWay(files), write: way => writeSignInWay(files, way) },
    // Worked out at each call, so a device name that changes during the run shows up in the next
    // registration.
    registration: () => thisComputer(options),
    network: options.network,
    power: options.power,
    scheduler,
    log: safeAccountLog(options.log),
    onDoorSignedIn: options.onDoorSignedIn,
    isOtherAccount: options.isOtherAccount,
    isFirstRun: options.isFirstRun,
  };
}

/**
 * A system that is missing here gives undefined. On linux, for example, the registration is null
 * unless registerAs is given, and notNow then answers 'unsupported-platform' before a browser
 * opens.
 */
const SERVICE_PLATFORMS: Partial<Record<NodeJS.Platform, ComputerPlatform>> = {
  win32: 'windows',
  darwin: 'macos',
};

/** How this computer presents itself to the account; null on a system the service doesn't know. */
function thisComputer({
  platform: system,
  registerAs = SERVICE_PLATFORMS[system],
  deviceName = () => '',
  appVersion,
}: Pick<
  VimraAccountClientOptions,
  'platform' | 'registerAs' | 'deviceName' | 'appVersion'
>): DeviceRegistration | null {
  if (registerAs === undefined) return null;
  // The name comes from a function of the caller, so it is called through safely with a fallback.
  // The platform's plain name goes along for when that yields nothing usable.
  const name = safeDeviceName(safely(deviceName, ''), PLAIN_NAMES[registerAs]);
  return Object.freeze({ name, platform: registerAs, appVersion });
}
