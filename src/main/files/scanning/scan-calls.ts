/*
 * Answers the page's scanner calls and turns each failure of a listing or scan into a plain
 * result, so the page gets an error string and no rejected call. The search for the program is
 * made once and shared by the device list, the scanner and the two calls that report on the
 * installation. Raw options pass through validation before the scanner sees them, and error and
 * program texts pass through the scrubber before they leave.
 */
import {
  scanner as calls,
  type ScanResult,
} from '../../../shared/contracts/page-bridge/file-families.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { localBuildTimeValue } from '../../utils/build-names.ts';
import { naps2Search, summarizeNaps2Diagnostic } from './find-naps2.ts';
import { documentScanner } from './scan-document.ts';
import { validateScanOptions } from './scan-options.ts';
import { scannerList } from './scanner-list.ts';
import { sanitizeScannerErrorDetail } from './scanner-words.ts';

/** The workspace's page scans through a program that the person has installed. */
export function registerScannerIpc(
  { desktop, clock }: PageModuleGround,
  platform: NodeJS.Platform,
): PageModule {
  const { application, channels, outside, programs } = desktop;
  const search = naps2Search({ desktop, platform, clock });
  const ports = { programs, clock, search, platform };
  const listScannerDevices = scannerList(ports);
  const scanner = documentScanner({ ...ports, temporaryFolder: application.folder('temp') });

  // Gives an empty string for an empty text, which is what lets the callers fall back to a fixed
  // code with ||.
  const scrubbed = (text: string) => sanitizeScannerErrorDetail(text, application.platform);
  const messageOf = (error: unknown) => (error instanceof Error ? error.message : '');

  async function list() {
    try {
      const { devices, debug } = await listScannerDevices();
      // The three texts are taken out by name and put back scrubbed; the other fields, such as
      // driver and exitCode, go as they are.
      const told = debug.map(({ cmd, stdout, stderr, ...entry }) => ({
        ...entry,
        cmd: scrubbed(cmd),
        stdout: scrubbed(stdout),
        stderr: scrubbed(stderr),
      }));
      return { devices, error: null, debug: told };
    } catch (error) {
      const message = messageOf(error);
      console.error('[scanner] list-devices failed: %s', message);
      return { devices: [], error: scrubbed(message) || 'SCAN_LIST_DEVICES_FAILED', debug: [] };
    }
  }

  async function scan(options: unknown): Promise<ScanResult> {
    try {
      // First of all: while another scan runs, too, the page hears what is wrong with its own.
      const pdf = await scanner.scanDocument(validateScanOptions(options, platform));
      // byteLength below counts the PDF's own bytes, not this text: 3 bytes become 4 characters.
      const pdfBase64 = Buffer.from(pdf).toString('base64');
      return { pdfBase64, byteLength: pdf.byteLength, error: null };
    } catch (error) {
      return { pdfBase64: null, error: scrubbed(messageOf(error)) || 'SCAN_FAILED' };
    }
  }

  channels.answer(calls.hasNaps2, async () => (await search.findNaps2ConsolePath()) !== null);
  channels.answer(calls.diagnostic, async () =>
    summarizeNaps2Diagnostic(await search.getNaps2Diagnostic()),
  );
  channels.answer(calls.listDevices, list);
  channels.answer(calls.scan, (_, options) => scan(options));
  channels.answer(calls.openInstallPage, () => {
    outside.openAddress(localBuildTimeValue('SCANNING_PROGRAM_PAGE')).catch(() => {});
  });
  // A lock ends running scans just as disposal does.
  return Object.freeze({
    name: 'scanner',
    lock: scanner.endAll,
    dispose: scanner.endAll,
  });
}
