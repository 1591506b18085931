import { randomUUID } from 'node:crypto';
import type { RequestListener } from 'node:http';
import { writeJson } from '../../development/http.ts';
import { RADIO_DIRECTORY } from '../../src/shared/build-values.ts';
import type { PlayedInternet } from './played-internet.ts';

/** What the list says of a station; the members are its own, and any of them may be anything. */
export interface StationRow {
  readonly stationuuid: string;
  readonly name: string;
  /** Of its stream. */
  readonly url: string;
  readonly [member: string]: unknown;
}

export type DirectoryManner = 'answers' | 'fails' | 'hangs' | 'redirects' | 'refused' | 'nameless';

interface PlayedStationDirectory {
  /**
   * Of the host that names the mirrors, when none is named. A program remembers for a while where a
   * name leads, so that it notices late when one is refused or nameless.
   */
  behave(manner: DirectoryManner, host?: string): void;
  readonly mirrors: readonly string[];
  /** Each address that was asked for, in order. */
  readonly asked: readonly string[];
}

/**
 * The public list of radio stations and its mirrors, on a played internet:
 * `playStationDirectory(internet, [stationRow({ name: 'Kan', url: 'https://kan.example.com/' })])`.
 */
export function playStationDirectory(
  internet: PlayedInternet,
  stations: readonly StationRow[],
  mirrors = ['de1', 'fi1', 'nl1'].map(label => `${label}.${RADIO_DIRECTORY.domain}`),
): PlayedStationDirectory {
  const asked: string[] = [];

  const answer: RequestListener = (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '', 'https://directory');
    if (pathname === '/json/servers') {
      return writeJson(
        response,
        200,
        mirrors.map(name => ({ ip: '1.2.3.4', name })),
      );
    }
    const id = pathname.replace('/json/stations/byuuid/', '');
    const found = pathname.endsWith('/search')
      ? stations.filter(station => matches(station, searchParams))
      : stations.filter(({ stationuuid }) => stationuuid === id);
    writeJson(response, 200, found.slice(0, Number(searchParams.get('limit') ?? found.length)));
  };

  function behave(manner: DirectoryManner, host: string = RADIO_DIRECTORY.discoveryHost) {
    internet.lead(host, ADDRESSES[manner] ?? ['1.2.3.4']);
    internet.answer(host, (request, response) => {
      asked.push(`https://${host}${request.url}`);
      if (manner === 'answers') answer(request, response);
      if (manner === 'fails') response.writeHead(500).end();
      if (manner === 'redirects') {
        response.writeHead(302, { location: `https://${mirrors.at(-1)}${request.url}` }).end();
      }
    });
  }

  for (const host of [RADIO_DIRECTORY.discoveryHost, ...mirrors]) behave('answers', host);
  return Object.freeze({ behave, mirrors, asked });
}

/** A station as the list tells of one that can be played. */
export function stationRow(
  told: Partial<StationRow> & Pick<StationRow, 'name' | 'url'>,
): StationRow {
  return {
    stationuuid: randomUUID(),
    url_resolved: told.url,
    countrycode: 'IL',
    country: 'Israel',
    tags: 'news,talk',
    codec: 'MP3',
    bitrate: 64,
    homepage: '',
    hls: 0,
    ...told,
  };
}

function matches(station: StationRow, asked: URLSearchParams): boolean {
  return ['name', 'countrycode', 'country', 'tag'].every(member => {
    const told = String(station[member === 'tag' ? 'tags' : member]).toLowerCase();
    return told.includes((asked.get(member) ?? '').toLowerCase());
  });
}

const ADDRESSES: Partial<Record<DirectoryManner, readonly string[]>> = {
  refused: ['10.0.0.7'],
  nameless: [],
};
