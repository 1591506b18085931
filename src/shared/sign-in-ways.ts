import type { SignInStep, SignInWay } from './contracts/local-window-contract.ts';
import { oneOf, text } from './strict-read.ts';
import { westernDigits } from './western-digits.ts';

/** The order in which the ways are offered. */
export const SIGN_IN_WAY_ORDER: readonly SignInWay[] = Object.freeze([
  'microsoft',
  'google',
  'apple',
  'email',
]);

export const EMAIL_ONLY: readonly SignInWay[] = Object.freeze(['email']);
const INVITATION_CODE_MAX_LENGTH = 128;

export const isSignInWay = oneOf(SIGN_IN_WAY_ORDER);
export const isInvitationCodeShape = text(INVITATION_CODE_MAX_LENGTH);

/** As it was sent: groups are typed with spaces, and a paste brings signs that nobody sees. */
export function plainInvitationCode(written: string): string {
  return westernDigits(written.replace(/[\s\p{Cc}\p{Cf}]+/gu, ''));
}

export function takesInvitationCode(way: unknown): boolean {
  return isSignInWay(way) && way !== 'email';
}

export function offeredSignInWays(given: unknown): readonly SignInWay[] {
  const ways: readonly unknown[] = Array.isArray(given) ? given : [];
  return Object.freeze(SIGN_IN_WAY_ORDER.filter(way => way === 'email' || ways.includes(way)));
}

/** The service keeps the sign-in at these steps until the person gives what it asked for. */
export const HELD_SIGN_IN_STEPS: readonly SignInStep[] = Object.freeze([
  'held-code',
  'way-back',
  'way-back-confirm',
]);
