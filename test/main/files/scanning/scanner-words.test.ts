import { expect, it } from 'vitest';
import { sanitizeScannerErrorDetail } from '../../../../src/main/files/scanning/scanner-words.ts';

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

it('takes no longer for what was made to hold it up', () => {
  for (const piece of ['Serial ', 'a.', 'S/N   ', '/', '-']) {
    const long = piece.repeat(1_000_000 / piece.length);
    expect(sanitizeScannerErrorDetail(long, 'darwin').length).toBeLessThanOrEqual(long.length);
  }
  expect(sanitizeScannerErrorDetail(`Serial${' '.repeat(1_000_000)}`, 'darwin')).toBe('Serial');
}, 10_000);
