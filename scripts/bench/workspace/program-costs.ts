/*
 * Measures what a person waits for in the local programs: their start, the save of a note, the
 * adding of a file and the lock. It binds a person to the made workspace, starts the real child
 * processes under a supervisor, and then, run after run, unlocks, acts as a page over HTTP and
 * WebSocket, and locks again. The supervisor reports where the backend listens through its front,
 * and each page connects there. Every cost carries the same disk time for comparison.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { join } from 'node:path';
import { WebSocket } from 'ws';
import { withDatabase } from '../../../programs/engine/database/encrypted-database.ts';
import { workspaceCalls } from '../../../programs/engine/database/workspace-calls.ts';
import { databasePath } from '../../../programs/engine/workspace/workspace-folders.ts';
import { LocalAccountChannel } from '../../../src/main/local/programs/account-channel.ts';
import {
  LOCAL_BACKEND_CHILD,
  localChildDefinitions,
} from '../../../src/main/local/programs/child-definitions.ts';
import { childProcessLauncher } from '../../../src/main/local/programs/child-process-launcher.ts';
import { LocalSupervisor } from '../../../src/main/local/programs/supervisor/local-supervisor.ts';
import { deriveLocalKey } from '../../../src/main/local/vault/purpose-keys.ts';
import {
  LOCAL_HOP_HEADER,
  LOOPBACK_ADDRESS,
  secretHeaderValue,
} from '../../../src/shared/contracts/local-constants.ts';
import { median, msOf } from '../../measure.ts';
import type { Cost } from './costs.ts';
import { saveMs } from './disk.ts';
import { LAYOUT, type MadeWorkspace } from './made-workspace.ts';

type Backend = Readonly<{ port: number; hopSecret: Uint8Array }>;

/**
 * Odd, so that one value stands in the middle: the 11th of 21 in order.
 */
const RUNS = 21;
/**
 * Plain ASCII, so its length is also its count of bytes: 111, of which 100 are the words.
 */
const NOTE = JSON.stringify({ text: 'word '.repeat(20) });

/** Start, save of a note and lock in the true programs, beside the disk keeping one note's bytes. */
export async function programCosts(workspace: MadeWorkspace): Promise<readonly Cost[]> {
  const { folder, root, fileStoreRoot, installationKey } = workspace;
  // Written straight into the database before the supervisor starts any program on it.
  bindPerson(workspace);
  const channel = new LocalAccountChannel();
  // Holds no usable address until setUpstream replaces it during the start, so pages are opened
  // only after that.
  let backend: Backend = { port: 0, hopSecret: new Uint8Array() };
  const supervisor = new LocalSupervisor({
    children: localChildDefinitions({
      installationKey,
      paths: {
        ...LAYOUT,
        engineRoot: root,
        fileStorageRoot: fileStoreRoot,
        backendWorkingDirectory: folder,
        workingCopyRoot: join(folder, 'copies'),
      },
      locale: { language: 'en', timezone: 'UTC', currency: 'USD', country: 'US', displayName: '' },
      parentEnvironment: process.env,
      platform: process.platform,
    }),
    launcher: channel.wrap(childProcessLauncher()),
    front: {
      // Other children are passed over, and a call without a target leaves the last known backend
      // in place.
      setUpstream(name, target) {
        if (name === LOCAL_BACKEND_CHILD && target) backend = target;
      },
      open() {},
    },
    hasSingleInstanceLock: () => true,
  });
  // Taken before the programs start, so their own work doesn't disturb the disk measure.
  const diskMs = await saveMs(folder, NOTE.length);
  try {
    // Timed once, unlike the other costs, which are medians over all runs.
    const startMs = await msOf(() => supervisor.start());
    const saves: number[] = [];
    const locks: number[] = [];
    const files: number[] = [];
    for (let run = 0; run < RUNS; run += 1) {
      // Each run needs a new page, because the one before ended with a lock. Opening it is left
      // out of the times.
      const page = await openPage(channel, backend);
      saves.push(await msOf(page.saveNote));
      files.push(await msOf(page.addFile));
      locks.push(await msOf(() => channel.lock('request')));
    }
    return [
      { name: 'start', ms: startMs, diskMs },
      { name: 'save of a note', ms: median(saves), diskMs },
      { name: 'one more file', ms: median(files), diskMs },
      { name: 'lock', ms: median(locks), diskMs },
    ];
  } finally {
    // Also reached when a measure throws, so the child processes don't outlive it.
    await supervisor.stop();
  }
}

/** Unlocks the workspace and listens as its page does. */
async function openPage(channel: LocalAccountChannel, { port, hopSecret }: Backend) {
  const opened = await channel.unlock('pin');
  if (!opened.ok) throw new Error(opened.code);
  // Sent with the PUT requests and with the opening of both sockets alike.
  const headers = {
    [LOCAL_HOP_HEADER]: secretHeaderValue(hopSecret),
    cookie: `auth_token=${opened.value.session.token}`,
  };
  const address = `${LOOPBACK_ADDRESS}:${port}/ws`;
  const put = async (path: string, body: string) => {
    const { ok, status } = await fetch(`http://${address}/${path}`, {
      method: 'PUT',
      headers,
      body,
    });
    // A refused request doesn't make fetch reject, so without this a failed save would leave its
    // caller waiting for a message.
    if (!ok) throw new Error(`${path} was not saved: ${status}`);
  };
  const follow = async (room: string) => {
    const page = new WebSocket(`ws://${address}/${room}`, { headers });
    // The first message is consumed here, so that a later wait is answered by a change and not by
    // this one.
    await once(page, 'message');
    return page;
  };
  const [notes, kept] = await Promise.all([follow('notes'), follow('kept')]);
  // Each until the page has heard of it.
  return {
    async saveNote() {
      // Listening begins before the request, since the message may come ahead of the response and
      // would then be missed.
      const heard = once(notes, 'message');
      await put(`notes/${randomUUID()}`, NOTE);
      await heard;
    },
    async addFile() {
      const heard = once(kept, 'message');
      const id = randomUUID();
      const file = { id, name: 'Note', size: NOTE.length, keptAt: new Date().toISOString() };
      // The content goes first and the entry naming it second, so the list never names a file that
      // isn't stored. Both requests count in the measured time.
      await put(`files/${id}`, NOTE);
      await put(`kept/${id}`, JSON.stringify(file));
      await heard;
    },
  };
}

/**
 * Opens the database with the same derived key that made-workspace.ts used to fill it; another key
 * couldn't read it.
 */
function bindPerson({ root, installationKey }: MadeWorkspace): void {
  withDatabase(databasePath(root), deriveLocalKey(installationKey, 'database'), database => {
    workspaceCalls(database).writePerson({
      person: {
        accountId: randomUUID(),
        issuer: 'https://account.bench',
        deviceId: randomUUID(),
        language: 'en',
        createdAt: new Date().toISOString(),
        sessions: [],
      },
    });
  });
}
