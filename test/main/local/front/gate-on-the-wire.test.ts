/*
 * Sends raw bytes over TLS to a running front and checks the exact answer, the one counter that
 * moved and what the programs received. The first table holds well-formed requests that the gate
 * refuses with 403. The second holds requests whose framing or syntax can be read in more than one
 * way, or not at all, and which end in 400. Each case builds its own rig, so counters and records
 * start empty.
 */
import { expect, test } from 'vitest';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';
import { frontRig, requestHead, SECRET, upgradeHead } from './front-rig.ts';

/**
 * One answer for all refusals: the client cannot tell a missing secret from a wrong host, and only
 * the counters keep the reason. The test compares every byte, so any added header fails all these
 * cases.
 */
const REFUSED =
  'HTTP/1.1 403 Forbidden\r\ncontent-length: 0\r\ncache-control: no-store\r\nconnection: close\r\n\r\n';
const UNREADABLE = 'HTTP/1.1 400 Bad Request\r\ncontent-length: 0\r\nconnection: close\r\n\r\n';

const SECRET_HEADER = 'x-kelvora-local-secret';
/**
 * Puts a line break and a second header into the value. `twice('host', 'h')` is sent as `host: h`
 * followed by `HOST: h`, which also checks that doubles are found whatever their letter case.
 */
const twice = (name: string, value: string) => ({
  [name]: `${value}\r\n${name.toUpperCase()}: ${value}`,
});
const get = (target: string) => requestHead(`GET ${target} HTTP/1.1`);
const post = (headers: Record<string, string | null>) => requestHead('POST /a HTTP/1.1', headers);
/**
 * Follows directly behind the body in hidden(), whose keep-alive leaves the connection open for a
 * next request. A reader that ended the first request too early would take this up as a request of
 * its own.
 */
const SMUGGLED = get('/smuggled');

/** Another request hidden in the body, for whoever reads its length another way. */
const hidden = (headers: Record<string, string>, before = '') =>
  post({ connection: 'keep-alive', ...headers }) + before + SMUGGLED;

// In the case with thousands of headers the right secret comes first and the second one behind
// 2,500 short lines. Node keeps 2,000 headers by default, so a check of that shortened list would
// miss it; the lines take about 10,000 bytes and stay below Node's default limit of 16 KiB for a
// head. The CONNECT case is counted under its target, not its method. The strangers with an Expect
// header must get the plain refusal, with no `100 Continue` before it.
test.each<[what: string, bytes: string, counted: string]>([
  ['no secret', requestHead('GET / HTTP/1.1', { [SECRET_HEADER]: null }), 'refused:secret'],
  [
    'a doubled secret',
    requestHead('GET / HTTP/1.1', twice(SECRET_HEADER, SECRET)),
    'refused:secret',
  ],
  [
    'a wrong secret',
    requestHead('GET / HTTP/1.1', { [SECRET_HEADER]: `${SECRET}A` }),
    'refused:secret',
  ],
  ['an empty secret', requestHead('GET / HTTP/1.1', { [SECRET_HEADER]: '' }), 'refused:secret'],
  [
    'a second secret behind thousands of headers',
    requestHead('GET / HTTP/1.1', { a: `\r\n${'b:\r\n'.repeat(2500)}${SECRET_HEADER}: x` }),
    'refused:secret',
  ],
  ['no host', requestHead('GET / HTTP/1.1', { host: null }), 'refused:host'],
  ['a doubled host', requestHead('GET / HTTP/1.1', twice('host', LOCAL_HOST)), 'refused:host'],
  [
    'a host with a port',
    requestHead('GET / HTTP/1.1', { host: `${LOCAL_HOST}:443` }),
    'refused:host',
  ],
  ['the address as host', requestHead('GET / HTTP/1.1', { host: '127.0.0.1' }), 'refused:host'],
  ['a whole address as target', get(`${LOCAL_ORIGIN}/`), 'refused:target'],
  ['a way up', get('/a/../b'), 'refused:target'],
  ['an encoded way up', get('/a/.%2E/b'), 'refused:target'],
  ['a backslash', get('/a\\..\\b'), 'refused:target'],
  ['a star', requestHead('OPTIONS * HTTP/1.1'), 'refused:target'],
  ['TRACE', requestHead('TRACE / HTTP/1.1'), 'refused:method'],
  ['CONNECT', requestHead(`CONNECT ${LOCAL_HOST}:443 HTTP/1.1`), 'refused:target'],
  ['another method', requestHead('PROPFIND / HTTP/1.1'), 'refused:method'],
  [
    'a foreign page',
    requestHead('GET / HTTP/1.1', { 'sec-fetch-site': 'cross-site' }),
    'refused:fetch-metadata',
  ],
  [
    'a foreign origin',
    requestHead('POST / HTTP/1.1', { origin: 'https://example.org' }),
    'refused:origin',
  ],
  [
    'a doubled origin',
    requestHead('POST / HTTP/1.1', twice('origin', LOCAL_ORIGIN)),
    'refused:origin',
  ],
  [
    'a stranger who awaits 100',
    post({ [SECRET_HEADER]: null, expect: '100-continue', 'content-length': '1' }),
    'refused:secret',
  ],
  [
    'a stranger who expects more',
    post({ [SECRET_HEADER]: null, expect: 'more' }),
    'refused:secret',
  ],
  ['a WebSocket without origin', upgradeHead('/ws/', { origin: null }), 'refused:origin'],
  ['a WebSocket without secret', upgradeHead('/ws/', { [SECRET_HEADER]: null }), 'refused:secret'],
  ['a WebSocket to the pages', upgradeHead('/desktop'), 'refused:upgrade-not-allowed'],
  ['an upgrade to HTTP/2', upgradeHead('/ws/', { upgrade: 'h2c' }), 'refused:upgrade-kind'],
])('refuses %s', async (_, bytes, counted) => {
  const { exchange, front, pages, backend } = await frontRig();
  // Equality with a single answer also shows that the front closed the connection and sent nothing
  // before or after.
  expect(await exchange(bytes)).toBe(REFUSED);
  expect(front.counters()).toEqual({ [counted]: 1 });
  // Checks `requests` and not `seen`, so even a head passed on without its body would fail the
  // case.
  expect([...pages.requests, ...backend.requests]).toEqual([]);
});

// With `content-length: 5` beside chunks, the body `0\r\n\r\n` is exactly five bytes, so both
// readings end at the same place, and it is refused all the same. With the lengths 0 and 300 they
// part: by the first, the hidden request comes next; by the second, it is swallowed as body. Equal
// lengths given twice are refused as well. In the chunk cases the head is in order and only the
// body breaks the rules, for example a size of 1 followed by `abc`.
test.each([
  [
    'a length beside chunks',
    hidden({ 'content-length': '5', 'transfer-encoding': 'chunked' }, '0\r\n\r\n'),
  ],
  [
    'chunks beside a length',
    hidden({ 'transfer-encoding': 'chunked', 'content-length': '5' }, '0\r\n\r\n'),
  ],
  ['two lengths', hidden({ 'content-length': '0\r\ncontent-length: 300' })],
  ['the same length twice', hidden({ 'content-length': '0\r\ncontent-length: 0' })],
  ['a list of lengths', hidden({ 'content-length': '0, 0' })],
  ['a signed length', hidden({ 'content-length': '+0' })],
  ['a length with a blank before the colon', hidden({ 'content-length ': '0' })],
  ['an unknown encoding', hidden({ 'transfer-encoding': 'xchunked' })],
  ['an encoding after the chunks', hidden({ 'transfer-encoding': 'chunked, identity' })],
  ['a folded encoding', hidden({ 'transfer-encoding': '\r\n chunked' }, '0\r\n\r\n')],
  ['a bare line feed between headers', hidden({ a: 'b\ncontent-length: 0' })],
  ['a bare carriage return between headers', hidden({ a: 'b\rcontent-length: 0' })],
  ['bare line feeds only', SMUGGLED.replaceAll('\r\n', '\n')],
  ['a zero byte', hidden({ a: 'b\0' })],
  [
    'a chunk longer than its size',
    hidden({ 'transfer-encoding': 'chunked' }, '1\r\nabc\r\n0\r\n\r\n'),
  ],
  ['a chunk size with a sign', hidden({ 'transfer-encoding': 'chunked' }, '-1\r\n\r\n')],
  ['a chunk with bare line feeds', hidden({ 'transfer-encoding': 'chunked' }, '1\na\n0\n\n')],
  ['a lower-case method', requestHead('get / HTTP/1.1')],
  ['no HTTP at all', '\x16\x03\x01\r\n\r\n'],
])('cannot be led astray by %s', async (_, bytes) => {
  const { exchange, front, pages } = await frontRig();
  const answer = await exchange(bytes);
  // One answer for the whole connection: the hidden request must not get a second one.
  expect(answer).toBe(UNREADABLE);
  expect(front.counters()).toEqual({ 'client-error': 1 });
  // Here `seen` is the right record: where only a chunk is faulty, the valid head can reach the
  // program before the fault shows, but the request must never be complete.
  expect(pages.seen).toEqual([]);
});
