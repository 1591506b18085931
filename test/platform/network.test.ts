/*
 * Drives the session proxy over real loopback sockets with hand-written HTTP. `oneSession` admits
 * one session under given rules and hands out `open` for tunnels and `get` for plain requests;
 * both go through `said`, which gathers the raw answer. The site at the far end keeps what it
 * heard, so a test can check both sides: what the page got back and what actually left the proxy.
 * Servers and clocks belong to one test each and share nothing.
 */
import { once } from 'node:events';
import { createServer as createHttpServer } from 'node:http';
import { type AddressInfo, connect, createServer, type Server } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { HostError } from '../../src/platform/host.ts';
import { shownLogin } from '../../src/platform/network/connect-through-proxy.ts';
import { createNetwork } from '../../src/platform/network/network.ts';
import { createSessionProxy, type SessionRules } from '../../src/platform/network/session-proxy.ts';
import type { SystemProxy } from '../../src/platform/protocol/records.ts';
import { joinSockets } from '../../src/shared/join-sockets.ts';
import { manualClock } from '../support/manual-clock.ts';
import { systemProxy } from '../support/system-proxy.ts';

/**
 * The first bytes are those of a TLS handshake record, which is how a tunnel's traffic shows that
 * it is encrypted. The rest is no real handshake, as the site answers anything.
 */
const TLS_HELLO = '\u0016\u0003\u0001hello';

/** Addresses where nobody answers, before the one that does. */
const DEAD: Readonly<Record<string, readonly string[]>> = {
  'dead.test': ['::1', '192.0.2.1'],
  'both.test': ['127.0.0.3'],
  'endless.test': Array.from({ length: 100 }, () => '::1'),
};

/** A proxy with one session, on a computer whose settings may name a proxy of their own. */
async function oneSession(rules: SessionRules = {}, systemProxy: SystemProxy | null = null) {
  const site = await anySite();
  const network = createNetwork({
    host: { call: async () => systemProxy as never },
    resolve: async name => [...(DEAD[name] ?? []), '127.0.0.1'],
  });
  const proxy = createSessionProxy(network);
  const { login, cut } = proxy.admit(() => rules);
  const ports = await proxy.open();
  const [port = 0] = ports;
  // It brings its own line end, so the requests below need one more to close the head, and an
  // empty `shown` still leaves a well-formed request.
  const header = `Proxy-Authorization: ${shownLogin(login)}\r\n`;
  return {
    site,
    ports,
    port,
    header,
    cut,
    open: (name: string, first: string, shown = header) =>
      said(port, `CONNECT ${name}:${site.port} HTTP/1.1\r\n${shown}\r\n`, first),
    // `said` returns once the connection closes, so the request asks for no reuse.
    get: (url: string, shown = header) =>
      said(port, `GET ${url} HTTP/1.1\r\nHost: a\r\nProxy-Connection: close\r\n${shown}\r\n`),
  };
}

/** Answers whatever it is told, and remembers it. */
async function anySite() {
  const heard: string[] = [];
  const server = createServer(socket =>
    socket
      .on('error', () => {})
      .on('data', bytes => {
        const text = bytes.toString('latin1');
        heard.push(text);
        // The proxy header is there so that a test can see it taken out on the way to the page.
        const head = 'HTTP/1.1 200 OK\r\nContent-Length: 5\r\nProxy-Authenticate: Basic\r\n\r\n';
        socket.end(text.startsWith('GET') ? `${head}plain` : 'heard');
      }),
  );
  return { port: await portOf(server), heard };
}

/**
 * Port 0 lets the system choose a free one. The server is closed through the running test, so this
 * must be called from inside one.
 */
async function portOf(server: Server, port = 0, host = '127.0.0.1'): Promise<number> {
  server.listen(port, host);
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  return (server.address() as AddressInfo).port;
}

/** All that comes back until the other side has ended; `next` is said once it has answered. */
async function said(port: number, text: string, next = ''): Promise<string> {
  const socket = connect({ port, host: '127.0.0.1' })
    .setEncoding('latin1')
    .on('error', () => {});
  socket.write(text, 'latin1');
  let answer = '';
  socket.on('data', part => {
    // `answer` is still empty at the first part alone, so `next` goes out once, for instance after
    // the 200 that opens a tunnel.
    if (answer === '' && next !== '') socket.write(next, 'latin1');
    answer += part;
  });
  await once(socket, 'close');
  return answer;
}

test('a stranger on this computer reaches nothing through the proxy of the sessions', async () => {
  const { site, open, get } = await oneSession();
  // One request shows no login at all, the other a login with an empty password.
  for (const shown of [
    '',
    `Proxy-Authorization: ${shownLogin({ user: 'session-0', password: '' })}\r\n`,
  ]) {
    expect(await open('a.test', TLS_HELLO, shown)).toMatch(/^HTTP\/1.1 407/);
    expect(await get(`http://a.test:${site.port}/`, shown)).toMatch(/^HTTP\/1.1 407/);
  }
  expect(site.heard).toEqual([]);
});

test('what a session may reach answers it, and never sees its login', async () => {
  const { site, open, get } = await oneSession();
  expect(await open('a.test', 'any words')).toMatch(/^HTTP\/1.1 200.*heard$/s);
  const answer = await get(`http://a.test:${site.port}/path?query`);
  expect(answer).toMatch(/^HTTP\/1.1 200.*plain$/s);
  expect(answer).not.toContain('Proxy-Authenticate');
  // The tunnel's words arrive untouched, while the absolute address of the GET has become a path,
  // as a site expects it.
  expect(site.heard).toEqual([
    'any words',
    expect.stringMatching(/^GET \/path\?query HTTP\/1.1\r\nHost: a\r\n/),
  ]);
  // This also covers the Proxy-Connection header that `get` sends.
  expect(site.heard.join()).not.toMatch(/proxy/i);
});

test.each([
  '407 Login',
  '101 Switching Protocols',
  '101 Switching Protocols\r\nUpgrade: any\r\nConnection: Upgrade',
  '099 Low',
  '200 \u0001',
])('a page gets no answer that begins with %j', async status => {
  const { get } = await oneSession();
  const server = createServer(socket =>
    socket
      .on('error', () => {})
      .once('data', () =>
        socket.write(`HTTP/1.1 ${status}\r\nContent-Length: 0\r\n\r\n`, 'latin1'),
      ),
  );
  // The page gets no byte of such an answer, not even an error page: the connection just closes.
  expect(await get(`http://a.test:${await portOf(server)}/`)).toBe('');
});

test('a page hears of a stream as it opens, before its first words', async () => {
  const { port, header } = await oneSession();
  // The head is sent without a body and the response never ends, so a proxy that waited for
  // content would leave the page waiting here.
  const site = await portOf(createHttpServer((_, response) => response.flushHeaders()));
  const page = connect(port, '127.0.0.1');
  page.write(`GET http://a.test:${site}/ HTTP/1.1\r\nHost: a\r\n${header}\r\n`);
  expect(String(await once(page, 'data'))).toMatch(/^HTTP\/1.1 200/);
  page.destroy();
});

test('many pages may connect before any of them has shown its login', async () => {
  const { port, header, site } = await oneSession();
  // The first request goes out while 199 other connections stand open and silent, so a low limit
  // on those without a login would fail it.
  const pages = Array.from({ length: 200 }, () => connect(port, '127.0.0.1'));
  // The last one is answered only when all are there.
  for (const page of pages.reverse()) {
    page.write(`GET http://a.test:${site.port}/ HTTP/1.1\r\nHost: a\r\n${header}\r\n`);
    expect(String(await once(page, 'data'))).toMatch(/^HTTP\/1.1 200/);
    page.destroy();
  }
});

test('a port with many tunnels of a session sends it on to the next, and the last one never', async () => {
  const { ports, header } = await oneSession();
  const site = await portOf(createServer(socket => socket.on('error', () => {})));
  const reached = async (port: number) => {
    const page = connect(port, '127.0.0.1').on('error', () => {});
    // The tunnels stay open until the test ends, since the limit concerns those open at the same
    // time.
    onTestFinished(() => void page.destroy());
    page.write(`CONNECT a.test:${site} HTTP/1.1\r\n${header}\r\n`);
    return new Promise(resolve => {
      // A promise settles once, so a close after the first data changes nothing; a close without
      // data counts as turned away.
      page.once('data', () => resolve(true)).once('close', () => resolve(false));
    });
  };
  const most = { first: ports[0] ?? 0, last: ports.at(-1) ?? 0 };
  const count = async (port: number) => {
    const all = await Promise.all(Array.from({ length: 40 }, () => reached(port)));
    return all.filter(Boolean).length;
  };
  // Of 40 tunnels the first port takes 24 and closes the other 16 unanswered. The last port has no
  // next one to send them to and takes all 40.
  expect([await count(most.first), await count(most.last)]).toEqual([24, 40]);
});

test.each([
  ['GET', null],
  ['CONNECT', null],
  ['CONNECT', 'http'],
  ['CONNECT', 'socks'],
] as const)(
  'a site that never answers is left as soon as the page has gone: %s, proxy %s',
  async (method, kind) => {
    // Half-open sockets keep the site from ending its side by itself, so the page's connection can
    // close only through the proxy's doing.
    const site = createServer({ allowHalfOpen: true });
    const place = { host: '127.0.0.1', port: await portOf(site) };
    // With a kind given, the silent server plays the computer's proxy itself, and the page leaves
    // amid that proxy's handshake. With null there is no proxy and the server is the site.
    const proxy = kind && { kind, ...place, user: '', password: '' };
    const { port, header } = await oneSession({}, proxy);
    const page = connect(port, '127.0.0.1');
    const url = method === 'GET' ? `http://a.test:${place.port}/` : `a.test:${place.port}`;
    page.write(`${method} ${url} HTTP/1.1\r\nHost: a\r\n${header}\r\n`);
    const [reached] = await once(site, 'connection');
    // The wait begins before the page ends, or the event could be missed, and `resume` is needed
    // because an unread socket never reports its end.
    const left = once(reached.resume(), 'end');
    page.end();
    await Promise.all([left, once(page.resume(), 'close')]);
    reached.destroy();
  },
);

test.each(['a.test', '127.0.0.1', '2130706433', '0x7f.1', '[::ffff:127.0.0.1]', '[::1]'])(
  'an address that is refused hears nothing, written as %s',
  async name => {
    const judged: string[] = [];
    // `push` returns the new length, at least 1, so this notes the address and refuses it every
    // time.
    const admits = (address: string) => judged.push(address) < 0;
    const { site, open, get } = await oneSession({ admits });
    expect(await open(name, TLS_HELLO)).toMatch(/^HTTP\/1.1 403/);
    expect(await get(`http://${name}:${site.port}/`)).toBe('');
    expect(site.heard).toEqual([]);
    // One judgement for the tunnel and one for the plain request. Odd spellings must reach the
    // judge as well: 2130706433 is 127 × 2^24 + 1, which is 127.0.0.1.
    expect(judged).toHaveLength(2);
  },
);

test('a name that has moved is judged at its new address', async () => {
  const clock = manualClock();
  const site = await anySite();
  let address = '127.0.0.1';
  const network = createNetwork({
    host: { call: async () => null as never },
    clock,
    resolve: async () => [address],
  });
  const open = () =>
    network.connect({ host: 'a.test', port: site.port }, { admits: peer => peer === '127.0.0.1' });
  (await open()).socket.destroy();
  address = '127.0.0.2';
  // Ten seconds are enough for the name to be looked up anew. The rule has not changed, so the
  // refusal shows that the new address was judged and not the earlier one.
  await clock.advance(10_000);
  await expect(open()).rejects.toMatchObject({ code: 'NETWORK_ADDRESS_REFUSED' });
});

test('of a name with several addresses only those are reached that are admitted', async () => {
  const { site, open } = await oneSession({ admits: address => address === '127.0.0.1' });
  let knocks = 0;
  const neighbour = createServer(socket => {
    knocks += 1;
    socket.destroy();
  });
  await portOf(neighbour, site.port, '127.0.0.3');
  expect(await open('both.test', 'any words')).toMatch(/heard$/);
  expect(knocks).toBe(0);
});

test('a name leads to whichever of its first addresses answers', async () => {
  const { open } = await oneSession();
  expect(await open('dead.test', 'any words')).toMatch(/heard$/);
  // The answering address comes here after 100 dead ones. The attempts stop before it, which keeps
  // a long list from holding a page up.
  expect(await open('endless.test', 'any words')).toMatch(/^HTTP\/1.1 403/);
});

test('what is encrypted goes on to the proxy of the computer, and nothing else does', async () => {
  const { asked, proxy, shown } = await systemProxy();
  // It stands in the own network, where no page may go.
  const { site, open, get } = await oneSession({ admits: () => false }, proxy);
  expect(await open('a.test', TLS_HELLO)).toMatch(/heard$/);
  expect(asked).toEqual([`a.test:${site.port} ${shown}`]);
  // `splice(0)` also empties the list, so the last check sees just what the unencrypted attempts
  // brought.
  expect(site.heard.splice(0)).toEqual([TLS_HELLO]);

  // The tunnel is asked for in the same way, but its first bytes are plain HTTP, and those decide.
  expect(await open('a.test', 'GET /socket HTTP/1.1\r\n\r\n')).not.toMatch(/plain$/);
  expect(await get(`http://a.test:${site.port}/`)).toBe('');
  expect(site.heard).toEqual([]);
});

test('a SOCKS proxy of the computer finds the name itself', async () => {
  const asked: string[] = [];
  const server = createServer(client =>
    client
      .on('error', () => {})
      .once('data', () => {
        // Version 5, and no login wanted.
        client.write(Buffer.from([5, 0]));
        client.once('data', wanted => {
          // In a SOCKS request for a name, five bytes come before the name and two bytes of port
          // after it. Cutting both off leaves `a.test`, which shows that it was not resolved
          // beforehand.
          asked.push(wanted.subarray(5, -2).toString());
          const site = connect({ port: wanted.readUInt16BE(wanted.length - 2), host: '127.0.0.1' });
          client.write(Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]));
          joinSockets(client, site);
        });
      }),
  );
  const place = { kind: 'socks', host: '127.0.0.1', port: await portOf(server) } as const;
  const { site, open } = await oneSession({}, { ...place, user: '', password: '' });
  expect(await open('a.test', TLS_HELLO)).toMatch(/heard$/);
  expect([asked, site.heard]).toEqual([['a.test'], [TLS_HELLO]]);
});

test('no proxy is asked for what lies on this computer', async () => {
  const { asked, proxy } = await systemProxy();
  const { site, open, get } = await oneSession({}, proxy);
  // The proxy is a working one, so the empty `asked` means that it was passed by, not that it
  // failed.
  for (const name of ['localhost', 'a.localhost', '127.0.0.1']) {
    expect(await open(name, TLS_HELLO)).toMatch(/heard$/);
    expect(await get(`http://${name}:${site.port}/`)).toMatch(/plain$/);
  }
  expect(asked).toEqual([]);
});

test('no connection is made if the system names only proxies that cannot be used', async () => {
  // The name resolves and the site listens, so a direct connection would succeed. It must not be
  // tried as a fallback, as that would go round the proxy the system asks for.
  const call = () => Promise.reject(new HostError('unsupported'));
  const resolve = async () => ['127.0.0.1'];
  const site = await anySite();
  const network = createNetwork({ host: { call }, resolve });
  const connecting = network.connect({ host: 'a.test', port: site.port });
  await expect(connecting).rejects.toMatchObject({ code: 'NETWORK_UNREACHABLE' });
});

test('a session that connects directly passes the proxy of the computer by', async () => {
  const { asked, proxy } = await systemProxy();
  // Without this rule the TLS tunnel would go to the proxy, and the plain request would reach
  // nothing.
  const { site, open, get } = await oneSession({ usesProxy: false }, proxy);
  expect(await open('a.test', TLS_HELLO)).toMatch(/heard$/);
  expect(await get(`http://a.test:${site.port}/`)).toMatch(/plain$/);
  expect(asked).toEqual([]);
});

test.each(['GET', 'CONNECT'])(
  'a session that goes offline loses what it has open and reaches nothing more: %s',
  async method => {
    // The session is admitted with a function that returns this very object, so a change to it
    // holds from the next request on.
    const rules = { isOffline: false };
    const { port, header, site, open, get, cut } = await oneSession(rules);
    const lasting = createServer(socket => socket.on('error', () => {}).resume());
    const place = `a.test:${await portOf(lasting)}`;
    const page = connect(port, '127.0.0.1').on('error', () => {});
    const url = method === 'GET' ? `http://${place}/` : place;
    page.write(`${method} ${url} HTTP/1.1\r\nHost: a\r\n${header}\r\n`);
    const [reached] = await once(lasting, 'connection');
    const ends = [page.resume(), reached].map(
      socket => new Promise(resolve => socket.once('close', resolve)),
    );
    // The rule changes before the cut, so that nothing reopened in between could pass under the
    // old one. `cut` ends what is open, the rule stops what comes later.
    rules.isOffline = true;
    cut();
    await Promise.all(ends);
    expect(await open('a.test', TLS_HELLO)).toMatch(/^HTTP\/1.1 403/);
    expect(await get(`http://a.test:${site.port}/`)).toBe('');
    expect(site.heard).toEqual([]);
  },
);
