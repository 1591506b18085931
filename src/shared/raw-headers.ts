/** Names and values in turn, as they came: case, order and repetitions kept. */
export type RawHeaders = readonly string[];

/**
 * The header's one value, undefined without it, and null when it is repeated: two values could
 * be read one way here and another way behind us.
 */
export function single(headers: RawHeaders, name: string): string | null | undefined {
  let found: string | undefined;
  for (let at = 0; at + 1 < headers.length; at += 2) {
    const candidate = headers[at];
    if (candidate?.length !== name.length || candidate.toLowerCase() !== name) continue;
    if (found !== undefined) return null;
    found = headers[at + 1];
  }
  return found;
}

/** All but those whose names, in lower case, stand in one of the sets. */
export function withoutHeaders(
  headers: RawHeaders,
  ...dropped: readonly ReadonlySet<string>[]
): string[] {
  const kept: string[] = [];
  eachHeader(headers, (lowerName, name, value) => {
    if (!dropped.some(names => names.has(lowerName))) kept.push(name, value);
  });
  return kept;
}

/** The names that a message's own "connection" headers declare as meant for one hop only. */
export function connectionListed(headers: RawHeaders): ReadonlySet<string> {
  const names: string[] = [];
  eachHeader(headers, (lowerName, _, value) => {
    if (lowerName === 'connection') names.push(...value.toLowerCase().split(','));
  });
  return new Set(names.map(name => name.trim()).filter(name => name !== ''));
}

/** What is said to the next one on the way and never handed on. */
export const HOP_BY_HOP: ReadonlySet<string> = new Set([
  'connection',
  'keep-alive',
  'proxy-connection',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
  'proxy-authorization',
  'proxy-authenticate',
]);

function eachHeader(
  headers: RawHeaders,
  visit: (lowerName: string, name: string, value: string) => void,
): void {
  for (let at = 0; at + 1 < headers.length; at += 2) {
    const name = headers[at] ?? '';
    visit(name.toLowerCase(), name, headers[at + 1] ?? '');
  }
}

/** The headers as they stand on the wire. A pair that could split the message is left out. */
export function headerLines(headers: RawHeaders): string {
  let lines = '';
  eachHeader(headers, (_, name, value) => {
    if (!LINE_BREAK.test(name) && !LINE_BREAK.test(value)) lines += `${name}: ${value}\r\n`;
  });
  return lines;
}

const LINE_BREAK = /[\r\n]/;
