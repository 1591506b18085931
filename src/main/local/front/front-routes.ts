import { isPlainTarget, pathOf } from './request-target.ts';

export interface FrontRoute {
  /** Begins and ends with "/". */
  readonly prefix: string;
  /** The program that serves it. */
  readonly upstream: string;
  /** Only such a route carries WebSockets. */
  readonly upgrades?: boolean;
}

/** Answers the routes with the longest prefix first; a faulty table throws. */
export function normalizeRoutes(routes: readonly FrontRoute[]): readonly FrontRoute[] {
  const seen = new Set<string>();
  for (const { prefix, upstream } of routes) {
    if (!prefix.endsWith('/') || !isPlainTarget(prefix)) {
      throw new Error(`Invalid route prefix: ${prefix}`);
    }
    if (seen.has(prefix)) throw new Error(`Duplicate route prefix: ${prefix}`);
    seen.add(prefix);
    if (!upstream) throw new Error('A route needs an upstream name.');
  }
  return Object.freeze(routes.toSorted((a, b) => b.prefix.length - a.prefix.length));
}

export function routeFor(routes: readonly FrontRoute[], target: string): FrontRoute | undefined {
  const path = pathOf(target);
  return routes.find(({ prefix }) => path.startsWith(prefix) || `${path}/` === prefix);
}
