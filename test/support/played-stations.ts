import { readFileSync } from 'node:fs';
import type { RequestListener, ServerResponse } from 'node:http';
import type { PlayedInternet } from './played-internet.ts';

/**
 * Radio stations on a played internet: `playStations(internet)` puts them on the air, and each is
 * heard at its address here.
 */
export const STATION_URLS = {
  plain: 'https://stations.example.com/plain',
  /** Says what it plays. */
  titled: 'https://stations.example.com/titled',
  m3u: 'https://stations.example.com/list.m3u',
  pls: 'https://stations.example.com/list.pls',
  moved: 'https://stations.example.com/moved',
  /** Sends what it has at once, and then nothing more. */
  stalls: 'https://stations.example.com/stalls',
  /** One tone, and that was all. */
  ends: 'https://stations.example.com/ends',
  /** In pieces that a page would have to fetch one by one. */
  segments: 'https://stations.example.com/segments.m3u8',
  dead: 'https://no-station.example.com/plain',
} as const;

interface PlayedStations {
  /** What the titled station plays from now on. */
  announce(title: string): void;
  /** Breaks the connection of everyone who listens. */
  cut(): void;
  /** How many listen now. */
  readonly listeners: number;
}

export function playStations({ answer }: Pick<PlayedInternet, 'answer'>): PlayedStations {
  const listening = new Set<ServerResponse>();
  let title = 'A Tone';

  /** As stations do: enough to begin with at once, the rest at the pace of the music. */
  function send(response: ServerResponse, part: () => Uint8Array, goesOn = true) {
    listening.add(response);
    for (let sent = 0; sent < AT_ONCE; sent += TONE.length) response.write(part());
    const pace = goesOn ? setInterval(() => response.write(part()), TONE_MS) : undefined;
    response.on('close', () => {
      clearInterval(pace);
      listening.delete(response);
    });
  }

  const pages: Readonly<Record<string, RequestListener>> = {
    '/plain': (_, response) => send(response.writeHead(200, MUSIC), () => TONE),
    '/titled'({ headers }, response) {
      if (headers['icy-metadata'] !== '1') return send(response.writeHead(200, MUSIC), () => TONE);
      response.writeHead(200, { ...MUSIC, 'icy-metaint': TONE.length });
      send(response, () => Buffer.concat([TONE, titleBlock(title)]));
    },
    '/list.m3u': text(
      'audio/x-mpegurl',
      `#EXTM3U\n#EXTINF:-1,Tones\nhttp://stations.example.com/plain\n${STATION_URLS.plain}\n`,
    ),
    '/list.pls': text('audio/x-scpls', `[playlist]\nFile1=${STATION_URLS.plain}\nLength1=-1\n`),
    '/moved': (_, response) => response.writeHead(302, { location: '/plain' }).end(),
    '/stalls': (_, response) => send(response.writeHead(200, MUSIC), () => TONE, false),
    '/ends': (_, response) => response.writeHead(200, MUSIC).end(TONE),
    '/segments.m3u8': text(
      'application/vnd.apple.mpegurl',
      '#EXTM3U\n#EXT-X-TARGETDURATION:10\n#EXTINF:10,\nsegment-1.mp3\n',
    ),
  };
  answer(new URL(STATION_URLS.plain).hostname, (request, response) => {
    const page = pages[request.url ?? ''];
    if (page) page(request, response);
    else response.writeHead(404).end();
  });

  return Object.freeze<PlayedStations>({
    announce(next) {
      title = next;
    },
    cut() {
      for (const response of listening) response.destroy();
    },
    get listeners() {
      return listening.size;
    },
  });
}

/** Can be sent again and again. */
export const TONE: Uint8Array = readFileSync(new URL('tone.mp3', import.meta.url));
const TONE_MS = 1045;
const AT_ONCE = 65_536;
const MUSIC = { 'content-type': 'audio/mpeg' };

/** What stands in a stream between its music: its length in units of 16 bytes, then the words. */
function titleBlock(title: string): Uint8Array {
  const words = Buffer.from(`StreamTitle='${title}';`);
  const units = Math.ceil(words.length / 16);
  return Buffer.concat([Buffer.of(units), words], 1 + units * 16);
}

function text(type: string, body: string): RequestListener {
  return (_, response) => response.writeHead(200, { 'content-type': type }).end(body);
}
