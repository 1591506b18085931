/*
 * Drives the update service through several runs on one simulated computer. The feed, folder,
 * manual clock and list of notices belong to the computer, and each call of run builds a new
 * service on them, so saved state and downloads pass from run to run as they do over a restart. A
 * test publishes an edition, lets a service check it, and then looks at the notices, the folder,
 * the state and the requests.
 */
import { createHash } from 'node:crypto';
import { readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import type { Edition } from '../../../../development/updates/signing.ts';
import { readLocalUpdateBuild } from '../../../../src/main/local/updates/feed/update-build.ts';
import { readServiceState } from '../../../../src/main/local/updates/service/service-state.ts';
import {
  createLocalUpdateService,
  type UpdateServiceOptions,
} from '../../../../src/main/local/updates/service/update-service.ts';
import type { UpdateFile } from '../../../../src/main/local/updates/signed/update-manifest.ts';
import { parseVersion } from '../../../../src/main/local/updates/signed/version.ts';
import type { UpdateNotice } from '../../../../src/main/local/updates/telling/update-notice.ts';
import { LocalUpdateError } from '../../../../src/main/local/updates/update-error.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { followedFeed } from './followed-feed.ts';
import { INSTALLER_FILE } from './following-computer.ts';

const DAY = 86_400_000;
const NOTES = { he: 'חיפוש מהיר.', en: 'Search is quicker.', ar: 'بحث أسرع.' };

/** A computer on which one version after another runs. */
async function computer() {
  const { feed, folder, publish: sign, edition } = await followedFeed();
  const clock = manualClock(Date.UTC(2026, 0, 10));
  const build = readLocalUpdateBuild(feed.values);
  if (!build.on) return expect.unreachable();
  const told: UpdateNotice[] = [];
  const log: string[] = [];
  let sequence = 5;

  // Copies the first release of the feed's current edition, so a test names just the version and
  // the file that matter to it.
  const release = (version: string, file = INSTALLER_FILE) => {
    const [one] = edition().releases;
    return { ...(one ?? expect.unreachable()), version, notes: NOTES, files: [file] };
  };
  return {
    feed,
    clock,
    log,
    release,
    state: () => readServiceState(folder),
    // A downloads folder that does not exist yet counts as empty.
    downloads: () => readdir(join(folder, 'downloads')).catch(() => []),
    damage: () => writeFile(join(folder, 'downloads', 'kelvora-1.1.0.exe'), 'changed'),
    /** What the person was told since the last question. */
    told: () => told.splice(0).map(({ kind, version }) => [kind, version].join(' ').trimEnd()),
    // Counts over all runs, because they share one feed.
    downloaded: () => feed.requests.filter(one => one.includes('files/')),
    publish(change: Partial<Edition> = {}) {
      sequence += 1;
      // No two at one moment.
      const issuedAt = clock.now() + sequence * 1000;
      // The change comes last, so a test can override the releases or the time. The sequence
      // starts at 5 and rises before use, so the first edition has 6 and is issued 6 seconds ahead
      // of the clock, the next one 7.
      sign({ releases: [release('1.1.0')], sequence, issuedAt, ...change });
    },
    /** Puts another installer into the feed. */
    offer(version: string, path = `files/kelvora-${version}.exe`): UpdateFile {
      // The version text is repeated to fill the buffer, so installers of different versions
      // differ in content and digest at the same size.
      const bytes = Buffer.alloc(200_000, version);
      const sha512 = createHash('sha512').update(bytes).digest('base64');
      feed.put([[path, bytes]]);
      return { ...INSTALLER_FILE, path, size: bytes.length, sha512 };
    },
    async run(version = '1.0.0', change: Partial<UpdateServiceOptions> = {}) {
      const service = createLocalUpdateService({
        build,
        installed: parseVersion(version, 'installed'),
        target: INSTALLER_FILE,
        folder,
        fetchImpl: feed.fetch,
        installing: { checkSignature: async () => {} },
        // push returns the new length, which is at least 1, so each notice counts as shown.
        tell: async notice => told.push(notice) > 0,
        // It checks when it is asked to.
        clock: { ...clock, after: () => () => {} },
        random: () => Number.NaN,
        log: line => void log.push(line),
        ...change,
      });
      await service.start();
      return {
        ...service,
        // checkNow can return while a file is still being fetched. Waiting for the download as
        // well lets a test look at the folder and the notices right away.
        async check() {
          const result = await service.checkNow();
          await service.downloadSettled();
          return result.kind === 'checked' ? result.accepted.decision.outcome : result.code;
        },
      };
    },
  };
}

// The first check comes 210,000 ms after the start, which is three and a half minutes; one
// millisecond earlier nothing has been asked.
it('checks some minutes after the start and every six hours, but not while a quit is under way', async () => {
  const { run, clock } = await computer();
  const asked: (() => void)[] = [];
  // Each request hangs until the test rejects it through asked, so a check stays open as long as
  // needed.
  const fetchImpl = () =>
    new Promise<never>((_, reject) => asked.push(() => reject(new Error('The feed is away.'))));
  // Brings back the real timers of the manual clock, which run otherwise switches off.
  const { stop, resume, checkNow } = await run('1.0.0', { fetchImpl, clock });
  await clock.advance(209_999);
  expect(asked).toHaveLength(0);
  await clock.advance(1);
  await expect.poll(() => asked).toHaveLength(1);
  // Whoever asks meanwhile hears the answer of the same check.
  const joined = Promise.all([checkNow(), checkNow()]);
  asked[0]?.();
  const [one, other] = await joined;
  expect([other, asked.length]).toEqual([one, 1]);
  await clock.advance(21_600_000);
  await expect.poll(() => asked).toHaveLength(2);

  // The second request is still unanswered at this point. A whole day brings no third one, and
  // after resume the wait of 210,000 ms begins afresh.
  stop();
  await clock.advance(DAY);
  expect(asked).toHaveLength(2);
  resume();
  await clock.advance(210_000);
  await expect.poll(() => asked).toHaveLength(3);
});

it('gets an update ready once, tells of it, and reminds of it every week', async () => {
  const { run, publish, told, state, clock, downloaded } = await computer();
  publish();
  const first = await run();
  expect(await first.check()).toBe('offer');
  expect([first.waiting.readyToInstall(), told()]).toEqual([true, ['ready 1.1.0']]);
  await first.check();
  first.stop();

  const second = await run();
  // The check of the last run still holds.
  expect(second.waiting.readyToInstall()).toBe(true);
  // After three days without a check the installer may no longer be started, though it still lies
  // there; a new check renews that right without a second notice.
  await clock.advance(3 * DAY);
  expect(second.waiting.readyToInstall()).toBe(false);
  publish();
  await second.check();
  expect([second.waiting.readyToInstall(), told()]).toEqual([true, []]);
  expect((await state())?.pending?.validUntilMs).toBeGreaterThan(clock.now() + 2 * DAY);

  // Counted from the first notice, the checks fall on days 7, 13 and 14. Day 7 brings a reminder,
  // day 13 comes too soon after it, and day 14 brings the next.
  for (const [days, reminder] of [
    [4, ['reminder 1.1.0']],
    [6, []],
    [1, ['reminder 1.1.0']],
  ] as const) {
    await clock.advance(days * DAY);
    publish();
    await second.check();
    expect(told()).toEqual(reminder);
  }
  // After two counted attempts the reminders end, even though another week has gone by.
  for (const _ of [1, 2]) await second.waiting.countAttempt('1.1.0');
  await clock.advance(7 * DAY);
  publish();
  await second.check();
  expect([told(), downloaded()]).toEqual([[], ['GET files/kelvora-1.1.0.exe']]);
});

it('forgets an update that is offered no more', async () => {
  const { run, publish, state, downloads } = await computer();
  publish();
  const { check, waiting } = await run();
  await check();
  // Gives the state a counted attempt, so that the end of the test can show it being cleared.
  await waiting.countAttempt('1.1.0');
  publish({ releases: [] });
  expect(await check()).toBe('none');
  expect([waiting.pending(), await downloads()]).toEqual([null, []]);
  expect(await state()).toMatchObject({ pending: null, attempts: null });
});

it('leaves a file that is offered no more for the one offered now, however far it came', async () => {
  const { run, publish, release, offer, feed, told, downloads } = await computer();
  publish();
  feed.misbehave({ route: 'file', do: 'fall-silent', after: 1000 });
  const { checkNow, check, waiting } = await run();
  // checkNow and not check: the feed has fallen silent and the service's timers are off, so
  // waiting for this download would not end.
  await checkNow();
  await expect.poll(downloads).toEqual(['kelvora-1.1.0.exe.partial']);
  publish({ releases: [release('1.2.0', offer('1.2.0'))] });
  await check();
  expect([waiting.pending()?.version, told()]).toEqual(['1.2.0', ['ready 1.2.0']]);
  expect(await downloads()).toEqual(['kelvora-1.2.0.exe']);
});

it('asks the newest check before a file waits', async () => {
  const { run, publish, told, state } = await computer();
  publish();
  const { checkNow, check, waiting } = await run('1.0.0', {
    installing: {
      // While the signature is looked at, the release is taken back.
      async checkSignature() {
        publish({ withdrawn: [{ version: '1.1.0', reason: 'FAULT' }] });
        // Runs a newer check inside the signature check of the older one. Waiting for the download
        // here would make it wait for itself.
        await checkNow();
      },
    },
  });
  await check();
  expect([waiting.pending(), told(), (await state())?.pending]).toEqual([null, [], null]);
});

// A wrong signer is final: the file is deleted and its digest goes on the refused list, so the
// second check does not look again. A signature that cannot be checked keeps the file, and the
// second check looks at it once more without fetching it. Either way the person is told once.
it.each([
  { code: 'LOCAL_UPDATE_SIGNER_SUBJECT', keeps: false },
  { code: 'LOCAL_UPDATE_SIGNATURE_UNCHECKABLE', keeps: true },
] as const)('fetches a file only once whose signature says $code', async ({ code, keeps }) => {
  const { run, publish, told, state, downloads, downloaded } = await computer();
  publish();
  let looks = 0;
  const checkSignature = async () => {
    looks += 1;
    throw new LocalUpdateError(code);
  };
  const { check, waiting } = await run('1.0.0', { installing: { checkSignature } });
  for (const _ of [1, 2]) await check();
  expect([waiting.pending(), told()]).toEqual([null, ['download-by-hand']]);
  expect([looks, downloaded().length]).toEqual([keeps ? 2 : 1, 1]);
  expect(await downloads()).toEqual(keeps ? ['kelvora-1.1.0.exe'] : []);
  expect((await state())?.refused).toEqual(keeps ? [] : [INSTALLER_FILE.sha512]);
});

// One GiB of free space counts as too little here.
it.each([
  ['the person pays for it', 'metered', { mayDownload: async () => false }],
  ['it would fill the disk', 'room', { freeBytes: async () => 1024 ** 3 }],
])('waits with the download while %s', async (_, reason, waits) => {
  const { run, publish, log, downloaded } = await computer();
  publish();
  const installing = { checkSignature: async () => {}, ...waits };
  const { check } = await run('1.0.0', { installing });
  for (const _ of [1, 2]) await check();
  expect(downloaded()).toEqual([]);
  // Two checks meet the same hindrance, but the log mentions it once.
  expect(log.filter(line => line.includes(reason))).toHaveLength(1);
  const later = await run();
  await later.check();
  expect(later.waiting.readyToInstall()).toBe(true);
});

it('deletes a withdrawn installer even if the download of the next one, with the same file name, must wait', async () => {
  const { run, publish, release, offer, feed, downloads } = await computer();
  publish();
  await (await run()).check();
  // The path differs but its last part is the old file name, so both installers would take the
  // same place in the downloads folder.
  const next = release('1.2.0', offer('1.2.0', 'files/next/kelvora-1.1.0.exe'));
  publish({ releases: [next], withdrawn: [{ version: '1.1.0', reason: 'FAULT' }] });
  const installing = { checkSignature: async () => {}, mayDownload: async () => false };
  await (await run('1.0.0', { installing })).check();
  expect(await downloads()).toEqual([]);

  // The next installer stays partly downloaded while its download has to wait.
  feed.misbehave({ route: 'file', do: 'fall-silent', after: 1000 });
  const interrupted = await run();
  await interrupted.checkNow();
  await expect.poll(downloads).toEqual(['kelvora-1.1.0.exe.partial']);
  // Stopping ends the hanging transfer, so the wait on the next line can finish. The partial file
  // must outlive it, because it belongs to the release still on offer.
  interrupted.stop();
  await interrupted.downloadSettled();
  await (await run('1.0.0', { installing })).check();
  expect(await downloads()).toEqual(['kelvora-1.1.0.exe.partial']);
});

it('fetches a waiting file anew that has changed', async () => {
  const { run, publish, damage, downloaded } = await computer();
  publish();
  await (await run()).check();
  await damage();
  const { check, waiting } = await run();
  // The start of the run already notices the changed file, before any check is made.
  expect(waiting.pending()).toBeNull();
  await check();
  expect([waiting.readyToInstall(), downloaded()]).toEqual([
    true,
    expect.objectContaining({ length: 2 }),
  ]);
});

// The waiting update was 1.1.0, so only a run of that very version counts as its success. Another
// version clears the file and the pending entry just the same, but says nothing.
it.each([
  { next: '1.1.0', says: ['updated 1.1.0'] },
  { next: '1.0.5', says: [] },
  { next: '0.9.0', says: [] },
])('begins anew with $next, and says so only where it came by itself', async ({ next, says }) => {
  const { run, publish, told, state, downloads } = await computer();
  publish();
  await (await run()).check();
  // Empties the list, so that the notice from getting the update ready does not mix with what
  // follows.
  told();
  const { tellUpdatedIfDue } = await run(next);
  expect([await downloads(), (await state())?.pending]).toEqual([[], null]);
  expect(told()).toEqual([]);
  for (const _ of [1, 2]) await tellUpdatedIfDue();
  // One more run of the same version shows that the notice is remembered on disk and not just in
  // the service.
  await (await run(next)).tellUpdatedIfDue();
  expect(told()).toEqual(says);
});

it('only tells of a new version, once, where it cannot install it', async () => {
  const { run, publish, told, downloaded } = await computer();
  publish({ withdrawn: [{ version: '1.0.0', reason: 'FAULT' }] });
  const first = await run('1.0.0', { installing: null });
  for (const _ of [1, 2]) await first.check();
  // The notice about the withdrawn installed version comes once in each run, whereas the one about
  // the available version is not repeated by the second run.
  expect(told()).toEqual(['installed-withdrawn-download', 'available 1.1.0']);
  const second = await run('1.0.0', { installing: null });
  await second.check();
  expect([second.availableVersion()?.version, told()]).toEqual([
    '1.1.0',
    ['installed-withdrawn-download'],
  ]);
  publish({ releases: [] });
  await second.check();
  expect([second.availableVersion(), downloaded()]).toEqual([null, []]);
});

it('tells again what the desktop could not show', async () => {
  const { run, publish, release } = await computer();
  const said: string[] = [];
  let shows = false;
  // While shows is false, tell answers false and records nothing, which stands for a desktop that
  // could not show the notice.
  const tell = async ({ kind }: UpdateNotice) => shows && said.push(kind) > 0;
  const twice = async (occasion: () => Promise<unknown>) => {
    // The loop sets the outer shows before each occasion: not shown, then shown, then once more.
    // One entry for each kind means that the service tried again after the failure and stopped
    // after the success.
    for (shows of [false, true, true]) await occasion();
  };
  publish();
  await twice((await run('1.0.0', { tell })).check);
  await twice((await run('1.1.0', { tell })).tellUpdatedIfDue);
  publish({ releases: [release('1.2.0')] });
  await twice((await run('1.1.0', { tell, installing: null })).check);
  expect(said).toEqual(['ready', 'updated', 'available']);
});

it('tells of a silent feed once in each silence, and of a wrong clock once in a run', async () => {
  const { run, publish, told, clock } = await computer();
  // An edition issued a day ahead of the computer's clock makes the clock look slow.
  publish({ issuedAt: clock.now() + DAY });
  const first = await run();
  for (const _ of [1, 2]) expect(await first.check()).toMatch('NOT_YET_VALID');
  expect(told()).toEqual(['clock-behind']);

  await clock.advance(7 * DAY);
  // Two separate runs give one notice between them, so the silence is remembered in the folder.
  for (const _ of [1, 2]) await (await run()).check();
  expect(told()).toEqual(['feed-silent']);
  publish({ releases: [] });
  const { check } = await run();
  await check();
  // The successful check above begins a new count. One millisecond short of seven days nothing is
  // said; at exactly seven days the notice comes again.
  await clock.advance(7 * DAY - 1);
  await check();
  expect(told()).toEqual([]);
  await clock.advance(1);
  await check();
  expect(told()).toEqual(['feed-silent']);
});
