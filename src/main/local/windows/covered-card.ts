import type {
  CodedProblem,
  LocalWindowView,
} from '../../../shared/contracts/local-window-contract.ts';
import type { CoverCardState } from '../../desktop-shell/window-ports.ts';
import { formatCoverTime } from '../../idle-lock/cover-bound.ts';
import type { UncoverAnswer } from '../../idle-lock/idle-lock-ports.ts';
import type { ApplicationState } from '../application/application-state.ts';
import { coveredView } from '../cards/local-window-view.ts';
import type { CoverAnswers } from './controller-ports.ts';

/** Refusals that say nothing of the PIN: the card has changed already, or will at once. */
const SILENT_UNCOVER_CODES = ['LOCAL_ACCESS_NOT_NOW', 'LOCAL_ACCESS_LOCKED_MEANWHILE'];

export type CoveredCard = ReturnType<typeof createCoveredCard>;

/** The card of a workspace that is covered while a recording goes on behind it. */
export function createCoveredCard({
  answers,
  redraw,
}: {
  readonly answers: CoverAnswers;
  readonly redraw: () => void;
}) {
  let cover: CoverCardState | null = null;
  let error: CodedProblem | null = null;
  let isBusy = false;
  /** The person closed the card; the cover goes on. */
  let isHidden = false;

  const stands = (number: number) => cover?.cover === number;

  function become(next: CoverCardState | null) {
    cover = next;
    error = null;
    isBusy = false;
    isHidden = false;
  }

  return Object.freeze({
    stands: () => cover !== null,
    isHidden: () => isHidden,
    begin: (next: CoverCardState) => become(next),
    update(next: CoverCardState) {
      if (next.saving) error = null;
      cover = next;
    },
    end: () => become(null),
    setHidden(hidden: boolean) {
      isHidden = hidden;
    },
    view(state: ApplicationState): LocalWindowView | null {
      if (!cover) return null;
      const { boundAt, saving } = cover;
      const until = formatCoverTime(boundAt, state.language);
      return coveredView(state, { until, saving }, { error, busy: isBusy });
    },

    /** One PIN at a time; its refusal is told by the card. False: it was not taken up. */
    async uncover(pin: string): Promise<boolean> {
      if (!cover || isBusy) return false;
      const number = cover.cover;
      isBusy = true;
      error = null;
      redraw();
      const answer = await answers
        .uncover(number, pin)
        .catch((): UncoverAnswer => ({ uncovered: false, code: 'LOCAL_ACCESS_FAILED' }));
      // What belongs to an earlier cover is not said on this one.
      if (!stands(number)) return true;
      isBusy = false;
      if (!answer.uncovered && !SILENT_UNCOVER_CODES.includes(answer.code)) {
        const { code, retryAfterSeconds } = answer;
        error = { code, ...(retryAfterSeconds !== undefined && { retryAfterSeconds }) };
      }
      redraw();
      return true;
    },
    stopAndLock: answers.stopAndLock,
  });
}
