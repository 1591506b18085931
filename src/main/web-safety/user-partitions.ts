/*
 * Remembers the names of persistent partitions in a settings store, and joins them with the
 * folders under `Partitions` when the full list is asked for. No list is held here between calls:
 * each one asks the store or the disk anew. Removing old caches goes by the folders alone.
 */
import { readdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { guarded, guardedAsync, type Log, safely } from '../../shared/guarded.ts';
import { text } from '../../shared/strict-read.ts';
import type { SettingsStores } from '../page-gate/settings-stores.ts';

/** Which partitions embedded views have used: all that must be cleared when browsing data goes. */
export type UserPartitions = ReturnType<typeof createUserPartitions>;

interface UserPartitionPorts {
  readonly stores: Pick<SettingsStores, 'open'>;
  /** Where the web engine keeps its sessions. */
  readonly sessionData: string;
  readonly warn?: Log | undefined;
}

export function createUserPartitions({
  stores,
  sessionData,
  warn = console.warn,
}: UserPartitionPorts) {
  const open = () => stores.open({ name: 'user-partitions' });
  const root = join(sessionData, 'Partitions');

  // A stored value that is no list counts as empty. Entries that fail the check are left out, and
  // so vanish from the store with the next write.
  function recorded(): readonly string[] {
    const list = safely(() => open().get('partitions'), []);
    return Array.isArray(list) ? list.filter(isRecordable) : [];
  }

  function onDisk(): readonly string[] {
    const entries = safely(() => readdirSync(root, { withFileTypes: true }), []);
    return entries.filter(entry => entry.isDirectory()).map(({ name }) => name);
  }

  return Object.freeze({
    recordUserPartition(partition: string) {
      const known = recorded();
      if (!isRecordable(partition) || known.includes(partition)) return;
      if (known.length >= MAX_RECORDED_PARTITIONS) {
        warn(
          '[user-partitions] registry full; dropping the oldest entry (disk enumeration still covers it)',
        );
      }
      // The newest stands last: with 4096 known, one more makes 4097, and the slice drops the
      // first. A partition met again keeps its old place.
      const next = [...known, partition].slice(-MAX_RECORDED_PARTITIONS);
      guarded(warn, '[user-partitions] recording a partition', () =>
        open().set('partitions', next),
      );
    },
    /** Those recorded, then those found on the disk besides. */
    listAllUserPartitions() {
      // A folder `a%20b` gives `persist:a b`; a name with a broken escape stays as it is.
      const found = onDisk().map(name => `persist:${safely(() => decodeURIComponent(name), name)}`);
      return [...new Set([...recorded(), ...found.filter(isRecordable)])];
    },
    /** Earlier versions left there what pages had shown, mail too, for anybody to read. */
    async removeOldCaches() {
      for (const name of onDisk()) {
        // Takes the folder's name undecoded, as the path must match the disk; `force` lets a
        // missing cache pass.
        await guardedAsync(warn, '[user-partitions] removing an old cache', () =>
          rm(join(root, name, 'cache'), { recursive: true, force: true }),
        );
      }
    },
  });
}

const MAX_RECORDED_PARTITIONS = 4096;

const isRecordable = text(200, { pattern: /^persist:/ });
