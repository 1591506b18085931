import { isIpLiteralHostname, isPublicUnicastAddress } from '../../web-safety/ip-addresses.ts';
import type { SiteFilterDecision } from '../../web-safety/site-filter.ts';
import { raceRadioDeadline, refuse, type StepLimits, throwIfAborted } from '../radio-failure.ts';

export interface HopPolicy {
  evaluateUrl(url: string): SiteFilterDecision;
  resolveHost(hostname: string): Promise<readonly string[]>;
}

export interface AdmittedHop {
  readonly url: URL;
  /** Those that were judged: the request may reach no other. */
  readonly addresses: readonly string[];
}

export const RADIO_DNS_TIMEOUT_MS = 5000;

/** Judges an address before the radio asks for it, be it a station's, a mirror's or a redirect's. */
export async function assertRadioHopAllowed(
  raw: string,
  policy: HopPolicy,
  limits: StepLimits,
): Promise<AdmittedHop> {
  throwIfAborted(limits.signal);
  const url = readHop(raw);
  const { hostname } = url;
  const isLiteral = isIpLiteralHostname(hostname);
  const address = hostname.replace(/^\[|\]$/g, '');
  if (isLiteral && !isPublicUnicastAddress(address)) refusePolicy('non-public address');
  if (!isLiteral && isRefusedHostname(hostname)) refusePolicy('special-use host name');
  if (policy.evaluateUrl(url.href) === 'blocked') refusePolicy('site filter');
  const addresses = isLiteral ? [address] : await resolvePublicHost(hostname, policy, limits);
  throwIfAborted(limits.signal);
  return Object.freeze({ url, addresses: Object.freeze([...addresses]) });
}

/** Names without a place in the public name system, which a local one could lead anywhere. */
function isRefusedHostname(hostname: string): boolean {
  const name = hostname.toLowerCase().replace(/\.$/, '');
  return (
    !name.includes('.') ||
    REFUSED_NAME_SUFFIXES.some(suffix => name === suffix || name.endsWith(`.${suffix}`))
  );
}

/** What the address says by itself. */
function readHop(raw: string): URL {
  if (raw.length > MAX_URL_LENGTH) refusePolicy('url too long');
  if (!URL.canParse(raw)) refusePolicy('unparseable url');
  const url = new URL(raw);
  const { protocol, username, password } = url;
  if (protocol !== 'https:' && protocol !== 'http:') refusePolicy(`scheme ${protocol}`);
  if (username !== '' || password !== '') refusePolicy('credentials in url');
  if (protocol === 'http:') refuse('insecure-station-blocked', 'plaintext http');
  const port = Number(url.port || 443);
  if (RADIO_BAD_PORTS.has(port)) refusePolicy(`restricted port ${port}`);
  return url;
}

async function resolvePublicHost(
  hostname: string,
  { resolveHost }: HopPolicy,
  limits: StepLimits,
): Promise<readonly string[]> {
  const resolved = Promise.resolve()
    .then(() => resolveHost(hostname))
    .catch(() => refuse('network', 'dns failure'));
  const addresses = await raceRadioDeadline(resolved, limits, 'dns timeout');
  if (!Array.isArray(addresses) || addresses.length === 0) refuse('network', 'no address');
  // One private answer among public ones is how a name is turned against the own network.
  const isPublic = (address: unknown) =>
    typeof address === 'string' && isPublicUnicastAddress(address);
  if (!addresses.every(isPublic)) refusePolicy('host resolves to a non-public address');
  return addresses;
}

function refusePolicy(detail: string): never {
  return refuse('blocked-by-site-filter', detail);
}

const MAX_URL_LENGTH = 2048;

const REFUSED_NAME_SUFFIXES = [
  'localhost',
  'local',
  'internal',
  'home.arpa',
  'lan',
  'corp',
  'home',
  'intranet',
  'private',
  'test',
  'invalid',
  'example',
  'onion',
];

/** Ports of other protocols, to which no browser speaks either. */
const RADIO_BAD_PORTS: ReadonlySet<number> = new Set([
  0, 1, 7, 9, 11, 13, 15, 17, 19, 20, 21, 22, 23, 25, 37, 42, 43, 53, 69, 77, 79, 87, 95, 101, 102,
  103, 104, 109, 110, 111, 113, 115, 117, 119, 123, 135, 137, 139, 143, 161, 179, 389, 427, 465,
  512, 513, 514, 515, 526, 530, 531, 532, 540, 548, 554, 556, 563, 587, 601, 636, 989, 990, 993,
  995, 1719, 1720, 1723, 2049, 3659, 4045, 4190, 5060, 5061, 6000, 6566, 6665, 6666, 6667, 6668,
  6669, 6679, 6697, 10080,
]);
