import { StringDecoder } from 'node:string_decoder';
import { safely } from '../../../../shared/guarded.ts';
import type { SecretScrubber } from './secret-scrubber.ts';

interface LineCollectorOptions {
  readonly onLine?: ((line: string) => void) | undefined;
  /** So many last lines are kept. */
  readonly maxLines?: number | undefined;
  /** The longest line given out, and the longest stretch held back. */
  readonly maxLineLength?: number | undefined;
}

/** Cuts a program's output into lines and gives each out once no secret can be in it any more. */
export class ScrubbedLineCollector {
  readonly #scrubber: SecretScrubber;
  readonly #onLine: (line: string) => void;
  readonly #maxLines: number;
  readonly #maxLength: number;
  readonly #streams = new Map<string, { readonly decoder: StringDecoder; text: string }>();
  #kept: string[] = [];

  constructor(
    scrubber: SecretScrubber,
    { onLine = () => {}, maxLines = 200, maxLineLength = 4096 }: LineCollectorOptions = {},
  ) {
    this.#scrubber = scrubber;
    this.#onLine = onLine;
    this.#maxLines = maxLines;
    this.#maxLength = maxLineLength;
  }

  push(chunk: string | Uint8Array, stream = 'output'): void {
    const pending = this.#streams.get(stream) ?? { decoder: new StringDecoder('utf8'), text: '' };
    this.#streams.set(stream, pending);
    const text = typeof chunk === 'string' ? chunk : pending.decoder.write(chunk);
    pending.text = this.#drain(pending.text + text, false);
  }

  /** The streams have ended: gives out all that is left of them. */
  flush(): void {
    const ended = [...this.#streams.values()];
    this.#streams.clear();
    for (const { decoder, text } of ended) this.#drain(text + decoder.end(), true);
  }

  lines(): string[] {
    return [...this.#kept];
  }

  /** Gives out what is safe and answers what must wait for the next chunk. */
  #drain(input: string, final: boolean): string {
    let text = this.#scrubber.scrub(input);
    let held = this.#scrubber.openRunStart(text, final);
    if (held >= 0 && (final || text.length - held > this.#maxLength)) {
      text = this.#scrubber.redactOpenRun(text, held);
      held = -1;
    }
    const safe = held < 0 ? text.length : held;
    let from = 0;
    for (let end = text.indexOf('\n'); end >= 0 && end < safe; end = text.indexOf('\n', from)) {
      this.#emit(text.slice(from, end));
      from = end + 1;
    }
    const rest = text.slice(from);
    if (final) {
      this.#emitPieces(this.#scrubber.redactOpenForm(rest));
      return '';
    }
    if (rest.length <= this.#maxLength || rest.includes('\n')) return rest;
    // The end of a long line stays, since a secret could begin in it.
    const couldBegin = Math.max(0, this.#scrubber.longestForm - 1);
    const cut = Math.max(0, Math.min(rest.length - couldBegin, safe - from));
    this.#emitPieces(rest.slice(0, cut));
    return rest.slice(cut);
  }

  #emitPieces(text: string) {
    for (let from = 0; from < text.length; from += this.#maxLength) {
      this.#emit(text.slice(from, from + this.#maxLength));
    }
  }

  #emit(whole: string) {
    const line = whole.endsWith('\r') ? whole.slice(0, -1) : whole;
    const shown = line.length > this.#maxLength ? `${line.slice(0, this.#maxLength)}...` : line;
    this.#kept.push(shown);
    if (this.#kept.length > this.#maxLines) this.#kept = this.#kept.slice(-this.#maxLines);
    safely(() => this.#onLine(shown), undefined);
  }
}
