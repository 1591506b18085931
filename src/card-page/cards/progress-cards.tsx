import { START_STEP_TEXT, STEP_TEXT } from '../../main/local/texts/step-texts.ts';
import type { TextRecord } from '../../main/local/texts/text-record.ts';
import type { UiKey } from '../../main/local/texts/window-texts.ts';
import { useCard } from '../card-context.ts';
import { Card } from '../parts/card.tsx';
import { Steps } from '../parts/progress.tsx';
import { useElapsed } from '../parts/waits.ts';

/** From then on a start says that it is still going on. */
const LONG_START_MS = 20_000;

export function StartingCard() {
  const { view, t } = useCard();
  const { step = null, progress = null, firstStart = false, elapsedMs = 0 } = view.start ?? {};
  const isLong = useElapsed(elapsedMs) > LONG_START_MS;
  const body = firstStart ? 'startingFirstBody' : 'startingBody';
  return (
    <Card title={t('startingTitle')}>
      <p>{t(isLong ? 'startingLong' : body)}</p>
      <Steps step={useStep(START_STEP_TEXT, step)} progress={progress} />
    </Card>
  );
}

export function UpdatingCard() {
  const { view, t } = useCard();
  const { step = null, progress } = view;
  const stepText = useStep(STEP_TEXT, step);
  if (step === 'installing-program') {
    return (
      <Card title={t('programUpdatingTitle')}>
        <p>{t('programUpdatingBody')}</p>
        <Steps step={stepText} />
      </Card>
    );
  }
  const counted = progress && {
    n: String(Math.min(progress.done + 1, progress.total)),
    m: String(progress.total),
  };
  return (
    <Card title={t('updatingTitle')}>
      <p>{t('updatingBody')}</p>
      <Steps step={counted ? t('updatingStepOf', counted) : stepText} progress={progress} />
      <p class="quiet">{t('updatingOnce')}</p>
    </Card>
  );
}

export const OpeningWorkspaceCard = () => (
  <Waiting title="openingWorkspaceTitle" body="openingWorkspaceBody" />
);
export const RestartingCard = () => <Waiting title="restartingTitle" body="restartingBody" />;
export const BackingUpCard = () => <Waiting title="backingUpTitle" body="backingUpBody" />;
export const RestoringCard = () => <Waiting title="restoringTitle" body="restoringBody" />;
export const RemovingWorkspaceCard = () => <Waiting title="removingWorkspace" />;

function Waiting({ title, body }: { readonly title: UiKey; readonly body?: UiKey }) {
  const { view, t } = useCard();
  return (
    <Card title={t(title)}>
      {body && <p>{t(body)}</p>}
      <Steps step={useStep(STEP_TEXT, view.step ?? null)} progress={view.progress} />
    </Card>
  );
}

function useStep(table: Readonly<Record<string, TextRecord>>, step: string | null): string | null {
  const { say } = useCard();
  const text = step === null ? undefined : table[step];
  return text ? say(text) : null;
}
