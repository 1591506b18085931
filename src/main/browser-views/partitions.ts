import { text } from '../../shared/strict-read.ts';
import { BROWSER_PARTITION } from '../web-safety/browser-partitions.ts';

const WEB_APP_PARTITION_PREFIX = 'persist:webapp-';
const isKeptPartition = text(108, { pattern: /^persist:[A-Za-z0-9_.:-]{1,100}$/ });

/** The partition that a page asks for; null: it is refused. */
export function normalizePartition(value: unknown): string | null {
  if (typeof value !== 'string') return BROWSER_PARTITION;
  const name = value.trim();
  return isKeptPartition(name) ? name : null;
}

/** A web application that came with the workspace. */
export function isWebAppPartition(partition: string): boolean {
  return (
    partition.startsWith(WEB_APP_PARTITION_PREFIX) &&
    partition.length > WEB_APP_PARTITION_PREFIX.length
  );
}
