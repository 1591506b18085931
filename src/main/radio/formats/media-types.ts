/** The media type that a `Content-Type` names; the empty text when it names none. */
export function contentTypeEssence(raw: string | undefined): string {
  const [type = ''] = (raw ?? '').split(';', 1);
  const essence = type.trim().toLowerCase();
  return MEDIA_TYPE.test(essence) ? essence : '';
}

type StationResponseKind = 'playlist' | 'audio' | 'unsupported';

export function classifyStationResponse(essence: string, { pathname }: URL): StationResponseKind {
  // Before the sound, since most playlists call themselves audio.
  if (M3U_CONTENT_TYPES.has(essence) || PLS_CONTENT_TYPES.has(essence)) return 'playlist';
  if (essence.startsWith('audio/') || essence === 'application/ogg') return 'audio';
  const isUndescribed = UNDESCRIBED_CONTENT_TYPES.has(essence);
  return isUndescribed && PLAYLIST_PATH.test(pathname) ? 'playlist' : 'unsupported';
}

const MEDIA_TYPE = /^[a-z\d][a-z\d!#$&^_.+-]{0,126}\/[a-z\d][a-z\d!#$&^_.+-]{0,126}$/;
const PLAYLIST_PATH = /\.(?:m3u8?|pls)$/i;

const M3U_CONTENT_TYPES: ReadonlySet<string> = new Set([
  'audio/x-mpegurl',
  'audio/mpegurl',
  'application/x-mpegurl',
  'application/mpegurl',
  'application/vnd.apple.mpegurl',
  'audio/vnd.apple.mpegurl',
]);

const PLS_CONTENT_TYPES: ReadonlySet<string> = new Set([
  'audio/x-scpls',
  'audio/scpls',
  'application/pls+xml',
  'application/pls',
]);

/** What servers say of a file they know nothing about. */
const UNDESCRIBED_CONTENT_TYPES: ReadonlySet<string> = new Set([
  '',
  'text/plain',
  'application/octet-stream',
]);
