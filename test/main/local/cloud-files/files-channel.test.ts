/*
 * Drives the files channel as a backend program would: an ask goes through the shell and the port
 * of a played backend to the channel, which works with a connection store on disk, played
 * providers and a played browser. `filesRig` builds this chain anew for every test and returns the
 * means to change the person, the lock and the providers' behaviour. `documents` adds played
 * working copies and collects the notices that arrive at the shell. Lock and cover are plain flags
 * that the channel reads through functions, so they must be set before the channel is told of a
 * change.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { describe, expect, test, vi } from 'vitest';
import { shellFiles } from '../../../../programs/backend/main-side/shell-files.ts';
import { DRIVES } from '../../../../src/main/local/cloud-files/drives.ts';
import { createShellFilesChannel } from '../../../../src/main/local/cloud-files/files-channel.ts';
import type { FilesConnectGrant } from '../../../../src/main/local/cloud-files/files-channel-protocol.ts';
import type {
  FilesNotice,
  WorkingCopyNotice,
  WorkspaceCoverNotice,
} from '../../../../src/main/local/cloud-files/files-notices.ts';
import { createConnectionStore } from '../../../../src/main/local/connections/stored/connection-store.ts';
import type { WorkingCopies } from '../../../../src/main/local/office/working-copies.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { playedBackend } from '../../../support/played-backend.ts';
import { browserChoosing, driveProvidersForTest, NOA } from '../../../support/providers.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { filesRecord } from './files-records.ts';

/**
 * Compared with toMatchObject, so a refusal may carry further members.
 */
const code = (word: string) => ({ ok: false, code: `LOCAL_FILES_${word}` });

/** The files channel between a backend program and the played providers, with the person at their browser. */
async function filesRig(workingCopies: WorkingCopies | null = null) {
  const { providers, settings, transport } = await driveProvidersForTest();
  // One object for the whole rig: `connect` and `pick` write their person into it. What they write
  // stays, so a `way` set by one connect still holds for the next unless it is overwritten.
  const person: Record<string, string> = { file: 'played-contract' };
  const browser = browserChoosing(person);
  // A folder, an installation id and a key of its own for each rig, so no test finds a record that
  // another one left.
  const store = createConnectionStore(DRIVES, {
    directory: await temporaryFolder(),
    installationId: randomUUID(),
    key: randomBytes(32),
    keyStore: memoryKeyStore(),
  });
  const log: string[] = [];
  let isUnlocked = true;
  const channel = createShellFilesChannel({
    store,
    settings,
    transport,
    // Looks the function up at each call instead of passing it once; otherwise a test that
    // replaces `browser.openExternal` later would have no effect.
    openExternal: address => browser.openExternal(address),
    workspaceUnlocked: () => isUnlocked,
    workingCopies,
    // Event and code become one line, and a missing code leaves no trailing space:
    // `connect-completed`, but `connect-superseded superseded`.
    log: ({ event, code }) => log.push([event, code].filter(Boolean).join(' ')),
  });
  const backend = playedBackend(channel);
  const shell = shellFiles(backend.port, systemClock);
  channel.start();
  // The flag changes before the channel is told, so a channel that asks back during the notice
  // already sees the new state.
  const turn = (unlocked: boolean) => {
    isUnlocked = unlocked;
    channel.notifyWorkspaceChanged();
  };
  return {
    ...{ channel, backend, shell, store, providers, person, browser, log },
    lock: () => turn(false),
    unlock: () => turn(true),
    // Each ask gets a new connect id, so repeated connects in one test are separate ones.
    connect(grant: FilesConnectGrant = 'own', who: object = NOA.microsoft) {
      Object.assign(person, who);
      return shell.ask('connect', { provider: 'microsoft', grant, connectId: randomUUID() });
    },
    pick(who: object = NOA.google) {
      Object.assign(person, who);
      return shell.ask('pick', { provider: 'google', connectId: randomUUID(), mimeTypes: [] });
    },
  };
}

describe('OneDrive', () => {
  test('is connected for the own files, then for shared ones, since the same day', async () => {
    const { connect, shell, store } = await filesRig();
    const first = await connect();
    // Narrows the type for the lines below, and makes a failed first connect show its code instead
    // of a puzzling mismatch.
    if (!first.ok) throw new Error(first.code);
    expect(first.account).toMatchObject({ grants: ['own'], state: 'connected' });
    const { connectedAt, accountId } = first.account;
    // The shared grant extends the account that is there: id and time of connecting must be those
    // of the first connect, and just the grants grow.
    const connected = { connectedAt, accountId, grants: ['own', 'shared'] };
    expect(await connect('shared')).toMatchObject({ account: connected });
    expect(await shell.ask('list', {})).toMatchObject({ accounts: [connected] });
    const ask = { provider: 'microsoft', accountId, minValidityMs: 60_000 } as const;
    expect(await shell.ask('access-token', ask)).toMatchObject({ ok: true });
    const leaving = { provider: 'microsoft', accountId, revokeAtProvider: false } as const;
    expect(await shell.ask('disconnect', leaving)).toMatchObject({ ok: true });
    // Asks the store itself, so the disconnect is proven by the missing record and not merely by
    // the answer.
    expect(await store.read('microsoft')).toEqual({ kind: 'absent' });
  });

  test('shares the files of a connected work account alone, for which no browser opens', async () => {
    const { connect, browser } = await filesRig();
    // Nothing is connected yet, so there is no account to extend, and the refusal comes before a
    // browser is opened.
    expect(await connect('shared')).toMatchObject(code('NOT_CONNECTED'));
    expect(browser.opened).toEqual([]);
    await connect('own', { way: 'microsoft-personal' });
    expect(await connect('shared')).toMatchObject(code('REQUEST_INVALID'));
    // The one opening belongs to the own connect. The shared ask for a personal account is refused
    // without adding a second.
    expect(browser.opened).toHaveLength(1);
  });

  // A connected account blocks a connect for own files with ACCOUNT_EXISTS. If it needs
  // reconnecting, or is to be extended by shared files, the sign-in has to be by the same person,
  // and anyone else gives OTHER_ACCOUNT.
  test.each([
    ['own', 'connected', 'ACCOUNT_EXISTS'],
    ['own', 'needs-reconnect', 'OTHER_ACCOUNT'],
    ['shared', 'connected', 'OTHER_ACCOUNT'],
  ] as const)('for %s files, another account that is %s stays: %s', async (grant, state, word) => {
    const { connect, store } = await filesRig();
    // Of the directory in which Noa works.
    const held = filesRecord('microsoft', {
      state,
      directoryId: '4be1c7d2-93f5-4a60-8e2b-7d0c5a9f1e38',
    });
    await store.write(held);
    expect(await connect(grant)).toMatchObject(code(word));
    // Whatever the refusal, the record written beforehand must still be there unchanged.
    expect(await store.read('microsoft')).toMatchObject({ record: held });
  });
});

describe('Google Drive', () => {
  test('is connected for the picked files, and by each pick anew', async () => {
    const { pick, store, log } = await filesRig();
    const first = await pick();
    expect(first).toMatchObject({
      account: { grants: ['picked'] },
      pickedFileIds: ['played-contract'],
    });
    const again = await pick();
    // If the first pick had failed, the expected account would be `false`, which matches no
    // account, so the test cannot pass by comparing two failures.
    expect(again).toMatchObject({ account: first.ok && first.account });
    expect(log).toContain('connect-completed');
    // Puts a different account in place of the one just connected, so the same person picking
    // again now counts as someone else.
    await store.write(filesRecord('google', { state: 'needs-reconnect' }));
    expect(await pick()).toMatchObject(code('OTHER_ACCOUNT'));
  });

  test('is picked from in place of a connect under way', async () => {
    const rig = await filesRig();
    // The connect never gets its token, which keeps it under way until something else ends it.
    rig.providers.command({ do: 'stay-silent', route: 'token' });
    const connecting = rig.connect();
    // No faults left means that the silent answer has been used, so the connect has reached its
    // token request. Picking earlier could give the silence to the pick, and would change `person`
    // while the connect still needs it.
    await expect.poll(rig.providers.faultsLeft).toBe(0);
    // Not awaited yet: the connect it replaces is checked first, then the pick itself.
    const picked = rig.pick();
    expect(await connecting).toMatchObject(code('CONNECT_CANCELLED'));
    expect(await picked).toMatchObject({ ok: true });
    expect(rig.log).toContain('connect-superseded superseded');
  });
});

test.each(['connect', 'pick'] as const)(
  'a lock during a %s leaves no drive, and the next one is begun anew',
  async step => {
    const rig = await filesRig();
    const { openExternal } = rig.browser;
    // Locks in the middle of the step: the ask has been accepted, but the person has not yet come
    // back from the browser.
    rig.browser.openExternal = async address => {
      rig.lock();
      await openExternal(address);
    };
    expect(await rig[step]()).toMatchObject(code('CONNECT_CANCELLED'));
    // This ask arrives while the workspace is already locked, so it is turned away with NOT_READY,
    // whereas the one caught midway was cancelled. Listing is still answered, and shows no
    // account.
    expect(await rig[step]()).toMatchObject(code('NOT_READY'));
    expect(await rig.shell.ask('list', {})).toMatchObject({ accounts: [] });
    // Put back before the last attempt, which would otherwise lock the workspace again as soon as
    // its browser opened.
    rig.browser.openExternal = openExternal;
    rig.unlock();
    expect(await rig[step]()).toMatchObject({ ok: true });
  },
);

describe('documents that are open outside', () => {
  const COPY = { copyId: randomUUID(), relativePath: 'abcdefgh/Plan.docx' };

  // Builds a rig on played working copies. `changes` is spread last, so a test can replace `open`
  // and keep the rest.
  async function documents(changes: Pick<Partial<WorkingCopies>, 'open'> = {}) {
    const notices = listenerList<[WorkingCopyNotice]>();
    const covers = listenerList<[WorkspaceCoverNotice]>();
    let isCovered = false;
    const copies = {
      onNotice: notices.add,
      onCoverNotice: covers.add,
      // Reads the flag when called, so it follows each later `cover`.
      coverHeld: () => isCovered,
      workspaceChanged: vi.fn(),
      open: vi.fn(async () => ({ ok: true, backupExcluded: null }) as const),
      probe: vi.fn(async () => ({ ok: true, held: true }) as const),
      close: vi.fn(async () => {}),
      stop: async () => {},
      ...changes,
    };
    const rig = await filesRig(copies);
    const told: FilesNotice[] = [];
    // Listens before the backend is ready, so a notice sent too early would be caught here.
    rig.shell.onNotice(notice => told.push(notice));
    return {
      ...{ ...rig, copies, told },
      ready: () => rig.backend.port.post({ type: 'kelvora-local/ready', port: 1 }),
      happens: notices.tell,
      // Sets the flag first and tells afterwards, the same order as for the lock.
      cover(state: WorkspaceCoverNotice['state']) {
        isCovered = state === 'covered';
        covers.tell({ kind: 'workspace-cover', state });
      },
      // Awaited one after another, so the answers stand in the order open, probe, close.
      asks: async () => [
        await rig.shell.ask('open-working-copy', COPY),
        await rig.shell.ask('probe-working-copy', COPY),
        await rig.shell.ask('close-working-copy', { copyId: COPY.copyId }),
      ],
    };
  }

  test('are opened and looked at while the workspace is, and closed at any time', async () => {
    const { asks, copies, lock, unlock, cover } = await documents();
    const done = [{ opened: true, backupExcluded: null }, { held: true }, { ok: true }];
    // While locked or covered, opening and probing are refused, but closing still succeeds.
    const kept = [code('NOT_READY'), code('NOT_READY'), { ok: true }];
    expect(await asks()).toMatchObject(done);
    lock();
    expect(await asks()).toMatchObject(kept);
    unlock();
    cover('covered');
    expect(await asks()).toMatchObject(kept);
    cover('uncovered');
    expect(await asks()).toMatchObject(done);
    // Lock and unlock are passed on to the working copies; covering and uncovering are not told to
    // them this way.
    expect(copies.workspaceChanged.mock.calls).toEqual([[false], [true]]);
    // Of four rounds, the two refused ones never reached `open`.
    expect(copies.open).toHaveBeenCalledTimes(2);
  });

  // A refusal by the working copies keeps its own code. A rejected promise, or an answer whose
  // `backupExcluded` is a number, becomes FAILED, so the backend gets an answer in each case.
  test.each([
    ['no program', async () => code('NO_PROGRAM') as never, 'NO_PROGRAM'],
    ['a fault', () => Promise.reject(new Error('gone')), 'FAILED'],
    ['an answer out of form', async () => ({ ok: true, backupExcluded: 1 }) as never, 'FAILED'],
  ])('cannot be opened for %s', async (_, open, word) => {
    const { asks } = await documents({ open });
    expect((await asks())[0]).toMatchObject(code(word));
  });

  test('are told about once the backend program is ready, beginning with a cover', async () => {
    const { ready, happens, cover, told, channel } = await documents();
    const saved = { kind: 'working-copy-saved', copyId: COPY.copyId } as const;
    // Before the backend is ready nothing is sent. The cover is a lasting state and is told once
    // it is ready; the saved notice of that time is not made up for.
    cover('covered');
    happens(saved);
    expect(told).toEqual([]);
    ready();
    // A second ready message must not tell the cover again.
    ready();
    cover('uncovered');
    happens(saved);
    // An id that is not in the form of a copy id is dropped instead of being passed to the
    // backend.
    happens({ ...saved, copyId: '../..' });
    const covers = ['covered', 'uncovered'].map(state => ({ kind: 'workspace-cover', state }));
    expect(told).toEqual([...covers, saved]);
    await channel.stop();
    happens(saved);
    // Still the same three notices, covered, uncovered and saved: a stopped channel passes on no
    // more.
    expect(told).toHaveLength(3);
  });

  // The rig has null for its working copies. Opening is refused, while closing succeeds because
  // there is nothing left open.
  test('are refused where this computer opens none', async () => {
    const { shell } = await filesRig();
    expect(await shell.ask('open-working-copy', COPY)).toMatchObject(code('NOT_READY'));
    expect(await shell.ask('close-working-copy', { copyId: COPY.copyId })).toMatchObject({
      ok: true,
    });
  });
});
