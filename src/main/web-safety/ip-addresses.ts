import { isIPv4, isIPv6 } from 'node:net';

/** Whether an IP address belongs to one computer of the public internet; brackets may stand around. */
export function isPublicUnicastAddress(text: string): boolean {
  const number = parseIPv4(text);
  if (number !== null) return isPublicIPv4(number);
  const groups = parseIPv6(text);
  return groups !== null && isPublicIPv6(groups);
}

/** As the URL parser writes hosts: an IPv6 address stands in brackets. */
export function isIpLiteralHostname(hostname: string): boolean {
  return hostname.startsWith('[') || parseIPv4(hostname) !== null;
}

/** The address as an unsigned 32-bit number. */
export function parseIPv4(text: string): number | null {
  if (!isIPv4(text)) return null;
  return text.split('.').reduce((number, octet) => number * 256 + Number(octet), 0);
}

/** The eight groups of 16 bits. */
export function parseIPv6(text: string): readonly number[] | null {
  const address = text.replace(/^\[(.*)\]$/, '$1');
  // A zone names a network card of this computer, so it is no part of an address.
  if (!isIPv6(address) || address.includes('%')) return null;
  const inGroups = address.replace(/[\d.]+\.\d+$/, dotted => {
    const number = parseIPv4(dotted) ?? 0;
    return `${(number >>> 16).toString(16)}:${(number & 0xffff).toString(16)}`;
  });
  const [before = [], after = []] = inGroups.split('::').map(parseHexGroups);
  const gap = 8 - before.length - after.length;
  return [...before, ...Array<number>(gap).fill(0), ...after];
}

function isPublicIPv4(address: number): boolean {
  return !IPV4_REFUSED.some(
    ({ network, bits }) => address >>> (32 - bits) === network >>> (32 - bits),
  );
}

function isPublicIPv6(groups: readonly number[]): boolean {
  const [first = 0, second = 0, , , , , high = 0, low = 0] = groups;
  const prefix = groups.slice(0, 6).join(':');
  if (prefix === MAPPED_IPV4 || prefix === TRANSLATED_IPV4) {
    return isPublicIPv4(((high << 16) | low) >>> 0);
  }
  return (
    first >>> 13 === 1 &&
    !(first === 0x2001 && (second < 0x200 || second === 0xdb8)) &&
    first !== 0x2002 &&
    !(first === 0x3fff && second >>> 12 === 0)
  );
}

function parseHexGroups(text: string): readonly number[] {
  return text === '' ? [] : text.split(':').map(group => Number.parseInt(group, 16));
}

/** ::ffff:0:0/96 and 64:ff9b::/96 hold an IPv4 address, which is where the packets go. */
const MAPPED_IPV4 = [0, 0, 0, 0, 0, 0xffff].join(':');
const TRANSLATED_IPV4 = [0x64, 0xff9b, 0, 0, 0, 0].join(':');

const IPV4_REFUSED = [
  ['0.0.0.0', 8], // this network
  ['10.0.0.0', 8], // private use
  ['100.64.0.0', 10], // shared by a provider's customers
  ['127.0.0.0', 8], // this computer
  ['168.63.129.16', 32], // a cloud host's own services
  ['169.254.0.0', 16], // link-local
  ['172.16.0.0', 12], // private use
  ['192.0.0.0', 24], // protocol assignments
  ['192.0.2.0', 24], // documentation
  ['192.88.99.0', 24], // relays to IPv6
  ['192.168.0.0', 16], // private use
  ['198.18.0.0', 15], // benchmarks
  ['198.51.100.0', 24], // documentation
  ['203.0.113.0', 24], // documentation
  ['224.0.0.0', 4], // multicast
  ['240.0.0.0', 4], // reserved, and broadcast
].map(([network, bits]) => ({ network: parseIPv4(String(network)) ?? 0, bits: Number(bits) }));
