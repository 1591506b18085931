/*
 * Publishes into a temporary feed folder and reads the result back with the program's own
 * verifying code. feedFolder makes a folder whose values are filled in, and its current follows
 * the signed statement to the manifest as a program would. The tests then cover numbering, keys
 * split between two places, expiry, and a folder left unfilled.
 */
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { createFeedFolder, openPublisher } from '../../development/updates/publisher.ts';
import { readLocalUpdateBuild } from '../../src/main/local/updates/feed/update-build.ts';
import {
  TIMESTAMP_PAYLOAD_TYPE,
  verifyUpdateEnvelope,
} from '../../src/main/local/updates/signed/signed-envelope.ts';
import { parseUpdateTimestamp } from '../../src/main/local/updates/signed/update-timestamp.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

const PATH = '1.2.0/Kelvora.dmg';
const IMAGE = { platform: 'darwin', arch: 'arm64', kind: 'dmg', path: PATH, signer: null };

/** A feed folder that offers one image, with its values filled in. */
async function feedFolder() {
  const folder = await temporaryFolder();
  await createFeedFolder(folder, 'open', 'https://updates.kelvora.example');
  // Members replace those of the same name in the file, and the merged whole is also returned, so
  // the build is read from what was written.
  const change = async (name: string, members: object) => {
    const file = join(folder, name);
    const read = JSON.parse(await readFile(file, 'utf8'));
    await writeFile(file, JSON.stringify({ ...read, ...members }));
    return { ...read, ...members };
  };
  const windowsPublisher = '{"commonName":"K","organization":"K","country":"IL"}';
  const downloadPage = 'https://kelvora.example/download';
  const build = readLocalUpdateBuild(
    await change('build-values.json', { downloadPage, windowsPublisher }),
  );
  // Ends the test if the build has updates off or no freshness trust; it also narrows the type for
  // the lines below.
  if (!build.on || !build.trust.freshness) return expect.unreachable();
  const shown = join(folder, 'public/kelvora-local/v1');
  await mkdir(dirname(join(shown, PATH)), { recursive: true });
  // These three bytes are what the size of 3 and the fixed hash in the first test stand on.
  await writeFile(join(shown, PATH), 'abc');
  const release = {
    version: '1.2.0',
    releasedAt: '2026-01-01T00:00:00Z',
    minimumVersion: null,
    notes: null,
    files: [IMAGE],
  };
  await change('edition.json', { releases: [release] });
  const { freshness, release: pinned } = build.trust;
  return {
    folder,
    /** What a program takes that looks now. */
    async current() {
      // The order matters: the statement is verified with the freshness trust first, and only its
      // payload tells which manifest to read. That one is verified with the release trust.
      const envelope = await readFile(join(shown, 'channels/stable/timestamp.json'));
      const statement = verifyUpdateEnvelope(envelope, freshness, TIMESTAMP_PAYLOAD_TYPE);
      const { manifestSha256 } = parseUpdateTimestamp(statement.payload, build);
      const manifest = join(shown, `channels/stable/manifests/${manifestSha256}.json`);
      const { payload, keyIds } = verifyUpdateEnvelope(await readFile(manifest), pinned);
      return { keyIds, manifest: JSON.parse(Buffer.from(payload).toString()) };
    },
  };
}

it('publishes an edition under a new number each time, and renews its statement', async () => {
  const { folder, current } = await feedFolder();
  const publisher = await openPublisher(folder, 'open');
  expect(await publisher.publish()).toBe(true);
  await publisher.publish();
  await publisher.renew();

  const { manifest, keyIds } = await current();
  // Two publishes lead to number 2; the renewal after them does not raise it.
  expect(manifest.sequence).toBe(2);
  expect(keyIds).toHaveLength(2);
  expect(manifest.releases[0].files).toEqual([
    {
      ...IMAGE,
      size: 3,
      sha512:
        '3a81oZNherrMQXNJriBBMRLm+k6JqX6iCp7u5ktV05ohkpkqJ0/BqDa6PCOj/uu9RU1EI2Q86A4qmslPpUyknw==',
    },
  ]);
});

it('publishes with its keys on two computers, and renews nothing that has run out', async () => {
  const { folder, current } = await feedFolder();
  const keys = join(folder, 'keys');
  const away = join(folder, 'away');
  await mkdir(away);
  // With the freshness keys gone, the first publisher can still publish a manifest but not its
  // statement, hence false instead of true.
  for (const name of ['freshness-1.pem', 'freshness-2.pem'])
    await rename(join(keys, name), join(away, name));

  const releasing = await openPublisher(folder, 'open');
  expect(await releasing.publish()).toBe(false);
  await expect(releasing.renew()).rejects.toThrow('The keys for the statement are not here.');
  // The remaining keys must leave first, so that the moved folder can take their name. The second
  // publisher then has the freshness keys alone.
  await rename(keys, join(folder, 'elsewhere'));
  await rename(away, keys);
  const renewing = await openPublisher(folder, 'open');
  await renewing.renew();
  const { issuedAt, expiresAt } = (await current()).manifest;
  expect(Date.parse(expiresAt) - Date.parse(issuedAt)).toBe(45 * 86_400_000);

  // Only Date is replaced, so file work and real timers go on. The time is exactly expiresAt,
  // which already counts as run out.
  vi.useFakeTimers({ now: Date.parse(expiresAt), toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  await expect(renewing.renew()).rejects.toThrow('The manifest has run out');
});

it('signs nothing that the program would not take', async () => {
  const folder = await temporaryFolder();
  await createFeedFolder(folder, 'open', 'https://updates.kelvora.example');
  // The folder is fresh from createFeedFolder, without the values that feedFolder adds, so the
  // refusal comes at opening, before anything could be published.
  await expect(openPublisher(folder, 'open')).rejects.toThrow('download-page');
});
