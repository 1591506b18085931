/*
 * Tests how names from outside become file names. `sanitizeIpcFilename` cleans a name or refuses
 * it with a reason, `nameOutside` adjusts quotation marks in the name of a copy, and
 * `documentName` always yields a name that the validation for saving accepts.
 */
import { expect, it } from 'vitest';
import { validateSuggestedFileName } from '../../src/main/files/saving/file-names.ts';
import { documentName, nameOutside, sanitizeIpcFilename } from '../../src/shared/safe-file-name.ts';

// Two limits hold at once, 200 characters and 255 bytes, and the extension survives the cut: 195
// letters and `.docx` make 200, while 125 Hebrew letters of two bytes each and `.docx` make 255. A
// joined emoji is kept whole or dropped whole, and dots or spaces laid bare by the cut go too.
it.each([
  ['../../report.pdf', 'report.pdf'],
  ['C:\\files\\\u202efdp.exe', 'fdp.exe'],
  [' ..notes\u0000.txt. ', 'notes.txt'],
  ['ｆull.txt', 'full.txt'],
  ['console.log', 'console.log'],
  [`${'a'.repeat(300)}.docx`, `${'a'.repeat(195)}.docx`],
  [`a.${'b'.repeat(300)}`, `a.${'b'.repeat(198)}`],
  [`${'ש'.repeat(180)}.docx`, `${'ש'.repeat(125)}.docx`],
  [`${'a'.repeat(193)}👩‍💻 is cut whole.docx`, `${'a'.repeat(193)}.docx`],
  [`${'a'.repeat(190)}. . . . and more.docx`, `${'a'.repeat(190)}.docx`],
  ['a', 'a'],
])('keeps of %j a name that stays in its folder', (given, filename) => {
  expect(sanitizeIpcFilename(given)).toEqual({ ok: true, filename });
});

// Both long runs would make a backtracking pattern take quadratic time, and the process would
// stand still meanwhile.
it('does not stop all windows over a very long name, which a site may give its download', () => {
  const name = `${'x'.repeat(300_000)}/a${' '.repeat(300_000)}b.txt`;
  expect(sanitizeIpcFilename(name)).toEqual({ ok: true, filename: 'a.txt' });
});

// The last row is a single visible character of 301 code units. It can't be cut in the middle and
// doesn't fit, so no name is left.
it.each([[''], [7], ['a:b'], ['C:'], ['...'], ['folder/'], [`a${'\u0301'.repeat(300)}`]])(
  'refuses %j',
  given => {
    expect(sanitizeIpcFilename(given).ok).toBe(false);
  },
);

// Windows looks at the part before the first dot and ignores spaces after it. In the last row the
// name turns into plain `nul` only through shortening, so the check has to come after the cut.
it.each([
  ['nul'],
  ['.nul'],
  ['NUL.txt'],
  ['nul.tar.gz'],
  ['nul .txt'],
  [`nul${' '.repeat(300)}a.txt`],
])('refuses %j, which Windows takes for a device', given => {
  const reason = 'reserved Windows device name (NUL)';
  expect(sanitizeIpcFilename(given)).toEqual({ ok: false, filename: '', reason });
});

it.each([
  ['דו"ח "סופי".pdf', 'דו״ח ״סופי״.pdf'],
  ['a "b".txt', 'a "b".txt'],
])('leaves the abbreviation in the name of a copy of %j', (name, outside) => {
  expect(nameOutside(name)).toBe(outside);
});

// Here a bad name is repaired instead of refused: `Con` gets an underscore, forbidden characters
// become hyphens, and three dots become one ellipsis character.
it.each([
  ['Buy milk... or not..pdf', 'Buy milk… or not.pdf'],
  [' ..What? 3/4 "m²"\u202e\n.docx', 'What- 3-4 -m²-.docx'],
  [`${'ש'.repeat(124)} ...${'ש'.repeat(9)}.PDF`, `${'ש'.repeat(124)}.PDF`],
  ['Plan 2.5.vimra', 'Plan 2.5.vimra'],
  ['Con.pdf', '_Con.pdf'],
])('saves a document named %j', (name, saved) => {
  expect(documentName(name)).toBe(saved);
  expect(validateSuggestedFileName(saved)).toMatchObject({ ok: true });
});
