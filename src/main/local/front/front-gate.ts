import { timingSafeEqual } from 'node:crypto';
import {
  LOCAL_HOST,
  LOCAL_ORIGIN,
  LOCAL_SECRET_HEADER,
  LOOPBACK_ADDRESS,
} from '../../../shared/contracts/local-constants.ts';
import { type RawHeaders, single } from '../../../shared/raw-headers.ts';
import { sha256 } from '../../../shared/sha256.ts';
import { type FrontRoute, isPlainTarget, routeFor } from './front-routes.ts';

interface GateInput {
  readonly method: string | undefined;
  readonly target: string;
  readonly rawHeaders: RawHeaders;
  readonly remoteAddress: string | undefined;
  /** The name the client asked for in its TLS handshake. */
  readonly servername: string | undefined;
  readonly upgrade: boolean;
}

export type GateRefusal =
  | 'not-loopback'
  | 'wrong-sni'
  | 'host'
  | 'secret'
  | 'target'
  | 'method'
  | 'fetch-metadata'
  | 'origin'
  | 'upgrade-kind'
  | 'no-route'
  | 'upgrade-not-allowed';

type GateVerdict =
  | { readonly pass: true; readonly route: FrontRoute }
  | { readonly pass: false; readonly reason: GateRefusal };

export type SecretMatcher = (candidate: string) => boolean;

/** Judges one request by the order of these checks: the first that fails names the refusal. */
export function gateRequest(
  input: GateInput,
  secretMatches: SecretMatcher,
  routes: readonly FrontRoute[],
): GateVerdict {
  const { rawHeaders, upgrade } = input;
  const method = (input.method ?? '').toUpperCase();

  if (!isLoopbackPeer(input.remoteAddress)) return refuse('not-loopback');
  if (input.servername !== LOCAL_HOST) return refuse('wrong-sni');
  if (single(rawHeaders, 'host')?.toLowerCase() !== LOCAL_HOST) return refuse('host');
  const secret = single(rawHeaders, LOCAL_SECRET_HEADER);
  if (typeof secret !== 'string' || !secretMatches(secret)) return refuse('secret');
  if (!isPlainTarget(input.target)) return refuse('target');
  if (!ALLOWED_METHODS.has(method) || (upgrade && method !== 'GET')) return refuse('method');
  if (!isFromOwnPage(rawHeaders) && (upgrade || !isTopNavigation(rawHeaders, method))) {
    return refuse('fetch-metadata');
  }
  const origin = single(rawHeaders, 'origin');
  if (origin !== LOCAL_ORIGIN && (upgrade || origin !== undefined)) return refuse('origin');
  if (upgrade && single(rawHeaders, 'upgrade')?.toLowerCase() !== 'websocket') {
    return refuse('upgrade-kind');
  }
  const route = routeFor(routes, input.target);
  if (route === undefined) return refuse('no-route');
  if (upgrade && route.upgrades !== true) return refuse('upgrade-not-allowed');
  return { pass: true, route };
}

/** Keeps the expected value's digest alone; digests of one length compare in constant time. */
export function createSecretMatcher(expected: string): SecretMatcher {
  const digest = sha256(expected);
  return candidate => timingSafeEqual(digest, sha256(candidate));
}

/** The IPv4 loopback address, also in its mapped form; the front listens on no other. */
export function isLoopbackPeer(address: string | undefined): boolean {
  return address === LOOPBACK_ADDRESS || address === `::ffff:${LOOPBACK_ADDRESS}`;
}

const ALLOWED_METHODS: ReadonlySet<string> = new Set([
  'GET',
  'HEAD',
  'POST',
  'PUT',
  'PATCH',
  'DELETE',
  'OPTIONS',
]);

/** The browser says that the request comes from our own origin, from the person, or nothing. */
function isFromOwnPage(headers: RawHeaders): boolean {
  const site = single(headers, 'sec-fetch-site');
  return site === undefined || site === 'same-origin' || site === 'none';
}

/** A link from elsewhere may open the workspace as a whole page, and do nothing more. */
function isTopNavigation(headers: RawHeaders, method: string): boolean {
  return (
    typeof single(headers, 'sec-fetch-site') === 'string' &&
    single(headers, 'sec-fetch-mode') === 'navigate' &&
    single(headers, 'sec-fetch-dest') === 'document' &&
    (method === 'GET' || method === 'HEAD')
  );
}

function refuse(reason: GateRefusal): GateVerdict {
  return { pass: false, reason };
}
