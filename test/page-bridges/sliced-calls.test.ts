/*
 * Tests the two calls that send a large document to the main side in steps: a save to the computer
 * and a print to PDF. Both go through `begin`, then `chunk` for each slice, then `commit`, with
 * `abort` where a save is given up midway. `rig` plays the main side, noting each step and
 * answering it with `TAKEN` unless the test gives another answer for that step. `ToldBlob` stands
 * for documents whose told size and real stream disagree. The tests then look at the order of
 * steps, the cuts between slices and the code that a failure ends in.
 */
import { expect, it } from 'vitest';
import { htmlToPdf } from '../../src/page-bridges/families/html-to-pdf.ts';
import { saveToComputer } from '../../src/page-bridges/families/save-to-computer.ts';
import { HTML_TO_PDF_CHUNK_CHARS } from '../../src/shared/contracts/html-to-pdf.ts';
import { isRecord } from '../../src/shared/strict-read.ts';
import { playedDoor } from './played-door.ts';

const MIB = 1024 * 1024;
const OPTIONS = { marginsPx: { top: 0, right: 0, bottom: 0, left: 0 }, direction: 'ltr' } as const;

/** What a main side could answer to any step. */
const TAKEN = { ok: true, token: 'one', path: '/home/ada/a.pdf', pdf: new ArrayBuffer(3) };

/** A main side that takes everything, but for the answers given by step. */
function rig(answers: Record<string, unknown> = {}) {
  const steps: Record<string, unknown>[] = [];
  const { main } = playedDoor((_channel, step) => {
    if (!isRecord(step)) return null;
    // As sent: a slice's memory is taken away as soon as it is answered.
    steps.push(structuredClone(step));
    const op = String(step.op);
    // An Error given as an answer is thrown, and as the played door's `request` is async, the
    // caller sees a rejected promise instead of an answer.
    if (answers[op] instanceof Error) throw answers[op];
    // Asks with `in`, not by truth, so that a test can have a step answered with null.
    return op in answers ? answers[op] : TAKEN;
  });
  const slices = () => steps.filter(({ op }) => op === 'chunk');
  return {
    ops: () => steps.map(({ op }) => op),
    first: () => steps[0],
    // A slice carries bytes or text: the first is measured in bytes, the second in UTF-16 units,
    // and offsets count in the same unit.
    sizes: () =>
      slices().map(({ offset, bytes, text }) => [
        offset,
        bytes instanceof ArrayBuffer ? bytes.byteLength : String(text).length,
      ]),
    /** All that crossed, joined. */
    text: () =>
      slices()
        .map(({ text }) => text)
        .join(''),
    bytes: async () =>
      new Uint8Array(
        await new Blob(slices().map(({ bytes }) => bytes as ArrayBuffer)).arrayBuffer(),
      ),
    save: saveToComputer(main),
    toPdf: htmlToPdf(main),
  };
}

/** Says it is so long, whatever its pieces give. */
class ToldBlob extends Blob {
  readonly #size: number;
  readonly #pieces: readonly unknown[];
  cancelled = false;
  constructor(size: number, pieces: readonly unknown[]) {
    // The Blob underneath stays empty; what a reader learns comes from the overridden `size` and
    // `stream`, which may contradict each other.
    super();
    this.#size = size;
    this.#pieces = pieces;
  }
  override get size() {
    return this.#size;
  }
  /**
   * The return type `never` fits whatever type the base method declares, which lets the stream
   * carry pieces that are not bytes, such as a string.
   */
  override stream(): never {
    const rest = [...this.#pieces];
    return new ReadableStream({
      pull: controller => {
        const piece = rest.shift();
        // Undefined means that the pieces have run out, so a piece may not itself be undefined.
        if (piece === undefined) controller.close();
        else controller.enqueue(piece);
      },
      // Runs when the reader gives up before the stream has closed, which is how a test sees that
      // reading stopped early.
      cancel: () => {
        this.cancelled = true;
      },
    }) as never;
  }
}

/**
 * The value steps up by one each 4096 bytes: index 4095 gives 0 and index 4096 gives 1. Values
 * past 255 wrap to 0 in a Uint8Array.
 */
const numbered = (length: number) => Uint8Array.from({ length }, (_, at) => at >> 12);
/**
 * Cuts the bytes into copies of `size`, the last one shorter where it does not divide evenly: 10
 * MiB by 3 MiB gives 3, 3, 3 and 1.
 */
const piecesOf = (bytes: Uint8Array, size: number) =>
  Array.from({ length: Math.ceil(bytes.length / size) }, (_, at) =>
    bytes.slice(at * size, (at + 1) * size),
  );

it('brings a document over in slices that follow no piece of its stream', async () => {
  const bytes = numbered(10 * MIB);
  // Pieces of 3 MiB never line up with slices of 4 MiB: the first slice needs the whole first
  // piece and 1 MiB of the second. The plain buffer must give the very same cuts.
  for (const document of [bytes.buffer, new ToldBlob(bytes.length, piecesOf(bytes, 3 * MIB))]) {
    const { save, sizes, ops, first, ...sent } = rig();
    expect(await save('a.pdf', document)).toEqual({ ok: true, path: '/home/ada/a.pdf' });
    expect(first()).toEqual({ op: 'begin', filename: 'a.pdf', size: 10 * MIB });
    expect(sizes()).toEqual([
      [0, 4 * MIB],
      [4 * MIB, 4 * MIB],
      [8 * MIB, 2 * MIB],
    ]);
    // Compares the bytes directly, as a matcher would have to walk ten million elements.
    expect(Buffer.compare(await sent.bytes(), bytes)).toBe(0);
    expect(ops().at(-1)).toBe('commit');
  }
});

it.each([
  ['longer', [numbered(6), numbered(5)]],
  ['shorter', [numbered(6), numbered(3)]],
  ['no bytes', ['text']],
])('gives a save up whose document turns out %s', async (_, pieces) => {
  const { save, ops } = rig();
  // Told as 10 bytes, while the pieces give 6 + 5 = 11, 6 + 3 = 9, or text. The size was announced
  // at `begin`, so a mismatch must end in `abort` and never reach `commit`.
  const blob = new ToldBlob(10, pieces);
  expect(await save('a.pdf', blob)).toEqual({ ok: false, code: 'write_failed' });
  expect(ops().at(-1)).toBe('abort');
  expect(ops()).not.toContain('commit');
});

it('stops reading a document as soon as it is not wanted any more', async () => {
  const { save, ops } = rig({ chunk: { ok: false, code: 'disk_full' } });
  const blob = new ToldBlob(9 * MIB, piecesOf(numbered(9 * MIB), MIB));
  expect(await save('a.pdf', blob)).toEqual({ ok: false, code: 'disk_full' });
  // Nine MiB would take three slices, but the first refusal ends the save. No `abort` follows,
  // since the main side itself refused, and the stream is cancelled rather than left open.
  expect([ops(), blob.cancelled]).toEqual([['begin', 'chunk'], true]);
});

const refusal = (code: string) => ({ ok: false, code });
// A refusal keeps its code only where the save knows it for that step; others become
// `write_failed`, as do answers with an empty token or path. Only the thrown error is followed by
// `abort`, because there the main side has not said that the save is over.
it.each([
  [{ begin: refusal('cancelled') }, 'cancelled', 'begin'],
  [{ begin: refusal('of a later version') }, 'write_failed', 'begin'],
  [{ begin: null }, 'write_failed', 'begin'],
  [{ begin: { ok: true, token: '' } }, 'write_failed', 'begin'],
  [{ chunk: refusal('in_use') }, 'write_failed', 'begin,chunk'],
  [{ chunk: new Error('lost') }, 'write_failed', 'begin,chunk,abort'],
  [{ commit: refusal('invalid_chosen_name') }, 'invalid_chosen_name', 'begin,chunk,commit'],
  [{ commit: { ok: true, path: '' } }, 'write_failed', 'begin,chunk,commit'],
])('a save whose main side answers %j fails as %s', async (answers, code, steps) => {
  const { save, ops } = rig(answers);
  expect(await save('a.pdf', new ArrayBuffer(5))).toEqual({ ok: false, code });
  expect(ops().join()).toBe(steps);
});

it('asks nothing about what it could not send', async () => {
  const { save, toPdf, ops } = rig();
  const tooLarge = { ok: false, code: 'too_large' };
  // One byte over the limit, told without holding 200 MiB, since the size alone has to decide.
  expect(await save('a.pdf', new ToldBlob(200 * MIB + 1, []))).toEqual(tooLarge);
  // A Uint8Array is turned down too: a document is an ArrayBuffer or a Blob, not a view.
  for (const value of ['text', new Uint8Array(3), null]) {
    expect(await save('a.pdf', value as never)).toEqual({ ok: false, code: 'write_failed' });
  }
  expect(await toPdf('x'.repeat(100 * MIB + 1), OPTIONS)).toEqual(tooLarge);
  for (const value of ['', 7, null]) {
    expect(await toPdf(value as never, OPTIONS)).toEqual({ ok: false, code: 'render_failed' });
  }
  expect(ops()).toEqual([]);
});

/**
 * One unit short of a full slice, so that what each case appends falls exactly on the cut.
 */
const FULL = 'x'.repeat(HTML_TO_PDF_CHUNK_CHARS - 1);
// The emoji takes two UTF-16 units, at MIB - 1 and MIB, so a cut at MIB would split it. The first
// slice therefore stops one unit early and the second holds the pair and `y`, 3 units. A lone half
// at the very end has no partner to wait for and stays in the full slice.
it.each([
  ['a full slice', `${FULL}x`, [[0, MIB]]],
  [
    'one more',
    `${FULL}xy`,
    [
      [0, MIB],
      [MIB, 1],
    ],
  ],
  [
    'a character across the end',
    `${FULL}😀y`,
    [
      [0, MIB - 1],
      [MIB - 1, 3],
    ],
  ],
  ['half a character at the very end', `${FULL}\ud83d`, [[0, MIB]]],
])('cuts a page for printing between characters: %s', async (_, document, cuts) => {
  const { toPdf, sizes, text } = rig();
  expect(await toPdf(document, OPTIONS)).toEqual({ ok: true, pdf: new ArrayBuffer(3) });
  expect(sizes()).toEqual(cuts);
  // Compared to a boolean first, so that a failure does not print a million characters.
  expect(text() === document).toBe(true);
});

// `in_use` is no code of a print and turns into `render_failed`, while `busy` and `too_large` pass
// through. A PDF must come as an ArrayBuffer, so the view in the last case is refused.
it.each([
  [{ begin: refusal('busy') }, 'busy'],
  [{ begin: refusal('in_use') }, 'render_failed'],
  [{ chunk: refusal('too_large') }, 'too_large'],
  [{ commit: { ok: true, pdf: new Uint8Array(3) } }, 'render_failed'],
])('a print whose main side answers %j fails as %s', async (answers, code) => {
  const { toPdf, ops } = rig(answers);
  expect(await toPdf('<p>', OPTIONS)).toEqual({ ok: false, code });
  expect(ops()).not.toContain('abort');
});
