import type { SignInView } from '../../shared/contracts/local-window-contract.ts';
import { useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { useSecondsLeft } from '../parts/waits.ts';

/** How long the service still keeps the sign-in, and the way to let it go. */
export function HeldUntil({ signIn }: { readonly signIn: SignInView }) {
  const { t, duration } = useCard();
  const left = useSecondsLeft(signIn.remainingMs ?? 0, signIn);
  return (
    <>
      {left > 0 && <p class="quiet">{t('confirmTimeLeft', { time: duration(left) })}</p>}
      <div class="links">
        <Ask action="dropSignIn" look="link" says="signInAnotherWay" />
      </div>
    </>
  );
}
