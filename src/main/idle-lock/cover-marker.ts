import { existsSync } from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { flushFolder } from '../../shared/atomic-file.ts';
import { safely } from '../../shared/guarded.ts';
import { serialQueue } from '../../shared/queues.ts';

const COVER_MARKER_FILE = 'recording-covered';

export type CoverMarker = ReturnType<typeof openCoverMarker>;

/**
 * An empty file that stands while a recording runs behind a cover, and while its loss is still to be
 * told: a run that ends then leaves it.
 */
export function openCoverMarker({
  localFolder,
  exists = existsSync,
  write = file => writeFile(file, '').then(() => flushFolder(localFolder)),
  remove = file => rm(file, { force: true }),
}: {
  /** Where the workspace's own folders lie. */
  readonly localFolder: string;
  readonly exists?: ((file: string) => boolean) | undefined;
  readonly write?: ((file: string) => Promise<void>) | undefined;
  readonly remove?: ((file: string) => Promise<void>) | undefined;
}) {
  const file = join(localFolder, COVER_MARKER_FILE);
  const found = safely(() => exists(file), false);
  // Nobody waits for them, and a cover may end before its marker is written.
  const changes = serialQueue();
  return Object.freeze({
    /** Whether the last run left it. */
    found: () => found,
    set: () => changes.run(() => write(file)),
    clear: () => changes.run(() => remove(file)),
  });
}
