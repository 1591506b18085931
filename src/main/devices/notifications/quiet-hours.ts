import type { Programs } from '../../../platform/programs.ts';
import { type Clock, wait } from '../../../shared/timers.ts';
import { windowsPowerShellPath } from '../../utils/power-shell.ts';

/** Whether Windows itself keeps notifications back now: in quiet time, in a presentation or a game. */
export type QuietHours = ReturnType<typeof createQuietHours>;

const POLL_INTERVAL_MS = 45_000;
const PS_TIMEOUT_MS = 4000;
/** Busy, a game in full screen, a presentation, quiet time, an app in full screen. */
const QUIET_STATES: readonly number[] = [2, 3, 4, 6, 7];
const PS_SCRIPT = [
  `$shell = Add-Type -Namespace Kelvora -Name Notices -PassThru -MemberDefinition`,
  `'[DllImport("shell32.dll")] public static extern int SHQueryUserNotificationState(out int s);';`,
  `$state = 0; [void]$shell::SHQueryUserNotificationState([ref]$state); $state`,
].join(' ');

export function createQuietHours({
  platform,
  programs,
  systemRoot,
  clock,
}: {
  readonly platform: NodeJS.Platform;
  readonly programs: Pick<Programs, 'run'>;
  /** The folder of Windows. */
  readonly systemRoot: () => string | undefined;
  readonly clock: Clock;
}) {
  let isQuiet = false;
  let isPolling = false;
  let probedAt = Number.NEGATIVE_INFINITY;

  async function queryOnce() {
    const args = ['-NoProfile', '-NonInteractive', '-Command', PS_SCRIPT];
    const powerShell = windowsPowerShellPath(systemRoot());
    const { stdout } = await programs.run(powerShell, args, { limitMs: PS_TIMEOUT_MS });
    isQuiet = QUIET_STATES.includes(Number.parseInt(stdout, 10));
    probedAt = clock.elapsed();
  }

  async function poll() {
    if (isPolling) return;
    isPolling = true;
    for (;;) {
      await queryOnce();
      await wait(clock, POLL_INTERVAL_MS);
    }
  }

  return Object.freeze({
    /** Answers at once, from the last probe. */
    isOsQuietHoursActive() {
      if (platform !== 'win32') return false;
      void poll();
      return isQuiet;
    },
    /** Begins a probe when the last one is older; it serves whoever asks later. */
    refreshIfStale(maxAgeMs: number) {
      if (platform !== 'win32') return;
      if (!isPolling) void poll();
      else if (clock.elapsed() - probedAt > maxAgeMs) void queryOnce();
    },
  });
}
