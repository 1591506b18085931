/**
 * Reads a domain pattern: `example.com` stands for the domain and all below it, `*.example.com` only
 * for what lies below. International names stand there as they are sent, with `xn--`.
 */
export function domainPattern(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const pattern = value.trim().toLowerCase();
  return pattern.length <= MAX_ENTRY_LEN && DOMAIN_RE.test(pattern) ? pattern : null;
}

/** Whether a host, as the URL parser writes it, lies on a list of domain patterns. */
export function matchesDomainList(hostname: string, list: readonly string[]): boolean {
  const { whole, below } = prepared(list);
  // With a dot behind it, a name leads to the very same site.
  let name = hostname.toLowerCase().replace(/\.$/, '');
  if (whole.has(name)) return true;
  for (let dot = name.indexOf('.'); dot >= 0; dot = name.indexOf('.')) {
    name = name.slice(dot + 1);
    if (whole.has(name) || below.has(name)) return true;
  }
  return false;
}

const MAX_ENTRY_LEN = 253;
const DOMAIN_RE = /^\*?\.?[a-z0-9](?:[a-z0-9_-]{0,62}\.)*[a-z0-9_-]{1,63}$/;

interface PreparedList {
  readonly whole: ReadonlySet<string>;
  readonly below: ReadonlySet<string>;
}

/** A list never changes, so it is taken apart once and not at every request. */
const preparedLists = new WeakMap<readonly string[], PreparedList>();

function prepared(list: readonly string[]): PreparedList {
  const known = preparedLists.get(list);
  if (known !== undefined) return known;
  const isBelow = (pattern: string) => pattern.startsWith('*.');
  const domains = (patterns: readonly string[]) =>
    new Set(patterns.map(pattern => pattern.replace(/^\*?\./, '')));
  const made = {
    whole: domains(list.filter(pattern => !isBelow(pattern))),
    below: domains(list.filter(isBelow)),
  };
  preparedLists.set(list, made);
  return made;
}
