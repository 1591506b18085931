import { useEffect, useMemo, useReducer, useState } from 'preact/hooks';
import type { CodedProblem, WindowAction } from '../../shared/contracts/local-window-contract.ts';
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

export type StandingProblem = ReturnType<typeof useProblem>;

/** A problem as it stands now: its wait runs down, and `waits` until that is over. */
export function useProblem(problem: CodedProblem | null | undefined) {
  const { sentence } = useCard();
  const { code, retryAfterSeconds = 0 } = problem ?? {};
  const seconds = useSecondsLeft(retryAfterSeconds * SECOND, code);
  const waits = seconds > 0;
  if (!code || (retryAfterSeconds > 0 && !waits)) return { code: null, text: null, waits };
  return { code, text: sentence(code, { seconds }), waits };
}

/** Asks the main side; while `isSent`, the last refusal would be read as the answer. */
export function useSending() {
  const { view, act } = useCard();
  const [sentFrom, setSentFrom] = useState<typeof view | null>(null);
  function send(action: WindowAction, ...values: readonly string[]) {
    setSentFrom(view);
    act(action, ...values);
  }
  return { isSent: sentFrom === view, send };
}

function useTick(runs: boolean) {
  const [, tick] = useReducer<number, void>(count => count + 1, 0);
  useEffect(() => (runs ? systemClock.after(SECOND, tick) : undefined));
}
