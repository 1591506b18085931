import type { ChannelEvent } from '../../../platform/channels.ts';
import { MEDIA_CHANNELS } from '../../../shared/contracts/shell-service-channels.ts';
import { type Guard, oneOf } from '../../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import type { BundleProperties } from '../../utils/bundle-properties.ts';

const MEDIA_ACCESS_KINDS = ['microphone', 'camera', 'screen'] as const;
const MEDIA_REQUEST_KINDS = ['microphone', 'camera'] as const;
type AccessKind = (typeof MEDIA_ACCESS_KINDS)[number];
type RequestKind = (typeof MEDIA_REQUEST_KINDS)[number];

/** What the program's bundle must say on macOS before the system asks the person. */
const MAC_USAGE_DESCRIPTION_KEYS = {
  microphone: 'NSMicrophoneUsageDescription',
  camera: 'NSCameraUsageDescription',
} as const;
const MAC_PRIVACY_SETTINGS = 'x-apple.systempreferences:com.apple.preference.security?Privacy_';
const MAC_PRIVACY_PAGES = {
  microphone: 'Microphone',
  camera: 'Camera',
  screen: 'ScreenCapture',
} as const;

/** Of the systems that the program runs on, macOS alone lets no program hear or see unasked. */
export function registerMediaPermissionsIpc(
  { desktop, isTrustedShellSender, isTrustedPageSender }: PageModuleGround,
  bundle: BundleProperties,
): PageModule {
  const { application, channels, deviceAccess, outside } = desktop;
  const isMac = application.platform === 'darwin';

  async function requestMediaAccess(kind: RequestKind): Promise<boolean> {
    if (!isMac) return true;
    const key = MAC_USAGE_DESCRIPTION_KEYS[kind];
    if (bundle.declares(key)) return deviceAccess.ask(kind).catch(() => false);
    // The system would end the program that asks without it.
    console.warn(`[media-permissions] ${key} missing from Info.plist — not prompting for ${kind}`);
    return false;
  }

  async function openMediaPrivacySettings(kind: AccessKind): Promise<void> {
    if (!isMac) return;
    try {
      await outside.openAddress(`${MAC_PRIVACY_SETTINGS}${MAC_PRIVACY_PAGES[kind]}`);
    } catch (error) {
      console.warn('[media-permissions] could not open System Settings:', error);
    }
  }

  function handle<Kind extends AccessKind, Answer>(
    channel: string,
    isTrusted: (event: ChannelEvent) => boolean,
    isKind: Guard<Kind>,
    answer: (kind: Kind) => Promise<Answer>,
    otherwise: Answer,
  ) {
    channels.handle(channel, async (event, kind) =>
      isTrusted(event) && isKind(kind) ? answer(kind) : otherwise,
    );
  }
  const isAccessKind = oneOf(MEDIA_ACCESS_KINDS);
  const isRequestKind = oneOf(MEDIA_REQUEST_KINDS);
  handle(
    MEDIA_CHANNELS.accessStatus,
    isTrustedPageSender,
    isAccessKind,
    async kind => (isMac ? deviceAccess.status(kind).catch(() => 'unknown') : 'granted'),
    'unknown',
  );
  handle(
    MEDIA_CHANNELS.requestAccess,
    isTrustedShellSender,
    isRequestKind,
    requestMediaAccess,
    false,
  );
  handle(
    MEDIA_CHANNELS.openPrivacySettings,
    isTrustedShellSender,
    isAccessKind,
    openMediaPrivacySettings,
    undefined,
  );
  channels.handle(
    MEDIA_CHANNELS.supportsSystemAudio,
    async event => isTrustedPageSender(event) && supportsSystemAudioLoopback(application),
  );
  return Object.freeze({ name: 'media permissions' });
}

/** Whether the computer's own sound can be shared with a screen: the engine hears it on Windows only. */
export function supportsSystemAudioLoopback({
  platform,
}: {
  readonly platform: NodeJS.Platform;
}): boolean {
  return platform === 'win32';
}
