import type { NetworkInterfaceInfo } from 'node:os';
import { expect, test } from 'vitest';
import { createBrowserPeerGuard } from '../../../src/main/web-safety/local-browser-peer-guard.ts';

const card = (cidr: string) => {
  const [address] = cidr.split('/');
  return [{ address, cidr }] as NetworkInterfaceInfo[];
};

test.each([
  ['8.8.8.8', true],
  ['2606:4700::1111', true],
  ['::ffff:8.8.8.8', true],
  ['127.0.0.1', false],
  ['::1', false],
  ['::ffff:10.0.0.1', false],
  ['64:ff9b::7f00:1', false],
  ['169.254.169.254', false],
  ['fe80::1', false],
  // The computer's neighbours, under addresses that the whole world can reach.
  ['93.184.215.200', false],
  ['::ffff:93.184.215.200', false],
  ['93.184.216.1', true],
  ['2a00:1450:4001::9', false],
  ['2a00:1450:4002::9', true],
  // A card that would count as the whole internet, but for its own address.
  ['1.1.1.1', false],
  ['1.1.1.2', true],
  ['', false],
  ['example.com', false],
])('an answer from %s', (address, admitted) => {
  const interfaces = () => ({
    a: card('93.184.215.14/24'),
    b: card('2a00:1450:4001::1/48'),
    c: card('1.1.1.1/0'),
  });
  expect(createBrowserPeerGuard({ interfaces })(address)).toBe(admitted);
});

test('a network that the computer joins counts as its own within moments, whatever its clock does', () => {
  let now = 100_000;
  let own = '10.0.0.2/8';
  const admits = createBrowserPeerGuard({ interfaces: () => ({ a: card(own) }), now: () => now });
  expect(admits('93.184.215.14')).toBe(true);
  own = '93.184.215.2/24';
  now += 5000;
  expect(admits('93.184.215.14')).toBe(false);
  own = '10.0.0.2/8';
  now -= 1;
  expect(admits('93.184.215.14')).toBe(true);
});
