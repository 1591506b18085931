import { join } from 'node:path';
import { isDiskFull, makeFolderDurably } from '../../src/shared/atomic-file.ts';
import { codeOf } from '../../src/shared/coded-error.ts';
import { diskReserve } from '../../src/shared/disk-reserve.ts';
import { type Fields, isRecord } from '../../src/shared/strict-read.ts';
import { every, systemClock } from '../../src/shared/timers.ts';
import { MAX_CALL_BYTES } from '../shared/engine-calls.ts';
import type { LocalProgram } from '../shared/local-program.ts';
import { type LoopbackOptions, serveLoopback } from '../shared/loopback-server.ts';
import { readJson, replyJson } from '../shared/replies.ts';
import { type EncryptedDatabase, openDatabase } from './database/encrypted-database.ts';
import { migrate, missingMigrations, readMigrationChain } from './database/migrations.ts';
import { type WorkspaceCalls, workspaceCalls } from './database/workspace-calls.ts';
import { EngineError } from './engine-error.ts';
import { deleteDiscarded } from './workspace/discarded.ts';
import { isEnough, measureSpace } from './workspace/disk-space.ts';
import { databaseFolder, databasePath, requireNoSwitch } from './workspace/workspace-folders.ts';
import { lockWorkspace } from './workspace/workspace-lock.ts';

/** So far the database's journal grows before it begins anew in its own room. */
const JOURNAL_BYTES = 5 * 1024 * 1024;
/** As much again for notes, which must not keep out the person who writes them. */
const RESERVE_BYTES = 2 * JOURNAL_BYTES;
/** Room may be short for a while only. */
const FILL_MS = 10 * 60_000;

/** Holds the workspace's database open and answers the backend from it. */
export const engineProgram: LocalProgram<'database', 'root' | 'templateDir', never> = {
  name: 'engine',
  secrets: ['database'],
  settings: ['root', 'templateDir'],
  peers: [],

  async open({ hop, secrets, settings: { root, templateDir } }) {
    const template = await readMigrationChain(templateDir);
    await makeFolderDurably(root);
    const unlock = await lockWorkspace(root);
    let database: EncryptedDatabase | null = null;
    try {
      requireNoSwitch(root);
      await makeFolderDurably(databaseFolder(root));
      const opened = openDatabase(databasePath(root), secrets.database);
      database = opened;
      const missing = missingMigrations(database, template);
      // An older database is updated by the worker alone, which backs it up first.
      if (missing.length > 0 && missing.length < template.migrations.length) {
        throw new EngineError('LOCAL_ENGINE_SCHEMA_OLDER');
      }
      migrate(database, missing);
      const reserve = diskReserve(join(root, 'reserve'), RESERVE_BYTES);
      const { writePerson, writeNote, removeNote, ...calls } = workspaceCalls(database);
      const answer = answerFrom({
        ...calls,
        // Each lock and unlock changes it.
        writePerson: given => reserve.use(() => writePerson(given)),
        removeNote: given => reserve.use(() => removeNote(given)),
        // A lock takes away the page that would try again once there is room.
        async writeNote(given) {
          const write = () => reserve.use(() => writeNote(given), JOURNAL_BYTES);
          try {
            return await write();
          } catch (error) {
            if (!isDiskFull(error)) throw error;
            // The journal has taken it all: without room for the database it could not begin anew.
            await reserve.use(() => opened.pragma('wal_checkpoint(TRUNCATE)'));
            await reserve.fill();
            return write();
          }
        },
      });
      const server = await serveLoopback({ hop, answer });
      const fill = () => {
        const space = measureSpace([{ path: root, bytes: RESERVE_BYTES }]);
        if (isEnough(space)) void reserve.fill();
      };
      // Nobody waits for it: a large workspace takes long.
      void deleteDiscarded(root).then(fill);
      const stopFilling = every(systemClock, FILL_MS, fill);
      return {
        port: server.port,
        async close() {
          stopFilling();
          await server.close();
          opened.close();
          // The room that the journal leaves is that of the next start's.
          await reserve.fill();
          unlock();
        },
      };
    } catch (error) {
      database?.close();
      unlock();
      throw error;
    }
  },
};

type Calls = Readonly<Record<keyof WorkspaceCalls, (given: Fields) => Fields | Promise<Fields>>>;

function answerFrom(calls: Calls): LoopbackOptions['answer'] {
  return async (request, response) => {
    try {
      const call = Object.entries(calls).find(([name]) => request.url === `/${name}`)?.[1];
      const given = await readJson(request, MAX_CALL_BYTES);
      if (!call || !isRecord(given)) throw new EngineError('LOCAL_ENGINE_REQUEST_INVALID');
      replyJson(response, await call(given));
    } catch (error) {
      replyJson(response, { code: codeOf(error, 'LOCAL_ENGINE_CALL_FAILED') }, 500);
    }
  };
}
