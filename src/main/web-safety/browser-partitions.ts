import { BROWSER_PARTITION } from '../../shared/contracts/managed-browser.ts';
import { text } from '../../shared/strict-read.ts';

/** A session with cookies of its own, in which the person has signed in with Microsoft. */
export const MICROSOFT_PARTITION = 'persist:m365';
export const WHATSAPP_PARTITION = 'persist:whatsapp-web';
/** Only its pages can be shown the screen: meetings. */
export const MEETING_PARTITION = MICROSOFT_PARTITION;
const WEB_APP_PARTITION_PREFIX = 'persist:webapp-';

const isKeptPartition = text(108, { pattern: /^persist:[A-Za-z0-9_.:-]{1,100}$/ });

/** The one that a page asks for, which may be any that is kept; null: it is refused. */
export function normalizePartition(value: unknown): string | null {
  if (typeof value !== 'string') return BROWSER_PARTITION;
  const name = value.trim();
  return isKeptPartition(name) ? name : null;
}

/** Of a web application that came with the workspace. */
export function isWebAppPartition(partition: string): boolean {
  return partition.startsWith(WEB_APP_PARTITION_PREFIX) && partition !== WEB_APP_PARTITION_PREFIX;
}
