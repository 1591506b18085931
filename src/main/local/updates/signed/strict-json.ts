/**
 * Accepts a text as JSON only after a scan of its own, then leaves the making of the value to
 * JSON.parse. The scanner builds nothing: it moves a single position through the text, and each
 * method starts where the one before it stopped. Values, members and items call one another and
 * pass the depth down, so the calls nest as the text does. The first fault throws, and no value is
 * returned.
 */
type Fault =
  | 'not text'
  | 'text after the value'
  | 'nested too deep'
  | 'an unexpected character'
  | 'an unexpected word'
  | 'a member name is not a string'
  | 'a forbidden member name'
  | 'a member name appears twice'
  | 'a member without a colon'
  | 'members not separated by a comma'
  | 'items not separated by a comma'
  | 'a string is not closed'
  | 'a control character inside a string'
  | 'a bad unicode escape'
  | 'a bad escape';

/** Names what was wrong, never the text that was read. */
class StrictJsonError extends Error {
  readonly reason: Fault;

  constructor(reason: Fault) {
    super(`not strict JSON: ${reason}`);
    this.name = 'StrictJsonError';
    this.reason = reason;
  }
}

/**
 * Reads JSON that can mean one thing only: no name twice in a record, where two readers could take
 * different values, none that reaches a prototype, and nothing nested deeper than its form.
 */
export function parseStrictJson(
  text: unknown,
  { maxDepth = 16 }: { readonly maxDepth?: number } = {},
): unknown {
  if (typeof text !== 'string') throw new StrictJsonError('not text');
  // Has to come first: JSON.parse alone would silently keep the last of two members with the same
  // name.
  new Scanner(text, maxDepth).scan();
  return JSON.parse(text);
}

const FORBIDDEN_NAMES: readonly string[] = ['__proto__', 'constructor', 'prototype'];

/**
 * The sticky flag makes a pattern match only at the current position, never further on. This one
 * also matches nothing at all, so skipping optional space can't fail.
 */
const SPACE = /[ \t\n\r]*/y;
const WORD = /true|false|null/y;
/**
 * A leading zero ends the number: in "01" only the 0 is taken, and the 1 left over is refused by
 * whoever reads on.
 */
const NUMBER = /-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?/y;
/** All but quotes, backslashes and the characters U+0000 to U+001F. */
const PLAIN_CHARACTERS = /[ !#-[\]-\uffff]*/y;
const ESCAPE = /\\(?:["\\/bfnrt]|u[0-9a-fA-F]{4})/y;

/** One pass over the text, which ends at the first fault. */
class Scanner {
  readonly #text: string;
  readonly #maxDepth: number;
  #at = 0;

  constructor(text: string, maxDepth: number) {
    this.#text = text;
    this.#maxDepth = maxDepth;
  }

  scan() {
    this.#skip(SPACE);
    this.#value(0);
    this.#skip(SPACE);
    if (this.#at < this.#text.length) throw new StrictJsonError('text after the value');
  }

  #value(depth: number) {
    // The outermost value has depth 0, and plain values count too: with a limit of 1, [1] passes
    // but [[1]] is refused, as its 1 stands at depth 2.
    if (depth > this.#maxDepth) throw new StrictJsonError('nested too deep');
    const first = this.#text.charAt(this.#at);
    if (first === '{') this.#members(depth + 1);
    else if (first === '[') this.#items(depth + 1);
    else if (first === '"') this.#string();
    else if (/[tfn]/.test(first)) this.#expect(WORD, 'an unexpected word');
    else this.#expect(NUMBER, 'an unexpected character');
  }

  #members(depth: number) {
    const seen = new Set<string>();
    this.#at += 1;
    this.#skip(SPACE);
    if (this.#take('}')) return;
    do {
      this.#skip(SPACE);
      const name = this.#name();
      if (FORBIDDEN_NAMES.includes(name)) throw new StrictJsonError('a forbidden member name');
      if (seen.has(name)) throw new StrictJsonError('a member name appears twice');
      seen.add(name);
      this.#skip(SPACE);
      if (!this.#take(':')) throw new StrictJsonError('a member without a colon');
      this.#skip(SPACE);
      this.#value(depth);
      this.#skip(SPACE);
    } while (this.#take(','));
    if (!this.#take('}')) throw new StrictJsonError('members not separated by a comma');
  }

  #items(depth: number) {
    this.#at += 1;
    this.#skip(SPACE);
    if (this.#take(']')) return;
    do {
      // After a comma another item must follow, so in "[1,]" the closing bracket is read as a
      // value and refused.
      this.#skip(SPACE);
      this.#value(depth);
      this.#skip(SPACE);
    } while (this.#take(','));
    if (!this.#take(']')) throw new StrictJsonError('items not separated by a comma');
  }

  /** As it reads once decoded: an escape must not make a name look new. */
  #name(): string {
    const start = this.#at;
    if (this.#text.charAt(start) !== '"')
      throw new StrictJsonError('a member name is not a string');
    this.#string();
    const written = this.#text.slice(start, this.#at);
    return written.includes('\\') ? JSON.parse(written) : written.slice(1, -1);
  }

  #string() {
    this.#at += 1;
    this.#skip(PLAIN_CHARACTERS);
    while (!this.#take('"')) {
      // Plain characters are used up and no quote follows, so what stands here is the end of the
      // text, a backslash or a control character.
      const next = this.#text.charAt(this.#at);
      if (next === '') throw new StrictJsonError('a string is not closed');
      if (next !== '\\') throw new StrictJsonError('a control character inside a string');
      const unicode = this.#text.charAt(this.#at + 1) === 'u';
      this.#expect(ESCAPE, unicode ? 'a bad unicode escape' : 'a bad escape');
      this.#skip(PLAIN_CHARACTERS);
    }
  }

  #expect(pattern: RegExp, fault: Fault) {
    if (!this.#skip(pattern)) throw new StrictJsonError(fault);
  }

  /** Steps past what the pattern matches right here. */
  #skip(pattern: RegExp): boolean {
    // The patterns are shared by all scans and carry their own position, so it is set before each
    // test. A failed test leaves the scanner where it was.
    pattern.lastIndex = this.#at;
    const found = pattern.test(this.#text);
    if (found) this.#at = pattern.lastIndex;
    return found;
  }

  #take(character: string): boolean {
    const found = this.#text.charAt(this.#at) === character;
    if (found) this.#at += 1;
    return found;
  }
}
