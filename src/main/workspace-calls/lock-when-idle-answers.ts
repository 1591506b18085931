/*
 * Lets the page read and set the idle time after which the workspace locks. Both calls use the
 * same filtered list, so the page can set null or a time that a read offers, and nothing else. A
 * successful choice is answered with a fresh read.
 */
import { refused } from '../../shared/coded-error.ts';
import {
  isLockWhenIdleMinutes,
  LOCAL_LOCK_WHEN_IDLE_MAX_CHOICES,
  type LocalLockWhenIdleAnswer,
} from '../../shared/contracts/local-shell-contract.ts';
import { oneOf } from '../../shared/strict-read.ts';
import type { LocalShellCallPorts } from './local-shell-ports.ts';

/** After which time the workspace locks itself, read and chosen by its page. */
export function lockWhenIdleAnswers({
  lockWhenIdle: port,
  log,
}: Pick<LocalShellCallPorts, 'lockWhenIdle' | 'log'>) {
  function read(): LocalLockWhenIdleAnswer {
    if (port === undefined) return refused('LOCAL_SHELL_NOT_AVAILABLE');
    const choices = [...new Set(port.choices)]
      .filter(isLockWhenIdleMinutes)
      .slice(0, LOCAL_LOCK_WHEN_IDLE_MAX_CHOICES);
    // A current time outside the offered list reaches the page as null, just like no time at all.
    const current = port.current();
    return { ok: true, minutes: choices.find(minutes => minutes === current) ?? null, choices };
  }

  return {
    read,
    async choose(...values: readonly unknown[]): Promise<LocalLockWhenIdleAnswer> {
      const offered = read();
      if (port === undefined || !offered.ok) return offered;
      const isOffered = oneOf([null, ...offered.choices]);
      const [minutes] = values;
      if (values.length !== 1 || !isOffered(minutes)) {
        log('local-shell lock-when-idle refused: LOCAL_SHELL_LOCK_TIME_REFUSED');
        return refused('LOCAL_SHELL_FAILED');
      }
      await port.choose(minutes);
      // Read anew, so the answer shows what the port holds now and not what was asked for.
      return read();
    },
  };
}
