import type { Base64 } from './values.ts';

const utf8 = { encoder: new TextEncoder(), decoder: new TextDecoder() };
const LETTERS = utf8.encoder.encode(
  'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/',
);
const PADDING = '='.charCodeAt(0);
const valueOfLetter = new Uint8Array(128);
LETTERS.forEach((letter, value) => {
  valueOfLetter[letter] = value;
});

/** Written out, since whole files cross so: a page's own `btoa` takes eight times as long. */
export const pageBase64: Base64 = {
  encode(bytes) {
    const text = new Uint8Array(Math.ceil(bytes.length / 3) * 4);
    const letter = (value: number) => LETTERS[value & 63] ?? PADDING;
    for (let from = 0, to = 0; from < bytes.length; from += 3, to += 4) {
      const three =
        ((bytes[from] ?? 0) << 16) | ((bytes[from + 1] ?? 0) << 8) | (bytes[from + 2] ?? 0);
      text[to] = letter(three >> 18);
      text[to + 1] = letter(three >> 12);
      text[to + 2] = letter(three >> 6);
      text[to + 3] = letter(three);
    }
    return utf8.decoder.decode(text.fill(PADDING, text.length - missing(bytes.length)));
  },
  decode(encoded) {
    const text = utf8.encoder.encode(encoded);
    const padding = encoded.endsWith('==') ? 2 : Number(encoded.endsWith('='));
    const bytes = new Uint8Array((text.length / 4) * 3 - padding);
    const value = (at: number) => valueOfLetter[text[at] ?? PADDING] ?? 0;
    for (let from = 0, to = 0; from < text.length; from += 4, to += 3) {
      const three =
        (value(from) << 18) | (value(from + 1) << 12) | (value(from + 2) << 6) | value(from + 3);
      // What would lie behind the end is not written.
      bytes[to] = three >> 16;
      bytes[to + 1] = three >> 8;
      bytes[to + 2] = three;
    }
    return bytes;
  },
};

/** How many bytes the last group of three lacks. */
const missing = (length: number) => (3 - (length % 3)) % 3;
