/*
 * Clears the stored data of a view's site or of its whole partition, then reports it to the page
 * around the view.
 */
import type { StorageKind } from '../../../platform/sessions.ts';
import type { Fields } from '../../../shared/strict-read.ts';
import { parseWebUrl } from '../../web-safety/addresses.ts';
import type { ViewRecord } from '../view-record.ts';
import type { ViewRegistry } from '../view-registry.ts';

const ALL_BUT_COOKIES: readonly StorageKind[] = ['local', 'databases', 'workers', 'caches'];

/** Forgets what one site, or every site of the partition, has stored; answers why it did not. */
export async function clearSiteData(
  registry: Pick<ViewRegistry, 'sendRecordEvent'>,
  record: ViewRecord,
  { scope: asked, includeCookies }: Fields,
): Promise<string | null> {
  const { page } = record.view;
  // Read before the waiting starts, so the event names the page that was asked about even if the
  // view moves on meanwhile.
  const url = page.url();
  const scope = asked === 'partition' ? 'partition' : 'current-origin';
  const origin = scope === 'partition' ? undefined : (parseWebUrl(url)?.origin ?? null);
  if (origin === null) return 'No clearable site origin';
  const kinds: readonly StorageKind[] =
    includeCookies === false ? ALL_BUT_COOKIES : ['cookies', ...ALL_BUT_COOKIES];
  await page.session.clearStored(kinds, origin);
  if (scope === 'partition') await page.session.clearCache().catch(() => {});
  // Sent only after the clearing is done, with the scope that was really used as its reason.
  registry.sendRecordEvent(record, {
    type: 'site-data-cleared',
    url,
    action: 'allowed',
    signal: 'security',
    reason: scope,
  });
  return null;
}
