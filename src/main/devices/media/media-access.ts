import { codeOf } from '../../../shared/coded-error.ts';
import type { PageDesktop } from '../../page-gate/doors/page-desktop.ts';
import type { BundleProperties } from '../../utils/bundle-properties.ts';

export const MEDIA_ACCESS_KINDS = ['microphone', 'camera', 'screen'] as const;
export const MEDIA_REQUEST_KINDS = ['microphone', 'camera'] as const;
export type AccessKind = (typeof MEDIA_ACCESS_KINDS)[number];
type RequestKind = (typeof MEDIA_REQUEST_KINDS)[number];
type AccessStatus = 'granted' | 'denied' | 'restricted' | 'not-determined' | 'unknown';

/** Whether the computer itself lets the program hear and see. Nothing here ever fails. */
export type MediaAccess = ReturnType<typeof createMediaAccess>;

/** What the program's bundle must say on macOS before the system asks the person. */
const MAC_USAGE_DESCRIPTION_KEYS = {
  microphone: 'NSMicrophoneUsageDescription',
  camera: 'NSCameraUsageDescription',
} as const;

const MAC_SETTINGS = 'x-apple.systempreferences:com.apple.preference.security?Privacy_';
type SettingsPages = Readonly<Partial<Record<AccessKind, string>>>;
const SETTINGS_PAGES: Partial<Record<NodeJS.Platform, SettingsPages>> = {
  darwin: {
    microphone: `${MAC_SETTINGS}Microphone`,
    camera: `${MAC_SETTINGS}Camera`,
    screen: `${MAC_SETTINGS}ScreenCapture`,
  },
  win32: {
    microphone: 'ms-settings:privacy-microphone',
    camera: 'ms-settings:privacy-webcam',
  },
};

export function createMediaAccess(
  {
    application: { platform },
    deviceAccess,
    outside,
  }: Pick<PageDesktop, 'application' | 'deviceAccess' | 'outside'>,
  bundle: Pick<BundleProperties, 'declares'>,
) {
  const isMac = platform === 'darwin';
  /** A system that says nothing leaves it to the program; macOS always has something to say. */
  const unsaid = isMac ? 'unknown' : 'granted';

  async function said<Answer>(answer: Promise<Answer>, otherwise: Answer): Promise<Answer> {
    try {
      return await answer;
    } catch (error) {
      if (codeOf(error, '') !== 'unsupported') {
        console.warn('[media-permissions] the system gives no answer:', error);
      }
      return otherwise;
    }
  }
  const status = (kind: AccessKind) => said<AccessStatus>(deviceAccess.status(kind), unsaid);

  return Object.freeze({
    status,
    /** macOS asks the person first where they have not said it yet. */
    async request(kind: RequestKind) {
      if (!isMac) return (await status(kind)) === 'granted';
      const key = MAC_USAGE_DESCRIPTION_KEYS[kind];
      if (bundle.declares(key)) return said(deviceAccess.ask(kind), false);
      // The system would end the program that asks without it.
      console.warn(
        `[media-permissions] ${key} missing from Info.plist — not prompting for ${kind}`,
      );
      return false;
    },
    /** The page of the system's own settings where the person changes it. */
    async openSettings(kind: AccessKind) {
      const address = SETTINGS_PAGES[platform]?.[kind];
      if (address === undefined) return;
      // Only a program that has asked stands in the list there.
      if (isMac && kind === 'screen') await said(deviceAccess.ask(kind), false);
      try {
        await outside.openAddress(address);
      } catch (error) {
        console.warn('[media-permissions] could not open System Settings:', error);
      }
    },
  });
}
