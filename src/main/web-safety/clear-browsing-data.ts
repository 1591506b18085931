import type { Sessions } from '../../platform/sessions.ts';
import type { ClearedBrowsingData } from '../../shared/contracts/local-shell-contract.ts';
import { BROWSER_PARTITION } from '../../shared/contracts/managed-browser.ts';
import { succeeds } from '../../shared/guarded.ts';
import { MICROSOFT_PARTITION, WHATSAPP_PARTITION } from './browser-partitions.ts';
import type { UserPartitions } from './user-partitions.ts';

const IN_APP_BROWSER_PARTITIONS: readonly string[] = [
  BROWSER_PARTITION,
  MICROSOFT_PARTITION,
  WHATSAPP_PARTITION,
];

/**
 * Forgets everything that sites have stored in the browsers inside the workspace, whose own session
 * is never among them.
 */
export async function clearLocalBrowsingData({
  sessions,
  partitions,
  typed,
  closeBrowserViews = () => {},
}: {
  readonly sessions: Pick<Sessions, 'default' | 'fromPartition'>;
  readonly partitions: Pick<UserPartitions, 'listAllUserPartitions'>;
  /** What is kept of their pages for the next start. */
  readonly typed: { clear(): void };
  /** A session that still shows something cannot be cleared. */
  readonly closeBrowserViews?: (() => void) | undefined;
}): Promise<ClearedBrowsingData> {
  closeBrowserViews();
  typed.clear();
  // The sign-ins of the workspace's window are copied into the browsers, and would come back there.
  const signedOut = await succeeds(sessions.default.cookies.clear());
  const names = new Set([...IN_APP_BROWSER_PARTITIONS, ...partitions.listAllUserPartitions()]);
  const kept = [...names].filter(name => name.startsWith('persist:'));
  const cleared = await Promise.all(
    kept.map(name => succeeds(sessions.fromPartition(name).clearData())),
  );
  const left = [signedOut, ...cleared].filter(isDone => !isDone).length;
  return { partitions: cleared.filter(Boolean).length, ...(left > 0 && { left }) };
}
