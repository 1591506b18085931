import { expect, test } from 'vitest';
import {
  isPublicUnicastAddress,
  parseIPv4,
  parseIPv6,
} from '../../../src/main/web-safety/ip-addresses.ts';

/** The first and the last address of each range, and what lies just outside. */
test.each([
  ['0.0.0.0', '0.255.255.255', null, '1.0.0.0'],
  ['10.0.0.0', '10.255.255.255', '9.255.255.255', '11.0.0.0'],
  ['100.64.0.0', '100.127.255.255', '100.63.255.255', '100.128.0.0'],
  ['127.0.0.0', '127.255.255.255', '126.255.255.255', '128.0.0.0'],
  ['168.63.129.16', '168.63.129.16', '168.63.129.15', '168.63.129.17'],
  ['169.254.0.0', '169.254.255.255', '169.253.255.255', '169.255.0.0'],
  ['172.16.0.0', '172.31.255.255', '172.15.255.255', '172.32.0.0'],
  ['192.0.0.0', '192.0.0.255', '191.255.255.255', '192.0.1.0'],
  ['192.0.2.0', '192.0.2.255', '192.0.1.255', '192.0.3.0'],
  ['192.88.99.0', '192.88.99.255', '192.88.98.255', '192.88.100.0'],
  ['192.168.0.0', '192.168.255.255', '192.167.255.255', '192.169.0.0'],
  ['198.18.0.0', '198.19.255.255', '198.17.255.255', '198.20.0.0'],
  ['198.51.100.0', '198.51.100.255', '198.51.99.255', '198.51.101.0'],
  ['203.0.113.0', '203.0.113.255', '203.0.112.255', '203.0.114.0'],
  ['224.0.0.0', '255.255.255.255', '223.255.255.255', null],
  ['2001::', '2001:1ff:ffff::', '2000:ffff::', '2001:200::'],
  ['2001:db8::', '2001:db8:ffff::1', '2001:db7:ffff::', '2001:db9::'],
  ['2002::', '2002:ffff::', '2001:ffff::', '2003::'],
  ['3fff::', '3fff:fff:ffff::', '3ffe:ffff::', '3fff:1000::'],
  ['4000::', 'ffff::', '3fff:ffff::', null],
  ['::', '1fff:ffff::', null, '2000::'],
  ['::ffff:10.0.0.0', '[::ffff:aff:ffff]', '::ffff:9.255.255.255', '[::ffff:b00:0]'],
  ['64:ff9b::127.0.0.1', '64:ff9b::7fff:ffff', '64:ff9b::126.0.0.1', '64:ff9b::8000:0'],
])('not public from %s to %s, public on both sides', (first, last, before, after) => {
  expect([first, last].map(isPublicUnicastAddress)).toEqual([false, false]);
  const outside = [before, after].filter(address => address !== null);
  expect(outside.filter(address => !isPublicUnicastAddress(address))).toEqual([]);
});

test('addresses with another written inside count only in the two known forms', () => {
  const others = [
    '::8.8.8.8',
    '64:ff9b:1::8.8.8.8',
    '::ffff:0:8.8.8.8',
    '::1',
    'fe80::1',
    'fd00::1',
  ];
  expect(others.filter(isPublicUnicastAddress)).toEqual([]);
});

test.each([
  ['0.0.0.0', 0],
  ['255.255.255.255', 0xffffffff],
  ['1.2.3.4', 0x01020304],
  ['01.2.3.4', null],
  ['1.2.3', null],
  ['1.2.3.256', null],
  ['0x1.2.3.4', null],
  ['1.2.3.4\n', null],
  ['', null],
])('reads %j as the number %s', (text, number) => {
  expect(parseIPv4(text)).toBe(number);
});

test.each([
  ['::', [0, 0, 0, 0, 0, 0, 0, 0]],
  ['[::1]', [0, 0, 0, 0, 0, 0, 0, 1]],
  ['1:2:3:4:5:6:7:8', [1, 2, 3, 4, 5, 6, 7, 8]],
  ['1::ABCD', [1, 0, 0, 0, 0, 0, 0, 0xabcd]],
  ['1:2:3:4:5:6:7::', [1, 2, 3, 4, 5, 6, 7, 0]],
  ['::192.0.2.1', [0, 0, 0, 0, 0, 0, 0xc000, 0x201]],
  ['1:2:3:4:5:6:1.2.3.4', [1, 2, 3, 4, 5, 6, 0x102, 0x304]],
  ['1::2::3', null],
  ['1:2:3:4:5:6:7::8', null],
  ['1:2:3:4:5:6:7', null],
  ['::12345', null],
  ['::01.2.3.4', null],
  ['fe80::1%eth0', null],
  ['1.2.3.4', null],
  ['[]', null],
  ['', null],
])('reads %j as the groups %s', (text, groups) => {
  expect(parseIPv6(text)).toEqual(groups);
});
