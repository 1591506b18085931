import type { SignInView } from '../../shared/contracts/local-window-contract.ts';
import { isSignInWay } from '../../shared/sign-in-ways.ts';
import { SIGN_IN_LIMIT_SENTENCES } from '../../shared/texts/code-sentences.ts';
import { WAY_NAME_KEYS } from '../../shared/texts/sign-in-way-texts.ts';
import { useCard } from '../card-context.ts';
import { Problem } from '../parts/card.tsx';
import { useSecondsLeft } from '../parts/waits.ts';

/** Tells the user why the last sign-in ended, and whether the invitation code is still valid. */
export function SignInRefused({ signIn }: { readonly signIn: SignInView }) {
  const { t, say, sentence, duration } = useCard();
  const { refusal } = signIn;
  const { code = '', rateLimit, way, retryAfterSeconds = 0 } = refusal ?? {};
  const left = useSecondsLeft(retryAfterSeconds * 1000, code);
  if (!refusal) return null;

  const name = isSignInWay(way) ? { way: t(WAY_NAME_KEYS[way]) } : null;
  const limit = rateLimit === undefined ? undefined : SIGN_IN_LIMIT_SENTENCES[rateLimit];
  const words = () => {
    if (refusal.afterRetry) return t('signUpNotNow');
    if (limit) return say(limit);
    if (name && code === 'not-me') return t('signInOtherBrowserAccount', name);
    if (name && code === 'signup-identity-removed') return t('signInIdentityRemovedWay', name);
    return sentence(code);
  };
  // A code that was itself refused may well be no code at all.
  const codeStaysValid = refusal.codeNotUsed && code !== 'signup-code-refused';
  const text = (
    <>
      {words()} {left > 0 && t('signInTryAgainIn', { time: duration(left) })}{' '}
      {codeStaysValid && t(refusal.afterRetry ? 'signUpCodeKept' : 'signInCodeNotUsed')}
    </>
  );
  return CHOSEN_BY_USER.includes(code) ? <p role="status">{text}</p> : <Problem>{text}</Problem>;
}

/** The user cancelled the sign-in, or chose another account. That isn't shown as an error. */
const CHOSEN_BY_USER = ['sign-in-cancelled', 'not-me'];
