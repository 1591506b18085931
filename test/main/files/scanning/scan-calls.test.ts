/*
 * Sends scanner requests from a page through the registered handlers to a real child process, and
 * checks what comes back. `scanning` puts a program where the handlers will find it, either the
 * one played for development or a shell script of the test, and returns `scan` and `list` to call
 * it. Time limits follow the manual clock while the child runs in real time, so a test advances
 * the clock for the first and polls for the second. The temporary folder belongs to the test,
 * which lets it see what a scan leaves behind.
 */
import { execFileSync } from 'node:child_process';
import { chmod, mkdir, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { registerScannerIpc } from '../../../../src/main/files/scanning/scan-calls.ts';
import { scanner } from '../../../../src/shared/contracts/page-bridge/file-families.ts';
import { fieldsOf } from '../../../../src/shared/strict-read.ts';
import { manualClock } from '../../../support/manual-clock.ts';
import { pageGround } from '../../../support/page-ground.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';

const PLAYED = join(import.meta.dirname, '../../../../development/scanning-program');
/**
 * A request that is valid as it stands. Tests change single fields of it, so a refusal can be
 * traced to the changed field.
 */
const PAPER = {
  device: 'Scanner on the desk',
  dpi: 300,
  colorMode: 'Grayscale',
  source: 'Flatbed',
};

/** The scanning program played for development, or one that does what the script says. */
async function scanning({ script = '', platform = 'win32' as NodeJS.Platform } = {}) {
  const clock = manualClock(Date.now());
  const { ground, page, main, host } = await pageGround({ clock });
  const programFiles = script === '' ? PLAYED : await temporaryFolder();
  if (script !== '') {
    const file = join(programFiles, 'NAPS2', 'NAPS2.Console.exe');
    await mkdir(join(programFiles, 'NAPS2'));
    // Within a script `$0` is this file. In a scan `$2` is the file the scan should go to, and in
    // a listing `$3` is the driver.
    await writeFile(file, `#!/bin/sh\n${script}\n`);
    await chmod(file, 0o755);
  }
  const temporary = await temporaryFolder();
  // Node takes its temporary folder from this variable, and the child inherits it, so both work
  // inside the folder that the test reads.
  vi.stubEnv('TMPDIR', temporary);
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => {
    vi.unstubAllEnvs();
    told.mockRestore();
  });
  const variable = (name: string) => (name === 'ProgramFiles' ? programFiles : undefined);
  registerScannerIpc({ ...ground, desktop: { ...ground.desktop, variable } }, platform);
  return {
    ...{ page, main, host, clock, told, temporary },
    scan: async (change: object = {}) =>
      fieldsOf(await page.request(scanner.scan.channel, { ...PAPER, ...change })),
    list: async () => fieldsOf(await page.request(scanner.listDevices.channel)),
  };
}

it('lists the scanners of every kind, and brings what one of them scans', async () => {
  const { scan, list, temporary } = await scanning();
  const { devices, error } = await list();
  expect(error).toBe(null);
  expect(devices).toContainEqual({ name: 'סורק במסדרון', driver: 'escl' });
  expect(devices).toContainEqual({ name: PAPER.device, driver: 'twain' });
  // Both fields have to change together, since duplex with the flatbed is refused as
  // SCAN_INVALID_DUPLEX.
  const { pdfBase64, byteLength } = await scan({ source: 'Feeder', duplex: true });
  const pdf = Buffer.from(String(pdfBase64), 'base64');
  expect(pdf.byteLength).toBe(byteLength);
  // The played program writes the settings it was given into its PDF, so the text proves that they
  // arrived. This needs `pdftotext` on the computer.
  const text = execFileSync('pdftotext', ['-', '-'], { input: pdf, encoding: 'utf8' });
  expect(text).toContain('letter, 300 dpi, gray, duplex');
  await expect.poll(() => readdir(temporary)).toEqual([]);
});

it('says why a scan failed without saying whose scanner it was', async () => {
  const { scan, told } = await scanning();
  const { error } = await scan({ device: 'Scanner without paper' });
  expect(error).toMatch(/^SCAN_FAILED: No paper in the feeder \(\[serial\], \[ip\]\)/);
  // The page gets placeholders, while the console is told the serial number in full.
  expect(told).toHaveBeenCalledWith(expect.any(String), 1, expect.stringContaining('AB12345'));
});

it('tells what is wrong with a request, also while another scan runs', async () => {
  // The program must still be running when the last row is sent, or that row would start a scan of
  // its own instead of being told SCAN_BUSY.
  const { scan } = await scanning({ script: 'sleep 1' });
  const first = scan();
  // Fields are checked before the question whether a scan runs, so a wrong request hears of its
  // own mistake. A name may have 200 characters, and 201 are too many. The last row passes the
  // checks because the text `'true'` does not count as duplex, and so it is the one to hear
  // SCAN_BUSY.
  const wrong: readonly [change: object, code: string][] = [
    [{ device: ` ${'x'.repeat(201)}` }, 'SCAN_INVALID_DEVICE'],
    [{ device: '--help' }, 'SCAN_INVALID_DEVICE'],
    [{ device: 'a\nb' }, 'SCAN_INVALID_DEVICE'],
    [{ dpi: '300' }, 'SCAN_INVALID_DPI'],
    [{ colorMode: 'color' }, 'SCAN_INVALID_COLORMODE'],
    [{ source: 'Glass' }, 'SCAN_INVALID_SOURCE'],
    [{ duplex: true }, 'SCAN_INVALID_DUPLEX'],
    [{ driver: 'apple' }, 'SCAN_INVALID_DRIVER'],
    [{ device: 'x'.repeat(200), duplex: 'true' }, 'SCAN_BUSY'],
  ];
  for (const [change, error] of wrong) {
    expect(await scan(change)).toEqual({ pdfBase64: null, error });
  }
  // The script ends well but writes no file, which is an error of its own. The refused requests
  // have not disturbed this scan.
  expect(await first).toMatchObject({ error: 'SCAN_NO_OUTPUT' });
});

// The size is one byte more than 50 MiB, as 50 × 1024 × 1024 is 52428800. A program killed by a
// signal has no exit code and must still count as failed.
it.each([
  ['exit 3', 'SCAN_FAILED'],
  ['echo of /tmp/x; exit 3', 'SCAN_FAILED: of [path]'],
  ['truncate -s 52428801 "$2"', 'SCAN_TOO_LARGE'],
  ['kill -9 $$', 'SCAN_FAILED'],
])('answers a program that does "%s" with %s', async (script, error) => {
  const { scan } = await scanning({ script });
  expect(await scan()).toEqual({ pdfBase64: null, error });
});

it('gives up a scan that takes too long, and forces the program that goes on to end', async () => {
  // Whatever happens, it ends with its folder.
  const script = `trap '' TERM; echo late > "$2"; while [ -e "$0" ]; do sleep 0.1; done`;
  const { scan, clock, temporary } = await scanning({ script });
  const late = scan();
  const files = () => readdir(temporary, { recursive: true });
  // The program has written: from then on it goes on.
  await expect.poll(files).toHaveLength(2);
  await clock.advance(300_000);
  expect(await late).toMatchObject({ error: 'SCAN_TIMEOUT' });
  // The page has its answer after five minutes, but the script ignores TERM and still runs, so the
  // scan's folder and the file in it are left alone.
  expect(await files()).toHaveLength(2);
  // Ten seconds after the first signal the program is ended by force, and its folder can go.
  await clock.advance(10_000);
  await expect.poll(files).toEqual([]);
});

it('asks for the scanners once for all who ask within a few seconds', async () => {
  // Each run adds a line to `asked`, so the lines count the runs. The twain run fails, and the
  // others print `A` twice, once with a space and a carriage return, which must come out as one
  // name.
  const { list, clock, temporary } = await scanning({
    script: `echo x >> "$TMPDIR/asked"; [ "$3" = twain ] && exit 1; printf 'A \\r\\nA\\n\\n'`,
  });
  const [listing] = await Promise.all([list(), list()]);
  expect(listing.devices).toEqual(['wia', 'escl'].map(driver => ({ name: 'A', driver })));
  await list();
  const asked = () => execFileSync('wc', ['-l', join(temporary, 'asked')], { encoding: 'utf8' });
  // One listing runs the program three times, once for each driver. Two requests at once and a
  // third right after them share those three runs.
  expect(asked()).toMatch(/^3 /);
  await clock.advance(5000);
  await list();
  expect(asked()).toMatch(/^6 /);
});

it('tells that there is no scanning program, and answers nobody but the workspace', async () => {
  const { page, scan, list, main, host } = await scanning({ platform: 'linux' });
  const openInstallPage = scanner.openInstallPage.channel;
  expect(await page.request(scanner.hasNaps2.channel)).toBe(false);
  expect(await scan()).toMatchObject({ error: 'SCAN_NAPS2_NOT_INSTALLED' });
  expect(await list()).toMatchObject({ error: 'SCAN_NAPS2_NOT_INSTALLED' });
  // This asks from a frame inside the main page, which is refused although the page itself may
  // ask.
  const frame = host.from(main.page, { top: false });
  expect(await frame.request(scanner.scan.channel, PAPER)).toEqual({
    pdfBase64: null,
    error: 'forbidden',
  });
  await frame.request(openInstallPage);
  expect(host.asked('outside.open')).toEqual([]);
  await page.request(openInstallPage);
  expect(host.asked('outside.open')).toHaveLength(1);
});
