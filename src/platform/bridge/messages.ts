import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { isBoolean, oneOf, type Read, readRecord, text, whole } from '../../shared/strict-read.ts';
import type { PageScript } from '../protocol/records.ts';
import { parcel, type Texts, type Unpacker } from './parcels.ts';
import { relayScript } from './relay.ts';
import { type Base64, encodeValues } from './values.ts';

const FRAME = {
  url: text(1 << 20, { least: 0 }),
  /** `null` as a text for an opaque one. */
  origin: text(1 << 12),
  /** It is the page's own document, not a frame inside it. */
  top: isBoolean,
};
/** The frame that sent a message, as it was when it sent it. */
export type Frame = Read<typeof FRAME>;

export type PageMessage = NonNullable<ReturnType<typeof readPageMessage>>;

export const mainBase64: Base64 = {
  encode: bytes => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  decode: encoded => new Uint8Array(Buffer.from(encoded, 'base64')),
};

/**
 * Reads a message as the relay hands it over: the page's facts, the head, the values; a line each. Null
 * for a slice of what follows, and for anything that no bridge of ours would say.
 */
export function readPageMessage(message: string, incoming: Unpacker) {
  try {
    const factsEnd = message.indexOf('\n');
    if (incoming.takeSlice(message.slice(factsEnd + 1))) return null;
    const readValues = incoming.reader();
    const headEnd = message.indexOf('\n', factsEnd + 1);
    const facts = readRecord(JSON.parse(message.slice(0, factsEnd)), FRAME);
    const head = readRecord(
      JSON.parse(message.slice(factsEnd + 1, headEnd)),
      { kind: oneOf(['request', 'send', 'read', 'drag']) },
      { n: whole(1), channel: text(256) },
    );
    if (facts === null || head === null) return null;
    const values = readValues(message.slice(headEnd + 1));
    // `n`: which request of the page.
    return { n: 0, channel: '', ...facts, ...head, values };
  } catch {
    return null;
  }
}

/** On a channel that the page's bridge hears. */
export function sentTexts(channel: string, values: readonly unknown[]): Texts {
  return parcel(JSON.stringify({ channel }), values, mainBase64);
}

export function answerTexts({ n }: PageMessage, value: unknown): Texts {
  return parcel(JSON.stringify({ re: n }), [value], mainBase64);
}

export function failureTexts({ n }: PageMessage, error: unknown): Texts {
  const message = error instanceof Error ? error.message : 'The call failed.';
  return parcel(JSON.stringify({ re: n, error: message }), [], mainBase64);
}

/** In one, since the page stands still until it has it. */
export function readText(value: unknown): string {
  return encodeValues([value], mainBase64.encode);
}

export function secretWord(): string {
  return randomBytes(18).toString('base64url');
}

/** The relay comes first: a bridge may read something while it starts. */
export function bridgeScripts(path: string, token: string): readonly PageScript[] {
  const bundle = readFileSync(path, 'utf8');
  const door = secretWord();
  return [
    { world: 'apart', text: relayScript({ token, door }) },
    {
      world: 'page',
      text: `((DESKTOP_DOOR, DESKTOP_PLATFORM) => {${bundle}\n})("${door}", "${process.platform}");`,
    },
  ];
}
