/*
 * Checks how the accepted update manifests are kept: a state is built in memory, turned into text,
 * parsed again, and then written to and read from a real folder. The first two tests work on text
 * alone and share one record in two forms, as an object and as the exact JSON expected for it. The
 * last two go through the disk, where a state that cannot be used is reported with reset set.
 */
import { appendFile, mkdir, readdir, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import {
  type AcceptedManifest,
  EMPTY_UPDATE_STATE,
  parseUpdateState,
  readUpdateState,
  serializeUpdateState,
  withChannelRecord,
  writeUpdateState,
} from '../../../../src/main/local/updates/checking/update-state.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const digest = 'a'.repeat(64);
/**
 * The members stand in another order here than in the expected text, and reason comes before
 * version, so a serializer that merely passed this object to JSON.stringify would fail.
 */
const accepted: AcceptedManifest = {
  acceptedAtMs: 5,
  withdrawn: [
    { reason: 'OLD', version: '1.0.0-rc.2' },
    { reason: 'OLD', version: '1.0.0-rc.10' },
  ],
  keySetDigest: digest,
  timestampDigest: null,
  timestampIssuedAtMs: null,
  manifestSequence: 1,
  manifestDigest: digest,
  manifestIssuedAtMs: 0,
};
/**
 * rc.2 comes before rc.10 because the parts are compared as numbers; compared as text, rc.10 would
 * come first.
 */
const withdrawn =
  '[{"version":"1.0.0-rc.2","reason":"OLD"},{"version":"1.0.0-rc.10","reason":"OLD"}]';
const written = `{"manifestIssuedAtMs":0,"manifestDigest":"${digest}","manifestSequence":1,"timestampIssuedAtMs":null,"timestampDigest":null,"keySetDigest":"${digest}","withdrawn":${withdrawn},"acceptedAtMs":5}`;
const fileOf = (channels: string) =>
  `{"format":"kelvora-local-update-state/3","channels":${channels}}\n`;

it('is written in one order, and reads back the same', () => {
  // The test channel is added before stable, yet stable is expected first in the text: the order
  // of adding must not show in the file.
  const test = withChannelRecord(EMPTY_UPDATE_STATE, 'test', accepted);
  const both = withChannelRecord(test, 'stable', accepted);
  expect(serializeUpdateState(both)).toBe(fileOf(`{"stable":${written},"test":${written}}`));
  expect(parseUpdateState(serializeUpdateState(both))).toEqual(both);
  expect(parseUpdateState(fileOf('{}'))).toEqual(EMPTY_UPDATE_STATE);
});

it.each([
  ['another format', fileOf('{}').replace('/3', '/2')],
  ['a mark before it', `\ufeff${fileOf('{}')}`],
  ['an unknown channel', fileOf(`{"stable":${written},"nightly":${written}}`)],
  ...(
    [
      ['a member too many', '{', '{"more":1,'],
      ['a digest in capitals', digest, 'A'.repeat(64)],
      ['a sequence of nothing', '"manifestSequence":1', '"manifestSequence":0'],
      ['half a statement', '"timestampIssuedAtMs":null', '"timestampIssuedAtMs":1'],
      ['versions out of order', 'rc.10', 'rc.1'],
      ['a version twice', 'rc.10', 'rc.2'],
    ] as const
  ).map(([name, from, to]) => [
    name,
    fileOf(`{"stable":${written},"test":${written.replace(from, to)}}`),
  ]),
])('is set aside whole for %s', (_, text) => expect(parseUpdateState(text)).toBeNull());

it('survives on disk, for its owner alone', async () => {
  const folder = join(await temporaryFolder(), 'local/updates');
  // The folder does not exist yet. That counts as an empty state, not as a damaged one.
  expect(await readUpdateState(folder)).toEqual({ state: EMPTY_UPDATE_STATE, reset: false });
  const state = withChannelRecord(EMPTY_UPDATE_STATE, 'stable', accepted);
  // The second write has to replace the file of the first, and the listing below shows that
  // nothing else stays behind in the folder.
  await writeUpdateState(folder, EMPTY_UPDATE_STATE);
  await writeUpdateState(folder, state);
  expect(await readUpdateState(folder)).toEqual({ state, reset: false });
  expect(await readdir(folder)).toEqual(['update-state.json']);
  expect((await stat(join(folder, 'update-state.json'))).mode & 0o777).toBe(0o600);
});

it('is set aside where it is too large, a link or no file', async () => {
  const folder = await temporaryFolder();
  const [file, elsewhere] = [join(folder, 'update-state.json'), join(folder, 'elsewhere')];
  const reset = async () => (await readUpdateState(folder)).reset;
  // Padding with spaces brings the file to exactly 131072 bytes, which is still read; the one
  // space appended next makes 131073 and is refused.
  await writeFile(file, fileOf('{}').padEnd(131_072));
  expect(await reset()).toBe(false);
  await appendFile(file, ' ');
  expect(await reset()).toBe(true);
  await rm(file);
  await writeFile(elsewhere, fileOf('{}'));
  // The link leads to a file with good content, so being a link is what causes the reset.
  await symlink(elsewhere, file);
  expect(await reset()).toBe(true);
  await rm(file);
  await mkdir(file);
  expect(await reset()).toBe(true);
});
