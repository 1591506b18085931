import { useEffect, useMemo, useReducer } from 'preact/hooks';
import type { CodedProblem } from '../../shared/local-window-contract.ts';
import { systemClock } from '../../shared/timers.ts';
import { useCard } from '../card-context.ts';

const SECOND = 1000;

/** Counts down from so many milliseconds, anew whenever the mark changes. */
export function useSecondsLeft(ms: number, mark: unknown): number {
  const end = useMemo(() => systemClock.elapsed() + ms, [ms, mark]);
  const left = Math.max(0, Math.ceil((end - systemClock.elapsed()) / SECOND));
  useTick(left > 0);
  return left;
}

/** Counts up from what the main side says. */
export function useElapsed(ms: number): number {
  const start = useMemo(() => systemClock.elapsed() - ms, [ms]);
  useTick(true);
  return systemClock.elapsed() - start;
}

/** The problem's sentence, whose wait runs down; `waits` until it is over. */
export function useProblem(problem: CodedProblem | null | undefined) {
  const { sentence } = useCard();
  const { code, retryAfterSeconds = 0 } = problem ?? {};
  const seconds = useSecondsLeft(retryAfterSeconds * SECOND, code);
  const waits = seconds > 0;
  const isOver = retryAfterSeconds > 0 && !waits;
  return { waits, text: code && !isOver ? sentence(code, { seconds }) : null };
}

function useTick(runs: boolean) {
  const [, tick] = useReducer<number, void>(count => count + 1, 0);
  useEffect(() => (runs ? systemClock.after(SECOND, tick) : undefined));
}
