import { wipe } from '../../../../shared/secret-bytes.ts';

/** At least so many numbers must stand in a row before they are searched for a secret. */
export const MIN_SECRET_BYTES = 8;

/** At the end of a stream, so many first bytes of a secret are taken for its beginning. */
const MIN_PREFIX_AT_END = 4;

/**
 * One byte as a list prints it, with the quoted index before it where the list is printed as an
 * object with numbered members.
 */
const BYTE_NUMBER = /(?:["']\d{1,10}["'][ \t]*:[ \t]*)?(?<!\w|\d\.)(0|[1-9]\d{0,2})(?!\w|\.\d)/g;

const RUN_SEPARATOR = /^\s*,\s*$/;

/** What may follow a number while its list still goes on, up to the index of the next one. */
const OPEN_TAIL = /^\s*(?:,\s*(?:["']\d{0,10}(?:["'][ \t]*(?::[ \t]*)?)?)?)?$/;

export type Span = readonly [start: number, end: number];

/** Bytes printed as numbers in a row, and where in the text each of them begins and ends. */
interface NumberRun {
  readonly values: number[];
  readonly starts: number[];
  readonly ends: number[];
}

/** The stretches of the text that spell one of the secrets as a list of numbers. */
export function secretRunSpans(text: string, secrets: readonly Uint8Array[]): readonly Span[] {
  const found: Span[] = [];
  if (secrets.length === 0) return found;
  for (const { values, starts, ends } of numberRuns(text)) {
    if (values.length < MIN_SECRET_BYTES) continue;
    const bytes = Buffer.from(values);
    for (const secret of secrets) {
      for (const at of placesOf(secret, bytes)) {
        found.push([starts[at] ?? 0, ends[at + secret.length - 1] ?? 0]);
      }
    }
    wipe(bytes);
  }
  return found;
}

/**
 * Where a list of numbers begins that the next chunk could complete to a secret, or -1. At the end
 * of the stream (`final`) only a list that already tells much of a secret counts.
 */
export function openSecretRunStart(
  text: string,
  secrets: readonly Uint8Array[],
  final: boolean,
): number {
  if (secrets.length === 0) return -1;
  // The digits of an index that the chunk's end cuts look like a list of their own behind the
  // true one, so the last two are looked at.
  const starts = lastRuns(text, 2)
    .flatMap(run => secrets.flatMap(secret => openStarts(text, run, secret, final)))
    .filter(start => start >= 0);
  return starts.length === 0 ? -1 : Math.min(...starts);
}

/** Where the text's last list of numbers ends, or -1. */
export function lastRunEnd(text: string): number {
  return lastRuns(text, 1)[0]?.ends.at(-1) ?? -1;
}

function openStarts(
  text: string,
  run: NumberRun,
  secret: Uint8Array,
  final: boolean,
): readonly number[] {
  const all = run.values.length;
  const tail = text.slice(run.ends.at(-1));
  if (!OPEN_TAIL.test(tail)) return [];
  if (tail !== '') return [prefixStart(run, all, secret, final ? MIN_PREFIX_AT_END : 1)];
  // A number at the very end may lack digits: the next chunk has them, or the program ended there.
  if (!final) return [prefixStart(run, all - 1, secret, 0)];
  return [all, all - 1].map(known => prefixStart(run, known, secret, MIN_PREFIX_AT_END));
}

/** Where the secret's first bytes begin that end the known part of the list, or -1. */
function prefixStart(
  { values, starts }: NumberRun,
  known: number,
  secret: Uint8Array,
  fewest: number,
): number {
  for (let count = Math.min(known, secret.length - 1); count >= fewest; count -= 1) {
    const first = known - count;
    if (values.slice(first, known).every((value, at) => value === secret[at])) {
      return starts[first] ?? -1;
    }
  }
  return -1;
}

function lastRuns(text: string, count: number): readonly NumberRun[] {
  const last: NumberRun[] = [];
  for (const run of numberRuns(text)) {
    last.push(run);
    if (last.length > count) last.shift();
  }
  return last;
}

/** One by one: a long line can hold very many. */
function* numberRuns(text: string): Generator<NumberRun> {
  let run: NumberRun | null = null;
  let end = 0;
  for (const match of text.matchAll(BYTE_NUMBER)) {
    const value = Number(match[1]);
    if (run !== null && !(value <= 255 && RUN_SEPARATOR.test(text.slice(end, match.index)))) {
      yield run;
      run = null;
    }
    if (value > 255) continue;
    run ??= { values: [], starts: [], ends: [] };
    end = match.index + match[0].length;
    run.values.push(value);
    run.starts.push(match.index);
    run.ends.push(end);
  }
  if (run !== null) yield run;
}

function placesOf(secret: Uint8Array, bytes: Buffer): readonly number[] {
  const places: number[] = [];
  for (let at = bytes.indexOf(secret); at >= 0; at = bytes.indexOf(secret, at + 1)) places.push(at);
  return places;
}
