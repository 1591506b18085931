import { type InterfaceLanguage, numberLocale } from '../../shared/interface-language.ts';
import { IDLE_LOCK_PASS_BUDGET_MS } from './ask-to-save.ts';

/** How long a cover may last past the idle limit. */
export const IDLE_LOCK_HOLD_MAX_SECONDS = 4 * 60 * 60;
/** How far apart the idle checks may lie, which end a cover too. */
const IDLE_LOCK_CHECK_MS = 15_000;
const MINUTE_MS = 60_000;

/** Until when a recording behind the lock is stopped and saved at the latest: a whole minute. */
export function coverBoundAt(now: number, idleSeconds: number, limitSeconds: number): number {
  const seconds = limitSeconds + IDLE_LOCK_HOLD_MAX_SECONDS - Math.max(0, idleSeconds);
  const latest = now + seconds * 1000 + IDLE_LOCK_PASS_BUDGET_MS + IDLE_LOCK_CHECK_MS;
  return Math.ceil(latest / MINUTE_MS) * MINUTE_MS;
}

/** When the saving must begin, so that the promised time is kept. */
export function savingBeginsAt(boundAt: number): number {
  return boundAt - MINUTE_MS;
}

export function formatCoverTime(at: number, language: InterfaceLanguage): string {
  try {
    const digits = { hour: '2-digit', minute: '2-digit' } as const;
    return new Intl.DateTimeFormat(numberLocale(language), digits).format(at);
  } catch {
    return new Date(at).toISOString().slice(11, 16);
  }
}
