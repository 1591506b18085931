/*
 * Draws the cards that tell or ask one thing and wait for a press: the result of a backup or
 * restore, notices, and a question with two answers. Each names .primary as its first stop, so
 * that Card can put the focus on that button when nothing is typed. The buttons are Asks, so one
 * whose action the view does not offer is simply not drawn.
 */
import { type CardProps, useCard } from '../card-context.ts';
import { Ask } from '../parts/ask.tsx';
import { Card, Problem } from '../parts/card.tsx';
import { Notices } from '../parts/notices.tsx';
import { Steps } from '../parts/progress.tsx';
import { useProblem } from '../parts/waits.ts';

/**
 * The rows are named after the values of result.kind. Without as const the entries would widen to
 * plain strings and no longer count as text keys.
 */
const RESULT_TITLES = {
  backup: { done: 'backupDoneTitle', failed: 'backupFailedTitle', body: 'backupDoneBody' },
  restore: { done: 'restoreDoneTitle', failed: 'restoreFailedTitle', body: 'restoreDoneBody' },
} as const;

export function ResultCard({ view }: CardProps<'result'>) {
  const { t, sentence } = useCard();
  const { kind, ok, code, damagedFiles, newComputer } = view.result;
  const titles = RESULT_TITLES[kind];
  // Nobody needs support for what they chose themselves.
  const isCancelled = code?.endsWith('_CANCELLED') === true;
  return (
    <Card title={t(ok ? titles.done : titles.failed)} first=".primary">
      <p>{ok ? t(titles.body) : sentence(code ?? '')}</p>
      {ok && kind === 'restore' && <p>{t(newComputer ? 'restoredElsewhere' : 'restoredHere')}</p>}
      {damagedFiles && <p>{t('damagedFiles', { n: damagedFiles })}</p>}
      <div class="buttons">
        <Ask action="dismissResult" look="primary" says="continue" />
      </div>
      {!ok && code && !isCancelled && <p class="quiet">{t('reference', { code })}</p>}
    </Card>
  );
}

/**
 * recordingNotice changes the heading and adds a paragraph, while freshNotices are handed on
 * either way. The step line shows only as long as cancelSignIn is offered.
 */
export function NoticeCard({ view }: CardProps<'notice'>) {
  const { t, offers } = useCard();
  const { recordingNotice, freshNotices, error } = view;
  const problem = useProblem(error);
  return (
    <Card title={t(recordingNotice ? 'recordingNoticeTitle' : 'noticeTitle')} first=".primary">
      {recordingNotice && <p>{t(recordingNotice)}</p>}
      <Notices codes={freshNotices} />
      <Problem>{problem.text}</Problem>
      {offers('cancelSignIn') && <Steps step={t(view.signingIn ? 'firstRunWaiting' : 'busy')} />}
      <div class="buttons">
        <Ask action="dismissNotices" look="primary" says="ok" />
        <Ask action="removePreviousDevice" says="removeOldComputer" />
        <Ask action="cancelSignIn" says="cancel" />
      </div>
    </Card>
  );
}

/**
 * The refusing answer is the primary button and takes the focus, so Enter on a fresh card answers
 * no, just as Escape does in the window's key handler. With an empty title the message moves up to
 * the heading and is not repeated below.
 */
export function QuestionCard({ view }: CardProps<'question'>) {
  const { title, message, detail, yes, no } = view.question;
  return (
    <Card title={title || message} first=".primary">
      {title && <p>{message}</p>}
      {detail && <p>{detail}</p>}
      <div class="buttons">
        <Ask action="answerQuestion" values={['no']} look="primary">
          {no}
        </Ask>
        <Ask action="answerQuestion" values={['yes']}>
          {yes}
        </Ask>
      </div>
    </Card>
  );
}
