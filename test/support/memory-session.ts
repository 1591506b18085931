/*
 * Keeps a session's cookies and settings in plain memory behind the `Session` interface, for tests
 * to read back. Cookie writes go to `jar` and are told to the listeners in `changes`, which a test
 * can also reach through `change`; several setters leave their argument in `installed`. Operations
 * named in `failing` reject before they touch either.
 */
import type {
  CertificateJudge,
  Cookie,
  CookieCause,
  HeaderRule,
  NewCookie,
  PermissionHandler,
  RequestFilter,
  Session,
} from '../../src/platform/sessions.ts';
import { listenerList } from '../../src/shared/listeners.ts';

interface MemorySession {
  readonly session: Session;
  /**
   * Keyed by name alone: a cookie of the same name for another host takes the place of the first.
   */
  readonly jar: ReadonlyMap<string, NewCookie>;
  /** The store changes a cookie by itself, as at an expiry. */
  change(cookie: Partial<Cookie>, cause: CookieCause, removed: boolean): void;
  readonly installed: Readonly<Installed>;
}

/** What was set on the session last. */
interface Installed {
  judge: CertificateJudge | null;
  filter: RequestFilter | null;
  headerRule: HeaderRule | null;
  permissions: PermissionHandler | null;
  proxyMode: 'direct' | 'system';
}

export function memorySession({
  proxy = 'DIRECT',
  failing = [],
}: {
  readonly proxy?: string;
  /** The operations that reject: `set`, `remove <name>`, `setProxy`, `resolveProxy`. */
  readonly failing?: readonly string[];
} = {}): MemorySession {
  const jar = new Map<string, NewCookie>();
  const changes = listenerList<[cookie: Cookie, cause: CookieCause, removed: boolean]>();
  const installed: Installed = {
    judge: null,
    filter: null,
    headerRule: null,
    permissions: null,
    proxyMode: 'system',
  };

  function change(cookie: Partial<Cookie>, cause: CookieCause, removed: boolean) {
    changes.tell({ name: '', value: '', domain: '', path: '/', ...cookie }, cause, removed);
  }
  async function attempt(operation: string) {
    // The match is exact: `remove sid` fails the removal of that one cookie and no other.
    if (failing.includes(operation)) throw new Error(operation);
  }
  const factsOf = ({ url, name, value }: NewCookie) => ({
    name,
    value,
    domain: new URL(url).hostname,
  });

  const session: Session = {
    partition: 'memory',
    cookies: {
      on: (_, listener) => changes.add((...values) => Reflect.apply(listener, null, values)),
      all: async () =>
        [...jar.values()].map(({ url, ...cookie }) => {
          const defaults = { path: '/', secure: false, httpOnly: false, sameSite: 'lax' } as const;
          return { ...defaults, domain: new URL(url).hostname, ...cookie };
        }),
      async set(cookie) {
        await attempt('set');
        const old = jar.get(cookie.name);
        // A replaced cookie gives two changes, `overwrite` for the old and `explicit` for the new;
        // a new name gives only the second.
        if (old !== undefined) change(factsOf(old), 'overwrite', true);
        jar.set(cookie.name, cookie);
        change(factsOf(cookie), 'explicit', false);
      },
      async remove(_, name) {
        await attempt(`remove ${name}`);
        // Read before the deletion, since listeners are told the old value; an unknown name tells
        // nothing.
        const old = jar.get(name);
        jar.delete(name);
        if (old !== undefined) change(factsOf(old), 'explicit', true);
      },
      async clear() {
        // No listener is told of the cookies that go.
        jar.clear();
      },
    },
    on: () => () => {},
    setCertificateJudge(judge) {
      installed.judge = judge;
    },
    setRequestFilter(filter) {
      installed.filter = filter;
    },
    setHeaderRule(_, rule) {
      installed.headerRule = rule;
    },
    setPermissionHandler(handler) {
      installed.permissions = handler;
    },
    wrapPermissionHandler: () => () => {},
    setScreenChooser: () => {},
    setPeerJudge: () => {},
    setNetRule: () => {},
    cutConnections: () => {},
    endWorkers: () => {},
    setSchemeHandler: () => {},
    async setProxy(mode) {
      await attempt('setProxy');
      installed.proxyMode = mode;
    },
    async resolveProxy() {
      await attempt('resolveProxy');
      return proxy;
    },
    userAgent: () => '',
    setUserAgent: () => {},
    setClientHints: () => {},
    clearData: async () => {},
    clearStored: async () => {},
    clearCache: async () => {},
    setSpellingLanguages: () => {},
  };
  return Object.freeze({ session, jar, change, installed });
}
