/*
 * Checks the rules of the front without any socket: which requests the gate lets through, which
 * targets count as plain, which route serves a target, and which headers cross in either
 * direction. The gate cases run through one helper that starts from an acceptable request and
 * changes only what a case names. Header lists are flat arrays of alternating names and values, as
 * Node's rawHeaders are, so repeated headers and their order stay visible.
 */
import { expect, test } from 'vitest';
import { createSecretMatcher, gateRequest } from '../../../../src/main/local/front/front-gate.ts';
import {
  clientResponseHeaders,
  upstreamRequestHeaders,
} from '../../../../src/main/local/front/front-headers.ts';
import {
  isPlainTarget,
  normalizeRoutes,
  routeFor,
} from '../../../../src/main/local/front/front-routes.ts';
import { LOCAL_DEFAULT_ROUTES } from '../../../../src/main/local/front/prepare-local-shell.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';

const routes = normalizeRoutes(LOCAL_DEFAULT_ROUTES);
const secretMatches = createSecretMatcher('s');

/**
 * Gives back the upstream name for a request that passes and the reason for one that does not, so
 * one column of the table can hold both. Header names merge by exact spelling: a case replaces the
 * default only by writing `Host`, while `host` would add a second header beside it.
 */
function judged({
  headers = {},
  ...input
}: {
  readonly method?: string;
  readonly target?: string;
  readonly remoteAddress?: string;
  readonly servername?: string;
  readonly upgrade?: boolean;
  readonly headers?: Readonly<Record<string, string>>;
}): string {
  const verdict = gateRequest(
    {
      method: 'GET',
      target: '/',
      remoteAddress: '127.0.0.1',
      servername: LOCAL_HOST,
      upgrade: false,
      ...input,
      rawHeaders: Object.entries({
        Host: LOCAL_HOST,
        'X-Kelvora-Local-Secret': 's',
        ...headers,
      }).flat(),
    },
    secretMatches,
    routes,
  );
  return verdict.pass ? verdict.route.upstream : verdict.reason;
}

const FOREIGN = { 'sec-fetch-site': 'cross-site' };
/**
 * A link followed from a foreign site. The table shows that this combination passes with GET and
 * HEAD, while POST, an iframe destination or a socket upgrade turns it into a refusal.
 */
const NAVIGATION = { ...FOREIGN, 'sec-fetch-mode': 'navigate', 'sec-fetch-dest': 'document' };
const SOCKET = { upgrade: 'WebSocket', origin: LOCAL_ORIGIN };

test.each<[Parameters<typeof judged>[0], string]>([
  [{ remoteAddress: '::ffff:127.0.0.1' }, 'pages'],
  [{ remoteAddress: '::1' }, 'not-loopback'],
  [{ remoteAddress: '127.0.0.2' }, 'not-loopback'],
  [{ servername: LOCAL_HOST.toUpperCase() }, 'wrong-sni'],
  [{ headers: { Host: LOCAL_HOST.toUpperCase() } }, 'pages'],
  [{ method: 'get' }, 'pages'],
  [{ method: '' }, 'method'],
  [{ headers: { 'sec-fetch-site': 'none' } }, 'pages'],
  [{ headers: NAVIGATION }, 'pages'],
  [{ headers: NAVIGATION, method: 'HEAD' }, 'pages'],
  [{ headers: NAVIGATION, method: 'POST' }, 'fetch-metadata'],
  [{ headers: { ...NAVIGATION, 'sec-fetch-dest': 'iframe' } }, 'fetch-metadata'],
  [
    { headers: { ...FOREIGN, 'sec-fetch-site': 'same-site', 'sec-fetch-mode': 'cors' } },
    'fetch-metadata',
  ],
  [{ headers: { ...NAVIGATION, ...SOCKET }, upgrade: true, target: '/ws/' }, 'fetch-metadata'],
  [{ headers: { origin: `${LOCAL_ORIGIN}/` } }, 'origin'],
  [{ headers: SOCKET, upgrade: true, target: '/ws/events' }, 'backend'],
  [{ headers: SOCKET, upgrade: true, target: '/ws/events', method: 'POST' }, 'method'],
])('judges %j: %s', (input, verdict) => {
  expect(judged(input)).toBe(verdict);
});

test('takes only targets that everybody reads the same way', () => {
  // Dots matter only as a whole path segment, so `/a/..b` and `/...` pass, and so does `/../`
  // behind a question mark. The last target is one slash and 16,383 letters, 16,384 characters
  // together, the longest that is accepted.
  const plain = ['/', '/a/..b', '/a?x=/../', '/...', '/é', `/${'a'.repeat(16_383)}`];
  const odd = ['', 'a', '/a#b', '/a\\b', '/a/..', '/./a', '/%2e', '/a/%2E%2e/b', '/a/.%2E?x'];
  // Blanks and control characters are refused in the query too, as `/a?x\n` shows. The last target
  // has 16,385 characters, one above the limit.
  const hidden = ['/a b', '/a\tb', '/a\u007f', '/a\0', '/a?x\n', `/${'a'.repeat(16_384)}`];
  expect(plain.filter(target => !isPlainTarget(target))).toEqual([]);
  expect([...odd, ...hidden].filter(isPlainTarget)).toEqual([]);
});

test('the longest prefix serves a target', () => {
  // Each upstream is named after its prefix. The table runs from the shortest prefix to the
  // longest, so a lookup that took the first match without sorting would send everything to `/`.
  const table = ['/', '/ws/', '/ws/deep/'].map(prefix => ({ prefix, upstream: prefix }));
  const sorted = normalizeRoutes(table);
  // A prefix also serves its own path without the final slash, so `/ws` goes to `/ws/`, but `/wsx`
  // falls back to `/`. The query takes no part: `/ws?/ws/deep/` stays with `/ws/`.
  const served = ['/ws', '/ws/x?y', '/wsx', '/ws/deep', '/ws?/ws/deep/', '/'];
  expect(served.map(target => routeFor(sorted, target)?.prefix)).toEqual([
    '/ws/',
    '/ws/',
    '/',
    '/ws/deep/',
    '/ws/',
    '/',
  ]);
});

// A prefix has to begin and end with a slash and hold no blank. The duplicate case works because
// the default table already has a route for `/`.
test.each([
  [[{ prefix: '/ws', upstream: 'a' }], 'Invalid route prefix: /ws'],
  [[{ prefix: 'ws/', upstream: 'a' }], 'Invalid route prefix: ws/'],
  [[{ prefix: '/w s/', upstream: 'a' }], 'Invalid route prefix: /w s/'],
  [[...LOCAL_DEFAULT_ROUTES, { prefix: '/', upstream: 'a' }], 'Duplicate route prefix: /'],
  [[{ prefix: '/', upstream: '' }], 'A route needs an upstream name.'],
])('a faulty route table throws: %j', (table, message) => {
  expect(() => normalizeRoutes(table)).toThrow(message);
});

test('a program learns from the front alone where a request came from', () => {
  // Two Connection headers, in different case, name X-Once and x-twice; both named headers must
  // go, whatever their spelling. The client also brings its own forwarding headers and a forged
  // hop value, none of which may survive.
  const sent = [
    ...['Host', LOCAL_HOST, 'Cookie', 'a=b', 'Cookie', 'c=d'],
    ...['Connection', 'keep-alive, X-Once', 'connection', 'x-twice', 'X-Once', '1', 'x-Twice', '1'],
    ...['X-Forwarded-For', '8.8.8.8', 'Forwarded', 'for=8.8.8.8', 'X-Real-IP', '8.8.8.8'],
    ...['Proxy-Authorization', 'x', 'X-Kelvora-Local-Secret', 's', 'X-Kelvora-Local-Hop', 'forged'],
  ];
  // The forwarding headers and the hop value are written anew behind the kept ones, while the two
  // cookies stay separate entries. The comparison covers the order as well.
  expect(upstreamRequestHeaders(sent, { upgrade: false, hopValue: 'hop' })).toEqual([
    ...['Host', LOCAL_HOST, 'Cookie', 'a=b', 'Cookie', 'c=d'],
    ...['X-Forwarded-Proto', 'https', 'X-Forwarded-Host', LOCAL_HOST],
    ...['X-Forwarded-For', '127.0.0.1', 'x-kelvora-local-hop', 'hop'],
  ]);
});

test('a page gets no secret and nothing that was meant for one hop', () => {
  const answer = [
    ...['Set-Cookie', 'a=b', 'Set-Cookie', 'c=d', 'Connection', 'x-once', 'X-Once', '1'],
    ...['Transfer-Encoding', 'chunked', 'Upgrade', 'other', 'X-Kelvora-Local-Hop', 'hop'],
  ];
  // Cookies must stay two entries, since Set-Cookie values cannot be joined into one header.
  const kept = ['Set-Cookie', 'a=b', 'Set-Cookie', 'c=d'];
  expect(clientResponseHeaders(answer, { upgrade: false })).toEqual(kept);
  // For an upgrade the front writes its own Upgrade and Connection pair in place of the answer's
  // `other` and `x-once`. X-Once itself stays here, while Transfer-Encoding and the hop value
  // still go.
  expect(clientResponseHeaders(answer, { upgrade: true })).toEqual([
    ...['Upgrade', 'websocket', 'Connection', 'Upgrade'],
    ...kept,
    ...['X-Once', '1'],
  ]);
});
