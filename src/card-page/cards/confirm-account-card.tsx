import { WAY_NAME_KEYS } from '../../main/local/texts/sign-in-way-texts.ts';
import { useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card, Problem } from '../parts/card.tsx';
import { Steps } from '../parts/progress.tsx';
import { useProblem, useSecondsLeft } from '../parts/waits.ts';

export function ConfirmAccountCard() {
  const { view, t, duration, offers } = useCard();
  const left = useSecondsLeft(view.remainingMs ?? 0, view);
  const problem = useProblem(view.error);
  if (!offers('confirmAccount')) {
    return (
      <Card key="waiting" title={t('confirmTitle')}>
        <Steps step={t('busy')} />
      </Card>
    );
  }
  const { signedInWith, shownEmail, shownName, shownAccountName, workAccountNote } = view;
  const who = { email: shownEmail ?? shownAccountName ?? '' };
  return (
    <Card key="asking" title={t('confirmTitle')}>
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
      {problem.text && <Problem>{problem.text}</Problem>}
      <div class="buttons">
        <Ask action="confirmAccount" look="primary">
          {t(workAccountNote ? 'workAccountContinue' : 'confirmYes')}
        </Ask>
        <Ask action="refuseAccount">{t(workAccountNote ? 'workAccountOther' : 'confirmNo')}</Ask>
      </div>
      {left > 0 && <p class="quiet">{t('confirmTimeLeft', { time: duration(left) })}</p>}
    </Card>
  );
}
