import { BlockList, isIPv6 } from 'node:net';
import { type NetworkInterfaceInfo, networkInterfaces } from 'node:os';
import type { PeerJudge } from '../../platform/sessions.ts';
import { isPublicUnicastAddress } from './ip-addresses.ts';

interface BrowserPeerGuardPorts {
  readonly interfaces?: typeof networkInterfaces;
  readonly now?: () => number;
}

/** For how long the computer counts as being in the networks it was last seen in. */
const OWN_ADDRESSES_REFRESH_MS = 5000;

/**
 * Admits the public internet alone: neither this computer nor its neighbours, which may well have
 * public addresses too.
 */
export function createBrowserPeerGuard({
  interfaces = networkInterfaces,
  now = Date.now,
}: BrowserPeerGuardPorts = {}): PeerJudge {
  let own = new BlockList();
  let readAt = Number.NEGATIVE_INFINITY;

  return address => {
    const age = now() - readAt;
    // The person may have set the clock back.
    if (age < 0 || age >= OWN_ADDRESSES_REFRESH_MS) {
      own = ownNetworks(Object.values(interfaces()).flatMap(entries => entries ?? []));
      readAt = now();
    }
    return isPublicUnicastAddress(address) && !own.check(address, familyOf(address));
  };
}

function ownNetworks(entries: readonly NetworkInterfaceInfo[]): BlockList {
  const own = new BlockList();
  for (const { address, cidr } of entries) {
    const family = familyOf(address);
    own.addAddress(address, family);
    const bits = Number(cidr?.split('/')[1] ?? 0);
    // Without any bits it would be the whole internet.
    if (bits > 0) own.addSubnet(address, bits, family);
  }
  return own;
}

function familyOf(address: string): 'ipv4' | 'ipv6' {
  return isIPv6(address) ? 'ipv6' : 'ipv4';
}
