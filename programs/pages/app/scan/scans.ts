/*
 * Holds the scanners that were found, the work under way and its last problem, apart from any
 * window. Searching and scanning go through one gate that lets a single piece of work run at a
 * time and tells the listeners at its start and end. A finished scan is decoded and handed to
 * keep, and a failure stays behind as a code for the window to put into words.
 */
import type { ScanOptions } from '../../../../src/shared/contracts/page-bridge/file-families.ts';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import {
  type Guarded,
  isFiniteNumber,
  readMembers,
  text,
} from '../../../../src/shared/strict-read.ts';

const SCANNER = { name: text(200), driver: text(20) };
const isScanner = (value: unknown): value is Scanner => readMembers(value, SCANNER) !== null;
export type Scanner = { readonly [Name in keyof typeof SCANNER]: Guarded<(typeof SCANNER)[Name]> };

/** How one kind of scanners was asked for, and what came back. */
const PROBE = { driver: text(20), exitCode: isFiniteNumber, stderr: text(2 ** 20, { least: 0 }) };

export type Scans = ReturnType<typeof openScans>;

interface ScansPorts {
  readonly scanner: PageBridge['scanner'];
  readonly platform: string;
  readonly keep: (pdf: Blob) => Promise<unknown>;
}

/** What can be scanned with, and the scan under way, which goes on while its window is closed. */
export function openScans({ scanner, platform, keep }: ScansPorts) {
  const changed = listenerList();
  let scanners: readonly Scanner[] | null = null;
  let state: 'resting' | 'looking' | 'scanning' = 'resting';
  /** As the program tells it. */
  let problem: string | null = null;
  /** Everywhere that was looked when nothing was found, one line for each place. */
  let searched: readonly string[] = [];

  // A call that comes while other work runs is dropped, not queued. Nothing is awaited between the
  // check and the new state, so two calls cannot both get through.
  async function during(next: 'looking' | 'scanning', work: () => Promise<string | null>) {
    if (state !== 'resting') return;
    [state, problem] = [next, null];
    changed.tell();
    // Work answers null or a code. A rejection becomes a code as well, so the state returns to
    // resting in either case.
    problem = await work().catch(() => 'SCAN_FAILED');
    state = 'resting';
    changed.tell();
  }

  // A diagnosis that fails counts as no places, so that it does not hide the outcome of the search
  // itself.
  const placesOfProgram = () =>
    scanner.diagnostic().then(
      ({ resolved, checked }) => (resolved === null ? checked : [`✓ ${resolved}`]),
      () => [],
    );

  return Object.freeze({
    /** Null until they were looked for. */
    scanners: () => scanners,
    state: () => state,
    problem: () => problem,
    searched: () => searched,
    onChange: changed.add,
    look: () =>
      during('looking', async () => {
        const { devices, error, debug } = await scanner.listDevices();
        // Entries that are not shaped like a scanner are left out one by one; the others remain
        // usable.
        scanners = devices.filter(isScanner);
        // Emptied before the early return, so that places from an earlier search do not stay on
        // show.
        searched = [];
        // No installed program is of use there.
        if (error === 'SCAN_NAPS2_NOT_INSTALLED' && platform === 'linux') return 'SCAN_NOT_HERE';
        searched = scanners.length > 0 ? [] : [...(await placesOfProgram()), ...answersOf(debug)];
        return error;
      }),
    scan: (options: ScanOptions) =>
      during('scanning', async () => {
        const { pdfBase64, error } = await scanner.scan(options);
        if (pdfBase64 === null) return error;
        // atob gives one character for each byte, so the character codes are the bytes: 'AQID'
        // becomes 1, 2, 3.
        const bytes = Uint8Array.from(atob(pdfBase64), sign => sign.charCodeAt(0));
        // The state stays at scanning until the PDF is kept, and a rejection here ends as
        // SCAN_FAILED.
        await keep(new Blob([bytes], { type: 'application/pdf' }));
        return null;
      }),
    getProgram: scanner.openInstallPage,
  });
}

/**
 * Driver wia with exit code 1 and the message 'no device' gives '✗ WIA: no device'; without a
 * message the colon goes too. Anything unreadable is passed over.
 */
function answersOf(probes: unknown): readonly string[] {
  return (Array.isArray(probes) ? probes : []).flatMap(value => {
    const probe = readMembers(value, PROBE);
    if (probe === null) return [];
    const { driver, exitCode, stderr } = probe;
    const words = [driver.toUpperCase(), stderr.trim()].filter(word => word !== '').join(': ');
    return [`${exitCode === 0 ? '✓' : '✗'} ${words}`];
  });
}
