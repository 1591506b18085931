import { expect, it } from 'vitest';
import { sanitizeIpcFilename } from '../../../src/main/utils/safe-file-name.ts';

it.each([
  ['../../report.pdf', 'report.pdf'],
  ['C:\\files\\\u202efdp.exe', 'fdp.exe'],
  [' ..notes\u0000.txt. ', 'notes.txt'],
  [`${'a'.repeat(300)}.docx`, `${'a'.repeat(195)}.docx`],
  [`a.${'b'.repeat(300)}`, `a.${'b'.repeat(198)}`],
  ['ｆull.txt', 'full.txt'],
  ['.con', 'con'],
])('keeps of %j a name that stays in its folder', (given, filename) => {
  const safe = sanitizeIpcFilename(given);
  expect(safe).toEqual(
    filename === 'con'
      ? { ok: false, filename: '', reason: 'reserved Windows device name (CON)' }
      : { ok: true, filename },
  );
});

it.each([[''], [7], ['a:b'], ['C:'], ['...'], ['folder/'], ['nul'], ['LPT1.txt']])(
  'refuses %j',
  given => {
    expect(sanitizeIpcFilename(given).ok).toBe(false);
  },
);
