/*
 * Parses a small Markdown-like language into a flat list of blocks made of runs. At each line the
 * first fitting entry of `FORMS` says how many lines it takes and what block they make; lines that
 * fit none gather into a paragraph. `runsOf` then reads the inline marks. The caller's `links`
 * array is shared through all of this: a link run holds an index into it, so one document needs
 * one array from start to end.
 */
import type { Block, Run, Runs } from '../../../shared/contracts/documents-view.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';

/** Cuts a document into what a window draws; each new link address is added to `links`. */
export function documentBlocksOf(text: string, links: string[]): readonly Block[] {
  // Trimming drops indentation, so an indented list item ends up on the same level as the others.
  const lines = text.split('\n').map(line => line.trim());
  const read = (line: string) => runsOf(line, links);
  const blocks: Block[] = [];
  const paragraph: string[] = [];
  const closeParagraph = () => {
    if (paragraph.length > 0) blocks.push({ kind: 'p', runs: read(paragraph.join(' ')) });
    paragraph.length = 0;
  };
  for (let at = 0; at < lines.length; ) {
    const found = firstForm(lines.slice(at, at + 2));
    if (found === null) {
      paragraph.push(lines[at] ?? '');
      at += 1;
      continue;
    }
    // Links are numbered in the order of the text, so what stands before is read first.
    closeParagraph();
    const length = found.length(lines, at);
    const block = found.block(lines.slice(at, at + length), read);
    if (block !== null) blocks.push(block);
    at += length;
  }
  closeParagraph();
  return deepFreeze(blocks);
}

type Read = (line: string) => Runs;

interface Form {
  /** Whether the block begins here; a table shows itself only in its second line. */
  begins(line: string, next: string): boolean;
  /**
   * Must be at least 1 where `begins` holds, or the loop over the lines would never move on.
   */
  length(lines: readonly string[], at: number): number;
  /**
   * Null draws nothing, though the lines are still used up.
   */
  block(lines: readonly string[], read: Read): Block | null;
}

/**
 * These patterns must stand above `FORMS`, which hands two of them to `listForm` while the module
 * loads. They have no g flag, so `test` and `exec` keep no position between lines.
 */
const RULE = /^(?:-{3,}|\*{3,}|_{3,})$/;
const HEADING = /^(#{1,6})\s+(.+)$/;
const BULLET = /^[-*+]\s+(.+)$/;
const NUMBERED = /^(\d{1,9})\.\s+(.+)$/;
const TABLE_ROW = /^\|(?:.*\|)?$/;
const TABLE_SEPARATOR = /^\|?\s*:?-{3,}:?\s*(?:\|\s*:?-{3,}:?\s*)*\|?$/;

const oneLine = () => 1;

/** The first form that fits holds, so their order matters. */
const FORMS: readonly Form[] = [
  { begins: line => line === '', length: oneLine, block: () => null },
  { begins: line => RULE.test(line), length: oneLine, block: () => ({ kind: 'rule' }) },
  {
    begins: line => HEADING.test(line),
    length: oneLine,
    block([line = ''], read) {
      const [, marks = '', words = ''] = HEADING.exec(line) ?? [];
      const kind = marks.length === 1 ? 'h1' : marks.length === 2 ? 'h2' : 'h3';
      return { kind, runs: read(words) };
    },
  },
  {
    begins: (line, next) => TABLE_ROW.test(line) && TABLE_SEPARATOR.test(next),
    // The 2 stands for header and separator; the rows go on until the first line that is not a
    // table row.
    length: (lines, at) => 2 + runLength(lines, at + 2, line => TABLE_ROW.test(line)),
    block([head = '', , ...body], read) {
      const header = cellsOf(head);
      const rows = body.map(row => fitRow(cellsOf(row), header.length).map(read));
      return { kind: 'table', header: header.map(read), rows };
    },
  },
  {
    begins: isQuoted,
    length: (lines, at) => runLength(lines, at, isQuoted),
    block(lines, read) {
      // A bare > becomes an empty line, so "> a", ">", "> b" splits into two paragraphs; without
      // such a gap the lines are joined by a space.
      const paragraphs = lines
        .map(line => line.slice(1).trim())
        .join('\n')
        .split(/\n{2,}/)
        .map(words => words.trim().replaceAll('\n', ' '))
        .filter(words => words !== '');
      return paragraphs.length === 0 ? null : { kind: 'quote', paragraphs: paragraphs.map(read) };
    },
  },
  listForm(BULLET),
  listForm(NUMBERED),
];

function firstForm([line = '', next = '']: readonly string[]): Form | null {
  return FORMS.find(form => form.begins(line, next)) ?? null;
}

function listForm(item: RegExp): Form {
  const isItem = (line: string) => item.test(line);
  // Told by identity, so the `NUMBERED` object itself must be passed. An ordered list starts at
  // the number of its first line: "3. x" gives 3, and later numbers are not looked at.
  const ordered = item === NUMBERED;
  return {
    begins: isItem,
    length: (lines, at) => runLength(lines, at, isItem),
    block: (lines, read) => ({
      kind: 'list',
      ordered,
      start: ordered ? Number.parseInt(lines[0] ?? '', 10) : 1,
      items: lines.map(line => read(item.exec(line)?.at(-1) ?? '')),
    }),
  };
}

function isQuoted(line: string): boolean {
  return line.startsWith('>');
}

function runLength(lines: readonly string[], from: number, fits: (line: string) => boolean) {
  const end = lines.findIndex((line, at) => at >= from && !fits(line));
  return (end < 0 ? lines.length : end) - from;
}

/**
 * Only a bar without a backslash before it splits: `| a \| b | c |` gives "a | b" and "c".
 */
export function cellsOf(line: string): readonly string[] {
  return line
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split(/(?<!\\)\|/)
    .map(cell => cell.replaceAll('\\|', '|').trim());
}

/** A row as wide as the header: the cells beyond its last column are joined into that one. */
export function fitRow(cells: readonly string[], width: number): readonly string[] {
  if (cells.length <= width) return [...cells, ...Array(width - cells.length).fill('')];
  // With a width of 2, the cells a, b, c become a and "b c", so no text is lost.
  return [...cells.slice(0, width - 1), cells.slice(width - 1).join(' ')];
}

const BOLD = String.raw`\*\*(?<bold>[^*]+)\*\*`;
const LINK = String.raw`\[(?<words>[^\]]+)\]\((?<address>[^)\s]+)\)`;
/**
 * A star that touches a letter or digit outside, or a space inside, is no mark: 2*3*4 stays plain.
 */
const ITALIC = String.raw`(?<![*\p{L}\p{N}])\*(?=\S)(?<italic>[^*]+)(?<=\S)\*(?![*\p{L}\p{N}])`;
const MARKED = new RegExp([BOLD, LINK, ITALIC].join('|'), 'gu');

export function runsOf(line: string, links: string[]): Runs {
  const runs: Run[] = [];
  let end = 0;
  // `matchAll` works on a copy of the pattern, so the shared regex carries no position from one
  // line to the next.
  for (const match of line.matchAll(MARKED)) {
    if (match.index > end) runs.push({ text: line.slice(end, match.index) });
    runs.push(markedRun(match, links));
    end = match.index + match[0].length;
  }
  if (end < line.length) runs.push({ text: line.slice(end) });
  return deepFreeze(runs);
}

function markedRun({ 0: whole, groups = {} }: RegExpExecArray, links: string[]): Run {
  const { bold, italic, words, address } = groups;
  if (bold !== undefined) return { bold };
  if (italic !== undefined) return { italic };
  // Only an address that may be opened becomes a link; the rest stays as it was written.
  if (words === undefined || !address?.startsWith('https://') || address === 'https://') {
    return { text: whole };
  }
  // A repeated address keeps the number it got first.
  if (!links.includes(address)) links.push(address);
  return { link: links.indexOf(address), text: words, address };
}
