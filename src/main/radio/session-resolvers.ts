import type { Session } from '../../platform/sessions.ts';

/** Through a proxy, the peer of a connection is the proxy. */
export type Route = 'direct' | 'proxy';

/** A list such as a proxy with a direct way behind it counts as a proxy. */
export function normalizeRadioRoute(proxyRules: string): Route {
  return proxyRules.trim().toUpperCase() === 'DIRECT' ? 'direct' : 'proxy';
}

/** Answers the way that the session's requests take to an address. */
export function createSessionRouteResolver(
  session: Pick<Session, 'resolveProxy'>,
): (url: string) => Promise<Route> {
  return async url => normalizeRadioRoute(await session.resolveProxy(url));
}

/** Answers the addresses that the session's requests find behind a name. */
export function createSessionHostResolver(
  session: Pick<Session, 'resolveHost'>,
): (hostname: string) => Promise<readonly string[]> {
  return hostname => session.resolveHost(hostname);
}
