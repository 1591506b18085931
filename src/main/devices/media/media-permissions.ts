import type { ChannelEvent } from '../../../platform/channels.ts';
import { MEDIA_CHANNELS } from '../../../shared/contracts/shell-service-channels.ts';
import { type Guard, oneOf } from '../../../shared/strict-read.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { MEDIA_ACCESS_KINDS, MEDIA_REQUEST_KINDS, type MediaAccess } from './media-access.ts';

/** Answers the page's questions about what the computer lets the program hear and see. */
export function registerMediaPermissionsIpc(
  { desktop, isTrustedShellSender, isTrustedPageSender }: PageModuleGround,
  { status, request, openSettings }: MediaAccess,
): PageModule {
  const { application, channels } = desktop;

  function handle<Kind, Answer>(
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
  handle(MEDIA_CHANNELS.accessStatus, isTrustedPageSender, isAccessKind, status, 'unknown');
  handle(MEDIA_CHANNELS.requestAccess, isTrustedShellSender, isRequestKind, request, false);
  const { openPrivacySettings } = MEDIA_CHANNELS;
  handle(openPrivacySettings, isTrustedShellSender, isAccessKind, openSettings, undefined);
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
