/** How the workspace's page shows a file by itself. */
type Showing = 'picture' | 'pdf' | 'sound' | 'film' | 'text';

export interface ShownFile {
  readonly as: Showing;
  readonly type: string;
}

/** Pages and scripts too are text here: no file runs in the workspace. */
const TEXT: ShownFile = Object.freeze({ as: 'text', type: 'text/plain' });

const TYPES: Readonly<Record<Exclude<Showing, 'text'>, Readonly<Record<string, string>>>> = {
  picture: {
    png: 'image/png',
    jpg: 'image/jpeg',
    jpeg: 'image/jpeg',
    gif: 'image/gif',
    webp: 'image/webp',
    avif: 'image/avif',
    bmp: 'image/bmp',
    ico: 'image/x-icon',
    svg: 'image/svg+xml',
  },
  pdf: { pdf: 'application/pdf' },
  sound: {
    mp3: 'audio/mpeg',
    m4a: 'audio/mp4',
    aac: 'audio/aac',
    wav: 'audio/wav',
    flac: 'audio/flac',
    ogg: 'audio/ogg',
    oga: 'audio/ogg',
    opus: 'audio/ogg',
    weba: 'audio/webm',
  },
  film: {
    mp4: 'video/mp4',
    m4v: 'video/mp4',
    mov: 'video/mp4',
    webm: 'video/webm',
    mkv: 'video/webm',
    ogv: 'video/ogg',
  },
};

const SHOWN: ReadonlyMap<string, ShownFile> = new Map(
  (['picture', 'pdf', 'sound', 'film'] as const).flatMap(as =>
    Object.entries(TYPES[as]).map(([ending, type]) => [ending, Object.freeze({ as, type })]),
  ),
);

/** By its name alone; whether another is text shows only when it is read. */
export function shownAs(name: string): ShownFile {
  const ending = /\.([^.]*)$/.exec(name.toLowerCase())?.[1] ?? '';
  return SHOWN.get(ending) ?? TEXT;
}
