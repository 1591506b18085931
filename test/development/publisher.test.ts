import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, it } from 'vitest';
import { createFeedFolder, openPublisher } from '../../development/updates/publisher.ts';
import { readLocalUpdateBuild } from '../../src/main/local/updates/feed/update-build.ts';
import {
  TIMESTAMP_PAYLOAD_TYPE,
  verifyUpdateEnvelope,
} from '../../src/main/local/updates/signed/signed-envelope.ts';
import { parseUpdateTimestamp } from '../../src/main/local/updates/signed/update-timestamp.ts';
import { temporaryFolder } from '../support/temporary-folder.ts';

it('publishes an edition under a new number each time, and renews its statement', async () => {
  const folder = await temporaryFolder();
  await createFeedFolder(folder, 'open', 'https://updates.kelvora.example');
  const change = async (name: string, members: object) => {
    const file = join(folder, name);
    const read = JSON.parse(await readFile(file, 'utf8'));
    await writeFile(file, JSON.stringify({ ...read, ...members }));
    return { ...read, ...members };
  };
  const windowsPublisher = '{"commonName":"K","organization":"K","country":"IL"}';
  const downloadPage = 'https://kelvora.example/download';
  const values = await change('build-values.json', { downloadPage, windowsPublisher });
  const build = readLocalUpdateBuild(values);
  if (!build.on || !build.trust.freshness) return expect.unreachable();

  const shown = join(folder, 'public/kelvora-local/v1');
  const path = '1.2.0/Kelvora.dmg';
  await mkdir(dirname(join(shown, path)), { recursive: true });
  await writeFile(join(shown, path), 'abc');
  const image = { platform: 'darwin', arch: 'arm64', kind: 'dmg', path, signer: null };
  const release = {
    version: '1.2.0',
    releasedAt: '2026-01-01T00:00:00Z',
    minimumVersion: null,
    notes: null,
    files: [image],
  };
  await change('edition.json', { releases: [release] });
  const publisher = await openPublisher(folder, 'open');
  await publisher.publish();
  await publisher.publish();
  await publisher.renew();

  const statement = verifyUpdateEnvelope(
    await readFile(join(shown, 'channels/stable/timestamp.json')),
    build.trust.freshness,
    TIMESTAMP_PAYLOAD_TYPE,
  );
  const { manifestSequence, manifestSha256 } = parseUpdateTimestamp(statement.payload, build);
  expect(manifestSequence).toBe(2);
  const manifest = await readFile(join(shown, `channels/stable/manifests/${manifestSha256}.json`));
  const { payload, keyIds } = verifyUpdateEnvelope(manifest, build.trust.release);
  expect(keyIds).toHaveLength(2);
  expect(JSON.parse(Buffer.from(payload).toString()).releases[0].files).toEqual([
    {
      ...image,
      size: 3,
      sha512:
        '3a81oZNherrMQXNJriBBMRLm+k6JqX6iCp7u5ktV05ohkpkqJ0/BqDa6PCOj/uu9RU1EI2Q86A4qmslPpUyknw==',
    },
  ]);
});

it('signs nothing that the program would not take', async () => {
  const folder = await temporaryFolder();
  await createFeedFolder(folder, 'open', 'https://updates.kelvora.example');
  await expect(openPublisher(folder, 'open')).rejects.toThrow('download-page');
});
