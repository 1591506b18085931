import { expect, it } from 'vitest';
import { lexicalPathKey } from '../../../src/main/utils/path-rules.ts';
import { isReservedDeviceName, reservedDevice } from '../../../src/shared/reserved-file-names.ts';

it('knows the names that Windows takes for devices', () => {
  const devices = ['con', 'CON', 'con . ', 'aux.backup', 'COM0', 'lpt³', 'clock$', 'CONIN$'];
  const files = ['console', 'com10', 'conx', '', 'a.con'];
  expect(devices.filter(name => !isReservedDeviceName(name))).toEqual([]);
  expect(files.filter(isReservedDeviceName)).toEqual([]);
  // Nobody is asked for another name there: a file that can be kept must keep its own.
  const known = ['con', 'CON', 'con . ', 'aux.backup', 'lpt³'];
  expect(devices.filter(name => reservedDevice(name) !== null)).toEqual(known);
});

it('takes two writings for one file where the system does', () => {
  const same = (platform: NodeJS.Platform, a: string, b: string) =>
    lexicalPathKey(a, platform) === lexicalPathKey(b, platform);
  expect(same('win32', String.raw`\\?\C:\Docs\A.pdf`, 'c:/docs/x/../a.PDF')).toBe(true);
  expect(same('win32', String.raw`\\?\UNC\host\a`, String.raw`\\host\a`)).toBe(false);
  expect(same('darwin', '/Users/A.pdf', '/users/a.pdf')).toBe(true);
  expect(same('linux', '/home/A.pdf', '/home/a.pdf')).toBe(false);
  expect(same('linux', '/home/./a.pdf', '/home/a.pdf')).toBe(true);
});
