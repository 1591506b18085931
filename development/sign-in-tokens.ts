import { generateKeyPairSync, randomUUID } from 'node:crypto';
import {
  DOOR_F_CLIENT_IDS,
  MICROSOFT_SIGN_IN,
  VIMRA_ACCOUNT_DIRECTORY,
} from '../src/main/local/account/account-build.ts';
import type { AccountWay } from '../src/main/local/account/service/account-ways.ts';
import { signCompactJws } from '../src/main/local/account/service/encoding.ts';
import { microsoftIssuer } from '../src/main/local/connections/providers/provider-addresses.ts';
import { SIGN_IN_REGISTRATIONS } from '../src/shared/build-values.ts';
import { MICROSOFT_PERSONAL_DIRECTORY_ID } from '../src/shared/contracts/connection-providers.ts';
import { signEs256 } from '../src/shared/es256.ts';

/**
 * What the sign-in directories sign and the account service checks. An account belongs to a
 * person's subject, whatever their address becomes.
 */
export interface Person {
  /** A UUID. */
  readonly subject: string;
  /** Through which door they sign in, and so how their account is made. */
  readonly way: AccountWay;
  readonly email: string;
  readonly name: string;
}

export type TokenSigner = ReturnType<typeof tokenSigner>;

/** The key of one service, new in each run: its tokens live for minutes. */
export function tokenSigner(typ = 'JWT') {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const kid = randomUUID();
  const header = { alg: 'ES256', typ, kid };
  return Object.freeze({
    publicKey,
    /** Names the key in all that it signs. */
    kid,
    sign: (claims: object) => signCompactJws(header, claims, input => signEs256(input, privateKey)),
  });
}

export interface SignedInAt {
  readonly nonce: string;
  readonly nowSeconds: number;
  /** When the person last typed their credentials. */
  readonly authTime?: number;
}

const TOKEN_LIFE_SECONDS = 3600;

/** The maker's directory has a client for each door that goes through it. */
export function directoryClientOf(way: AccountWay): string | null {
  if (way === 'google' || way === 'apple') return DOOR_F_CLIENT_IDS[way] || null;
  return way.startsWith('microsoft') ? null : VIMRA_ACCOUNT_DIRECTORY.clientId;
}

/** Both tokens of a sign-in at the maker's directory. */
export function directoryTokens(
  signer: TokenSigner,
  { subject, way, email, name }: Person,
  { nonce, nowSeconds, authTime = nowSeconds }: SignedInAt,
): { readonly accessToken: string; readonly idToken: string } {
  const clientId = directoryClientOf(way);
  const common = {
    iss: VIMRA_ACCOUNT_DIRECTORY.platformIssuer,
    tid: VIMRA_ACCOUNT_DIRECTORY.tenantId,
    oid: subject,
    sub: subject,
    iat: nowSeconds,
    exp: nowSeconds + TOKEN_LIFE_SECONDS,
    email,
    name,
    ...(way === 'google' && { idp: 'google.com' }),
  };
  return {
    accessToken: signer.sign({
      ...common,
      aud: SIGN_IN_REGISTRATIONS.serviceApplicationId,
      azp: clientId,
      scp: 'session.start',
    }),
    idToken: signer.sign({ ...common, aud: clientId, nonce, auth_time: authTime }),
  };
}

const WORK_TENANT = '4be1c7d2-93f5-4a60-8e2b-7d0c5a9f1e38';

export function microsoftTenantOf({ way }: Pick<Person, 'way'>): string {
  return way === 'microsoft-work' ? WORK_TENANT : MICROSOFT_PERSONAL_DIRECTORY_ID;
}

/** The one token of a sign-in at Microsoft itself. */
export function microsoftIdToken(
  signer: TokenSigner,
  person: Person,
  { nonce, nowSeconds, authTime = nowSeconds }: SignedInAt,
  loginOrigin: string = MICROSOFT_SIGN_IN.loginOrigin,
): string {
  const { subject, email, name } = person;
  const tid = microsoftTenantOf(person);
  return signer.sign({
    iss: microsoftIssuer(loginOrigin, tid),
    aud: SIGN_IN_REGISTRATIONS.microsoftClientId,
    tid,
    oid: subject,
    sub: subject,
    ver: '2.0',
    uti: randomUUID().replaceAll('-', ''),
    nonce,
    iat: nowSeconds,
    exp: nowSeconds + TOKEN_LIFE_SECONDS,
    auth_time: authTime,
    preferred_username: email,
    email,
    name,
  });
}
