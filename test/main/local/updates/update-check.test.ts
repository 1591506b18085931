/*
 * Runs whole update checks against a played feed with a clock that the tests set by hand. A test
 * publishes an edition, moves the clock or spoils the stored memory, and checks again in the same
 * folder, so that what one check accepted bears on the next. The results show which release is
 * offered, how long an answer holds, and when the memory is begun anew.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { newSigningKey, signEdition } from '../../../../development/updates/signing.ts';
import { feedSilentTooLong } from '../../../../src/main/local/updates/checking/accepted-record.ts';
import type { UpdateCheckOptions } from '../../../../src/main/local/updates/checking/update-check.ts';
import { followedFeed } from './followed-feed.ts';
import { INSTALLER_FILE, trustOf } from './following-computer.ts';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/**
 * `change` is spread last, so it can replace any member, the files included.
 */
const release = (version: string, change: object = {}) => ({
  ...{ version, releasedAt: '2026-01-01T00:00:00Z', minimumVersion: null, notes: null },
  files: [INSTALLER_FILE],
  ...change,
});
const offers = (version: string) => ({
  accepted: {
    decision: { outcome: 'offer', release: { version: { text: version } }, file: INSTALLER_FILE },
  },
});

it('offers the newest release that this computer may move to', async () => {
  const { publish, check } = await followedFeed();
  // From 1.0.0 only 1.1.0 and 1.2.0 are open: 1.3.0 has a file for arm64 alone, 1.4.0 wants at
  // least 1.0.1, 1.5.0 is withdrawn, and 1.0.0 is no step forward. The newest of the two wins,
  // wherever it stands in the list.
  publish({
    releases: [
      release('1.1.0'),
      release('1.2.0'),
      release('1.3.0', { files: [{ ...INSTALLER_FILE, arch: 'arm64' }] }),
      release('1.4.0', { minimumVersion: '1.0.1' }),
      release('1.5.0'),
      release('1.0.0'),
    ],
    withdrawn: [{ version: '1.5.0', reason: 'FAULT' }],
  });
  expect(await check()).toMatchObject({
    kind: 'checked',
    stateWasReset: false,
    ...offers('1.2.0'),
  });
});

it('remembers what was withdrawn after the feed lists it no more', async () => {
  const { publish, check, clock } = await followedFeed();
  const withdrawn = ['1.1.0', '1.0.0', '0.9.0'].map(version => ({ version, reason: 'FAULT' }));
  publish({ withdrawn });
  await check();
  clock.at += HOUR;
  publish();
  // The second edition withdraws nothing, so these come from the memory. They are sorted by
  // version, and 0.9.0 is left out, being older than what is installed.
  expect(await check()).toMatchObject({
    accepted: {
      decision: {
        outcome: 'none',
        installedWithdrawn: 'FAULT',
        record: { withdrawn: [{ version: '1.0.0' }, { version: '1.1.0' }] },
      },
    },
  });
});

it('holds until the statement or the manifest runs out, whichever is first', async () => {
  const both = await followedFeed();
  both.publish();
  // The statement holds for two days and the manifest for seven. Without freshness keys there is
  // no statement, and the seven days count.
  expect(await both.check()).toMatchObject({ accepted: { validUntil: both.clock.at + 2 * DAY } });
  const alone = await followedFeed({ freshness: false });
  alone.publish();
  expect(await alone.check()).toMatchObject({ accepted: { validUntil: alone.clock.at + 7 * DAY } });
  // Exactly at the end and not a moment after it: the manifest has run out as soon as that time is
  // reached.
  alone.clock.at += 7 * DAY;
  expect(await alone.update()).toBe('MANIFEST_EXPIRED');
});

it('looks at the clock only once the feed has answered', async () => {
  const { feed, publish, update, clock } = await followedFeed();
  publish();
  const fetchImpl: UpdateCheckOptions['fetchImpl'] = async (address, request) => {
    const answer = await feed.fetch(address, request);
    // Each answer takes a day, so two of them use up the two days of the statement. With a time
    // taken before the first request it would still pass.
    clock.at += DAY;
    return answer;
  };
  expect(await update({ fetchImpl })).toBe('TIMESTAMP_EXPIRED');
});

it('takes a feed whose clock is an hour ahead, and no more', async () => {
  const { publish, update, clock } = await followedFeed();
  publish({ issuedAt: clock.at + HOUR });
  // One millisecond back, and the edition lies an hour and a millisecond ahead, which is too far.
  // Put forward again, it is exactly an hour.
  clock.at -= 1;
  expect(await update()).toBe('MANIFEST_NOT_YET_VALID');
  clock.at += 1;
  expect(await update()).toBe('taken');
});

it('begins anew under other keys, and where the clock was set back behind what it accepted', async () => {
  const { feed, keys, publish, edition, check, clock } = await followedFeed();
  publish();
  await check();
  clock.at -= DAY;
  publish({ sequence: 6 });
  expect(await check()).toMatchObject({ kind: 'checked', stateWasReset: true });

  const newKeys = { ...keys, release: [newSigningKey()] };
  // Issued before what was accepted last, but under new release keys that memory no longer counts.
  // The second check with the same keys finds the memory written by the first, and is not reset.
  feed.put(signEdition(edition({ issuedAt: clock.at - HOUR }), newKeys));
  expect(await check({ trust: trustOf(newKeys) })).toMatchObject({ stateWasReset: true });
  expect(await check({ trust: trustOf(newKeys) })).toMatchObject({ stateWasReset: false });
});

it('goes on without a damaged memory, and never without writing a new one', async () => {
  const { publish, check, folder } = await followedFeed();
  const memory = join(folder, 'update-state.json');
  await writeFile(memory, '{}');
  expect(await check()).toMatchObject({ kind: 'refused', stateWasReset: true });
  // A refused check leaves the damaged memory as it was. Only an accepted one replaces it, after
  // which nothing is reset.
  expect(await readFile(memory, 'utf8')).toBe('{}');
  publish();
  expect(await check()).toMatchObject({ kind: 'checked', stateWasReset: true });
  expect(await check()).toMatchObject({ kind: 'checked', stateWasReset: false });

  await rm(memory);
  // A folder in the place of the file makes the write fail, and then the check fails too, although
  // the edition is good.
  await mkdir(memory);
  expect(await check()).toMatchObject({ code: 'LOCAL_UPDATE_STATE_INVALID', detail: 'write' });
});

it('ends at once when it is called off', async () => {
  const { feed, publish, check } = await followedFeed();
  publish();
  const stop = new AbortController();
  feed.misbehave({ route: 'timestamp', do: 'stay-silent' });
  const checked = check({ signal: stop.signal });
  // Waits until the request has reached the feed, so that the abort meets a check that is under
  // way.
  await expect.poll(() => feed.requests).toHaveLength(1);
  stop.abort();
  expect(await checked).toMatchObject({ code: 'LOCAL_UPDATE_DOWNLOAD_FAILED', detail: 'manifest' });
});

it('calls a feed silent after a week without an accepted check', async () => {
  const { publish, check, clock } = await followedFeed();
  publish();
  const checked = await check();
  const record = checked.kind === 'checked' ? checked.accepted.decision.record : null;
  const week = clock.at + 7 * DAY;
  // The start is given as 0, decades ago, so the answer is false only because the time of the
  // accepted check counts instead. Without a record, the last case counts from the start.
  expect(feedSilentTooLong(record, 0, week - 1)).toBe(false);
  expect(feedSilentTooLong(record, 0, week)).toBe(true);
  expect(feedSilentTooLong(null, clock.at, week - 1)).toBe(false);
});
