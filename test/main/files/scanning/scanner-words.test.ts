/*
 * Checks what a page may read of a scanning program's own words: paths, addresses, host names and
 * serial numbers give way to placeholders, by rules that differ between platforms.
 */
import { expect, it } from 'vitest';
import { sanitizeScannerErrorDetail } from '../../../../src/main/files/scanning/scanner-words.ts';
import { effort } from '../../../support/effort.ts';

// On Windows a path ends at the first space. On a Mac one below a home folder runs to the end of
// its line, so `, sorry` goes with it, while `/etc/x y` loses only `/etc/x`.
it.each<[NodeJS.Platform, said: string, told: string]>([
  ['win32', ' C:\\Users\\a\\b.pdf is open at 10.0.0.12 ', '[path] is open at [ip]'],
  ['win32', 'SN: AB12-34 of \\\\server\\share', '[serial] of [path]'],
  ['win32', 's/n AB1234, see HTTPS://x.test/a', '[serial], see [url]'],
  ['win32', '"C:\\Program Files\\NAPS2"', '"[path] Files\\NAPS2"'],
  ['win32', 'SNAP 1234 in /tmp/a', 'SNAP 1234 in /tmp/a'],
  ['darwin', 'No file /Users/a b/c d.pdf, sorry\nbye', 'No file [path]\nbye'],
  ['darwin', 'No file (/etc/x y) and / or ~/a b', 'No file ([path] y) and / or [path]'],
  ['darwin', 'ask printer.office.local. or x.local.test', 'ask [host] or [host]test'],
  ['linux', '/Applications/NAPS2.app/x --listdevices', '[path]'],
  ['darwin', '', ''],
])('tells a page on %s of "%s" only "%s"', (platform, said, told) => {
  expect(sanitizeScannerErrorDetail(said, platform)).toBe(told);
});

it.each(['Serial ', 'a.', 'S/N   ', '/', '-', ' '])(
  'takes no longer for "%s" again and again, which was made to hold it up',
  piece => {
    // `Serial ` repeated makes 140,000 characters, where a backtracking pattern would take far too
    // long.
    const read = (said: string) => sanitizeScannerErrorDetail(`Serial${said}x`, 'darwin');
    expect(effort(piece.repeat(20_000), read)).toBeLessThan(100);
  },
);
