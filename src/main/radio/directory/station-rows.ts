import type { RadioStation } from '../../../shared/contracts/radio.ts';
import { isRecord, isUuid, whole } from '../../../shared/strict-read.ts';
import { sanitizeDisplayText } from '../formats/display-text.ts';
import { readStationAddress } from '../formats/station-address.ts';

/** What the tuner needs to play a station; it never leaves the main side. */
export interface TunableStation {
  readonly id: string;
  readonly streamUrl: string;
  /** Sent in segments, which the radio does not play. */
  readonly hls: boolean;
}

export interface DirectoryStation {
  readonly station: RadioStation;
  readonly tunable: TunableStation;
}

/** One row of the directory, which anybody may have written; null when it is of no use. */
export function normalizeDirectoryStation(row: unknown): DirectoryStation | null {
  if (!isRecord(row)) return null;
  const id = trimmed(row.stationuuid).toLowerCase();
  const name = displayText(row.name, 200);
  const streamUrl = address(row.url_resolved) ?? address(row.url);
  if (!isUuid(id) || name === '' || !streamUrl?.startsWith('https:')) return null;
  const countryCode = trimmed(row.countrycode);
  return Object.freeze({
    station: Object.freeze({
      id,
      name,
      country: displayText(row.country, 100),
      countryCode: isCountryCode(countryCode) ? countryCode.toUpperCase() : '',
      tags: parseTags(row.tags),
      codec: displayText(row.codec, 32),
      bitrateKbps: isBitrate(row.bitrate) ? row.bitrate : null,
      homepage: address(row.homepage),
      secure: true,
    }),
    tunable: Object.freeze({ id, streamUrl, hls: [1, true, '1'].some(yes => yes === row.hls) }),
  });
}

export function isCountryCode(text: string): boolean {
  return /^[a-z]{2}$/i.test(text);
}

function parseTags(value: unknown): readonly string[] {
  if (typeof value !== 'string') return [];
  const tags = value
    // Four code units for each character kept: nobody's long text is cleaned as a whole.
    .slice(0, TAGS_MAX * TAG_MAX * 4)
    .split(',')
    .map(tag => displayText(tag, TAG_MAX))
    .filter(tag => tag !== '');
  return Object.freeze([...new Set(tags)].slice(0, TAGS_MAX));
}

function address(value: unknown): string | null {
  return readStationAddress(trimmed(value))?.href ?? null;
}

function displayText(value: unknown, maxCodePoints: number): string {
  return typeof value === 'string' ? sanitizeDisplayText(value, maxCodePoints) : '';
}

function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

const isBitrate = whole(1, 10_000);
const TAG_MAX = 40;
const TAGS_MAX = 10;
