/*
 * Turns the signed tokens of a sign-in into one frozen record of who the person is, or refuses
 * them. Both readers take the same path: claimsOf checks the signature, the reader then compares
 * issuer, audience and nonce, and person tests age and reuse last. A Microsoft sign-in needs a
 * nonce from microsoftNonce beforehand, made for the same key that is shown later. The sealing
 * secret and the set of spent nonces live in the closure, so neither outlasts the instance.
 */
import { createHmac, type KeyObject, randomBytes } from 'node:crypto';
import {
  MICROSOFT_SIGN_IN,
  VIMRA_ACCOUNT_DIRECTORY,
} from '../../src/main/local/account/account-build.ts';
import { deviceKeyNonce } from '../../src/main/local/account/browser/device-key-nonce.ts';
import type { AccountWay } from '../../src/main/local/account/service/account-ways.ts';
import { decodeCompactJws } from '../../src/main/local/account/service/encoding.ts';
import { SIGN_IN_REGISTRATIONS } from '../../src/shared/build-values.ts';
import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../../src/shared/contracts/connection-providers.ts';
import { isSignedBy } from '../../src/shared/es256.ts';
import {
  type Fields,
  isUuid,
  oneOf,
  readMembers,
  text,
  whole,
} from '../../src/shared/strict-read.ts';
import { directoryClientOf, type Person } from '../sign-in-tokens.ts';
import { insist } from './refusal.ts';

/** The keys by which the directories sign. */
export interface KnownDirectories {
  readonly directory: KeyObject;
  readonly microsoft: KeyObject;
}

export interface SignedIn extends Person {
  readonly authTime: number;
  /** The sign-in started a session, and starts no other. */
  spend(): void;
}

interface DirectoryIdToken {
  readonly idToken: string;
  readonly nonceSalt: string;
  readonly jkt: string;
}

const NONCE_LIFE_SECONDS = 600;
/** A sign-in is to start its session soon after. */
const TOKEN_AGE_SECONDS = 600;

const PERSON = { oid: isUuid, email: text(320), name: text(256), iat: whole(0), exp: whole(0) };

export type SignInChecks = ReturnType<typeof signInChecks>;

/** Reads the tokens of a sign-in, and refuses all that was not made for this service and key. */
export function signInChecks(keys: KnownDirectories, now: () => number) {
  // Drawn anew for each instance, so a nonce sealed by one instance is refused by another, also
  // after a restart.
  const secret = randomBytes(32);
  /** By their nonces, which each token of a sign-in names. */
  const spent = new Set<unknown>();
  const nowSeconds = () => Math.floor(now() / 1000);
  const seal = (made: string, jkt: string) =>
    createHmac('sha256', secret).update(`${made}.${jkt}`).digest('base64url');

  function claimsOf(token: string, key: KeyObject): Fields {
    const jws = decodeCompactJws(token, 8192);
    insist(jws && isSignedBy(token, key), 'sign-in-refused');
    return jws.payload;
  }

  function person(claims: Fields, way: AccountWay): SignedIn {
    const { nonce, auth_time: authTime } = claims;
    const read = readMembers(claims, PERSON);
    const at = nowSeconds();
    // With an iat of 1000 a token passes up to second 1599 and is refused from 1600 on, even where
    // its own exp lies later.
    insist(read && read.exp > at && read.iat + TOKEN_AGE_SECONDS > at, 'sign-in-refused');
    // Reading a token does not use it up. Its nonce is refused only after the receiver of the
    // result has called spend, so until then the same sign-in can be read again.
    insist(!spent.has(nonce), 'sign-in-refused');
    return Object.freeze({
      subject: read.oid,
      way,
      email: read.email,
      name: read.name,
      authTime: whole(0)(authTime) ? authTime : read.iat,
      spend: () => void spent.add(nonce),
    });
  }

  return Object.freeze({
    // The nonce carries its own time and a seal over itself and the key, so no list of issued
    // nonces has to be kept.
    microsoftNonce(jkt: string) {
      const made = `v1.${nowSeconds()}.${randomBytes(16).toString('base64url')}`;
      return { nonce: `${made}.${seal(made, jkt)}`, expiresIn: NONCE_LIFE_SECONDS };
    },

    /** With the ID token and salt, the sign-in also shows for which device key it was made. */
    directory(accessToken: string, shown?: DirectoryIdToken) {
      const access = claimsOf(accessToken, keys.directory);
      const way = DIRECTORY_WAYS.find(known => directoryClientOf(known) === access.azp);
      const forService = readMembers(access, {
        iss: oneOf([VIMRA_ACCOUNT_DIRECTORY.platformIssuer]),
        aud: oneOf([SIGN_IN_REGISTRATIONS.serviceApplicationId]),
        scp: oneOf(['session.start']),
      });
      insist(forService && way, 'sign-in-refused');
      if (!shown) return person(access, way);
      const id = claimsOf(shown.idToken, keys.directory);
      const sameSignIn = readMembers(id, {
        iss: oneOf([VIMRA_ACCOUNT_DIRECTORY.platformIssuer]),
        // The access token has passed its checks by now, so it is the measure here: the ID token
        // must name the same client and the same person.
        aud: (value): value is unknown => value === access.azp,
        oid: (value): value is unknown => value === access.oid,
        nonce: oneOf([deviceKeyNonce(shown.jkt, shown.nonceSalt)]),
      });
      insist(sameSignIn, 'sign-in-refused');
      return person(id, way);
    },

    microsoft(idToken: string, jkt: string) {
      const claims = claimsOf(idToken, keys.microsoft);
      // The expected issuer is filled in from the token's own tid, so the two claims must agree
      // with each other, whichever tenant it is.
      const read = readMembers(claims, {
        iss: oneOf([MICROSOFT_SIGN_IN.issuerTemplate.replace('{tenantid}', String(claims.tid))]),
        aud: oneOf([SIGN_IN_REGISTRATIONS.microsoftClientId]),
        nonce: text(200),
      });
      insist(read, 'sign-in-refused');
      // Base64url holds no dot, so the last one parts the seal from the rest. From
      // "v1.1000.abc.seal" comes "v1.1000.abc", whose second piece, 1000, is the time of issue; it
      // is accepted up to second 1599.
      const end = read.nonce.lastIndexOf('.');
      const made = read.nonce.slice(0, end);
      const issuedAt = Number(made.split('.')[1]);
      const ours = seal(made, jkt) === read.nonce.slice(end + 1);
      insist(ours && issuedAt + NONCE_LIFE_SECONDS > nowSeconds(), 'sign-in-refused');
      const way =
        claims.tid === MICROSOFT_PERSONAL_DIRECTORY_ID ? 'microsoft-personal' : 'microsoft-work';
      return person(claims, way);
    },
  });
}

const DIRECTORY_WAYS = ['platform-email', 'google', 'apple'] as const;
