/*
 * Asks whether the account that came back from sign-in is the right one, and shows progress until
 * there is something to ask. The view's shape decides between the two, and the answer leaves as
 * `confirmAccount` or `refuseAccount`.
 */
import type { AccountQuestion } from '../../shared/contracts/local-window-contract.ts';
import { WAY_NAME_KEYS } from '../../shared/texts/sign-in-way-texts.ts';
import { type CardProps, useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card, Problem } from '../parts/card.tsx';
import { Steps } from '../parts/progress.tsx';
import { useProblem, useSecondsLeft } from '../parts/waits.ts';

export function ConfirmAccountCard({ view }: CardProps<'confirm-account'>) {
  // Tests that the field is there, not its value, so a question with 0 ms left is still drawn as a
  // question.
  return 'remainingMs' in view ? <Question asked={view} /> : <Waiting />;
}

function Waiting() {
  const { t } = useCard();
  return (
    <Card title={t('confirmTitle')}>
      <Steps step={t('busy')} />
      <div class="buttons">
        <Ask action="cancelSignIn" says="cancel" />
      </div>
    </Card>
  );
}

function Question({ asked }: { readonly asked: AccountQuestion }) {
  const { view, t, duration } = useCard();
  // `workAccountNote` adds a warning and rewords both buttons, but the actions behind them stay
  // the same.
  const { signedInWith, shownEmail, shownName, shownAccountName, workAccountNote } = asked;
  // Once this reaches 0 the line with the time goes away, while the buttons stay.
  const left = useSecondsLeft(asked.remainingMs, asked);
  const problem = useProblem(view.error);
  // The e-mail goes first, then the account name; `??` passes over null and undefined only.
  const who = { email: shownEmail ?? shownAccountName ?? '' };
  return (
    <Card title={t('confirmTitle')}>
      {shownName && <p class="who">{shownName}</p>}
      <p>
        {signedInWith
          ? t('confirmBodyWay', { ...who, way: t(WAY_NAME_KEYS[signedInWith]) })
          : t('confirmBody', who)}
      </p>
      {workAccountNote && (
        <div class="warning">
          <strong>{t('workAccountTitle')}</strong>
          <p>{t('workAccountBody')}</p>
        </div>
      )}
      <Problem>{problem.text}</Problem>
      <div class="buttons">
        <Ask
          action="confirmAccount"
          look="primary"
          says={workAccountNote ? 'workAccountContinue' : 'confirmYes'}
        />
        <Ask action="refuseAccount" says={workAccountNote ? 'workAccountOther' : 'confirmNo'} />
      </div>
      {left > 0 && <p class="quiet">{t('confirmTimeLeft', { time: duration(left) })}</p>}
    </Card>
  );
}
