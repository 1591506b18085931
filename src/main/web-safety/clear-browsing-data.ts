import type { Sessions } from '../../platform/sessions.ts';
import {
  BROWSER_PARTITION,
  MICROSOFT_PARTITION,
  WHATSAPP_PARTITION,
} from './browser-partitions.ts';
import type { UserPartitions } from './user-partitions.ts';

const IN_APP_BROWSER_PARTITIONS: readonly string[] = [
  BROWSER_PARTITION,
  MICROSOFT_PARTITION,
  WHATSAPP_PARTITION,
];

/**
 * Forgets everything that sites have stored in the browsers inside the workspace; answers for how
 * many of their partitions that was done whole. The workspace's own session is never among them.
 */
export async function clearLocalBrowsingData({
  sessions,
  partitions,
  closeBrowserViews = () => {},
}: {
  readonly sessions: Pick<Sessions, 'default' | 'fromPartition'>;
  readonly partitions: Pick<UserPartitions, 'listAllUserPartitions'>;
  /** A session that still shows something cannot be cleared. */
  readonly closeBrowserViews?: (() => void) | undefined;
}): Promise<number> {
  closeBrowserViews();
  // The sign-ins of the workspace's window are copied into the browsers, and would come back there.
  await sessions.default.cookies.clear().catch(() => {});
  const names = new Set([...IN_APP_BROWSER_PARTITIONS, ...partitions.listAllUserPartitions()]);
  const kept = [...names].filter(name => name.startsWith('persist:'));
  const cleared = await Promise.allSettled(
    kept.map(async name => sessions.fromPartition(name).clearData()),
  );
  return cleared.filter(({ status }) => status === 'fulfilled').length;
}
