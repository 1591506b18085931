/*
 * Builds the frozen records that describe where a sign-in stands and what the person is told about
 * it. The functions are pure: a change yields a new record made from the old one, and the callers
 * put it into the store. Values from the account service are reduced here to what may be shown.
 */
import type {
  SignInRefusal,
  SignInStep,
  SignInWay,
} from '../../../../shared/contracts/local-window-contract.ts';
import { text } from '../../../../shared/strict-read.ts';
import type { SignInRefusal as ClientRefusal } from '../../account/account-client.ts';
import type { WayBackComputer as ListedComputer } from '../../account/service/answers/computer-answers.ts';
import type { SignInFlow, WayBackComputer } from '../application-state.ts';

export const NOT_ME = 'not-me';
const DEVICE_UUID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

export function newSignInFlow(ways: readonly SignInWay[]): SignInFlow {
  return Object.freeze({
    ways,
    lastWay: null,
    step: 'choose',
    way: null,
    waitSeconds: null,
    heldUntilMs: null,
    computers: null,
    chosen: null,
    refusal: null,
  });
}

/**
 * `step` is spread last and therefore wins over a step inside `change`; members not named in
 * `change` stay as they were.
 */
export function signInFlowAt(
  flow: SignInFlow,
  step: SignInStep,
  change: Partial<SignInFlow> = {},
): SignInFlow {
  return Object.freeze({ ...flow, ...change, step });
}

export function signInFlowAtWays(
  flow: SignInFlow,
  refusal: SignInRefusal | null = null,
): SignInFlow {
  // Only the offered ways and the last used one survive. Wait, deadline, computers and choice are
  // reset, so nothing of a held sign-in lingers at the choice.
  const { ways, lastWay } = flow;
  return Object.freeze({ ...newSignInFlow(ways), lastWay, refusal });
}

/** What the card says of a refused attempt, its members only where they hold. */
export function signInRefusalOf(result: ClientRefusal, way: SignInWay | null): SignInRefusal {
  // A wait is rounded up, 2.1 seconds becoming 3, so nobody is told to try too early. Zero,
  // missing or infinite waits leave the member out, as does the way when it is 'email'.
  const { code, rateLimit, retryAfterSeconds = 0 } = result;
  return Object.freeze({
    code: code === 'sign-in-needed' ? 'sign-in-expired' : code,
    ...(code === 'rate-limited' && rateLimit && { rateLimit }),
    ...(Number.isFinite(retryAfterSeconds) &&
      retryAfterSeconds > 0 && { retryAfterSeconds: Math.ceil(retryAfterSeconds) }),
    ...(result.invitationCodeNotUsed && { codeNotUsed: true }),
    ...(result.afterAutomaticRetry && { afterRetry: true }),
    ...(way !== null && way !== 'email' && { way }),
  });
}

/**
 * The length matches the pattern: 32 hexadecimal digits and four hyphens, in either case.
 */
export const isDeviceId = text(36, { pattern: DEVICE_UUID });

/** One computer of the account as it is shown. */
export function wayBackComputerOf({
  appVersion,
  name,
  ...computer
}: ListedComputer): WayBackComputer {
  // `appVersion` is taken out and not passed on.
  return Object.freeze({ ...computer, name: displayText(name) });
}

/** Leaves out what could reorder or hide the characters around it. */
export function displayText(text: string): string {
  // Removes control and format characters and line and paragraph separators. The right-to-left
  // override U+202E is a format character; left in, it could make a computer's name read
  // backwards.
  return text.replace(/[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]/gu, '');
}
