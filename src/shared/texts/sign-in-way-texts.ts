/*
 * Two frozen tables lead from a sign-in way to the key of an interface text, and type checking
 * fails if either leaves a way out.
 */
import type { SignInWay } from '../contracts/local-window-contract.ts';
import type { UiKey } from './window-texts.ts';

export const WAY_BUTTON_KEYS = Object.freeze({
  email: 'signInWithEmail',
  google: 'signInWithGoogle',
  apple: 'signInWithApple',
  microsoft: 'signInWithMicrosoft',
} satisfies Record<SignInWay, UiKey>);

/** What a text calls the way. */
export const WAY_NAME_KEYS = Object.freeze({
  email: 'wayEmail',
  google: 'wayGoogle',
  apple: 'wayApple',
  microsoft: 'wayMicrosoft',
} satisfies Record<SignInWay, UiKey>);
