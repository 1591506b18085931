import { connectionListed, type RawHeaders, single } from '../../../shared/raw-headers.ts';

export interface ResponseHead {
  readonly status: number;
  readonly reason: string;
  readonly headers: RawHeaders;
}

interface ResponseParts {
  head(head: ResponseHead): void;
  /** The bare body, piece by piece. */
  data(bytes: Buffer): void;
  /** `reusable`: the connection may carry another request. */
  end(reusable: boolean): void;
}

type State = 'idle' | 'head' | 'sized' | 'chunk-size' | 'chunk' | 'chunk-end' | 'trailers' | 'rest';

/**
 * Takes a program's answers apart as they arrive, without copying their bodies. It throws on any
 * doubt about where an answer ends, so that nothing of one can pass for the beginning of the next.
 */
export class ResponseReader {
  #state: State = 'idle';
  #parts: ResponseParts | null = null;
  #isHead = false;
  #keeps = false;
  #left = 0;
  /** The beginning of a head or line whose end has not arrived. */
  #held: Buffer = NOTHING;

  /** How much is still to come of a body, or of its present chunk. */
  get left(): number {
    return this.#left;
  }

  /** Awaits the answer to a request that is being sent. */
  expect(parts: ResponseParts, method: string): void {
    this.#state = 'head';
    this.#parts = parts;
    this.#isHead = method === 'HEAD';
  }

  read(bytes: Buffer): void {
    let rest = this.#held.length === 0 ? bytes : Buffer.concat([this.#held, bytes]);
    this.#held = NOTHING;
    while (rest.length > 0) {
      rest = this.#step(rest);
      // What came with the end of an answer belongs to none: such a connection is not used again.
      if (this.#state === 'idle') {
        this.#parts?.end(this.#keeps && rest.length === 0);
        return;
      }
    }
  }

  /** The program ended the connection, which ends an answer whose length it did not tell. */
  close(): void {
    if (this.#state === 'rest') this.#parts?.end(false);
  }

  /** Nobody waits for the answer any more. */
  forget(): void {
    this.#parts = null;
    this.#state = 'idle';
  }

  #step(bytes: Buffer): Buffer {
    switch (this.#state) {
      case 'idle':
        throw new Error('An answer without a request.');
      case 'head': {
        const end = bytes.indexOf('\r\n\r\n');
        if (end < 0) return this.#hold(bytes, MOST_HEAD);
        return this.#begin(readHead(bytes.toString('latin1', 0, end)), bytes.subarray(end + 4));
      }
      case 'sized':
      case 'chunk':
        return this.#body(bytes);
      case 'rest':
        this.#parts?.data(bytes);
        return NOTHING;
      default: {
        const end = bytes.indexOf('\r\n');
        if (end < 0) return this.#hold(bytes, MOST_LINE);
        this.#state = this.#afterLine(bytes.toString('latin1', 0, end));
        return bytes.subarray(end + 2);
      }
    }
  }

  #begin(head: ResponseHead & { readonly keeps: boolean }, rest: Buffer): Buffer {
    const { status, headers, keeps } = head;
    if (status === 101) throw new Error('A switch that nobody asked for.');
    // An interim answer tells the client nothing that it could not do without.
    if (status < 200) return rest;

    const body = this.#isHead || status === 204 || status === 304 ? 0 : bodyOf(headers);
    this.#keeps = keeps;
    this.#left = typeof body === 'number' ? body : 0;
    this.#state = body === 0 ? 'idle' : typeof body === 'number' ? 'sized' : body;
    this.#parts?.head(head);
    return rest;
  }

  #body(bytes: Buffer): Buffer {
    const size = Math.min(this.#left, bytes.length);
    this.#left -= size;
    if (this.#left === 0) this.#state = this.#state === 'chunk' ? 'chunk-end' : 'idle';
    this.#parts?.data(size === bytes.length ? bytes : bytes.subarray(0, size));
    return bytes.subarray(size);
  }

  #afterLine(line: string): State {
    switch (this.#state) {
      case 'chunk-size': {
        const size = CHUNK_SIZE.exec(line)?.[1];
        if (size === undefined) throw new Error('A chunk without a size.');
        this.#left = Number.parseInt(size, 16);
        return this.#left === 0 ? 'trailers' : 'chunk';
      }
      case 'chunk-end':
        if (line !== '') throw new Error('A chunk longer than its size.');
        return 'chunk-size';
      default:
        return line === '' ? 'idle' : 'trailers';
    }
  }

  #hold(bytes: Buffer, most: number): Buffer {
    if (bytes.length > most) throw new Error('A head or line without an end.');
    this.#held = bytes;
    return NOTHING;
  }
}

const NOTHING = Buffer.alloc(0);
const MOST_HEAD = 256 * 1024;
const MOST_LINE = 16 * 1024;

const STATUS_LINE = /^HTTP\/1\.([01]) ([1-9]\d{2})(?: (.*))?$/;
const HEADER_NAME = /^[!#$%&'*+.^_`|~0-9A-Za-z-]+$/;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
const CONTROL = /[\u0000-\u0008\u000a-\u001f\u007f]/;
const CHUNK_SIZE = /^([0-9a-f]{1,12})[ \t]*(?:;.*)?$/i;
const LENGTH = /^\d{1,15}$/;

function readHead(text: string): ResponseHead & { readonly keeps: boolean } {
  const lines = text.split('\r\n');
  if (lines.some(line => CONTROL.test(line))) throw new Error('A head with control characters.');
  const [, version, status, reason = ''] = STATUS_LINE.exec(lines[0] ?? '') ?? [];
  if (status === undefined) throw new Error('A head without a status.');
  const headers: string[] = [];
  for (let at = 1; at < lines.length; at += 1) {
    const line = lines[at] ?? '';
    const colon = line.indexOf(':');
    const name = line.slice(0, Math.max(0, colon));
    if (!HEADER_NAME.test(name)) throw new Error('A header without a name.');
    headers.push(name, withoutBlanks(line, colon + 1));
  }
  const keeps = version === '1' && !connectionListed(headers).has('close');
  return { status: Number(status), reason, headers, keeps };
}

/** Not `trim`, which would also take bytes that belong to a character of several. */
function withoutBlanks(line: string, from: number): string {
  let end = line.length;
  while (from < end && isBlank(line.charCodeAt(from))) from += 1;
  while (end > from && isBlank(line.charCodeAt(end - 1))) end -= 1;
  return line.slice(from, end);
}

function isBlank(code: number): boolean {
  return code === 0x20 || code === 0x09;
}

/** The body's length where it is told, else how its end is found. */
function bodyOf(headers: RawHeaders): number | 'chunk-size' | 'rest' {
  const encoding = single(headers, 'transfer-encoding');
  const length = single(headers, 'content-length');
  if (encoding === undefined && length === undefined) return 'rest';
  if (encoding?.toLowerCase() === 'chunked' && length === undefined) return 'chunk-size';
  if (encoding === undefined && length && LENGTH.test(length)) return Number(length);
  throw new Error('An answer of doubtful length.');
}
