/*
 * Makes SQLite sort more than it would like to keep in memory, then looks through the process's
 * open files for its temporary ones.
 */
import { readdirSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { openDatabase } from '../../../programs/engine/database/encrypted-database.ts';
import { safely } from '../../../src/shared/guarded.ts';
import { temporaryFolder } from '../../support/temporary-folder.ts';

const OPEN_FILES = '/proc/self/fd';

it.runIf(process.platform === 'linux')(
  'sorts nothing in files that anyone could read',
  async () => {
    const folder = await temporaryFolder();
    const database = openDatabase(join(folder, 'workspace.db'), new Uint8Array(32).fill(1));
    // Each row has 20,000 hex digits, so 2000 rows come to about 40 million characters.
    const long = `WITH RECURSIVE notes (id) AS (VALUES (1) UNION ALL SELECT id + 1 FROM notes LIMIT 2000)
    SELECT hex(zeroblob(10000)) || id AS text FROM notes ORDER BY text`;
    const sorted = database.prepare(long).iterate();
    // The first row is known only after the whole sort. The iterator stays open while the files
    // are listed, since temporary files would go with it.
    sorted.next();
    // A descriptor may be closed between listing and reading, such as the one used for the listing
    // itself; it then counts as an empty path.
    const open = readdirSync(OPEN_FILES).map(file =>
      safely(() => readlinkSync(join(OPEN_FILES, file)), ''),
    );
    expect(open.filter(path => path.includes('etilqs'))).toEqual([]);
    sorted.return?.();
    database.close();
  },
);
