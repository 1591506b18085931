import type {
  ScannerBridge,
  ScanOptions,
} from '../../../../src/shared/contracts/page-bridge/file-families.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { type Guarded, readMembers, text } from '../../../../src/shared/strict-read.ts';

const SCANNER = { name: text(200), driver: text(20) };
const isScanner = (value: unknown): value is Scanner => readMembers(value, SCANNER) !== null;
export type Scanner = { readonly [Name in keyof typeof SCANNER]: Guarded<(typeof SCANNER)[Name]> };

export type Scans = ReturnType<typeof openScans>;

export interface ScansPorts {
  readonly scanner: ScannerBridge['scanner'];
  readonly keep: (pdf: Blob) => Promise<void>;
}

/** What can be scanned with, and the scan under way, which goes on while its window is closed. */
export function openScans({ scanner, keep }: ScansPorts) {
  const changed = listenerList();
  let scanners: readonly Scanner[] | null = null;
  let state: 'resting' | 'looking' | 'scanning' = 'resting';
  /** As the program tells it. */
  let problem: string | null = null;

  async function during(next: 'looking' | 'scanning', work: () => Promise<string | null>) {
    if (state !== 'resting') return;
    [state, problem] = [next, null];
    changed.tell();
    problem = await work().catch(() => 'SCAN_FAILED');
    state = 'resting';
    changed.tell();
  }

  return Object.freeze({
    /** Null until they were looked for. */
    scanners: () => scanners,
    state: () => state,
    problem: () => problem,
    onChange: changed.add,
    look: () =>
      during('looking', async () => {
        const { devices, error } = await scanner.listDevices();
        scanners = devices.filter(isScanner);
        return error;
      }),
    scan: (options: ScanOptions) =>
      during('scanning', async () => {
        const { pdfBase64, error } = await scanner.scan(options);
        if (pdfBase64 === null) return error;
        const bytes = Uint8Array.from(atob(pdfBase64), sign => sign.charCodeAt(0));
        await keep(new Blob([bytes], { type: 'application/pdf' }));
        return null;
      }),
    getProgram: scanner.openInstallPage,
  });
}
