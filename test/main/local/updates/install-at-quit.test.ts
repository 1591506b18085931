/*
 * Tests what happens to a downloaded update when the program quits or is asked to restart for it.
 * A running service is built around one mutable scene: the callbacks given to the code under test
 * read its fields when they are called, so a test can change the stop result, the busy reasons or
 * the accepted check after the set-up. A quit first marks that it is starting and then runs the
 * step before the quit. The results are read from the log, the notices, the stored state, the
 * counted relaunches and the record of installer starts.
 */
import { chmodSync, writeFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import type { StopResult } from '../../../../src/main/local/quit/local-lifecycle.ts';
import type { AcceptedCheck } from '../../../../src/main/local/updates/checking/update-check.ts';
import type { UpdateOffer } from '../../../../src/main/local/updates/checking/update-decision.ts';
import { createInstallAtQuit } from '../../../../src/main/local/updates/installing/install-at-quit.ts';
import type { BusyReason } from '../../../../src/main/local/updates/installing/install-gate.ts';
import {
  type KeptState,
  keptState,
  readServiceState,
} from '../../../../src/main/local/updates/service/service-state.ts';
import { waitingUpdate } from '../../../../src/main/local/updates/service/waiting-update.ts';
import type { UpdateFile } from '../../../../src/main/local/updates/signed/update-manifest.ts';
import { parseVersion } from '../../../../src/main/local/updates/signed/version.ts';
import { LocalUpdateError } from '../../../../src/main/local/updates/update-error.ts';
import { settled } from '../../../support/manual-clock.ts';
import { waitingInstaller } from './waiting-installer.ts';

const HOUR = 3_600_000;
const CLEAN: StopResult = { reason: 'quit', ended: 'clean' };

type Scene = Awaited<ReturnType<typeof runningService>>;
type Change = (scene: Scene) => Partial<Scene>;

/** A run in which 1.1.0 was offered, downloaded and checked. */
async function runningService() {
  const computer = await waitingInstaller();
  const { clock, log, folder, installed, path, file, told } = computer;
  // The kept state, the waiting update and the installer at quit all get this same folder,
  // version, clock and log, so they act on one stored state.
  const ground = { folder, installed, clock, log: (line: string) => void log.push(line) };
  const kept = keptState(ground);
  await kept.open();
  const offer = (offered: UpdateFile): UpdateOffer => ({
    outcome: 'offer',
    file: offered,
    release: {
      version: parseVersion('1.1.0', 'version'),
      minimumVersion: null,
      notes: null,
      files: [offered],
      releasedAt: 0,
    },
    ...NOTHING_ELSE,
  });
  // Later changes have to be made on this very object, because the closures below hold on to it. A
  // copy would leave them with the old values.
  const scene = {
    ...computer,
    stop: CLEAN as StopResult | null,
    busy: [] as BusyReason[],
    staysOpen: false,
    accepted: { validUntil: clock.now() + HOUR, decision: offer(file) } as AcceptedCheck,
    offer,
    relaunches: 0,
    /** Runs as an attempt is being written. */
    whileCounting: () => {},
    ending: new AbortController(),
  };
  const watched: KeptState = {
    ...kept,
    // Runs the hook before an attempt is written, which is after the checks and before the
    // installer starts. Clearing the attempts passes null and does not run it, so taking an
    // attempt back cannot set it off again.
    change(change) {
      if (change.attempts) scene.whileCounting();
      return kept.change(change);
    },
  };
  // The accepted check is asked for anew each time, so a test can let it expire or withdraw the
  // offer after the file was kept.
  const waiting = waitingUpdate({ ...ground, kept: watched, newest: () => scene.accepted });
  await waiting.keep(path, offer(file), clock.now() + HOUR);
  const install = createInstallAtQuit({
    ...ground,
    waiting,
    notices: { tell: computer.tell, tellOnce: async kind => void told.push(kind) },
    // The time in which a notice can be read passes at once.
    clock: {
      ...clock,
      // The callback still runs after the current code and not inside the call, as with a real
      // timer. The returned cancel does nothing.
      after(_, run) {
        queueMicrotask(run);
        return () => {};
      },
    },
    // Goes through the scene instead of passing the function itself, so that a check replaced
    // later by a test is the one that runs.
    checkSignature: at => scene.checkSignature(at),
    busy: () => scene.busy,
    // False means that the person kept the program open, for example by cancelling the quit.
    quit: async () => !scene.staysOpen,
    startInstaller: computer.startInstaller,
    relaunch: () => {
      scene.relaunches += 1;
    },
  });
  // Adds the methods to the scene itself and returns it, so an assignment in a test reaches the
  // closures above.
  return Object.assign(scene, {
    ...install,
    state: () => readServiceState(folder),
    async quit() {
      install.markQuitStarting();
      // Without a stop result this gives null instead of a promise, which is the case that is
      // refused as stop-unknown.
      const stopping = () => scene.stop && Promise.resolve(scene.stop);
      const binding = { stopping, endSession: async () => CLEAN };
      await install.beforeQuit(binding, scene.ending.signal);
    },
  });
}

/**
 * The part of a decision that is the same for an offer and for none. It is declared below its
 * users, which is fine because they read it when a test runs, after the whole module has loaded.
 */
const NOTHING_ELSE = {
  installedWithdrawn: null,
  recordReset: false,
  record: {
    manifestIssuedAtMs: 0,
    manifestDigest: '',
    manifestSequence: 1,
    timestampIssuedAtMs: null,
    timestampDigest: null,
    keySetDigest: '',
    withdrawn: [],
    acceptedAtMs: 0,
  },
};

it('installs silently at the quit of the person, and counts the attempt before', async () => {
  const scene = await runningService();
  await scene.quit();
  // The start is polled because the installer is a process of its own, and its record can appear
  // after the quit step has returned.
  await expect.poll(scene.starts).toBe('--updated /S;');
  expect(scene.log).toEqual(['update: at the quit started (at-quit)']);
  expect([scene.told, scene.relaunches]).toEqual([['installing-at-quit'], 0]);
  expect(await scene.state()).toMatchObject({ attempts: { version: '1.1.0', count: 1 } });
});

// A refusal that is about the moment keeps the file for a later quit. One that is about the file
// or the offer drops it. A signature that could not be looked at counts as the first kind,
// although the person is told.
it.each<[refusal: string, Change, after: { keeps: boolean; told?: string }]>([
  ['INSTALL_NOT_NOW (stop-unknown)', () => ({ stop: null }), { keeps: true }],
  [
    'INSTALL_NOT_NOW (not-the-persons-quit)',
    () => ({ stop: { reason: 'shutdown', ended: 'clean' } }),
    { keeps: true },
  ],
  [
    'INSTALL_NOT_NOW (engine-not-closed-cleanly)',
    () => ({ stop: { reason: 'quit', ended: 'deadline' } }),
    { keeps: true },
  ],
  [
    'INSTALL_NOT_NOW (check-expired)',
    ({ accepted, clock }) => ({ accepted: { ...accepted, validUntil: clock.now() } }),
    { keeps: true },
  ],
  [
    'INSTALL_NOT_NOW (no-longer-offered)',
    ({ accepted }) => ({
      accepted: { ...accepted, decision: { outcome: 'none', ...NOTHING_ELSE } },
    }),
    { keeps: false },
  ],
  [
    'INSTALL_NOT_NOW (offer-changed)',
    ({ accepted, offer, file }) => {
      // Other certificates for otherwise the same file make it another offer, so what was
      // downloaded under the old one is dropped.
      const signer = { thumbprints: ['A', 'B', 'C'].map(one => one.repeat(40)) };
      return { accepted: { ...accepted, decision: offer({ ...file, signer }) } };
    },
    { keeps: false },
  ],
  [
    'FILE_DIGEST_MISMATCH (file-check)',
    ({ path, file }) => {
      // Zeros of the same length pass a comparison of sizes, so the digest has to find the change.
      writeFileSync(path, Buffer.alloc(file.size));
      return {};
    },
    { keeps: false },
  ],
  [
    'SIGNER_SUBJECT (signature-check)',
    () => ({
      checkSignature: () => Promise.reject(new LocalUpdateError('LOCAL_UPDATE_SIGNER_SUBJECT')),
    }),
    { keeps: false, told: 'download-by-hand' },
  ],
  [
    'SIGNATURE_UNCHECKABLE (signature-check)',
    () => ({ checkSignature: () => Promise.reject(new Error('The probe is broken.')) }),
    { keeps: true, told: 'download-by-hand' },
  ],
])('runs nothing at a quit where %s', async (refusal, change, { keeps, told }) => {
  const scene = await runningService();
  // The change is applied after the file was kept, as if the world had moved on between the
  // download and the quit.
  Object.assign(scene, change(scene));
  await scene.quit();
  expect(scene.log).toEqual([`update: at the quit refused LOCAL_UPDATE_${refusal}`]);
  expect(scene.told).toEqual(told === undefined ? [] : [told]);
  expect(scene.isThere()).toBe(keeps);
  const state = await scene.state();
  expect(state?.pending?.version).toBe(keeps ? '1.1.0' : undefined);
  // Only a signature that was looked at and refused condemns the file for good.
  expect(state?.refused).toEqual(refusal.startsWith('SIGNER') ? [scene.file.sha512] : []);
  // No attempt is counted for a refusal. Otherwise a few quits at a bad moment would use up the
  // attempts that the update has.
  expect([state?.attempts, scene.starts(), scene.relaunches]).toEqual([null, '', 0]);
});

it('takes certificates in another order for the same file', async () => {
  const scene = await runningService();
  const signer = { thumbprints: [...(scene.file.signer?.thumbprints ?? [])].reverse() };
  // The same certificates are offered in reverse, so the comparison must not depend on their
  // order. Compare the offer-changed case above, where the certificates differ.
  scene.accepted = { ...scene.accepted, decision: scene.offer({ ...scene.file, signer }) };
  await scene.quit();
  expect(scene.log).toEqual(['update: at the quit started (at-quit)']);
});

it('does nothing more once the system may end the program', async () => {
  const scene = await runningService();
  // The check itself succeeds, but the end of the program is signalled while it runs. The signal
  // has to be looked at again afterwards.
  scene.checkSignature = async () => {
    scene.ending.abort();
  };
  // With a restart asked for, the count of relaunches shows that this wish is dropped too.
  scene.restartNow();
  await scene.quit();
  expect(scene.log).toEqual([
    'update: at the quit quit-went-on LOCAL_UPDATE_INSTALL_NOT_NOW (quit-went-on)',
  ]);
  expect([scene.told, scene.relaunches, scene.isThere()]).toEqual([[], 0, true]);
  expect((await scene.state())?.attempts).toBeNull();
});

it('starts nothing, and takes the attempt back, where the end comes as that is written', async () => {
  const scene = await runningService();
  // The signal comes just before the write, so the attempt is still stored and then has to be
  // cleared. Left in place, it would count against an installer that never ran.
  scene.whileCounting = () => scene.ending.abort();
  await scene.quit();
  expect(scene.log).toEqual(['update: at the quit quit-went-on (at-quit)']);
  expect((await scene.state())?.attempts).toBeNull();
  expect([scene.starts(), scene.told]).toEqual(['', []]);
});

it('starts no file that changes after it was checked', async () => {
  const scene = await runningService();
  // The file was already found good when this runs. The new content has the same size, so the
  // start has to notice more than a changed length.
  scene.whileCounting = () => writeFileSync(scene.path, Buffer.alloc(scene.file.size));
  await scene.quit();
  expect(scene.log).toEqual(['update: at the quit not-started (at-quit)']);
  expect([scene.starts(), scene.told]).toEqual(['', []]);
});

it('restarts for the update when asked, also covered and after failed attempts', async () => {
  const scene = await runningService();
  // Two quits start the installer twice and use up both attempts, which leaves two log lines. That
  // is why the later expectations cut the log at 2 and then at 3.
  for (const _ of [1, 2]) await scene.quit();
  scene.busy = ['locked'];
  await scene.quit();
  expect(scene.log.slice(2)).toEqual(['update: not installed at this quit (locked)']);
  scene.busy = [];
  await scene.quit();
  expect(scene.log.slice(3)).toEqual(['update: not installed at this quit (too-many-attempts)']);

  scene.busy = ['locked'];
  expect(scene.restartNow()).toBe(true);
  await scene.quit();
  // The record still holds the two silent starts from before, so this looks for the new one among
  // them.
  await expect.poll(scene.starts).toContain('--updated --force-run;');
  expect(scene.log.at(-1)).toBe('update: at the quit started (restart)');
  expect([scene.told.at(-1), scene.relaunches]).toEqual(['installing-restart', 0]);
});

it.each<[why: string, Change]>([
  ['busy', () => ({ busy: ['document-open-elsewhere'] })],
  ['refused', () => ({ stop: { reason: 'quit', ended: 'rejected' } })],
  [
    'not-started',
    ({ path }) => {
      // Without the right to execute, the file passes its checks but the system refuses to start
      // it.
      chmodSync(path, 0o600);
      return {};
    },
  ],
])('brings this version back after a restart that ended %s', async (why, change) => {
  const scene = await runningService();
  expect(scene.restartNow()).toBe(true);
  // The trouble has to come after the restart was granted. A document that is open beforehand
  // would make restartNow answer false, and there would be nothing to bring back.
  Object.assign(scene, change(scene));
  await scene.quit();
  expect(scene.log.at(-1)).toBe(`update: the restart brings this version back (${why})`);
  expect([scene.relaunches, scene.isThere(), scene.told]).toEqual([1, true, []]);
});

it('forgets the restart when the person stays, and asks for none while a document is open', async () => {
  const scene = await runningService();
  scene.busy = ['document-open-elsewhere'];
  expect([scene.restartNow(), scene.told]).toEqual([false, ['not-now']]);
  scene.busy = [];
  scene.staysOpen = true;
  expect(scene.restartNow()).toBe(true);
  // Lets the answer that the program stays open arrive, and with it the end of the wish to
  // restart. The next quit is then logged as at-quit and not as restart.
  await settled();
  await scene.quit();
  expect(scene.log).toEqual(['update: at the quit started (at-quit)']);
});

it('looks at the file once for quits that follow each other closely', async () => {
  const scene = await runningService();
  scene.markQuitStarting();
  // One millisecond short of a minute after the first look, the quit still uses its result. The
  // next step reaches 60,000 ms, and the file is looked at again.
  await scene.clock.advance(59_999);
  await scene.quit();
  expect(scene.signatures).toHaveLength(1);
  await scene.clock.advance(1);
  scene.markQuitStarting();
  expect(scene.signatures).toHaveLength(2);
});
