/*
 * Shows the time left of a held sign-in as one quiet line that disappears at zero; a missing
 * remainingMs counts as 0.
 */
import type { SignInView } from '../../shared/contracts/local-window-contract.ts';
import { useCard } from '../card-context.ts';
import { useSecondsLeft } from '../parts/waits.ts';

/** How long the service still keeps the sign-in. */
export function HeldTime({ signIn }: { readonly signIn: SignInView }) {
  const { t, duration } = useCard();
  const left = useSecondsLeft(signIn.remainingMs ?? 0, signIn);
  if (left === 0) return null;
  return <p class="quiet">{t('confirmTimeLeft', { time: duration(left) })}</p>;
}
