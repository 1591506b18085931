/*
 * Checks how the plain text of a document is cut into blocks, and the text of a line into runs of
 * plain, bold, italic and linked words. `documentBlocksOf` and `runsOf` take an array of addresses
 * that is shared across one document; links point into it by number.
 */
import { describe, expect, test } from 'vitest';
import {
  cellsOf,
  documentBlocksOf,
  fitRow,
  runsOf,
} from '../../../../src/main/local/documents/document-blocks.ts';

const p = (text: string) => ({ kind: 'p', runs: [{ text }] });
const listOf = (text: string) => ({ kind: 'list', ordered: false, start: 1, items: [[{ text }]] });

describe('blocks', () => {
  // Near misses stand beside the real forms: '- -' is a list item and no rule, and a row of bars
  // without a dashed line below it stays a paragraph. Headings deeper than two levels become `h3`.
  // A short table row is filled with empty cells, and the surplus of a long one joins its last
  // cell, as in '2 3'.
  test.each([
    ['lines of one paragraph', 'one\ntwo\n\nthree\n', [p('one two'), p('three')]],
    ['a clause number is no list', '1.1. All of it', [p('1.1. All of it')]],
    ['rules', 'a\n---\n***\n- -', [p('a'), { kind: 'rule' }, { kind: 'rule' }, listOf('-')]],
    [
      'headings',
      '# One\n## Two\n###### Six\n#none',
      [
        { kind: 'h1', runs: [{ text: 'One' }] },
        { kind: 'h2', runs: [{ text: 'Two' }] },
        { kind: 'h3', runs: [{ text: 'Six' }] },
        p('#none'),
      ],
    ],
    [
      'lists end where the other kind begins',
      '- a\n* b\n7. c\n8. d\ne',
      [
        { kind: 'list', ordered: false, start: 1, items: [[{ text: 'a' }], [{ text: 'b' }]] },
        { kind: 'list', ordered: true, start: 7, items: [[{ text: 'c' }], [{ text: 'd' }]] },
        p('e'),
      ],
    ],
    [
      'quotes with paragraphs of their own',
      '> a\n>b\n>\n> c\n\n>\nd',
      [{ kind: 'quote', paragraphs: [[{ text: 'a b' }], [{ text: 'c' }]] }, p('d')],
    ],
    [
      'tables',
      'x\n| a | b |\n|---|:---:|\n| 1 |\n| 1 | 2 | 3 |\n\n| no | table |',
      [
        p('x'),
        {
          kind: 'table',
          header: [[{ text: 'a' }], [{ text: 'b' }]],
          rows: [
            [[{ text: '1' }], []],
            [[{ text: '1' }], [{ text: '2 3' }]],
          ],
        },
        p('| no | table |'),
      ],
    ],
  ])('%s', (_, text, blocks) => {
    expect(documentBlocksOf(text, [])).toEqual(blocks);
  });

  test('cells keep a bar that is written with a backslash', () => {
    expect(cellsOf(String.raw`| a \| b | c |`)).toEqual(['a | b', 'c']);
    expect(fitRow(['1', '2', '3'], 1)).toEqual(['1 2 3']);
  });
});

describe('runs', () => {
  // Stars within words or beside blanks stay as text. A link needs `https` and a host, or its
  // source is shown as written; stars in its label are not read.
  test.each([
    ['**a** and *b*', [{ bold: 'a' }, { text: ' and ' }, { italic: 'b' }]],
    ['2*3*4, * a * and **', [{ text: '2*3*4, * a * and **' }]],
    [
      '[x](http://a.b) [y](https://)',
      [{ text: '[x](http://a.b)' }, { text: ' ' }, { text: '[y](https://)' }],
    ],
    ['[a *b*](https://a.b)', [{ link: 0, text: 'a *b*', address: 'https://a.b' }]],
    ['', []],
  ])('%s', (line, runs) => {
    expect(runsOf(line, [])).toEqual(runs);
  });

  test('an address has one number in the whole document, counted in the order of the text', () => {
    const links: string[] = [];
    const blocks = documentBlocksOf('[a](https://a)\n- [b](https://b) [c](https://a)', links);
    expect(links).toEqual(['https://a', 'https://b']);
    expect(blocks[1]).toMatchObject({ items: [[{ link: 1 }, { text: ' ' }, { link: 0 }]] });
  });
});
