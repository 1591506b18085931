/*
 * Draws the cards shown while the program is at work: starting, updating, and a family of plain
 * waiting cards built by waiting. The view names the current step, useStep turns that name into
 * words, and Steps shows them, with the progress where it is passed on. Only the waiting cards can
 * carry a cancel button.
 */
import type { CardFrame, ScreenFacts } from '../../shared/contracts/local-window-contract.ts';
import { START_STEP_TEXT, STEP_TEXT } from '../../shared/texts/step-texts.ts';
import type { TextRecord } from '../../shared/texts/text-record.ts';
import type { UiKey } from '../../shared/texts/window-texts.ts';
import { type CardProps, useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card } from '../parts/card.tsx';
import { Steps } from '../parts/progress.tsx';
import { useElapsed } from '../parts/waits.ts';

/** From then on a start says that it is still going on. */
const LONG_START_MS = 20_000;

export function StartingCard({ view }: CardProps<'starting'>) {
  const { t } = useCard();
  // A view that says nothing of the start yet falls back to these defaults: the ordinary body and
  // no step. Defaults replace undefined only, so a null stays null.
  const { step = null, progress = null, firstStart = false, elapsedMs = 0 } = view.start ?? {};
  // The limit itself is not long yet: at 20,000 ms the ordinary body stands, at 20,001
  // startingLong takes its place, on a first start too.
  const isLong = useElapsed(elapsedMs) > LONG_START_MS;
  const body = firstStart ? 'startingFirstBody' : 'startingBody';
  return (
    <Card title={t('startingTitle')}>
      <p>{t(isLong ? 'startingLong' : body)}</p>
      <Steps step={useStep(START_STEP_TEXT, step)} progress={progress} />
    </Card>
  );
}

export function UpdatingCard({ view: { step, progress } }: CardProps<'updating'>) {
  const { t } = useCard();
  // Called before the branch on step, because it uses a hook and must run at each draw.
  const stepText = useStep(STEP_TEXT, step);
  if (step === 'installing-program') {
    return (
      <Card title={t('programUpdatingTitle')}>
        <p>{t('programUpdatingBody')}</p>
        <Steps step={stepText} />
      </Card>
    );
  }
  // The backup before it is measured in bytes.
  const counted = step === 'migrating' &&
    progress && {
      n: String(Math.min(progress.done + 1, progress.total)),
      m: String(progress.total),
    };
  // done counts what is finished, so the one under way is done + 1, held to the total: 2 of 5 done
  // reads as 3 of 5, and 5 of 5 done stays 5 of 5. Without such a count the plain step text is
  // shown.
  return (
    <Card title={t('updatingTitle')}>
      <p>{t('updatingBody')}</p>
      <Steps step={counted ? t('updatingStepOf', counted) : stepText} progress={progress} />
      <p class="quiet">{t('updatingOnce')}</p>
    </Card>
  );
}

/**
 * These calls run once, when the module loads, so each card keeps one component identity between
 * draws. Calling waiting above its definition works because function declarations are hoisted.
 */
export const OpeningWorkspaceCard = waiting('openingWorkspaceTitle', 'openingWorkspaceBody');
export const RestartingCard = waiting('restartingTitle', 'restartingBody');
export const BackingUpCard = waiting('backingUpTitle', 'backingUpBody');
export const RestoringCard = waiting('restoringTitle', 'restoringBody');
export const RemovingWorkspaceCard = waiting('removingWorkspace');

/** What the view says of the work, if anything. */
type Work = CardFrame & Partial<ScreenFacts['backing-up']>;

/**
 * Without a body the paragraph is left out. The component reads only step and progress, and a view
 * that lacks both still draws.
 */
function waiting(title: UiKey, body?: UiKey) {
  return ({ view: { step = null, progress } }: { readonly view: Work }) => {
    const { t } = useCard();
    return (
      <Card title={t(title)}>
        {body && <p>{t(body)}</p>}
        <Steps step={useStep(STEP_TEXT, step)} progress={progress} />
        <div class="buttons">
          <Ask action="cancelOperation" says="cancel" />
        </div>
      </Card>
    );
  };
}

/**
 * Calls useCard, so it may run only while a card is drawn, and not under a condition. A null step
 * and a name missing from the table both give null, so a raw step name never reaches the person.
 */
function useStep(table: Readonly<Record<string, TextRecord>>, step: string | null): string | null {
  const { say } = useCard();
  const text = step === null ? undefined : table[step];
  return text ? say(text) : null;
}
