import type { SignInWay } from '../../../../shared/contracts/local-window-contract.ts';
import { type Fields, stringOf } from '../../../../shared/strict-read.ts';
import { claimsOf, type TokenTimes } from '../browser/id-token.ts';
import type {
  DeviceRegistration,
  DirectorySignIn,
  ServiceOutcome,
} from '../service/account-service.ts';
import type { WayBackComputer } from '../service/answers/computer-answers.ts';
import type { SignInNonce, StartedSession } from '../service/answers/session-answers.ts';
import type { DeviceKey } from '../stored/device-key.ts';
import type { ClientCore } from './client-core.ts';

/**
 * What the browser has given and the account service has not taken yet. The tokens stay inside, in
 * memory only, and go with it.
 */
export interface PendingSignIn {
  readonly way: SignInWay;
  readonly key: DeviceKey;
  /**
   * For so long the service would still take it. A computer whose clock is wrong learns the time
   * only from the service's first answer, so a sign-in fresh from the browser is never judged by it.
   */
  remainingMs(): number;
  start(invitationCode?: string): Promise<ServiceOutcome<StartedSession>>;
  /** The account's computers, when it has no place left for this one. Spends nothing. */
  listComputers(): Promise<ServiceOutcome<readonly WayBackComputer[]>>;
  startInPlaceOf(deviceId: string): Promise<ServiceOutcome<StartedSession>>;
  /** With which the person signed in, as far as the tokens tell. */
  address(): string | null;
  /** Its one repeat of its own accord is spent. */
  retried: boolean;
}

type Computer = { readonly key: DeviceKey; readonly device: DeviceRegistration };
type Core = Pick<ClientCore, 'service' | 'scheduler'>;

/** A sign-in at the maker's directory, also one with Google or Apple. */
export function directoryPending(
  { service }: Core,
  { key, device }: Computer,
  way: SignInWay,
  { accessToken, idToken, nonceSalt }: DirectorySignIn,
  times: TokenTimes | null,
): PendingSignIn {
  const signIn = { accessToken, idToken, nonceSalt };
  // An e-mail sign-in is presented at once and never held.
  const until = times === null ? Number.POSITIVE_INFINITY : lastMoment(times);
  return {
    way,
    key,
    remainingMs: () => until - service.serviceTimeMs(),
    start: code => service.startSession(key, signIn, device, undefined, code),
    listComputers: () => service.listRecoveryDevices(key, accessToken),
    startInPlaceOf: removed => service.recoverySession(key, signIn, device, removed),
    address: () => stringOf(claims(idToken).email) ?? stringOf(claims(accessToken).email),
    retried: false,
  };
}

/** A sign-in at Microsoft, which lives no longer than the nonce that the service gave for it. */
export function microsoftPending(
  { service, scheduler }: Core,
  { key, device }: Computer,
  { idToken, ...times }: TokenTimes & { readonly idToken: string },
  nonce: SignInNonce & { readonly askedAtMs: number },
): PendingSignIn {
  const until = Math.min(
    lastMoment(times),
    (nonce.issuedAtSeconds + nonce.expiresIn) * 1000 - HELD_SIGN_IN_MARGIN_MS,
  );
  // The service's clock is only known as well as its answers told it.
  const localUntil = nonce.askedAtMs + nonce.expiresIn * 1000 - HELD_SIGN_IN_MARGIN_MS;
  return {
    way: 'microsoft',
    key,
    remainingMs: () => Math.min(until - service.serviceTimeMs(), localUntil - scheduler.elapsed()),
    start: code => service.startMicrosoftSession(key, idToken, device, code),
    listComputers: () => service.listMicrosoftRecoveryDevices(key, idToken),
    startInPlaceOf: removed => service.recoverMicrosoftSession(key, idToken, device, removed),
    address() {
      const { preferred_username: name, email } = claims(idToken);
      return stringOf(name) ?? stringOf(email);
    },
    retried: false,
  };
}

/** The service takes a sign-in for so long after its token was issued. */
const SIGN_IN_TOKEN_MAX_AGE_SECONDS = 600;
/** A sign-in sent in its last moments would come too late. */
const HELD_SIGN_IN_MARGIN_MS = 15_000;

function lastMoment({ issuedAtSeconds, expiresAtSeconds }: TokenTimes): number {
  return (
    Math.min(issuedAtSeconds + SIGN_IN_TOKEN_MAX_AGE_SECONDS, expiresAtSeconds) * 1000 -
    HELD_SIGN_IN_MARGIN_MS
  );
}

function claims(token: string): Fields {
  return claimsOf(token) ?? {};
}
