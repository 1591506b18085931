import { sameSecret } from '../../../../shared/secret-bytes.ts';
import {
  lastRunEnd,
  MIN_SECRET_BYTES,
  openSecretRunStart,
  type Span,
  secretRunSpans,
} from './number-runs.ts';

export const REDACTED = '[redacted]';

const MIN_FORM_LENGTH = 16;

/** At the end of a stream, so many first characters of a form are taken for its beginning. */
const MIN_FORM_AT_END = 8;

/** So many first bytes a debug print of a byte string shows. */
const INSPECT_MAX_BYTES = 50;

/** Learns secrets and removes them from text, in every form in which a program could print them. */
export class SecretScrubber {
  readonly #secrets: Uint8Array[] = [];
  /** Longest first, so that a form is not left over by a shorter one inside it. */
  #forms: readonly string[] = [];

  /** Keeps a copy of its own: the caller wipes its secrets. */
  addSecret(secret: unknown): void {
    if (!(secret instanceof Uint8Array) || secret.length < MIN_SECRET_BYTES) return;
    if (this.#secrets.some(known => sameSecret(known, secret))) return;
    this.#secrets.push(Uint8Array.from(secret));
    this.#forms = [...new Set([...this.#forms, ...textForms(secret)])].sort(
      (a, b) => b.length - a.length,
    );
  }

  get longestForm(): number {
    return this.#forms[0]?.length ?? 0;
  }

  containsSecret(text: string): boolean {
    return (
      this.#forms.some(form => text.includes(form)) ||
      secretRunSpans(text, this.#secrets).length > 0
    );
  }

  scrub(text: string): string {
    const plain = this.#forms.reduce((rest, form) => rest.replaceAll(form, REDACTED), text);
    return replaceSpans(plain, secretRunSpans(plain, this.#secrets));
  }

  /** Removes what a program had printed of a secret when it ended in the middle of it. */
  redactOpenForm(text: string): string {
    for (const form of this.#forms) {
      for (let length = form.length - 1; length >= MIN_FORM_AT_END; length -= 1) {
        if (text.endsWith(form.slice(0, length))) return text.slice(0, -length) + REDACTED;
      }
    }
    return text;
  }

  /** Where a list of numbers begins that could still become a secret, or -1. */
  openRunStart(text: string, final = false): number {
    return openSecretRunStart(text, this.#secrets, final);
  }

  redactOpenRun(text: string, start: number): string {
    const end = lastRunEnd(text);
    return end < 0 ? text : replaceSpans(text, [[start, end]]);
  }
}

function textForms(secret: Uint8Array): readonly string[] {
  const bytes = Buffer.from(secret.buffer, secret.byteOffset, secret.byteLength);
  const hex = bytes.toString('hex');
  const base64 = bytes.toString('base64');
  const spaced = spacedHex(hex);
  const inspected = spacedHex(hex.slice(0, INSPECT_MAX_BYTES * 2));
  return [
    hex,
    hex.toUpperCase(),
    base64,
    base64.replace(/=+$/, ''),
    bytes.toString('base64url'),
    spaced,
    spaced.toUpperCase(),
    inspected,
    inspected.toUpperCase(),
  ].filter(form => form.length >= MIN_FORM_LENGTH);
}

function spacedHex(hex: string): string {
  return hex.replace(/..(?=.)/g, '$& ');
}

function replaceSpans(text: string, spans: readonly Span[]): string {
  let replaced = '';
  let from = 0;
  for (const [start, end] of [...spans].sort(([a], [b]) => a - b)) {
    if (start > from || replaced === '') replaced += text.slice(from, start) + REDACTED;
    from = Math.max(from, end);
  }
  return replaced + text.slice(from);
}
