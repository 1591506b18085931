import { LOCAL_HOST } from '../../shared/contracts/local-constants.ts';

/** Names and addresses of this computer and its own network, where no page may reach. */
export function isLocalNetworkHost(hostname: string): boolean {
  const host = hostname.toLowerCase().replace(/\.$/, '');
  if (host === LOCAL_HOST) return false;
  return LOCAL_NAME.test(host) || isIpv4Private(host) || isIpv6Local(host);
}

/** What a page may have the person's own browser open: nothing on this computer or near it. */
export function isPublicWebAddress({ protocol, username, password, hostname }: URL): boolean {
  return (
    protocol === 'https:' &&
    username === '' &&
    password === '' &&
    hostname.replace(/\.$/, '') !== LOCAL_HOST &&
    !isLocalNetworkHost(hostname)
  );
}

function isIpv4Private(host: string): boolean {
  if (!DOTTED.test(host)) return false;
  const [a = 0, b = 0] = host.split('.').map(Number);
  return (
    a === 0 ||
    a === 10 ||
    a === 127 ||
    (a === 100 && b >= 64 && b <= 127) ||
    (a === 169 && b === 254) ||
    (a === 172 && b >= 16 && b <= 31) ||
    (a === 192 && b === 168) ||
    a >= 224
  );
}

/** Every IPv6 address counts as local, but for a public IPv4 address written as one. */
function isIpv6Local(host: string): boolean {
  const address = host.toLowerCase().replace(/^\[|\]$/g, '');
  if (!address.includes(':')) return false;
  const mapped = address.startsWith(MAPPED) ? address.slice(MAPPED.length) : '';
  return !DOTTED.test(mapped) || isIpv4Private(mapped);
}

const LOCAL_NAME = /(?:^|\.)localhost$|\.(?:local|internal)$/;
const DOTTED = /^\d{1,3}(?:\.\d{1,3}){3}$/;
const MAPPED = '::ffff:';
