/*
 * Carries the calls on one session's cookies to the window host and tells listeners what the host
 * reports as changed. Calls go out with the session's number, and expiry turns from the host's
 * milliseconds into seconds on reading and back on writing. Changes run the other way: a batch
 * handed to `changed` gets a cause for each entry and goes to the emitter behind `cookies`.
 */
import { type Emitter, emitter, heard } from './events.ts';
import type { Host } from './host.ts';
import type { HostEvents } from './protocol/events.ts';
import type { CookieFacts } from './protocol/records.ts';

export type Cookies = ReturnType<typeof sessionCookies>['cookies'];

interface CookieEvents {
  /** A replaced cookie is first removed with `overwrite`, then added. */
  changed: readonly [cookie: Cookie, cause: CookieCause, removed: boolean];
}

export type Cookie = Pick<CookieFacts, 'name' | 'value' | 'domain' | 'path'>;

export interface StoredCookie extends Omit<CookieFacts, 'expires'> {
  /** Seconds since the epoch; absent: it ends with the session. */
  readonly expirationDate?: number;
}

/** With a domain also of all hosts below it, else of the address's own host alone. */
export interface NewCookie extends Partial<StoredCookie> {
  readonly url: string;
  readonly name: string;
  readonly value: string;
}

export type CookieCause = 'explicit' | 'overwrite' | 'expired';

export function sessionCookies(host: Host, session: number, now: () => number) {
  const events: Emitter<CookieEvents> = emitter();
  return Object.freeze({
    cookies: Object.freeze({
      ...heard(events),
      async all() {
        const cookies = await host.call('cookies.all', { session });
        return cookies.map(({ expires, ...cookie }) => ({
          ...cookie,
          ...(expires !== null && { expirationDate: expires / 1000 }),
        }));
      },
      /** The change is told before this resolves. */
      async set({ url, expirationDate, ...cookie }: NewCookie) {
        // Only an absent date makes a session cookie: 0 goes out as 0, a time long past, and 1.5
        // as 1500.
        const expires = expirationDate === undefined ? null : expirationDate * 1000;
        const defaults = { path: '/', secure: false, httpOnly: false, sameSite: 'lax' } as const;
        await host.call('cookies.set', {
          session,
          url,
          cookie: { ...defaults, domain: '', ...cookie, expires },
        });
      },
      async remove(url: string, name: string) {
        await host.call('cookies.remove', { session, url, name });
      },
      async clear() {
        await host.call('cookies.clear', { session });
      },
    }),
    changed(changes: HostEvents['cookies.changed']['changes']) {
      changes.forEach(({ cookie, removed }, at) => {
        const { name, value, domain, path } = cookie;
        // Looks only at later entries, so the order of the batch counts: removed then added gives
        // `overwrite` and `explicit`, while added then removed is no replacement.
        const replaced =
          removed &&
          changes.slice(at).some(next => !next.removed && isSameCookie(next.cookie, cookie));
        const cause = replaced
          ? 'overwrite'
          : removed && isOver(cookie, now())
            ? 'expired'
            : 'explicit';
        events.tell('changed', Object.freeze({ name, value, domain, path }), cause, removed);
      });
    },
  });
}

/**
 * The value is not compared, so a cookie with a new value still replaces the old one.
 */
function isSameCookie(a: CookieFacts, b: CookieFacts): boolean {
  return a.name === b.name && a.domain === b.domain && a.path === b.path;
}

/**
 * Both times are milliseconds, and the very moment of expiry counts as over.
 */
function isOver({ expires }: CookieFacts, now: number): boolean {
  return expires !== null && expires <= now;
}
