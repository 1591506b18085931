/** Names and values in turn, as they came: case, order and repetitions kept. */
export type RawHeaders = readonly string[];

/** Every value of the header, whose name is given in lower case. */
export function headerValues(headers: RawHeaders, name: string): string[] {
  const values: string[] = [];
  eachHeader(headers, (lowerName, _, value) => {
    if (lowerName === name) values.push(value);
  });
  return values;
}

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

export function eachHeader(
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
