import { media } from '../../../shared/contracts/page-bridge/service-families.ts';
import { oneOf } from '../../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { MEDIA_ACCESS_KINDS, MEDIA_REQUEST_KINDS, type MediaAccess } from './media-access.ts';

/** Answers the page's questions about what the computer lets the program hear and see. */
export function registerMediaPermissionsIpc(
  { desktop: { application, channels } }: PageModuleGround,
  { status, request, openSettings }: MediaAccess,
): PageModule {
  const isAccessKind = oneOf(MEDIA_ACCESS_KINDS);
  const isRequestKind = oneOf(MEDIA_REQUEST_KINDS);
  channels.answer(media.getAccessStatus, (_, kind) =>
    isAccessKind(kind) ? status(kind) : 'unknown',
  );
  channels.answer(media.requestAccess, async (_, kind) => isRequestKind(kind) && request(kind));
  channels.answer(media.openPrivacySettings, async (_, kind) => {
    if (isAccessKind(kind)) await openSettings(kind);
  });
  channels.answer(media.supportsSystemAudio, () => supportsSystemAudioLoopback(application));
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
