import { parseUrl } from './addresses.ts';
import { matchesDomainList } from './domain-list.ts';
import { GOOGLE_SITE } from './known-hosts.ts';

/** A search engine's results page without what is not for everybody; null when there is no more to do. */
export function rewriteToSafeSearchUrl(url: string): string | null {
  const address = parseUrl(url);
  const engine = address && searchEngineOf(address);
  if (!engine) return null;
  const { searchParams } = address;
  const missing = Object.entries(engine.safe).filter(
    // Judged by what it says: the web engine may write the same query otherwise, and would be sent
    // back here without end.
    ([name, value]) => searchParams.getAll(name).join() !== value,
  );
  if (missing.length === 0) return null;
  for (const [name, value] of missing) searchParams.set(name, value);
  return address.href;
}

export function isKnownSearchResultsUrl(address: URL): boolean {
  return searchEngineOf(address) !== undefined;
}

interface SearchEngine {
  readonly hosts: RegExp | readonly string[];
  /** Of the pages that show results. */
  readonly path: RegExp;
  /** Where every path may show results, this parameter tells which do. */
  readonly parameter?: string;
  readonly safe: Readonly<Record<string, string>>;
}

const SEARCH_ENGINES: readonly SearchEngine[] = [
  {
    hosts: GOOGLE_SITE,
    path: /^\/search$/i,
    safe: { safe: 'active' },
  },
  {
    hosts: ['bing.com'],
    path: /^\/(?:images\/|videos\/)?search$/i,
    safe: { adlt: 'strict', safeSearch: 'strict' },
  },
  { hosts: ['duckduckgo.com'], path: /^/, parameter: 'q', safe: { kp: '1' } },
  { hosts: ['search.yahoo.com'], path: /^\/search$/i, safe: { vm: 'r' } },
  { hosts: ['yandex.com', 'yandex.ru'], path: /^\/search\/?$/i, safe: { family: 'yes' } },
];

function searchEngineOf({ hostname, pathname, searchParams }: URL): SearchEngine | undefined {
  return SEARCH_ENGINES.find(
    ({ hosts, path, parameter }) =>
      (hosts instanceof RegExp ? hosts.test(hostname) : matchesDomainList(hostname, hosts)) &&
      path.test(pathname) &&
      (parameter === undefined || searchParams.has(parameter)),
  );
}
