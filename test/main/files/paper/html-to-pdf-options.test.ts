/*
 * Checks what the two parsers let through and what they refuse, with tables of values and no PDF
 * made. One valid set of options is spread into the cases and changed in one or two places, so a
 * refusal can be traced to that change. The last table sends documents through the request parser,
 * which judges size and content as well.
 */
import { expect, it } from 'vitest';
import {
  parseHtmlToPdfOptions,
  parseHtmlToPdfRequest,
} from '../../../../src/main/files/paper/html-to-pdf-options.ts';

/**
 * Both ends of the range, 0 and 384, and a fraction are in here; 384.5 and -1 are refused below.
 */
const MARGINS = { top: 0, right: 384, bottom: 10.5, left: 1 };
const PLAIN = { marginsPx: MARGINS, direction: 'rtl' };
const STYLE = {
  ...{ fontSizePx: 12, lineHeight: 1.2, edgeOffsetPx: 20, minHeightPx: 0 },
  ...{ color: 'rgba(0, 0, 0, .5)', fontFamily: "'Noto Sans Hebrew', Arial, sans-serif" },
};
const styled = (change: object) => ({
  ...PLAIN,
  header: 'Title',
  headerFooterStyle: { ...STYLE, ...change },
});

it.each([
  PLAIN,
  { ...PLAIN, lang: 'zh-Hant-TW', header: '   ', footer: undefined },
  styled({}),
  styled({ color: '#12345678', fontFamily: 'גופן, "Font 2"', insetInlinePx: 384 }),
])('takes %j', options => {
  expect(parseHtmlToPdfOptions(options)).toMatchObject({ ok: true });
});

// The word has to occur in the reason, so a case that is refused for some other fault fails here.
it.each<[options: object, word: string]>([
  [{ direction: 'rtl' }, 'margins'],
  [{ ...PLAIN, marginsPx: { ...MARGINS, top: 384.5 } }, 'margins'],
  [{ ...PLAIN, marginsPx: { ...MARGINS, left: -1 } }, 'margins'],
  [{ ...PLAIN, marginsPx: { ...MARGINS, inner: 1 } }, 'margins'],
  [{ ...PLAIN, direction: 'auto' }, 'direction'],
  ...['e', 'en_US', null].map((lang): [object, string] => [{ ...PLAIN, lang }, 'language']),
  [{ ...PLAIN, footer: 'x'.repeat(1001) }, 'header or footer'],
  [{ ...PLAIN, header: 'Title' }, 'needs its style'],
  [{ ...PLAIN, scale: 1 }, 'known plain object'],
  ...[
    { fontSizePx: 3 },
    { fontSizePx: 73 },
    { lineHeight: 0.4 },
    { color: 'red' },
    { color: '#12345' },
    { color: 'rgb(0,0,0);x' },
    { fontFamily: 'a;b' },
    { fontFamily: "'a" },
    { weight: 1 },
  ].map((change): [object, string] => [styled(change), 'style']),
])('refuses %j', (options, word) => {
  const answer = parseHtmlToPdfOptions(options);
  expect(answer).toMatchObject({ ok: false, code: 'render_failed' });
  expect(answer).toHaveProperty('reason', expect.stringContaining(word));
});

// The limit counts UTF-8 bytes: five Hebrew letters take 10. The refused tags are exactly 8 bytes
// long, so it is their content that is refused, and a longer tag name with the same beginning
// passes.
it.each([
  ['', 'render_failed'],
  ['a'.repeat(9), 'too_large'],
  ['שלוםם', 'too_large'],
  ['<LINK x>', 'render_failed'],
  ['<iframe/', 'render_failed'],
  ['<linkage', undefined],
  ['12345678', undefined],
])('answers the document "%s" with %s where 8 bytes are the most', (html, code) => {
  const answer = parseHtmlToPdfRequest(html, PLAIN, 8);
  expect(answer.ok ? undefined : answer.code).toBe(code);
});
