/*
 * Checks how the memory of the update service is written, read back and bounded. One state with
 * nearly every member filled is serialized once, and most tests start from that text: they compare
 * it, spoil one place in it, or store it as a file. Whatever cannot be read exactly yields null,
 * the same as a file that is not there.
 */
import { appendFile, readFile, rename, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import {
  freshServiceState,
  parseServiceState,
  readServiceState,
  type ServiceState,
  serializeServiceState,
  withState,
  writeServiceState,
} from '../../../../src/main/local/updates/service/service-state.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { INSTALLER_FILE } from './following-computer.ts';

/**
 * The shape of a SHA-512 in base64: 64 bytes make 86 characters and two signs of padding.
 */
const digest = (letter: string) => `${letter.repeat(86)}==`;
const notes = { he: 'חדש', en: 'New', ar: 'جديد' };
/**
 * The members stand in another order than the written one, and the first start is 5.9, so that the
 * test shows both the fixed order and the rounding down to 5.
 */
const STATE: ServiceState = withState(freshServiceState('1.0.0', 5.9), {
  silentNoticeFor: 6,
  updated: { told: false, notes, from: '0.9.0' },
  pending: { notes: null, readyAtMs: 7, validUntilMs: 8, file: INSTALLER_FILE, version: '1.1.0' },
  refused: [digest('a')],
  attempts: { lastAtMs: 9, count: 1000, version: '1.1.0' },
  toldInstallFailed: '1.1.0-rc.1',
});
const WRITTEN = serializeServiceState(STATE);

it('is written as one line in one order, and reads back the same', async () => {
  const { path, size, sha512 } = INSTALLER_FILE;
  const file = `{"platform":"win32","arch":"x64","kind":"nsis","path":"${path}","size":${size},"sha512":"${sha512}","signer":{"thumbprints":["${'A'.repeat(40)}"]}}`;
  expect(WRITTEN).toBe(
    `{"format":"kelvora-local-update-service/2","version":"1.0.0","firstStartAtMs":5,"silentNoticeFor":6,"updated":{"from":"0.9.0","notes":${JSON.stringify(notes)},"told":false},"pending":{"version":"1.1.0","file":${file},"validUntilMs":8,"readyAtMs":7,"notes":null},"refused":["${digest('a')}"],"attempts":{"version":"1.1.0","count":1000,"lastAtMs":9},"remindedAtMs":null,"toldAvailable":null,"toldInstallFailed":"1.1.0-rc.1"}\n`,
  );
  const folder = join(await temporaryFolder(), 'updates');
  // The folder does not exist yet. Reading it gives null without an error, and the write that
  // follows creates it.
  expect(await readServiceState(folder)).toBeNull();
  await writeServiceState(folder, STATE);
  expect(await readServiceState(folder)).toEqual(STATE);
});

it.each([
  ['a member too many', '{"format"', '{"more":1,"format"'],
  ['a member too few', '"remindedAtMs":null,', ''],
  ['another format', 'service/2', 'service/1'],
  ['no attempt', '"count":1000', '"count":0'],
  ['too many attempts', '"count":1000', '"count":1001'],
  ['no clear word on what was told', '"told":false', '"told":0'],
  ['a digest without its end', 'a=="', 'aaa"'],
  ['a version with a leading zero', '"from":"0.9.0"', '"from":"0.09.0"'],
  ['half a millisecond', '"readyAtMs":7', '"readyAtMs":7.5'],
  ['a file that leads elsewhere', 'files/kelvora', '../kelvora'],
  ['notes in two languages', '"en":"New",', ''],
  [
    'more refused files than are kept',
    `"${digest('a')}"`,
    Array.from({ length: 17 }, () => `"${digest('a')}"`).join(),
  ],
])('counts as absent for %s', (_, from, to) => {
  // Without this, a row whose text no longer occurs would leave the state unchanged, and the
  // failure would point at the parser.
  expect(WRITTEN).toContain(from);
  expect(parseServiceState(WRITTEN.replace(from, to))).toBeNull();
});

it('counts as absent where it is too large or a link', async () => {
  const folder = await temporaryFolder();
  const file = join(folder, 'update-service.json');
  // Filled with blanks to exactly 32,768 bytes, which is still read; one more is too many. The
  // length is counted in bytes, as Hebrew and Arabic letters take more than one.
  await writeFile(file, WRITTEN + ' '.repeat(32_768 - Buffer.byteLength(WRITTEN)));
  expect(await readServiceState(folder)).toEqual(STATE);
  await appendFile(file, ' ');
  expect(await readServiceState(folder)).toBeNull();
  await writeFile(file, WRITTEN);
  await rename(file, join(folder, 'elsewhere'));
  await symlink(join(folder, 'elsewhere'), file);
  expect(await readServiceState(folder)).toBeNull();
  // The link leads to a good state, so it was refused for being a link and not for what it holds.
  expect(await readFile(file, 'utf8')).toBe(WRITTEN);
});

it('remembers the last refused files, also in the next version', () => {
  // Seventeen digests, `a` to `q`. Sixteen are kept, so the oldest, `a`, falls out.
  const all = Array.from('abcdefghijklmnopq', digest);
  const last = all.slice(1);
  expect(withState(STATE, { refused: all }).refused).toEqual(last);
  // A new version takes over the refused files but not the pending update, and a start time that
  // is no number becomes 0.
  expect(freshServiceState('1.1.0', Number.NaN, { refused: all })).toMatchObject({
    refused: last,
    firstStartAtMs: 0,
    pending: null,
  });
});
