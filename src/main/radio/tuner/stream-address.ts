import { isRadioToken, RADIO_STREAM_URL_PREFIX } from '../../../shared/contracts/radio.ts';
import { randomText } from '../../../shared/secret-bytes.ts';

export const createRadioToken = randomText;

export function buildRadioStreamUrl(token: string): string {
  if (!isRadioToken(token)) throw new RangeError('malformed radio token');
  return RADIO_STREAM_URL_PREFIX + token;
}

/** The token of an address that is written exactly as the tuner gave it out, else null. */
export function parseRadioStreamUrl(url: string): string | null {
  const token = url.slice(RADIO_STREAM_URL_PREFIX.length);
  return url.startsWith(RADIO_STREAM_URL_PREFIX) && isRadioToken(token) ? token : null;
}
