/*
 * Puts together what the updates of a running program need, with a played feed in the place of the
 * real one and the system's clock running faster for long waits. The caller brings the function
 * that starts the installer.
 */
import { readLocalUpdateBuild } from '../../../../src/main/local/updates/feed/update-build.ts';
import { parseVersion } from '../../../../src/main/local/updates/signed/version.ts';
import type {
  InstallingHere,
  UpdatesHere,
} from '../../../../src/main/local/updates/updates-here.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { followedFeed } from './followed-feed.ts';
import { INSTALLER_FILE } from './following-computer.ts';

/** How a computer with Windows updates 1.0.0, but that the feed is played. The first check is due at once. */
export async function playedUpdates(
  startInstaller: InstallingHere['startInstaller'],
): Promise<UpdatesHere> {
  const { feed, clock, publish } = await followedFeed();
  // Set before `publish`, so that the edition is dated by the real time that the updates will go
  // by.
  clock.at = Date.now();
  publish();
  const build = readLocalUpdateBuild(feed.values);
  if (!build.on) throw new Error('The played feed is not usable.');
  return {
    build,
    installed: parseVersion('1.0.0', 'installed'),
    target: INSTALLER_FILE,
    fetchImpl: feed.fetch,
    installing: { checkSignature: async () => {}, startInstaller },
    clock: {
      ...systemClock,
      // Waits under 90 seconds keep their length; longer ones are cut to a thousandth, so that an
      // hour takes 3.6 seconds.
      after: (ms, run) => systemClock.after(ms < FIRST_CHECK_MS ? ms : ms / 1000, run),
    },
  };
}

const FIRST_CHECK_MS = 90_000;
