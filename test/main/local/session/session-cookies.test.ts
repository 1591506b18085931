/*
 * Checks how the local session lives in the cookies of a memory session: how it is placed and
 * removed, how its id is read from the token and when its disappearance counts as a loss. The
 * watch compares each cookie change with the session it was told to expect, so the order of
 * `expect`, `place` and `remove` matters in the later tests.
 */
import { expect, test } from 'vitest';
import {
  LOCAL_CSRF_COOKIE,
  LOCAL_SESSION_COOKIE,
  placeLocalSession,
  removeLocalSession,
  sessionCookies,
  sessionIdOfToken,
} from '../../../../src/main/local/session/session-cookies.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';
import { memorySession } from '../../../support/memory-session.ts';

const NOW = Date.UTC(2026, 0, 1);
const LATER = new Date(NOW + 60_500).toISOString();

/**
 * Three parts joined by dots, with the claims in the middle one. Nothing is signed: another
 * `signature` merely gives a different token with the same claims.
 */
function tokenOf(claims: unknown, signature = 'c2ln'): string {
  return `aGVhZA.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.${signature}`;
}

const TOKEN = tokenOf({ sessionId: 's-1' });

test('places the session for the private host alone, out of reach of scripts', async () => {
  const { session, jar } = memorySession();
  // This older cookie has to be gone afterwards, since the jar is expected to hold the session
  // cookie alone.
  await session.cookies.set({ url: `${LOCAL_ORIGIN}/`, name: LOCAL_CSRF_COOKIE, value: 'old' });
  await placeLocalSession(session.cookies, { token: TOKEN, expiresAt: LATER }, NOW);
  // No expiry date is among the fields although `expiresAt` was given, so the cookie lasts no
  // longer than the browser session.
  expect([...jar.values()]).toEqual([
    {
      url: `${LOCAL_ORIGIN}/`,
      name: LOCAL_SESSION_COOKIE,
      value: TOKEN,
      path: '/',
      secure: true,
      httpOnly: true,
      sameSite: 'strict',
    },
  ]);
});

// `a.b.` and 4093 letters make a token of 4097 characters. An end equal to `NOW` already counts as
// past.
test.each([
  ['two parts', 'a.b', LATER],
  ['four parts', 'a.b.c.d', LATER],
  ['an empty part', 'a..c', LATER],
  ['filled base64', 'a.b.c=', LATER],
  ['a line end', 'a.b.c\n', LATER],
  ['too long a token', `a.b.${'c'.repeat(4093)}`, LATER],
  ['an end that is now', TOKEN, new Date(NOW).toISOString()],
  ['an end that is no time', TOKEN, 'tomorrow'],
])('refuses %s and leaves the store alone', async (_, token, expiresAt) => {
  const { session, jar } = memorySession();
  await session.cookies.set({ url: `${LOCAL_ORIGIN}/`, name: LOCAL_CSRF_COOKIE, value: 'old' });
  const placing = placeLocalSession(session.cookies, { token, expiresAt }, NOW);
  await expect(placing).rejects.toThrow('LOCAL_COOKIE_REFUSED');
  // The refusal comes before any change: even the old cookie, which a successful placing removes,
  // is still there.
  expect([...jar.keys()]).toEqual([LOCAL_CSRF_COOKIE]);
});

test('a removal that fails is told, and the other cookie still goes', async () => {
  const { session, jar } = memorySession({ failing: [`remove ${LOCAL_SESSION_COOKIE}`] });
  const url = `${LOCAL_ORIGIN}/`;
  for (const name of [LOCAL_SESSION_COOKIE, LOCAL_CSRF_COOKIE]) {
    await session.cookies.set({ url, name, value: 'x' });
  }
  // The error is told only after both removals were tried, so the jar keeps just the cookie whose
  // removal failed.
  await expect(removeLocalSession(session.cookies)).rejects.toThrow('LOCAL_COOKIE_FAILED');
  expect([...jar.keys()]).toEqual([LOCAL_SESSION_COOKIE]);
});

test('reads a session id of sound form alone', () => {
  // One character is enough and 256 are still read, but 257 are not. A number is not turned into
  // text.
  const ids = ['s', 'x'.repeat(256), '', 'x'.repeat(257), 7, null];
  expect(ids.map(sessionId => sessionIdOfToken(tokenOf({ sessionId })))).toEqual([
    's',
    'x'.repeat(256),
    null,
    null,
    null,
    null,
  ]);
  // A list, null, claims that cannot be read and a token that is no text give null and do not
  // throw.
  expect([tokenOf(['s']), tokenOf(null), 'a.b.c', 7].map(sessionIdOfToken)).toEqual(
    Array(4).fill(null),
  );
});

function watched() {
  const store = memorySession();
  const cookies = sessionCookies(store.session);
  const losses: string[] = [];
  const watch = cookies.watch(() => {
    losses.push('lost');
    // The listener fails on purpose, after it has noted the loss. Its error must not reach whoever
    // changed the cookie.
    throw new Error('a lock that fails');
  });
  return { ...store, change: store.change, cookies, watch, losses };
}

const OWN = { name: LOCAL_SESSION_COOKIE, domain: LOCAL_HOST };

// The last number is how many losses are told. A removal with the cause `overwrite` only makes
// room for a new value and is none, while a domain with a leading dot and capitals still counts as
// the own host.
test.each([
  [
    'a new token of the same session',
    { ...OWN, value: tokenOf({ sessionId: 's-1' }, 'bmV3') },
    'explicit',
    false,
    0,
  ],
  ['the removal before a new value', OWN, 'overwrite', true, 0],
  ['another host', { ...OWN, domain: 'example.org' }, 'explicit', true, 0],
  ['another cookie', { ...OWN, name: LOCAL_CSRF_COOKIE }, 'explicit', true, 0],
  [
    'a token of another session',
    { ...OWN, value: tokenOf({ sessionId: 's-2' }) },
    'explicit',
    false,
    1,
  ],
  ['a token without a session', { ...OWN, value: 'a.b.c' }, 'explicit', false, 1],
  ['an expiry', { ...OWN, domain: `.${LOCAL_HOST.toUpperCase()}` }, 'expired', true, 1],
  ['a removal', OWN, 'explicit', true, 1],
] as const)('after the session was placed, %s', async (_, cookie, cause, removed, lost) => {
  const { change, cookies, watch, losses } = watched();
  // Set before the cookie is placed, so the watch knows the session when its first change arrives.
  watch.expect(TOKEN);
  await cookies.place({ token: TOKEN, expiresAt: LATER }, NOW);
  change(cookie, cause, removed);
  // The same change again: a loss is told once, so the count never goes above 1.
  change(cookie, cause, removed);
  expect(losses).toHaveLength(lost);
});

test('a removal at a lock, or after the stop, is no loss', async () => {
  const { change, cookies, watch, losses } = watched();
  watch.expect(TOKEN);
  await cookies.place({ token: TOKEN, expiresAt: LATER }, NOW);
  // With null no session is expected, so the removal that follows is no loss.
  watch.expect(null);
  await cookies.remove();
  // Expecting the session again makes sure that it is the stop, and not the null before it, that
  // silences the expiry.
  watch.expect(TOKEN);
  watch.stop();
  change(OWN, 'expired', true);
  expect(losses).toEqual([]);
});
