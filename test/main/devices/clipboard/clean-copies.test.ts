/*
 * Runs the HTML and the RTF cleaner over tables of copied text and what should be left of it.
 * Removals can join the pieces around them into something new to remove, so the cases also cover
 * nested input, input that does not settle, and very long input.
 */
import { expect, it } from 'vitest';
import {
  sanitizeClipboardHtml,
  sanitizeClipboardRtf,
} from '../../../../src/main/devices/clipboard/clean-copies.ts';

it.each([
  ['a<SCRIPT src=x>b</script>c', 'ac'],
  ['a<scripted>b</script>', 'a<scripted>b</script>'],
  ['a<script>b', 'a<script>b'],
  ['<iframe>a</iframe>b<object data=x>c</object>d<EMBED src="x">e', 'bde'],
  // What a removal leaves must not run either.
  ['<scr<script></script>ipt>run()</script>a', 'a'],
  ['<scr<embed>ipt>run()</script>a', 'a'],
])('HTML %j is copied as %j', (html, clean) => {
  expect(sanitizeClipboardHtml(html)).toBe(clean);
});

it.each([
  ['{\\rtf1 a{\\object\\objemb{\\*\\objclass X}{\\*\\objdata 00}}b}', '{\\rtf1 a{}b}'],
  ['a\\OBJUPDATE b\\objupdated', 'a b\\objupdated'],
  ['{\\pict\\pngblip 00ff}', '{}'],
  ['{\\field{\\*\\fldinst HYPERLINK "http://a.example"}{\\fldrslt a}}', '{{\\fldrslt a}}'],
  // Half of the inner group would end the text before its end.
  [
    '{\\rtf1{\\field{\\*\\fldinst{\\b HYPERLINK "file:///a"}}{\\fldrslt a}}b}',
    '{\\rtf1{{\\fldrslt a}}b}',
  ],
  ['{\\field{\\*\\fldinst HYPERLINK "HTTPS://a.example"}{\\fldrslt a}}', null],
  ['HYPERLINK "http://a.example"}', null],
])('RTF %j is copied as %j', (rtf, clean) => {
  // A null in the table means that the text must come back unchanged.
  expect(sanitizeClipboardRtf(rtf)).toBe(clean ?? rtf);
});

it('copies nothing that goes on changing', () => {
  // Each level hides a script tag that appears once the inner pair is gone, so each level costs
  // one more round. Depth 3 ends empty, depth 30 is given up with null.
  const nested = (depth: number): string =>
    depth === 0 ? '' : `<scr${nested(depth - 1)}<script></script>ipt></script>`;
  expect(sanitizeClipboardHtml(nested(3))).toBe('');
  expect(sanitizeClipboardHtml(nested(30))).toBeNull();
});

// Going back over such a text again and again would take hours.
it.each([
  [sanitizeClipboardHtml, '<script'],
  [sanitizeClipboardHtml, '<embed'],
  [sanitizeClipboardRtf, '\\field'],
  [sanitizeClipboardRtf, '\\field HYPERLINK "https://'],
  [sanitizeClipboardRtf, '\\object{'],
])('comes to the end of a long text: %o %j', (sanitize, piece) => {
  const text = piece.repeat(1_000_000 / piece.length);
  // A null result would fail here too, as its length is undefined.
  expect(sanitize(text)?.length).toBeLessThanOrEqual(text.length);
});
