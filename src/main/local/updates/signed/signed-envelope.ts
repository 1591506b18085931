/*
 * Checks a signed envelope and hands out its payload only when at least one key of the given set
 * has signed it. The bytes pass a size limit, then strict parsing by a form tied to one payload
 * type, and then each signature is tried over an encoding that joins type and payload. What comes
 * back is the decoded payload, whose content is not read here, with the ids of the keys whose
 * signatures held.
 */
import { decodeCanonicalBase64 } from '../../../../shared/canonical-base64.ts';
import { verifyEs256 } from '../../../../shared/es256.ts';
import { safely } from '../../../../shared/guarded.ts';
import { base64urlOf, oneOf } from '../../../../shared/strict-read.ts';
import { LocalUpdateError } from '../update-error.ts';
import { by, firstTime, form, is, like, list, readDocument } from './document-form.ts';
import type { UpdateKeySet } from './update-keys.ts';

export const UPDATE_ENVELOPE_FORMAT = 'kelvora-signed-envelope/1';
export const UPDATE_PAYLOAD_TYPE = 'application/vnd.kelvora.local-update-manifest+json;version=1';
export const TIMESTAMP_PAYLOAD_TYPE =
  'application/vnd.kelvora.local-update-timestamp+json;version=1';

export const MAX_ENVELOPE_BYTES = 262_144;
const MAX_PAYLOAD_BYTES = 131_072;
const MAX_SIGNATURES = 8;

/** Gives the payload only once a pinned key has signed it, for just this purpose, and names such keys. */
export function verifyUpdateEnvelope(
  envelope: Uint8Array,
  { keys }: UpdateKeySet,
  payloadType = UPDATE_PAYLOAD_TYPE,
) {
  if (envelope.length > MAX_ENVELOPE_BYTES) {
    throw new LocalUpdateError('LOCAL_UPDATE_ENVELOPE_TOO_LARGE');
  }
  const { payload, signatures } = readDocument(envelope, {
    code: 'LOCAL_UPDATE_ENVELOPE_INVALID',
    maxDepth: 4,
    form: envelopeForm(payloadType),
  });
  const signed = preAuthenticationEncoding(payloadType, payload);
  const keyIds = signatures
    .filter(({ keyid, sig }) => {
      // A signature by a key outside the set is passed over, as is one whose check throws, so one
      // good signature is enough whatever stands beside it.
      const key = keys.find(({ keyId }) => keyId === keyid);
      return key && safely(() => verifyEs256(signed, key.publicKey, sig), false);
    })
    .map(({ keyid }) => keyid);
  if (keyIds.length === 0) throw new LocalUpdateError('LOCAL_UPDATE_SIGNATURE_INVALID');
  return Object.freeze({ payload, keyIds: Object.freeze(keyIds) });
}

/** What is signed: the type too, so that no document passes for one of another kind. */
export function preAuthenticationEncoding(payloadType: string, payload: Uint8Array): Uint8Array {
  // Both lengths count bytes and fix where each part ends: type "a/b" with a payload of 2 bytes
  // gives the head "DSSEv1 3 a/b 2 ".
  const head = `DSSEv1 ${Buffer.byteLength(payloadType)} ${payloadType} ${payload.length} `;
  return Buffer.concat([Buffer.from(head), payload]);
}

const envelopeForm = (payloadType: string) => {
  // Made anew for each envelope: it remembers the ids it has seen, so a form shared between reads
  // would refuse the same key the second time.
  const isNew = firstTime();
  return form({
    format: is(oneOf([UPDATE_ENVELOPE_FORMAT])),
    payloadType: is(oneOf([payloadType])),
    payload: by(readPayload),
    signatures: list(
      form(
        { keyid: like(/^[0-9a-f]{64}$/), sig: by(signatureBytes) },
        { named: 'keyid', rules: { keyid: ({ keyid }) => isNew(keyid) } },
      ),
      { least: 1, most: MAX_SIGNATURES },
    ),
  });
};

function readPayload(text: unknown): Uint8Array | null {
  const payload = decodeCanonicalBase64(text);
  // This error keeps its own code, because the form's reader turns only misformed places into the
  // code for an invalid envelope.
  if (payload && payload.length > MAX_PAYLOAD_BYTES) {
    throw new LocalUpdateError('LOCAL_UPDATE_ENVELOPE_TOO_LARGE', 'payload');
  }
  return payload;
}

/** In either of the two spellings that signing tools write. */
function signatureBytes(text: unknown): Uint8Array | null {
  if (isBase64urlSignature(text)) return Buffer.from(text, 'base64url');
  const bytes = decodeCanonicalBase64(text);
  return bytes?.length === SIGNATURE_BYTES ? bytes : null;
}

const SIGNATURE_BYTES = 64;
const isBase64urlSignature = base64urlOf(SIGNATURE_BYTES);
