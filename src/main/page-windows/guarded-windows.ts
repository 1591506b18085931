import type { ChannelEvent } from '../../platform/channels.ts';
import type { Window } from '../../platform/windows.ts';
import type { Clock } from '../../shared/timers.ts';
import { isOwnPage } from '../utils/own-page.ts';
import { type CloseGuard, closeGuard } from './close-guard.ts';

export type GuardedWindows = ReturnType<typeof guardedWindows>;

/**
 * Every window beside the workspace's own, whatever it is for: none of them closes over the work of
 * its page, and a quit asks their pages together with the workspace's own.
 */
export function guardedWindows({
  isOsSessionEnding,
}: {
  /** The computer logs the person out: no page may hold that up. */
  readonly isOsSessionEnding: () => boolean;
}) {
  const guards = new Map<Window, CloseGuard>();
  /** A quit was approved: no page is asked once more. */
  let isFree = false;
  return Object.freeze({
    guard(window: Window, clock: Clock) {
      const isReleased = () => isFree || isOsSessionEnding();
      const guard = closeGuard({ window, isReleased, clock });
      guards.set(window, guard);
      window.on('closed', () => guards.delete(window));
      return guard;
    },
    /** Of the window whose own page speaks. */
    guardOf(event: ChannelEvent) {
      const found = [...guards].find(([window]) => isOwnPage(window, event));
      return found?.[1] ?? null;
    },
    pages: () => [...guards].flatMap(([{ page }, guard]) => (guard.isArmed() ? page : [])),
    free(free: boolean) {
      isFree = free;
    },
  });
}
