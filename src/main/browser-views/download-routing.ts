/** What pages from outside download goes to the workspace's page, which keeps it in the workspace. */
export interface DownloadRouting {
  /** Once for each partition, before it has a page. */
  ensureDownloadRoutingForPartition(partition: string): void;
}
