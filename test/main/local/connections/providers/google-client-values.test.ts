/*
 * Checks how an installed program reads the values of its Google clients from
 * local/google-clients.json in its resources, and how such a value is then hidden inside settings.
 * Reading is all or nothing: one bad entry, or a file out of form, leaves an empty result and no
 * error.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  processSources,
  readGoogleClientValues,
  withHiddenClientValue,
} from '../../../../../src/main/local/connections/providers/google-client-values.ts';
import { temporaryFolder } from '../../../../support/temporary-folder.ts';

const MAIL = { clientId: 'mail', clientValue: 'GOCSPX-mail' };
const DRIVE = { clientId: 'drive', clientValue: 'GOCSPX_drive' };
const format = 'kelvora-local-google-clients/1';

async function valuesIn(content: string, packaged = true) {
  const resourcesPath = await temporaryFolder();
  await mkdir(join(resourcesPath, 'local'));
  await writeFile(join(resourcesPath, 'local/google-clients.json'), content);
  // The folder and the packaged flag replace those of the running process, so the test reads its
  // own file.
  const sources = { ...processSources(), packaged, resourcesPath };
  return Object.fromEntries(readGoogleClientValues(sources, new Set(['mail', 'drive'])));
}

const listing = (...clients: unknown[]) => JSON.stringify({ format, clients });

test('an installed program finds the values of its own clients', async () => {
  const both = { mail: 'GOCSPX-mail', drive: 'GOCSPX_drive' };
  // A byte order mark before the JSON is tolerated.
  expect(await valuesIn(`\ufeff${listing(MAIL, DRIVE)}`)).toEqual(both);
  expect(await valuesIn(listing())).toEqual({});
  // The same kind of file gives nothing when the program is not packaged.
  expect(await valuesIn(listing(MAIL), false)).toEqual({});
});

// Several rows put a valid mail client beside the fault, and it must be lost as well. The last
// file is still valid JSON, padded with spaces to 65,537 characters, so its size alone refuses it.
test.each([
  ['a client that is not ours', listing(MAIL, { ...DRIVE, clientId: 'other' })],
  ['a client twice', listing(MAIL, MAIL)],
  ['a short value', listing(MAIL, { ...DRIVE, clientValue: 'v'.repeat(9) })],
  ['a long value', listing(MAIL, { ...DRIVE, clientValue: 'v'.repeat(129) })],
  ['a value of other characters', listing({ ...MAIL, clientValue: 'GOCSPX mail' })],
  ['a further member', listing({ ...MAIL, more: 1 })],
  ['another format', JSON.stringify({ format: 'x', clients: [MAIL] })],
  ['no JSON', listing(MAIL).slice(1)],
  ['a file too large', listing(MAIL).padEnd(65_537)],
])('%s spoils the whole file', async (_, content) => {
  expect(await valuesIn(content)).toEqual({});
});

test('a value is read by whoever knows of it, and neither listed nor changed', () => {
  const settings = withHiddenClientValue({ clientId: 'mail' }, 'hidden');
  expect(settings.desktopClientSecret).toBe('hidden');
  // Spreading copies enumerable members, so the copy already lacks the value before JSON is made
  // of it.
  expect(JSON.stringify({ ...settings })).toBe('{"clientId":"mail"}');
  expect(() => Object.assign(settings, { desktopClientSecret: 'x' })).toThrow();
});
