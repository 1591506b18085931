import type { SignInWay } from '../../../../shared/contracts/local-window-contract.ts';
import { oneOf, text } from '../../../../shared/strict-read.ts';

/** Nobody has shown yet that Microsoft's pages ask for the password again when told to. */
const MICROSOFT_FRESH_SIGN_IN_PROVEN = false;

interface WayFacts {
  /** The way through which such an account signs in. */
  readonly door: SignInWay;
  readonly canBeFresh: boolean;
  readonly provesForPin: boolean;
}

const EMAIL: WayFacts = { door: 'email', canBeFresh: true, provesForPin: true };
const MICROSOFT: WayFacts = {
  door: 'microsoft',
  canBeFresh: true,
  provesForPin: MICROSOFT_FRESH_SIGN_IN_PROVEN,
};

/** How an account was once made, and what a new sign-in of such an account can show. */
const WAYS = Object.freeze({
  'platform-email': EMAIL,
  administrator: EMAIL,
  google: { door: 'google', canBeFresh: false, provesForPin: false },
  apple: { door: 'apple', canBeFresh: false, provesForPin: false },
  'microsoft-personal': MICROSOFT,
  'microsoft-work': MICROSOFT,
} satisfies Record<string, WayFacts>);
export type AccountWay = keyof typeof WAYS;

const ACCOUNT_WAYS = Object.freeze(Object.keys(WAYS) as AccountWay[]);
const isAccountWay = oneOf(ACCOUNT_WAYS);

/** The service may come to name ways that this version does not know. */
export const isAccountWayText = text(40, { pattern: /^[a-z0-9-]+$/ });

export function doorOfAccountWay(way: unknown): SignInWay | null {
  return isAccountWay(way) ? WAYS[way].door : null;
}

/** Whether a sign-in can show that the person entered their credentials again. */
export function signInCanBeFresh(way: unknown): boolean {
  return isAccountWay(way) && WAYS[way].canBeFresh;
}

/** Whether a fresh sign-in of such an account proves who sits at the computer. */
export function pinWayBackBySignInOffered(way: unknown): boolean {
  return isAccountWay(way) && WAYS[way].provesForPin;
}

/** An employer may read and close such an account, which the person is told first. */
export function showsWorkAccountNotice(way: unknown): boolean {
  return way === 'microsoft-work';
}
