/**
 * Words that a person chose and the directory keeps. They come out only by `asText()`, where they
 * are shown as text, so that no log line, address, command or JSON body takes them in by accident.
 */
export class PersonText {
  readonly #text: string;

  private constructor(text: string) {
    this.#text = text;
    Object.freeze(this);
  }

  static of(text: unknown): PersonText {
    if (typeof text !== 'string') throw new TypeError('PersonText holds a string.');
    return new PersonText(text);
  }

  asText(): string {
    return this.#text;
  }

  get [Symbol.toStringTag](): string {
    return 'PersonText';
  }

  [Symbol.toPrimitive](): never {
    return misused();
  }

  toString(): never {
    return misused();
  }

  toJSON(): never {
    return misused();
  }

  /** What Node prints of it, alone or inside a record. */
  [Symbol.for('nodejs.util.inspect.custom')](): string {
    return 'PersonText(not shown)';
  }
}

function misused(): never {
  throw new TypeError(
    "A person's words are plain text only: read them with asText() where they are shown as text.",
  );
}
