/*
 * Asks a new person for the invitation code while their sign-in is held. The last refusal stands
 * above the code field, the time left and the way to drop the sign-in below it. The state of the
 * field comes in as typedCode and goes to TypedForm unchanged.
 */
import type { SignInView } from '../../shared/contracts/local-window-contract.ts';
import { useCard } from '../card-context.ts';
import { Card } from '../parts/card.tsx';
import { type Typed, TypedForm } from '../parts/typed.tsx';
import { HeldUntil } from './held-until.tsx';
import { SignInRefused } from './sign-in-refused.tsx';

export interface SignInWithCode {
  readonly signIn: SignInView;
  readonly typedCode: Typed;
}

/** The service keeps the sign-in of a new person until the invitation code comes. */
export function HeldCode({ signIn, typedCode }: SignInWithCode) {
  const { t } = useCard();
  return (
    <Card title={t('heldCodeTitle')}>
      <p>{t('heldCodeBody')}</p>
      <SignInRefused signIn={signIn} />
      <TypedForm
        action="continueSignUp"
        label={t('inviteCodeLabel')}
        kind="code"
        button={t('continue')}
        typed={typedCode}
      />
      <HeldUntil signIn={signIn} />
    </Card>
  );
}
