import type { LocalWindowView } from '../../../shared/contracts/local-window-contract.ts';

const IN_THE_BROWSER = ['opening', 'browser', 'opening-again'];

/** The person signs in in their browser, which a card that fills the screen would hide. */
export function browserSignInWaits(view: LocalWindowView | null): boolean {
  if (view?.over) return false;
  if (view?.screen === 'notice') return view.signingIn === true;
  if (view?.screen !== 'first-run') return false;
  return view.signIn
    ? IN_THE_BROWSER.includes(view.signIn.step)
    : view.actions.includes('cancelSignIn');
}
