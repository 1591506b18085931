import type { Cookie, CookieCause, Cookies, Session } from '../../../platform/sessions.ts';
import { codedError } from '../../../shared/coded-error.ts';
import {
  isSessionToken,
  type Session as LocalSession,
} from '../../../shared/contracts/account-messages.ts';
import { LOCAL_HOST, LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import { safely } from '../../../shared/guarded.ts';
import { isRecord, parseJson, text } from '../../../shared/strict-read.ts';

/** Carries the backend's session token while the workspace is unlocked. */
export const LOCAL_SESSION_COOKIE = 'auth_token';
/** The pages' own companion to it, which the main side only removes. */
export const LOCAL_CSRF_COOKIE = 'csrf_token';
const LOCAL_COOKIE_URL = `${LOCAL_ORIGIN}/`;
const COPIED: readonly string[] = [LOCAL_SESSION_COOKIE, 'app_language'];

class LocalCookieError extends codedError('LocalCookieError', {
  LOCAL_COOKIE_REFUSED: 'LOCAL_COOKIE_REFUSED',
  LOCAL_COOKIE_FAILED: 'LOCAL_COOKIE_FAILED',
}) {}

export type SessionCookies = ReturnType<typeof sessionCookies>;

/** The cookies of the page session, as the workspace's access uses them. */
export function sessionCookies({ cookies }: Pick<Session, 'cookies'>) {
  return Object.freeze({
    place: (placed: LocalSession, nowMs: number) => placeLocalSession(cookies, placed, nowMs),
    remove: () => removeLocalSession(cookies),
    /** The last resort: empties the page session's whole cookie storage. */
    clear: cookies.clear,
    watch: (onLost: () => void) => watchLocalSessionCookie(cookies, onLost),
  });
}

type PlacedSession = ReturnType<typeof placedSessionOf>;

/** Gives the pages their session; tell the watch what to expect before this. */
export async function placeLocalSession(
  cookies: Cookies,
  { token, expiresAt }: LocalSession,
  nowMs: number = Date.now(),
): Promise<void> {
  if (!isSessionToken(token) || !(Date.parse(expiresAt) > nowMs)) {
    throw new LocalCookieError('LOCAL_COOKIE_REFUSED');
  }
  try {
    await cookies.remove(LOCAL_COOKIE_URL, LOCAL_CSRF_COOKIE);
    await cookies.set({
      url: LOCAL_COOKIE_URL,
      name: LOCAL_SESSION_COOKIE,
      value: token,
      path: '/',
      secure: true,
      httpOnly: true,
      sameSite: 'strict',
      // Without an end of its own: the person may set the clock, and its loss would lock.
    });
  } catch {
    throw new LocalCookieError('LOCAL_COOKIE_FAILED');
  }
}

/**
 * Signs the session of the pages that show files in to the workspace, in the language of the
 * workspace's own page. The copied cookies are HTTP-only, so that the pages can't read them.
 */
export async function copyLocalSession(from: Cookies, to: Cookies): Promise<void> {
  const own = (await from.all()).filter(
    ({ name, domain }) => COPIED.includes(name) && isPrivateHost(domain),
  );
  await Promise.all(
    own.map(({ name, value }) =>
      to.set({
        ...{ url: LOCAL_COOKIE_URL, name, value, path: '/' },
        ...{ secure: true, httpOnly: true, sameSite: 'strict' },
      }),
    ),
  );
}

export async function removeLocalSession(cookies: Cookies): Promise<void> {
  const names = [LOCAL_SESSION_COOKIE, LOCAL_CSRF_COOKIE];
  const removals = await Promise.allSettled(
    names.map(async name => cookies.remove(LOCAL_COOKIE_URL, name)),
  );
  if (removals.some(({ status }) => status === 'rejected')) {
    throw new LocalCookieError('LOCAL_COOKIE_FAILED');
  }
}

function placedSessionOf(token: string) {
  return Object.freeze({ token, sessionId: sessionIdOfToken(token) });
}

/** Only compared, never trusted: the token's signature is the backend's matter. */
export function sessionIdOfToken(token: unknown): string | null {
  if (!isSessionToken(token)) return null;
  const claims = parseJson(Buffer.from(token.split('.')[1] ?? '', 'base64url'));
  if (!isRecord(claims) || !Object.hasOwn(claims, 'sessionId')) return null;
  return isSessionId(claims.sessionId) ? claims.sessionId : null;
}

type CookieChange = readonly [cookie: Cookie, cause: CookieCause, removed: boolean];

function judgeSessionCookieChange(
  [{ name, value, domain }, cause, removed]: CookieChange,
  placed: PlacedSession | null,
): 'unrelated' | 'kept' | 'lost' {
  if (name !== LOCAL_SESSION_COOKIE || !isPrivateHost(domain) || !placed) return 'unrelated';
  // A replaced cookie is told twice: its removal first, then the new value, which decides.
  if (removed) return cause === 'overwrite' ? 'kept' : 'lost';
  const isSameSession = placed.sessionId !== null && sessionIdOfToken(value) === placed.sessionId;
  return value === placed.token || isSameSession ? 'kept' : 'lost';
}

/** Tells once when the placed session is removed, expires or gives way to another one. */
function watchLocalSessionCookie(source: Cookies, onLost: () => void) {
  let placed: PlacedSession | null = null;
  const unlisten = source.on('changed', (...change) => {
    if (judgeSessionCookieChange(change, placed) !== 'lost') return;
    placed = null;
    safely(onLost, undefined);
  });
  return Object.freeze({
    /** The session that must now stay placed; null while there is none. */
    expect(token: string | null) {
      placed = token === null ? null : placedSessionOf(token);
    },
    stop() {
      placed = null;
      unlisten();
    },
  });
}

const isSessionId = text(256);

export function isPrivateHost(domain: string | undefined): boolean {
  return domain === undefined || domain.toLowerCase().replace(/^\./, '') === LOCAL_HOST;
}
