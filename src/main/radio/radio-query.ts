import { type RadioQuery, SEARCH_MAX_STATIONS } from '../../shared/contracts/radio.ts';
import { hasExactly, readMembers, text, whole } from '../../shared/strict-read.ts';

/** Null for what is no query. Blanks around a text do not count, and blanks alone ask for nothing. */
export function readRadioQuery(asked: unknown = null): RadioQuery | null {
  if (asked === null) return {};
  if (!hasExactly(asked, [], Object.keys(QUERY))) return null;
  const { limit, ...texts } = asked;
  const trimmed = Object.entries(texts).map(([name, value]) => [
    name,
    typeof value === 'string' ? value.trim() || undefined : value,
  ]);
  return readMembers({ ...Object.fromEntries(trimmed), limit }, {}, QUERY);
}

const ONE_LINE = /^\P{Cc}*$/u;
const QUERY = {
  name: text(100, { pattern: ONE_LINE }),
  country: text(60, { pattern: ONE_LINE }),
  tag: text(60, { pattern: ONE_LINE }),
  limit: whole(1, SEARCH_MAX_STATIONS),
};
