/*
 * Pins both directions of the message channel with a child program. `parseChildMessage` rebuilds
 * an incoming message from the members it knows or answers null, and `encodeForChannel` turns byte
 * arrays into `$bytes` objects with base64 text and refuses messages nested too deeply.
 */
import { describe, expect, test } from 'vitest';
import {
  encodeForChannel,
  MAX_DEPTH,
  parseChildMessage,
} from '../../../src/shared/contracts/child-protocol.ts';

const READY = 'kelvora-local/ready';
const HEALTH = 'kelvora-local/health';
const FATAL = 'kelvora-local/fatal';

describe('messages from a program', () => {
  // An unknown member is dropped, but a known one with a bad value refuses the whole message.
  // Ports are whole numbers from 1 to 65,535, and an id must be a safe integer, which 2 ** 53 no
  // longer is.
  test.each([
    [{ type: READY }, { type: READY }],
    [
      { type: READY, port: 65_535, endpoint: '/run/x', extra: 1 },
      { type: READY, port: 65_535, endpoint: '/run/x' },
    ],
    [{ type: READY, port: 0 }, null],
    [{ type: READY, port: 65_536 }, null],
    [{ type: READY, port: 80.5 }, null],
    [{ type: READY, port: '80' }, null],
    [{ type: READY, endpoint: 'x'.repeat(261) }, null],
    [{ type: READY, endpoint: 'one\ntwo' }, null],
    [
      { type: HEALTH, id: 3, ok: false },
      { type: HEALTH, id: 3, ok: false },
    ],
    [{ type: HEALTH, id: 2 ** 53, ok: true }, null],
    [{ type: HEALTH, id: 3, ok: 'true' }, null],
    [
      { type: FATAL, code: 'LOCAL_ENGINE_NO_SPACE' },
      { type: FATAL, code: 'LOCAL_ENGINE_NO_SPACE' },
    ],
    [{ type: FATAL, code: 'local_engine' }, null],
    [{ type: FATAL, code: 'A'.repeat(65) }, null],
    [{ type: 'kelvora-local/stopping', extra: 1 }, { type: 'kelvora-local/stopping' }],
    [{ type: 'kelvora-local/account-answer', id: 1 }, null],
    [null, null],
    [[READY], null],
  ])('%j', (raw, read) => {
    expect(parseChildMessage(raw)).toEqual(read);
  });
});

describe('byte arrays on the port', () => {
  test('a view into a larger storage sends its own bytes alone', () => {
    // Only bytes 16 to 47 are sevens. Encoding the underlying buffer instead of the view would
    // send all 64 bytes, including neighbours that don't belong to the secret.
    const storage = new Uint8Array(64).fill(7, 16, 48);
    const hop = new Uint8Array(storage.buffer, 16, 32);
    expect(encodeForChannel({ secrets: { hop }, list: [hop] })).toEqual({
      secrets: { hop: { $bytes: Buffer.alloc(32, 7).toString('base64') } },
      list: [{ $bytes: Buffer.alloc(32, 7).toString('base64') }],
    });
  });

  // The limit counts the levels above the leaf, whatever the leaf is: an empty object passes at
  // `MAX_DEPTH`, while an empty text one level deeper throws.
  test.each([
    [{}, MAX_DEPTH, true],
    [1, MAX_DEPTH, true],
    ['', MAX_DEPTH + 1, false],
    [new Uint8Array(1), MAX_DEPTH + 1, false],
  ])('%j at depth %i', (leaf, depth, passes) => {
    let message: unknown = leaf;
    // Each round wraps the message once more, so the leaf ends up exactly `depth` levels below the
    // top.
    for (let level = 0; level < depth; level += 1) message = { message };
    if (passes) expect(encodeForChannel(message)).toEqual(message);
    else expect(() => encodeForChannel(message)).toThrow('Message nested too deeply.');
  });
});
