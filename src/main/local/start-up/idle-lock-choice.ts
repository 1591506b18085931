import type { LockWhenIdle } from '../../workspace-calls/local-shell-ports.ts';
import {
  IDLE_LOCK_MINUTES_CHOICES,
  type LocalShellSettings,
} from '../preferences/local-shell-settings.ts';

/** The one choice of a lock by time, which the menu and the workspace's page both offer. */
export function idleLockChoice({
  preferences,
  chosen,
}: {
  readonly preferences: Pick<LocalShellSettings, 'idleLockMinutes' | 'recordIdleLockMinutes'>;
  readonly chosen: () => void;
}): LockWhenIdle {
  return Object.freeze({
    choices: IDLE_LOCK_MINUTES_CHOICES,
    current: preferences.idleLockMinutes,
    async choose(minutes: number | null) {
      await preferences.recordIdleLockMinutes(minutes);
      chosen();
    },
  });
}
