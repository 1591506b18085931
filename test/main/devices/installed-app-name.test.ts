/*
 * Tests how the program's visible name and its declared keys are read from a bundle's property
 * list, with the file replaced by a function that returns bytes or throws.
 */
import { expect, it } from 'vitest';
import { resolveInstalledAppName } from '../../../src/main/devices/app-identity.ts';
import { bundleProperties } from '../../../src/main/utils/bundle-properties.ts';

/**
 * The spaces around the key are deliberate input: a reader must trim them to find the name.
 */
const list = (...named: [key: string, value: string][]) =>
  `<dict>${named.map(([key, value]) => `<key> ${key} </key>\n<string>${value}</string>`).join('')}`;

// The display name wins over the short one, unless nothing visible is left of it. A name of 81
// characters or a binary list leads to the baked name.
it.each([
  [list(['CFBundleName', 'Short'], ['CFBundleDisplayName', 'A &amp;\t B&copy;']), 'A & B&copy;'],
  [list(['CFBundleDisplayName', '\u200e\u0007'], ['CFBundleName', 'Short']), 'Short'],
  [list(['CFBundleDisplayName', 'x'.repeat(81)]), 'Kelvora'],
  [`bplist00${list(['CFBundleName', 'Short'])}`, 'Kelvora'],
])('reads the name that the person sees out of %j', (text, name) => {
  const named = { bakedName: 'Kelvora', bundle: bundleProperties(() => Buffer.from(text)) };
  expect(resolveInstalledAppName({ platform: 'darwin', ...named })).toBe(name);
  expect(resolveInstalledAppName({ platform: 'win32', ...named })).toBe('Kelvora');
});

it('has no name where nobody gave one', () => {
  // A file that cannot be read counts as a list without keys; the error goes no further.
  const bundle = bundleProperties(() => {
    throw new Error('no file');
  });
  expect(resolveInstalledAppName({ platform: 'darwin', bakedName: null, bundle })).toBeNull();
  expect(bundle.declares('CFBundleName')).toBe(false);
});

// A key's name that stands as a value does not count as declared.
it.each([
  [list(['NSCameraUsageDescription', 'Calls']), true],
  ['bplist00\x01NSCameraUsageDescription', true],
  [list(['Other', 'NSCameraUsageDescription']), false],
])('finds a key in either form of the list: %j', (text, isThere) => {
  const bundle = bundleProperties(() => Buffer.from(text));
  expect(bundle.declares('NSCameraUsageDescription')).toBe(isThere);
});
