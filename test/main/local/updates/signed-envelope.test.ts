/*
 * Signs one payload with fresh keys and checks which envelopes are taken and how the others are
 * refused. Two of the three keys are pinned, and the third is a stranger to the verifier. Most
 * cases come from one good envelope whose members are replaced after signing, so that a single
 * fault can be set against a signature that was right before. The expected texts also fix the
 * order of the checks: size, form, and signatures last.
 */
import { expect, it } from 'vitest';
import { newSigningKey, signEnvelope } from '../../../../development/updates/signing.ts';
import {
  TIMESTAMP_PAYLOAD_TYPE,
  UPDATE_PAYLOAD_TYPE,
  verifyUpdateEnvelope,
} from '../../../../src/main/local/updates/signed/signed-envelope.ts';
import { keySetOf } from '../../../../src/main/local/updates/signed/update-keys.ts';
import { refusalOf } from './refusal.ts';

const [first, second, stranger] = [newSigningKey(), newSigningKey(), newSigningKey()];
const pinned = keySetOf(
  [first, second].map(({ keyId, spki }) => ({ keyId, spki })),
  'release',
);
const payload = Buffer.from('{"any":"thing"}');
const good = signEnvelope(UPDATE_PAYLOAD_TYPE, payload, [first]);
/**
 * The signature as `signEnvelope` writes it, in base64url without padding; `padded` spells the
 * same bytes in plain base64.
 */
const sig: string = JSON.parse(good.toString()).signatures[0].sig;
const padded = Buffer.from(sig, 'base64url').toString('base64');

/** The good envelope with some members changed. */
const but = (members: object) =>
  Buffer.from(JSON.stringify({ ...JSON.parse(good.toString()), ...members }));
/**
 * Replaces the whole list of signatures and leaves the payload as it was.
 */
const signed = (...signatures: object[]) => but({ signatures });
const by = { keyid: first.keyId, sig };
const verify = (envelope: Uint8Array) => verifyUpdateEnvelope(envelope, pinned);

// The key ids returned are those whose signature held, in the order of the envelope. Of the three
// records in the third row only the last counts; the two before it are passed over and do not
// spoil it.
it.each([
  ['one signature', good, [first]],
  ['the other spelling of a signature', signed({ ...by, sig: padded }), [first]],
  [
    'a good signature among bad ones',
    signed({ ...by, keyid: stranger.keyId }, { ...by, keyid: second.keyId }, by),
    [first],
  ],
  ['two signatures', signEnvelope(UPDATE_PAYLOAD_TYPE, payload, [second, first]), [second, first]],
])('takes an envelope with %s', (_, envelope, keys) =>
  expect(verify(envelope)).toEqual({ payload, keyIds: keys.map(({ keyId }) => keyId) }),
);

it('takes the largest payload, in the largest envelope', () => {
  const largest = signEnvelope(UPDATE_PAYLOAD_TYPE, Buffer.alloc(131_072), [first]);
  // 131,072 bytes make 174,764 characters of base64, so there is room left. Blanks after the JSON
  // fill the envelope up to 262,144 bytes, and one more is refused for size alone.
  const filled = Buffer.concat([largest, Buffer.alloc(262_144 - largest.length, ' ')]);
  expect(verify(filled).payload).toHaveLength(131_072);
  expect(refusalOf(() => verify(Buffer.concat([filled, Buffer.from(' ')])))).toBe(
    'ENVELOPE_TOO_LARGE',
  );
});

/**
 * Rightly signed by a pinned key, but for the other payload type. Below it is refused as it
 * stands, and also with its type rewritten, since the signature covers the type too.
 */
const statement = signEnvelope(TIMESTAMP_PAYLOAD_TYPE, payload, [first]);
/** To a careless decoder the same bytes: only the spare low bits of the last character differ. */
const spareBits = `${sig.slice(0, -1)}B`;

// Some rows hold two faults to show which is named first: a wrong format before an empty type, and
// the bad `sig` of the first record before the empty second one. The payload must be canonical
// base64: `YQ` lacks its padding, `YR==` has stray low bits, and `_-__` is of the URL alphabet,
// which is taken for signatures only.
it.each<[string, Uint8Array]>([
  ['ENVELOPE_INVALID utf-8', Buffer.from([0x22, 0xff, 0x22])],
  ['ENVELOPE_INVALID json', Buffer.concat([Buffer.from('\ufeff'), good])],
  ['ENVELOPE_INVALID members', but({ more: 1 })],
  ['ENVELOPE_INVALID format', but({ format: 'kelvora-signed-envelope/2', payloadType: '' })],
  ['ENVELOPE_INVALID payloadType', statement],
  ['ENVELOPE_INVALID payloadType', but({ payloadType: UPDATE_PAYLOAD_TYPE.toUpperCase() })],
  ['ENVELOPE_INVALID payload', but({ payload: '' })],
  ['ENVELOPE_INVALID payload', but({ payload: 'YQ' })],
  ['ENVELOPE_INVALID payload', but({ payload: 'YR==' })],
  ['ENVELOPE_INVALID payload', but({ payload: '_-__' })],
  ['ENVELOPE_TOO_LARGE payload', but({ payload: Buffer.alloc(131_073).toString('base64') })],
  ['ENVELOPE_INVALID signatures', signed()],
  ['ENVELOPE_INVALID signatures', signed(...Array(9).fill(by))],
  ['ENVELOPE_INVALID signatures.0.keyid', signed({ ...by, more: 1 })],
  ['ENVELOPE_INVALID signatures.0.keyid', signed({ ...by, keyid: first.keyId.toUpperCase() })],
  ['ENVELOPE_INVALID signatures.1.keyid', signed(by, { ...by, sig: '' })],
  ['ENVELOPE_INVALID signatures.0.sig', signed({ ...by, sig: `_${sig.slice(1)}==` }, {})],
  ['ENVELOPE_INVALID signatures.0.sig', signed({ ...by, sig: spareBits })],
  ['ENVELOPE_INVALID signatures.0.sig', signed({ ...by, sig: padded.slice(0, 84) })],
  // The form of every record is judged before any signature is.
  ['ENVELOPE_INVALID signatures.1.keyid', signed(by, {})],
  ['SIGNATURE_INVALID', signEnvelope(UPDATE_PAYLOAD_TYPE, payload, [stranger])],
  ['SIGNATURE_INVALID', signed({ ...by, keyid: second.keyId })],
  ['SIGNATURE_INVALID', but({ payload: Buffer.from('{"any":"other"}').toString('base64') })],
  // Signed by the right key, but as a document of another kind.
  [
    'SIGNATURE_INVALID',
    Buffer.from(statement.toString().replace(TIMESTAMP_PAYLOAD_TYPE, UPDATE_PAYLOAD_TYPE)),
  ],
])('refuses an envelope: %s', (refusal, envelope) =>
  expect(refusalOf(() => verify(envelope))).toBe(refusal),
);
