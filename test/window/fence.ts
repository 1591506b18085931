/*
 * Puts the settings stores, the site filter and the partition fence together over the sessions of
 * one desktop. The filter handed back is the one that the fence was given, so a test can change
 * its policy afterwards.
 */
import { createSettingsStores } from '../../src/main/page-gate/settings-stores.ts';
import { getLocalUnsafeUrlCategory } from '../../src/main/web-safety/local-filter-lists.ts';
import { createPartitionFence } from '../../src/main/web-safety/partition-fence.ts';
import { createSiteFilter } from '../../src/main/web-safety/site-filter.ts';
import { createUserPartitions } from '../../src/main/web-safety/user-partitions.ts';
import type { Desktop } from '../../src/platform/desktop.ts';
import type { PeerJudge } from '../../src/platform/sessions.ts';

/** The true fence and filter, but for which addresses may answer its sessions from now on. */
export function fenceOn(desktop: Desktop, admitsPeer: PeerJudge) {
  // Reaches sessions created from now on, so this has to be called before the first partition is
  // asked for.
  desktop.sessions.on('created', session => session.setPeerJudge(admitsPeer));
  const folder = desktop.application.folder('userData');
  const stores = createSettingsStores({ folder, packaged: true, log: () => {} });
  const siteFilter = createSiteFilter({ stores, categoryOf: getLocalUnsafeUrlCategory });
  const fence = createPartitionFence({
    sessions: desktop.sessions,
    partitions: createUserPartitions({ stores, sessionData: folder }),
    siteFilter,
    platform: 'linux',
  });
  return { fence, siteFilter };
}
