/*
 * Runs one scan from checked options to the bytes of a PDF. Each scan gets a run folder of its
 * own, the program writes its file there, and the file is read back once the program reports
 * success. The busy flag follows the caller's wait, while the set of runs follows the programs
 * themselves, which may go on a little longer.
 */
import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { clearLeftFolders, makeRunFolder, takeRunFolderAway } from '../../../shared/run-folders.ts';
import type { Naps2Search } from './find-naps2.ts';
import { type Naps2Ports, type ProgramResult, type ProgramRun, runNaps2 } from './run-naps2.ts';
import { type CheckedScanOptions, DEFAULT_DRIVER_BY_PLATFORM } from './scan-options.ts';

const MAX_SCAN_PDF_BYTES = 50 * 1024 * 1024;
const MOST_DETAIL_CHARS = 500;
const SCAN_FOLDER = 'kelvora-scan';
const BIT_DEPTHS = { Color: 'color', Grayscale: 'gray', BlackWhite: 'blackandwhite' };
const SOURCES = { Flatbed: 'glass', Feeder: 'feeder' };

interface ScannerPorts extends Naps2Ports {
  readonly search: Pick<Naps2Search, 'resolveNaps2Command'>;
  readonly platform: NodeJS.Platform;
  readonly temporaryFolder: string;
}

/** Scans one document at a time. Whatever a scan fails with is an error whose message says it. */
export function documentScanner(ports: ScannerPorts) {
  const { search, platform, temporaryFolder } = ports;
  let isScanning = false;
  // A run stays here until its program has ended, so endAll also reaches one whose result has
  // already failed.
  const runs = new Set<ProgramRun>();
  void clearLeftFolders(temporaryFolder, SCAN_FOLDER);

  async function scan(options: CheckedScanOptions): Promise<Uint8Array> {
    const command = await search.resolveNaps2Command();
    if (command === null) throw new Error('SCAN_NAPS2_NOT_INSTALLED');
    const folder = makeRunFolder(temporaryFolder, SCAN_FOLDER);
    const file = join(folder, 'scan.pdf');
    const [executable, ...first] = command;
    // The command may bring arguments of its own after the executable; those of the scan come
    // behind them.
    const run = runNaps2(ports, [executable, ...first, ...argumentsFor(options, platform, file)]);
    runs.add(run);
    try {
      const result = await run.result;
      if (result.exitCode !== 0) throw failureOf(result);
      // The await matters: without it the cleanup below would begin while the file is still being
      // read.
      return await readScan(file);
    } finally {
      // One that was given up may still write its file while it ends.
      void run.ended.then(() => {
        runs.delete(run);
        takeRunFolderAway(folder);
      });
    }
  }

  return Object.freeze({
    async scanDocument(options: CheckedScanOptions): Promise<Uint8Array> {
      // Check and set happen with no await between them, so of two calls made together the second
      // gets SCAN_BUSY.
      if (isScanning) throw new Error('SCAN_BUSY');
      isScanning = true;
      try {
        // Awaited so that the flag falls only when the scan is over, not as soon as it has begun.
        return await scan(options);
      } finally {
        isScanning = false;
      }
    },

    /** Nobody waits for what is being scanned. */
    endAll() {
      for (const { end } of runs) end();
    },
  });
}

function argumentsFor(
  { device, dpi, colorMode, source, duplex, driver }: CheckedScanOptions,
  platform: NodeJS.Platform,
  file: string,
): readonly string[] {
  // Used when the options name no driver; each platform but darwin gets the win32 one.
  const usual =
    platform === 'darwin' ? DEFAULT_DRIVER_BY_PLATFORM.darwin : DEFAULT_DRIVER_BY_PLATFORM.win32;
  // Duplex takes the place of the source; validation has let it through only with Feeder.
  return [
    ...['-o', file],
    ...['--device', device],
    ...['--driver', driver ?? usual],
    ...['--dpi', String(dpi)],
    ...['--bitdepth', BIT_DEPTHS[colorMode]],
    ...['--source', duplex ? 'duplex' : SOURCES[source]],
    ...['--pagesize', 'letter', '--noprofile', '--force'],
  ];
}

function failureOf({ exitCode, stdout, stderr }: ProgramResult): Error {
  const detail = (stderr || stdout).slice(0, MOST_DETAIL_CHARS).trim();
  if (detail === '') return new Error('SCAN_FAILED');
  console.error('[scanner] NAPS2 exit %d stderr=%s', exitCode, stderr);
  return new Error(`SCAN_FAILED: ${detail}`);
}

async function readScan(file: string): Promise<Uint8Array> {
  // A missing file, or something that is no file, counts as size 0 and so as no output.
  const size = await stat(file).then(
    found => (found.isFile() ? found.size : 0),
    () => 0,
  );
  if (size === 0) throw new Error('SCAN_NO_OUTPUT');
  // Checked before reading, so a huge file never gets into memory; exactly 52,428,800 bytes still
  // pass.
  if (size > MAX_SCAN_PDF_BYTES) throw new Error('SCAN_TOO_LARGE');
  return readFile(file);
}
