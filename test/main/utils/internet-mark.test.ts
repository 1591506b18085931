import { expect, it } from 'vitest';
import {
  createInternetMark,
  type InternetMarkPorts,
} from '../../../src/main/utils/internet-mark.ts';

const ZONE = '[ZoneTransfer]\r\nZoneId=3\r\n';
const fails = () => Promise.reject(new Error('refused'));

it.each<[string, Partial<InternetMarkPorts>, string, boolean, unknown[]]>([
  ['win32', {}, 'C:\\a', true, [['C:\\a:Zone.Identifier', ZONE]]],
  [
    'win32',
    { readStream: async () => 'ZoneId=2' },
    'C:\\a',
    false,
    [['C:\\a:Zone.Identifier', ZONE]],
  ],
  ['win32', { writeStream: fails }, 'C:\\a', false, []],
  ['darwin', {}, '/a', true, [['-w', 'com.apple.quarantine', '0081;6553f100;Kelvora;', '/a']]],
  ['darwin', { runXattr: fails }, '/a', false, []],
  ['darwin', {}, '/a\0b', false, []],
  ['linux', {}, '/a', false, []],
])('marks a file as a download on %s', async (platform, ports, file, marked, written) => {
  const done: unknown[] = [];
  const mark = createInternetMark({
    platform: platform as NodeJS.Platform,
    writeStream: async (path, text) => void done.push([path, text]),
    readStream: async () => ZONE,
    runXattr: async args => void done.push(args),
    now: () => 1_700_000_000_999,
    ...ports,
  });
  expect(await mark(file)).toBe(marked);
  expect(done).toEqual(written);
});
