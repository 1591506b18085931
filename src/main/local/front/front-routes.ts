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

/** A path and query that everyone behind us reads the same way. */
export function isPlainTarget(target: string): boolean {
  return target.length <= MOST_TARGET && PLAIN.test(target) && !DOT_SEGMENT.test(pathOf(target));
}

/** The target without its query. */
function pathOf(target: string): string {
  const query = target.indexOf('?');
  return query < 0 ? target : target.slice(0, query);
}

const MOST_TARGET = 16_384;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
const PLAIN = /^\/[^\u0000-\u0020\u007f#\\]*$/;
const DOT_SEGMENT = /\/(?:\.|%2e){1,2}(?:\/|$)/i;
