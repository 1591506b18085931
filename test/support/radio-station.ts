/*
 * Makes a complete station from an id and a name, which are spread over fixed values.
 */
import type { RadioStation } from '../../src/shared/contracts/radio.ts';

/** A station as pages get it. */
export function radioStation(told: Pick<RadioStation, 'id' | 'name'>): RadioStation {
  return {
    country: 'Israel',
    countryCode: 'IL',
    tags: ['jazz'],
    codec: 'MP3',
    bitrateKbps: 64,
    homepage: null,
    secure: true,
    ...told,
  };
}
