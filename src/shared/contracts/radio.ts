import type { Outcome } from '../coded-error.ts';
import { nullable, readMembers, text } from '../strict-read.ts';

/** Where at the private host the main side streams the station that a page has tuned. */
export const RADIO_STREAM_PATH = '/radio-stream/';
export const RADIO_ANSWER = 'radio';

export const SEARCH_MAX_STATIONS = 100;
export const SEARCH_ERROR_CODES = Object.freeze([
  'network',
  'directory-unavailable',
  'radio-unavailable',
  'invalid-query',
] as const);

export interface RadioQuery {
  readonly name?: string;
  readonly country?: string;
  readonly tag?: string;
  readonly limit?: number;
}

/** Never the address of its stream: a page plays what it has tuned. */
export const STATION_MEMBERS = Object.freeze([
  'id',
  'name',
  'country',
  'countryCode',
  'tags',
  'codec',
  'bitrateKbps',
  'homepage',
  'secure',
] as const);
/** Told by whoever runs the station, so a page looks at each before it shows it. */
export type RadioStation = Readonly<Record<(typeof STATION_MEMBERS)[number], unknown>>;

export type RadioSearchResult = Outcome<
  { readonly stations: readonly RadioStation[] },
  (typeof SEARCH_ERROR_CODES)[number]
>;
export type RadioTuneResult = Outcome<{ readonly token: string; readonly streamUrl: string }>;

/** What the stream behind a token plays now. */
export interface RadioNowPlaying {
  readonly token: string;
  readonly title: string | null;
}

export function readNowPlaying(value: unknown): RadioNowPlaying | null {
  return readMembers(value, NOW_PLAYING);
}

const NOW_PLAYING = {
  token: text(43, { least: 43, pattern: /^[\w-]*$/ }),
  title: nullable(text(Number.POSITIVE_INFINITY, { least: 0 })),
};
