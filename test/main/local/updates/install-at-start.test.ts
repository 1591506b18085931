/*
 * Tests the installation of a waiting update at the next start, before the rest of the program
 * runs. Each test writes the state that an earlier run would have left, calls the start and reads
 * its answer: true when the installer has taken over, false when the start goes on. The clock
 * stands still and timers fire at once, so limits can be tested to the millisecond. A second
 * entry, tested near the end, decides whether a start must give way to an installer that is still
 * running.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, copyFileSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import {
  type AcceptedManifest,
  writeUpdateState,
} from '../../../../src/main/local/updates/checking/update-state.ts';
import {
  type InstallAtStartOptions,
  installPendingAtStart,
  makeWayForInstaller,
} from '../../../../src/main/local/updates/installing/install-at-start.ts';
import {
  freshServiceState,
  type PendingUpdate,
  readServiceState,
  type ServiceState,
  withState,
  writeServiceState,
} from '../../../../src/main/local/updates/service/service-state.ts';
import { LocalUpdateError } from '../../../../src/main/local/updates/update-error.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { waitingInstaller } from './waiting-installer.ts';

type Scene = Awaited<ReturnType<typeof nextStart>>;

/** An earlier run left 1.1.0 behind, downloaded and checked. */
async function nextStart() {
  const computer = await waitingInstaller();
  const { folder, installed, file, log } = computer;
  const now = computer.clock.now();
  // Valid for one more millisecond, the shortest time that still counts. The check-expired case
  // sets the end to exactly now and is refused.
  const pending = { version: '1.1.0', file, validUntilMs: now + 1, readyAtMs: 0, notes: null };
  let shown = 0;
  const waits: number[] = [];
  const options: InstallAtStartOptions = {
    ...computer,
    channel: 'stable',
    hidden: false,
    busy: () => [],
    showInstalling: () => {
      shown += 1;
    },
    clock: {
      ...systemClock,
      now: () => now,
      // Records how long the code wanted to wait but fires without that delay, so a test can check
      // the wait and does not have to sit through it.
      after(ms, run) {
        waits.push(ms);
        return systemClock.after(0, run);
      },
    },
    log: line => log.push(line),
  };
  return {
    ...computer,
    waits,
    cardsShown: () => shown,
    state: () => readServiceState(folder),
    // Stores a waiting update for the installed version. The second argument alters the update,
    // the first any other field of the state. A test that does not call this starts without a
    // stored state.
    remember: (change: Partial<ServiceState> = {}, waiting: Partial<PendingUpdate> = {}) =>
      writeServiceState(
        folder,
        withState(freshServiceState(installed.text, 0), {
          pending: { ...pending, ...waiting },
          ...change,
        }),
      ),
    start: (change: Partial<InstallAtStartOptions> = {}) =>
      installPendingAtStart({ ...options, ...change }),
    makeWay: () => makeWayForInstaller(options),
  };
}

it.each([
  { hidden: false, args: '--updated --force-run', told: [], cards: 1, where: '' },
  {
    hidden: true,
    args: 'at-start-hidden',
    told: ['installing-restart'],
    cards: 0,
    where: ', beside the clock',
  },
])('installs before anything else starts, hidden: $hidden', async expected => {
  const scene = await nextStart();
  // One attempt is already behind, so this is the second and last one. With a count of 2 the start
  // is refused, as a case below shows.
  await scene.remember({ attempts: { version: '1.1.0', count: 1, lastAtMs: 0 } });
  // The channel that the program follows still offers the version.
  await writeUpdateState(scene.folder, { channels: { test: WITHDRAWS_UPDATE } });
  let counted: number | undefined;
  const startInstaller: InstallAtStartOptions['startInstaller'] = async (...asked) => {
    // Reads the stored state at the moment of the start. A count of 2 here proves that the attempt
    // is written first, so an installer that brings everything down has still been counted.
    counted = (await scene.state())?.attempts?.count;
    await scene.startInstaller(...asked);
  };
  expect(await scene.start({ hidden: expected.hidden, startInstaller })).toBe(true);
  await expect.poll(scene.starts).toBe(`${expected.args};`);
  expect(counted).toBe(2);
  expect(scene.log).toEqual([`update: at the start installing (attempt 2${expected.where})`]);
  expect([scene.told, scene.cardsShown()]).toEqual([expected.told, expected.cards]);
  // The wait is the same with a card and with a notice, so either can be read before the program
  // makes room.
  expect(scene.waits).toEqual([1200]);
});

/** What the app stores after an update check that has withdrawn version 1.1.0. */
const WITHDRAWS_UPDATE: AcceptedManifest = {
  manifestIssuedAtMs: 0,
  manifestDigest: 'a'.repeat(64),
  manifestSequence: 1,
  timestampIssuedAtMs: null,
  timestampDigest: null,
  keySetDigest: 'b'.repeat(64),
  withdrawn: [{ version: '1.1.0', reason: 'FAULT' }],
  acceptedAtMs: 0,
};

interface Refused {
  readonly detail: string;
  /**
   * Runs after the usual state was written, so it can replace that state or spoil the file.
   */
  readonly prepare: (scene: Scene) => unknown;
  readonly options?: Partial<InstallAtStartOptions>;
  /**
   * Stands for the file and the remembered update together. The test expects both to stay or both
   * to go.
   */
  readonly keeps: boolean;
  readonly told?: string;
}

it.each<Refused>([
  {
    detail: 'INSTALL_NOT_NOW (not-newer)',
    prepare: ({ remember }) => remember({}, { version: '1.0.0' }),
    keeps: false,
  },
  {
    detail: 'INSTALL_NOT_NOW (withdrawn)',
    // This update would not be installed now anyway, because the last check for updates is too old.
    // It must be forgotten nevertheless, because the app could install it when it quits.
    prepare: async ({ folder, remember }) => {
      await remember({}, { validUntilMs: 0 });
      await writeUpdateState(folder, { channels: { stable: WITHDRAWS_UPDATE } });
    },
    keeps: false,
  },
  {
    detail: 'INSTALL_NOT_NOW (no-file)',
    prepare: ({ path }) => rmSync(path),
    keeps: false,
  },
  {
    detail: 'INSTALL_NOT_NOW (too-many-attempts)',
    // Two attempts are the limit. The file stays, because the person can still ask for a restart,
    // which does not look at the count.
    prepare: ({ remember }) => remember({ attempts: { version: '1.1.0', count: 2, lastAtMs: 0 } }),
    keeps: true,
    told: 'install-failed',
  },
  {
    detail: 'INSTALL_NOT_NOW (check-expired)',
    prepare: ({ remember, clock }) => remember({}, { validUntilMs: clock.now() }),
    keeps: true,
  },
  {
    detail: 'INSTALL_NOT_NOW (document-open-elsewhere)',
    prepare: () => {},
    options: {
      // A failure to find out is treated like an open document: the update waits, and the error
      // does not stop the start.
      busy: () => {
        throw new Error('The folder cannot be read.');
      },
    },
    keeps: true,
  },
  {
    detail: 'FILE_SIZE_MISMATCH (file-check)',
    // Five bytes instead of the full file, so the size alone settles it and the refusal names the
    // size and not the digest.
    prepare: ({ path }) => writeFileSync(path, 'other'),
    keeps: false,
  },
  {
    detail: 'SIGNATURE_NOT_VALID (signature-check)',
    prepare: () => {},
    options: {
      // This error says that the signature was looked at and is bad, so the file is dropped. The
      // plain error in the next case says nothing about the file, which therefore stays.
      checkSignature: () =>
        Promise.reject(new LocalUpdateError('LOCAL_UPDATE_SIGNATURE_NOT_VALID')),
    },
    keeps: false,
    told: 'download-by-hand',
  },
  {
    detail: 'SIGNATURE_UNCHECKABLE (signature-check)',
    prepare: () => {},
    options: { checkSignature: () => Promise.reject(new Error('No PowerShell here.')) },
    keeps: true,
    told: 'download-by-hand',
  },
])('goes on with the start: $detail', async ({ detail, prepare, options, keeps, told }) => {
  const scene = await nextStart();
  await scene.remember();
  await prepare(scene);
  expect(await scene.start(options)).toBe(false);
  expect(scene.log).toEqual([`update: at the start LOCAL_UPDATE_${detail}`]);
  expect(scene.told).toEqual(told === undefined ? [] : [told]);
  expect([scene.isThere(), scene.starts()]).toEqual([keeps, '']);
  const state = await scene.state();
  expect(state?.pending !== null).toBe(keeps);
  // A bad signature puts the digest on the refused list, so the same file is not taken again. The
  // prefix leaves out SIGNATURE_UNCHECKABLE, which must not condemn a file.
  expect(state?.refused).toEqual(detail.startsWith('SIGNATURE_NOT') ? [scene.file.sha512] : []);
});

it('tells once of a version that could not be installed', async () => {
  const scene = await nextStart();
  await scene.remember({ attempts: { version: '1.1.0', count: 2, lastAtMs: 0 } });
  // The refusal comes back at each start, but the notice must not, so that it was given has to be
  // remembered between starts.
  for (const _ of [1, 2, 3]) await scene.start();
  expect(scene.told).toEqual(['install-failed']);
});

it('goes on with the start where the installer cannot run, and keeps its file', async () => {
  const scene = await nextStart();
  await scene.remember();
  // The attempt is counted before the start is tried, so the count stays at 1 although nothing
  // ran.
  chmodSync(scene.path, 0o600);
  expect(await scene.start()).toBe(false);
  expect(scene.log).toEqual([
    'update: at the start the installer could not be started (attempt 1)',
  ]);
  expect(scene.isThere()).toBe(true);
  expect(await scene.state()).toMatchObject({
    pending: { version: '1.1.0' },
    attempts: { count: 1 },
  });
});

it('runs no file that changes after it was checked', async () => {
  const scene = await nextStart();
  await scene.remember();
  // The card is shown after the checks and before the start, which makes it the place to swap the
  // file for zeros of the same size.
  const showInstalling = () => writeFileSync(scene.path, Buffer.alloc(scene.file.size));
  expect(await scene.start({ showInstalling })).toBe(false);
  expect(scene.log).toEqual([
    'update: at the start the installer could not be started (attempt 1)',
  ]);
});

it.each([
  { version: '1.1.0', minutes: 9, ends: true, told: ['installing-at-quit'] },
  { version: '1.1.0', minutes: 10, ends: false, told: [] },
  // The clock was set back since, and it may hang.
  { version: '1.1.0', minutes: -60, ends: false, told: [] },
  // That one is over; the file of the next update is only held, as by a virus scanner.
  { version: '1.0.9', minutes: 9, ends: false, told: [] },
])('makes way for the installer of $version after $minutes minutes: $ends', async expected => {
  const scene = await nextStart();
  // Nine minutes give a time 540,000 ms ago, still inside the limit, and ten minutes are already
  // outside. Minus 60 gives a time one hour ahead, which must not pass for a recent attempt.
  const lastAtMs = scene.clock.now() - expected.minutes * 60_000;
  await scene.remember({ attempts: { version: expected.version, count: 1, lastAtMs } });
  // A real program runs from the path of the installer, so the file is in use as it would be
  // during an installation.
  copyFileSync('/bin/sleep', scene.path);
  const installer = spawn(scene.path, ['60']);
  onTestFinished(() => void installer.kill());
  // Without this wait the check could come before the process exists and find the file free.
  await once(installer, 'spawn');
  expect(await scene.makeWay()).toBe(expected.ends);
  // The card and the notice go together: one of each when the start gives way, none when it goes
  // on.
  expect([scene.told, scene.cardsShown()]).toEqual([expected.told, expected.told.length]);
});

it('makes no attempt that it cannot count', async () => {
  const scene = await nextStart();
  await scene.remember();
  const stateFile = join(scene.folder, 'update-service.json');
  // Spoils the state file after it was read and before the attempt is counted. A folder with
  // something in it cannot be replaced by a file, so the write fails and the installer must not
  // start.
  const checkSignature = async () => {
    rmSync(stateFile);
    mkdirSync(join(stateFile, 'in the way'), { recursive: true });
  };
  expect(await scene.start({ checkSignature })).toBe(false);
  expect(scene.log).toEqual([
    'update: at the start LOCAL_UPDATE_INSTALL_NOT_NOW (state-not-written)',
  ]);
  expect(scene.starts()).toBe('');
});

it('leaves alone what another version remembered', async () => {
  const scene = await nextStart();
  // With no stored state at all, the start simply goes on.
  expect(await scene.start()).toBe(false);
  const state = freshServiceState('0.9.0', 0);
  await writeServiceState(scene.folder, state);
  // The start is awaited first in the list, so the log and the file are read after it. A state of
  // 0.9.0 is passed over without a log line, and the file is not deleted.
  expect([await scene.start(), scene.log, scene.isThere()]).toEqual([false, [], true]);
});
