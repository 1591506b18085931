import { safely } from '../../shared/guarded.ts';
import { UNSAFE_CONTENT_PATTERNS } from './content-words.ts';
import { isKnownSearchResultsUrl } from './search-engines.ts';

/** What an address deals with, by the words in its host, path and search; null when harmless. */
export function getUnsafeUrlCategory(address: URL): string | null {
  const { hostname, pathname } = address;
  const path = safely(() => decodeURIComponent(pathname), pathname);
  return matchUnsafeText([hostname, path, ...collectUnsafeSearchParamValues(address)]);
}

/** What was searched for, on a page that shows an engine's results. */
export function getUnsafeSearchQueryCategory(address: URL): string | null {
  return isKnownSearchResultsUrl(address)
    ? matchUnsafeText(collectUnsafeSearchParamValues(address))
    : null;
}

function collectUnsafeSearchParamValues({ searchParams }: URL): readonly string[] {
  return [...searchParams]
    .filter(([name]) => UNSAFE_QUERY_PARAM_NAMES.has(name.toLowerCase()))
    .map(([, value]) => value);
}

function matchUnsafeText(texts: readonly string[]): string | null {
  const text = normalizeUnsafeText(texts.join(' '));
  return CONTENT_RULES.find(({ pattern }) => pattern.test(text))?.category ?? null;
}

/** One writing for what reads alike: without vowel points and with single spaces between words. */
function normalizeUnsafeText(text: string): string {
  return text
    .normalize('NFKC')
    .replace(/[\p{Cf}\p{M}]+/gu, '')
    .replace(/[+_/.\s-]+/g, ' ');
}

const UNSAFE_QUERY_PARAM_NAMES: ReadonlySet<string> = new Set([
  'q',
  'query',
  'as_q',
  'oq',
  'p',
  'text',
  'search',
  'search_query',
  'term',
  'keyword',
  'keywords',
]);

const CONTENT_RULES = UNSAFE_CONTENT_PATTERNS.map(({ category, words = [], stems = [] }) => ({
  category,
  pattern: new RegExp([...words.map(word => `\\b${word}\\b`), ...stems].join('|'), 'i'),
}));
