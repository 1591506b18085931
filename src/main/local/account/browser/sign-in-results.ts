import type { Outcome } from '../../../../shared/coded-error.ts';
import type { DirectorySignIn } from '../service/account-service.ts';

export type BrowserSignInCode =
  | 'sign-in-failed'
  | 'browser-unavailable'
  | 'sign-in-timed-out'
  | 'sign-in-cancelled'
  | 'sign-in-stale-session'
  | 'sign-in-not-confirmed'
  | 'sign-in-not-fresh';

/** When the person last entered their credentials, in seconds; null when the directory doesn't say. */
interface Fresh {
  readonly authTime?: number | null;
}

interface MicrosoftSignIn extends Fresh {
  readonly idToken: string;
  readonly issuedAtSeconds: number;
  readonly expiresAtSeconds: number;
}

export type BrowserSignInResult = Outcome<DirectorySignIn & Fresh, BrowserSignInCode>;
export type MicrosoftSignInResult = Outcome<MicrosoftSignIn, BrowserSignInCode>;

/** "fresh": the person must enter their credentials again; only then `authTime` is answered. */
export type Authentication = 'usual' | 'fresh';

/** How far a sign-in is. */
export interface SignInSteps {
  onBrowserOpened?: (() => void) | undefined;
  /** The browser's own session was too old: it is opened once more. */
  onOpeningAgain?: (() => void) | undefined;
  onReturned?: (() => void) | undefined;
}
