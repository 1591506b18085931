import type { Outcome } from '../coded-error.ts';
import { isString, nullable, type Read, readMembers, text, whole } from '../strict-read.ts';
import { RADIO_SCHEME } from './private-schemes.ts';

/** What a page plays; behind it stands the token of a tuned station. */
export const RADIO_STREAM_URL_PREFIX = `${RADIO_SCHEME}://stream/`;
/** Where at the private host the main side streams the station that a page has tuned. */
export const RADIO_STREAM_PATH = '/radio-stream/';
/** By this name the front knows who answers there. */
export const RADIO_ANSWER = 'radio';

/** Names a tuned station to the page that tuned it: 32 random bytes in base64url. */
export const isRadioToken = text(43, { least: 43, pattern: /^[\w-]*$/ });

export type RadioAvailability =
  { readonly available: true } | { readonly available: false; readonly reason: 'disabled' };

export const SEARCH_MAX_STATIONS = 100;
export const SEARCH_ERROR_CODES = Object.freeze([
  'network',
  'directory-unavailable',
  'radio-unavailable',
  'invalid-query',
] as const);
export type RadioSearchCode = (typeof SEARCH_ERROR_CODES)[number];

const ONE_LINE = /^\P{Cc}*$/u;
export const RADIO_QUERY = {
  name: text(100, { pattern: ONE_LINE }),
  /** Two letters are its code. */
  country: text(60, { pattern: ONE_LINE }),
  tag: text(60, { pattern: ONE_LINE }),
  limit: whole(1, SEARCH_MAX_STATIONS),
};
export type RadioQuery = Read<Record<never, never>, typeof RADIO_QUERY>;

/** Never the address of its stream: a page plays what it has tuned. */
export interface RadioStation {
  readonly id: string;
  readonly name: string;
  /** Empty texts stand for what the directory doesn't know. */
  readonly country: string;
  /** Two letters in upper case. */
  readonly countryCode: string;
  readonly tags: readonly string[];
  readonly codec: string;
  readonly bitrateKbps: number | null;
  /** An address with http or https. */
  readonly homepage: string | null;
  /** Only stations that stream over https are listed. */
  readonly secure: true;
}

export type RadioSearchResult = Outcome<
  { readonly stations: readonly RadioStation[] },
  RadioSearchCode
>;

export type RadioTuneCode =
  | 'radio-unavailable'
  | 'station-unknown'
  | 'unsupported-format'
  | 'insecure-station-blocked'
  | 'blocked-by-site-filter'
  | 'network';
export type RadioTuneResult = Outcome<
  { readonly token: string; readonly streamUrl: string },
  RadioTuneCode
>;

/** Null when the station does not say what it plays. */
export const isRadioTitle = nullable(isString);

/** What the stream behind a token plays now. */
export interface RadioNowPlaying {
  readonly token: string;
  readonly title: string | null;
}

export function readNowPlaying(value: unknown): RadioNowPlaying | null {
  return readMembers(value, NOW_PLAYING);
}

const NOW_PLAYING = { token: isRadioToken, title: isRadioTitle };
