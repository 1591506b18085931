import type { ChannelEvent } from '../../../platform/channels.ts';
import { SCAN_CHANNELS } from '../../../shared/contracts/page-file-channels.ts';
import type { PageModule, PageModuleGround } from '../../page-gate/page-modules.ts';
import { localBuildTimeValue } from '../../utils/build-names.ts';
import { naps2Search, summarizeNaps2Diagnostic } from './find-naps2.ts';
import { SCAN_LIMIT_MS } from './run-naps2.ts';
import { documentScanner } from './scan-document.ts';
import { validateScanOptions } from './scan-options.ts';
import { scannerList } from './scanner-list.ts';
import { sanitizeScannerErrorDetail } from './scanner-words.ts';

/** The workspace's page scans through a program that the person has installed. */
export function registerScannerIpc(
  { desktop, clock, isTrustedShellSender }: PageModuleGround,
  platform: NodeJS.Platform,
): PageModule {
  const { application, channels, outside, programs } = desktop;
  const search = naps2Search({ desktop, platform, clock });
  const ports = { programs, clock, search, platform };
  const listScannerDevices = scannerList(ports);
  const scanner = documentScanner({ ...ports, temporaryFolder: application.folder('temp') });
  void scanner.sweep();
  // What a run left that ended a moment ago is too young for the first time.
  clock.after(2 * SCAN_LIMIT_MS, () => void scanner.sweep());

  const scrubbed = (text: string) => sanitizeScannerErrorDetail(text, application.platform);
  const messageOf = (error: unknown) => (error instanceof Error ? error.message : '');

  async function list() {
    try {
      const { devices, debug } = await listScannerDevices();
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

  async function scan(options: unknown) {
    try {
      // First of all: while another scan runs, too, the page hears what is wrong with its own.
      const pdf = await scanner.scanDocument(validateScanOptions(options, platform));
      const pdfBase64 = Buffer.from(pdf).toString('base64');
      return { pdfBase64, byteLength: pdf.byteLength, error: null };
    } catch (error) {
      return { pdfBase64: null, error: scrubbed(messageOf(error)) || 'SCAN_FAILED' };
    }
  }

  function handle<Answer>(
    channel: string,
    answer: (value: unknown) => Promise<Answer>,
    otherwise: unknown,
  ) {
    channels.handle(channel, async (event: ChannelEvent, value) =>
      isTrustedShellSender(event) ? answer(value) : otherwise,
    );
  }
  handle(SCAN_CHANNELS.hasNaps2, async () => (await search.findNaps2ConsolePath()) !== null, false);
  handle(
    SCAN_CHANNELS.diagnostic,
    async () => summarizeNaps2Diagnostic(await search.getNaps2Diagnostic()),
    { resolved: null, checked: [] },
  );
  handle(SCAN_CHANNELS.listDevices, list, { devices: [], error: 'forbidden', debug: [] });
  handle(SCAN_CHANNELS.scan, scan, { pdfBase64: null, error: 'forbidden' });
  handle(
    SCAN_CHANNELS.openInstallPage,
    async () =>
      void outside.openAddress(localBuildTimeValue('SCANNING_PROGRAM_PAGE')).catch(() => {}),
    undefined,
  );
  return Object.freeze({
    name: 'scanner',
    lock: scanner.endAll,
    dispose: scanner.endAll,
  });
}
