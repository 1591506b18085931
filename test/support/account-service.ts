/*
 * Opens the development account service for a test and makes sign-in tokens for it. Two signers
 * are created per call: the service gets their public keys, while `signIn` and `microsoftSignIn`
 * sign with the signers themselves. Tokens take their time from the service's clock, so both sides
 * agree on what is now.
 */
import { generateKeyPairSync, randomBytes } from 'node:crypto';
import { onTestFinished } from 'vitest';
import {
  type AccountServiceOptions,
  openAccountService,
} from '../../development/account-service/account-service.ts';
import {
  directoryTokens,
  microsoftIdToken,
  type Person,
  type SignedInAt,
  tokenSigner,
} from '../../development/sign-in-tokens.ts';
import { deviceKeyNonce } from '../../src/main/local/account/browser/device-key-nonce.ts';
import {
  type DeviceKey,
  deviceKeyFromPrivateKey,
} from '../../src/main/local/account/stored/device-key.ts';

export const ADA: Person = {
  subject: '6f1c2a4e-0d6b-4f5a-9c3e-1b7a8d2f4e60',
  way: 'platform-email',
  email: 'ada@example.org',
  name: 'Ada Example',
};

/** Signs in with Google. */
export const GRACE: Person = {
  subject: '0d9e7c31-5b2a-4e86-b7f4-3c1a9d5e2f08',
  way: 'google',
  email: 'grace@example.org',
  name: 'Grace Example',
};

/** The development account service, with the keys of its directories in the test's hand. */
export async function accountServiceForTest(
  options: Partial<AccountServiceOptions> = {},
  whenOver: (end: () => Promise<void>) => void = onTestFinished,
) {
  const directory = tokenSigner();
  const microsoft = tokenSigner();
  // The options come last, so a test that passes its own `directories` replaces both keys, and the
  // tokens made here no longer belong to them.
  const service = await openAccountService({
    directories: { directory: directory.publicKey, microsoft: microsoft.publicKey },
    ...options,
  });
  // Vitest allows `onTestFinished` just inside a running test; a caller elsewhere passes its own
  // hook.
  whenOver(service.close);
  const nowSeconds = () => Math.floor(service.now() / 1000);

  return {
    service,
    /** What the person's sign-in at the maker's directory gives, made for this computer's key. */
    signIn(person: Person, key: Pick<DeviceKey, 'thumbprint'>, at: Partial<SignedInAt> = {}) {
      // New for each sign-in, and returned with the tokens, because the nonce can be derived again
      // only from the thumbprint and this salt together.
      const nonceSalt = randomBytes(32).toString('base64url');
      const nonce = deviceKeyNonce(key.thumbprint, nonceSalt);
      // `at` overrides the nonce and the time, so a test can make a token that is too old or
      // belongs to another key.
      const tokens = directoryTokens(directory, person, { nonce, nowSeconds: nowSeconds(), ...at });
      return { ...tokens, nonceSalt };
    },
    microsoftSignIn: (person: Person, nonce: string) =>
      microsoftIdToken(microsoft, person, { nonce, nowSeconds: nowSeconds() }),
  };
}

export function newDeviceKey(): DeviceKey {
  const key = deviceKeyFromPrivateKey(
    generateKeyPairSync('ec', { namedCurve: 'P-256' }).privateKey,
  );
  if (!key) throw new Error('The key is of another kind.');
  return key;
}
