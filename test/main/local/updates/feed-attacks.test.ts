/*
 * Runs a table of altered, stale or stalling feeds and wrong clocks against a computer that has
 * already accepted one good edition. Each row disturbs the scene, returns changed check options,
 * or does both. The test then expects one exact refusal, an untouched state file and no file at
 * the destination, and lastly that a newer edition is still taken. The rows lean on that first
 * edition, which has sequence 5 and is issued at the scene's clock, so changing those defaults
 * shifts what the rows prove.
 */
import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { expect, it } from 'vitest';
import {
  newSigningKey,
  signEdition,
  signStatement,
} from '../../../../development/updates/signing.ts';
import type { UpdateCheckOptions } from '../../../../src/main/local/updates/checking/update-check.ts';
import { followedFeed } from './followed-feed.ts';
import { type FollowingComputer, INSTALLER, trustOf } from './following-computer.ts';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const ELSEWHERE = { status: 302, headers: { location: 'https://elsewhere.example/' } };

/** What an attacker between the feed and the computer does, and how the update is refused. */
type Attack =
  | ((scene: FollowingComputer) => void)
  | ((scene: FollowingComputer) => Partial<UpdateCheckOptions>);

/**
 * The refusal is compared in full, with the detail after the code where there is one. A row
 * therefore also pins down which check speaks first when several could refuse.
 */
const ATTACKS: readonly (readonly [name: string, refusal: string, Attack])[] = [
  [
    'an older manifest, with the statement of its time',
    'MANIFEST_ROLLED_BACK',
    ({ publish, clock }) => publish({ sequence: 4, issuedAt: clock.at - DAY }),
  ],
  [
    'an older manifest that a stolen online key calls current',
    'MANIFEST_ROLLED_BACK',
    ({ feed, edition, keys, clock }) => {
      const older = signEdition(edition({ sequence: 4, issuedAt: clock.at - DAY }), keys);
      feed.put(older);
      // The statement is issued now but names the manifest of sequence 4. Its own date gives no
      // reason to refuse, so the remembered sequence 5 has to.
      feed.put(signStatement({ ...edition(), sequence: 4, sha256: manifestOf(older) }, keys));
    },
  ],
  [
    'an older statement',
    'TIMESTAMP_ROLLED_BACK',
    ({ feed, edition, keys, clock }) => {
      // The clock has not moved since the first publish, so signing the same edition again gives
      // the name of the manifest that the feed already holds. Just the statement is then an hour
      // older.
      const current = manifestOf(signEdition(edition(), keys));
      const issuedAt = clock.at - HOUR;
      feed.put(signStatement({ ...edition({ issuedAt }), sha256: current }, keys));
    },
  ],
  ['a manifest from before this build', 'MANIFEST_ROLLED_BACK floor', () => ({ sequenceFloor: 6 })],
  [
    'two manifests of one moment',
    'MANIFEST_CONFLICT',
    ({ publish }) => publish({ withdrawn: [{ version: '1.0.0', reason: 'FAULT' }] }),
  ],
  [
    'a frozen feed',
    'TIMESTAMP_EXPIRED',
    ({ clock }) => {
      // Nothing is published after the jump, so the feed still serves the statement from two days
      // ago.
      clock.at += 2 * DAY;
    },
  ],
  [
    'a feed frozen but for its online key',
    'MANIFEST_EXPIRED',
    ({ feed, edition, keys, clock }) => {
      // The digest has to be taken before the clock moves. An edition reads the clock when it is
      // made, so 45 days later this would name a manifest that the feed does not hold.
      const sha256 = manifestOf(signEdition(edition(), keys));
      clock.at += 45 * DAY;
      feed.put(signStatement({ ...edition(), sha256 }, keys));
    },
  ],
  [
    'the manifest of one edition under the statement of another',
    'TIMESTAMP_MISMATCH',
    ({ feed, edition, keys, clock }) => {
      const older = signEdition(edition(), keys);
      const newer = signEdition(edition({ sequence: 6, issuedAt: clock.at + HOUR }), keys);
      feed.put(newer);
      // The statement of sequence 6 stays in place, while the path that it names now holds the
      // bytes of sequence 5. The empty buffer merely satisfies the type, as a signed edition has a
      // manifest.
      feed.put([[manifestPathOf(newer), older.get(manifestPathOf(older)) ?? Buffer.of()]]);
    },
  ],
  [
    'the manifest of another channel',
    'WRONG_CHANNEL timestamp',
    ({ feed, edition, keys }) => {
      const stable = signEdition(edition({ channel: 'stable' }), keys);
      // The documents move to the paths of the followed channel, but their signed contents still
      // say stable. The signatures stay good, so the channel inside has to be compared.
      feed.put([...stable].map(([path, bytes]) => [path.replace('stable', 'test'), bytes]));
    },
  ],
  [
    'an unknown key',
    'SIGNATURE_INVALID',
    ({ feed, edition, keys }) => {
      // Sequence 6 would be welcome as an update, so nothing but the release signature can be the
      // ground for refusal. The freshness key stays the right one.
      feed.put(signEdition(edition({ sequence: 6 }), { ...keys, release: [newSigningKey()] }));
    },
  ],
  [
    'an unknown key under the name of a pinned one',
    'SIGNATURE_INVALID',
    ({ feed, edition, keys }) => {
      // The old keyId is spread last and replaces the new one. A lookup by name then finds the
      // pinned key, and the signature has to fail against it.
      const release = keys.release.map(({ keyId }) => ({ ...newSigningKey(), keyId }));
      feed.put(signEdition(edition({ sequence: 6 }), { ...keys, release }));
    },
  ],
  [
    'a release signed by the online key',
    'SIGNATURE_INVALID',
    ({ feed, edition, keys }) => {
      feed.put(signEdition(edition({ sequence: 6 }), { ...keys, release: keys.freshness }));
    },
  ],
  [
    'a key that this build no longer pins',
    'SIGNATURE_INVALID',
    ({ keys }) => ({
      trust: trustOf({ ...keys, release: [newSigningKey()] }),
    }),
  ],
  [
    'a changed manifest',
    'SIGNATURE_INVALID',
    ({ feed, edition, keys }) => {
      const signed = signEdition(edition(), keys);
      const envelope = JSON.parse(String(signed.get(manifestPathOf(signed))));
      // Replaces the first 1.1.0 in the payload and keeps the signatures as they were. The
      // envelope goes back to the path that the statement names.
      const payload = Buffer.from(envelope.payload, 'base64').toString().replace('1.1.0', '9.1.0');
      envelope.payload = Buffer.from(payload).toString('base64');
      feed.put([[manifestPathOf(signed), Buffer.from(JSON.stringify(envelope))]]);
    },
  ],
  [
    'a changed byte of the file',
    'FILE_DIGEST_MISMATCH',
    ({ feed }) => feed.misbehave({ route: 'file', do: 'change-byte', at: 200_000 }),
  ],
  [
    'a statement without an end',
    'ENVELOPE_TOO_LARGE',
    ({ feed }) => feed.misbehave({ route: 'timestamp', do: 'never-end' }),
  ],
  [
    'a manifest without an end',
    'ENVELOPE_TOO_LARGE',
    ({ feed }) => feed.misbehave({ route: 'manifest', do: 'never-end' }),
  ],
  [
    'a file without an end',
    'FILE_TOO_LARGE',
    ({ feed }) => feed.misbehave({ route: 'file', do: 'never-end' }),
  ],
  [
    'a feed that holds the line',
    'DOWNLOAD_STALLED manifest',
    ({ feed }) => {
      feed.misbehave({ route: 'manifest', do: 'stay-silent' });
      // A short limit keeps the test quick. The same bounds reach the check and, through update,
      // the download.
      return { bounds: { stallTimeoutMs: 300 } };
    },
  ],
  [
    'a file that hardly moves',
    'DOWNLOAD_STALLED file-rate',
    ({ feed }) => {
      feed.misbehave({ route: 'file', do: 'trickle', bytesPerSecond: 100 });
      // Bytes keep arriving here, so the rate has to give it away: 100 bytes a second against a
      // minimum of 200, once the 300 ms of grace are over.
      return { bounds: { rateGraceMs: 300, minBytesPerSecond: 200 } };
    },
  ],
  [
    'a redirected check',
    'DOWNLOAD_FAILED manifest',
    ({ feed }) => feed.misbehave({ route: 'timestamp', do: 'answer', ...ELSEWHERE }),
  ],
  [
    'a redirected file',
    'DOWNLOAD_FAILED file',
    ({ feed }) => feed.misbehave({ route: 'file', do: 'answer', ...ELSEWHERE }),
  ],
  [
    'a clock set back',
    'MANIFEST_NOT_YET_VALID',
    ({ clock }) => {
      clock.at -= 2 * HOUR;
    },
  ],
  [
    'an older manifest on a clock set back to its day',
    'MANIFEST_ROLLED_BACK',
    ({ publish, clock }) => {
      // The edition takes its date from the clock that was set back, so it looks freshly issued.
      // What gives it away is sequence 4 against the remembered 5.
      clock.at -= DAY;
      publish({ sequence: 4 });
    },
  ],
  [
    'a clock set forward',
    'MANIFEST_EXPIRED',
    ({ clock }) => {
      // The statement has run out as well, as the frozen feed shows after two days, but the
      // manifest is what the refusal names.
      clock.at += 100 * DAY;
    },
  ],
];

it.each(ATTACKS)('refuses %s: %s', async (_, refusal, attack) => {
  const scene = await followedFeed();
  const { clock, folder, destination, publish, check, update } = scene;
  const remembered = () => readFile(join(folder, 'update-state.json'), 'utf8');
  publish();
  expect(await check()).toMatchObject({ accepted: { decision: { outcome: 'offer' } } });
  // The time is kept because some rows move the clock, and the recovery below has to start from
  // the moment of the first edition.
  const [before, now] = [await remembered(), clock.at];

  expect(await update(attack(scene) ?? {})).toBe(refusal);
  expect(await remembered()).toBe(before);
  await expect(readFile(destination)).rejects.toThrow('ENOENT');

  // An hour later with sequence 6, the edition is newer than the accepted one in both date and
  // number. A refusal that had spoiled the remembered state would show up here.
  clock.at = now + HOUR;
  publish({ sequence: 6 });
  expect(await update()).toBe('taken');
  expect(await readFile(destination)).toEqual(INSTALLER);
});

function manifestPathOf(documents: ReadonlyMap<string, Buffer>): string {
  return [...documents.keys()].find(path => path.includes('/manifests/')) ?? '';
}

/**
 * The file name of a manifest without its extension serves as the sha256 that a statement carries.
 */
function manifestOf(documents: ReadonlyMap<string, Buffer>): string {
  return basename(manifestPathOf(documents), '.json');
}
