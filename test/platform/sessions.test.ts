/*
 * Checks what a session decides about traffic and pages: request headers, filters, redirects,
 * certificates, proxies, cookies and permissions. The desktop runs against a test host that plays
 * the engine: `question` asks for a verdict as the engine would, `fire` reports an event, `reply`
 * sets an answer, and `asked` lists what the desktop requested. `oneSession` also returns the
 * number under which the host knows the session, and host questions must carry it to reach the
 * right rules. Where nothing is set or a rule fails, the tests expect refusal.
 */
import { expect, test } from 'vitest';
import { ANYWHERE, testDesktop } from '../support/desktop.ts';
import { settled } from '../support/manual-clock.ts';

async function oneSession() {
  const made = await testDesktop();
  const session = made.desktop.sessions.fromPartition('work');
  // The first request belongs to 'work', because the default session is not created before someone
  // uses it. If nothing was asked, -1 stands for no session.
  const [{ session: number = -1 } = {}] = made.host.asked('session.create');
  return { ...made, session, number };
}

const FROM_PAGE = {
  url: 'https://work.test/a',
  method: 'GET',
  type: 'other',
  initiator: 'https://work.test',
} as const;

test('a partition names one session, on disk only when it is to be kept', async () => {
  const { desktop, host, session, folder } = await oneSession();
  const kept = desktop.sessions.fromPartition('persist:a/b');
  expect(desktop.sessions.fromPartition('work')).toBe(session);
  expect(desktop.sessions.default).not.toBe(session);
  expect(desktop.sessions.fromPartition('persist:a/b')).toBe(kept);
  desktop.sessions.fromPartition('persist:..');
  // Four creations for six lookups: repeated names make no new session, and the default one comes
  // third, when it is first touched. A null folder means memory only. The slash in `a/b` is
  // encoded to keep one folder level, and `..` becomes `.%2E` so that it cannot climb out of
  // Partitions.
  expect(host.asked('session.create').map(({ folder: at }) => at)).toEqual([
    null,
    `${folder}/Partitions/a%2Fb`,
    null,
    `${folder}/Partitions/.%2E`,
  ]);
});

test('a secret header goes to its own addresses alone, and no page can send one in its place', async () => {
  const { host, session, number } = await oneSession();
  const seen: (string | undefined)[] = [];
  session.setHeaderRule(['https://work.test/*', 'wss://work.test/*'], ({ initiatorOrigin }) => {
    seen.push(initiatorOrigin);
    // An undefined initiator stands for a navigation that no page began, as the empty string with
    // 'main-frame' below shows; it counts as the program's own.
    const isOwn = initiatorOrigin === undefined || initiatorOrigin === 'https://work.test';
    return isOwn ? { 'x-secret': 's' } : {};
  });
  const headersOf = (request: object) =>
    host.question('session.request', { session: number, ...FROM_PAGE, ...request });
  expect(headersOf({})).toEqual({ cancel: false, headers: { 'x-secret': 's' } });
  expect(headersOf({ initiator: '', type: 'main-frame' })).toMatchObject({
    headers: { 'x-secret': 's' },
  });
  // The rule grants nothing to this origin, yet the header is sent blank, which overrides a value
  // the page may have set itself.
  expect(headersOf({ initiator: 'null' })).toMatchObject({ headers: { 'x-secret': '' } });
  expect(headersOf({ url: 'https://work.test.evil.test/' })).toMatchObject({ headers: {} });
  expect(headersOf({ url: 'https://work.test:444/' })).toMatchObject({ headers: {} });
  // Three entries for five requests: the lookalike host and the other port match no pattern, so
  // the rule was not even consulted for them.
  expect(seen).toEqual(['https://work.test', undefined, 'null']);
});

test('no redirect takes a secret header to another host', async () => {
  const { desktop, host, session } = await oneSession();
  const { page } = desktop.windows.create({
    width: 1,
    height: 1,
    page: { session, rule: ANYWHERE },
  });
  session.setHeaderRule(['https://work.test/*'], () => ({ 'x-secret': 's' }));
  const redirect = (redirectedFrom: string, url: string) =>
    host.question('page.navigate', { page: page.id, url, mainFrame: true, redirectedFrom });
  // What the main side has asked for since does not matter.
  void page.load('https://third.test/');
  // Within the covered host a redirect may go on. From work.test to other.test it is stopped,
  // since the header could travel along. From other.test it is free again, because no header rule
  // covers that address.
  expect(redirect('https://work.test/', 'https://work.test/b')).toBe(true);
  expect(redirect('https://work.test/', 'https://other.test/')).toBe(false);
  expect(redirect('https://other.test/', 'https://third.test/')).toBe(true);
});

test('no redirect leads a frame to where its session may not go', async () => {
  const { desktop, host, session } = await oneSession();
  const { page } = desktop.windows.create({
    width: 1,
    height: 1,
    page: { session, rule: ANYWHERE },
  });
  // The filter for requests judges redirect targets as well, in the main frame and in inner frames
  // alike.
  session.setRequestFilter(({ url }) => !url.startsWith('https://router.test/'));
  for (const mainFrame of [true, false]) {
    const redirect = (url: string) =>
      host.question('page.navigate', {
        ...{ page: page.id, url, mainFrame },
        redirectedFrom: 'https://start.test/',
      });
    expect(redirect('https://other.test/')).toBe(true);
    expect(redirect('https://router.test/restart')).toBe(false);
  }
});

test.each([
  ['allowed', () => true, false],
  ['refused', () => false, true],
  [
    'in doubt',
    () => {
      // A filter that throws has given no verdict, and the request is then cancelled, not let
      // through.
      throw new Error('unreadable');
    },
    true,
  ],
])('a request that the filter finds %s', async (_name, filter, cancel) => {
  const { host, session, number } = await oneSession();
  session.setRequestFilter(filter);
  const verdict = host.question('session.request', { session: number, ...FROM_PAGE });
  expect(verdict.cancel).toBe(cancel);
});

test.each([true, false])('a certificate that the engine refuses, trusted %s', async trusted => {
  const { host, session, number } = await oneSession();
  const args = { session: number, host: 'work.test', certificate: 'PEM' };
  // Without a judge the engine's refusal stands.
  expect(host.question('session.certificate', args)).toBe(false);
  session.setCertificateJudge(
    ({ hostname, certificate }) =>
      hostname === 'work.test' && certificate.data === 'PEM' && trusted,
  );
  expect(host.question('session.certificate', args)).toBe(trusted);
});

test('each session takes the proxy of the computer or passes it by', async () => {
  const { desktop, host, session } = await oneSession();
  const proxy = { kind: 'http', host: 'proxy.test', port: 3128, user: '', password: '' } as const;
  host.reply('network.proxy', () => proxy);
  await session.setProxy('direct');
  // Both sessions see the same proxy of the computer; only the one set to 'direct' passes it by.
  const ways = [session, desktop.sessions.default].map(each =>
    each.resolveProxy('https://a.test/'),
  );
  expect(await Promise.all(ways)).toEqual(['DIRECT', 'PROXY proxy.test:3128']);
});

test('cookie changes tell their cause, own ones before the setting has ended', async () => {
  const { host, session, number } = await oneSession();
  const told: string[] = [];
  session.cookies.on('changed', ({ value }, cause, removed) =>
    told.push(`${removed ? '-' : '+'}${value} ${cause}`),
  );
  const cookie = (value: string, expires: number | null = null) => ({
    ...{ name: 'a', domain: 'work.test', path: '/', secure: true, httpOnly: true },
    ...{ sameSite: 'strict' as const, value, expires },
  });
  // The change is reported before the answer to `set` is given, so its listeners must have run by
  // the time the awaited call returns. The removal paired with a new cookie of the same name is
  // told as 'overwrite', the new one as 'explicit'.
  host.reply('cookies.set', ({ cookie: { value, expires } }) => {
    host.fire('cookies.changed', {
      session: number,
      changes: [
        { cookie: cookie('old'), removed: true },
        { cookie: cookie(value, expires), removed: false },
      ],
    });
    return null;
  });
  await session.cookies.set({
    url: 'https://work.test/',
    name: 'a',
    value: 'new',
    expirationDate: 9,
  });
  // `splice(0)` also empties the list, so the later check sees only the removals that follow.
  expect(told.splice(0)).toEqual(['-old overwrite', '+new explicit']);
  // `expirationDate` is in seconds and the host takes milliseconds: 9 becomes 9000. Without a
  // given domain an empty one is sent.
  expect(host.asked('cookies.set')[0]?.cookie).toMatchObject({ expires: 9000, domain: '' });
  const removed = (expires: number | null) => ({ cookie: cookie('x', expires), removed: true });
  // An expiry of 1 ms after the epoch is long past, so that removal is 'expired'; a cookie without
  // expiry can only have been removed on purpose.
  host.fire('cookies.changed', { session: number, changes: [removed(1), removed(null)] });
  expect(told).toEqual(['-x expired', '-x explicit']);
});

test('permissions are refused without a handler, and a wrap stands around a later one too', async () => {
  const { desktop, host, session } = await oneSession();
  const { page } = desktop.windows.create({
    width: 1,
    height: 1,
    page: { session, rule: ANYWHERE },
  });
  let request = 0;
  const ask = async () => {
    // Each request has its own number, and the answer comes a few turns later, so the last
    // `page.permit` is the one that belongs to it.
    request += 1;
    host.fire('page.permission', {
      page: page.id,
      request,
      origin: 'https://work.test',
      permission: 'media',
      media: ['audio'],
    });
    await settled();
    return host.asked('page.permit').at(-1)?.granted;
  };
  expect(await ask()).toBe(false);
  // The wrap turns the answer round and is set before the handler. 'audio' is granted by the
  // handler, so false shows that the wrap surrounds it, and true after `unwrap` shows the handler
  // alone.
  const unwrap = session.wrapPermissionHandler(inner => async asked => !(await inner(asked)));
  session.setPermissionHandler(({ mediaTypes }) => mediaTypes.includes('audio'));
  expect(await ask()).toBe(false);
  unwrap();
  expect(await ask()).toBe(true);
});
