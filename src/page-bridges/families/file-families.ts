/*
 * Builds the page's members for files, printing and scanning by binding channels to the main
 * side's request and send. A requested answer goes back to the page as it came, rejections
 * included, except where a member narrows or swallows it. Saving to the computer and turning HTML
 * into a PDF go through helpers that carry large content in slices.
 */
import { HTML_TO_PDF_PROTOCOL } from '../../shared/contracts/html-to-pdf.ts';
import type {
  FilesBridge,
  PrintBridge,
  ScannerBridge,
} from '../../shared/contracts/page-bridge/file-families.ts';
import {
  FILE_CHANNELS,
  PRINT_CHANNELS,
  SCAN_CHANNELS,
} from '../../shared/contracts/page-file-channels.ts';
import { REFUSED_CHANNELS } from '../../shared/contracts/refused-channels.ts';
import {
  OPEN_SAVED_TO_COMPUTER_PROTOCOL,
  SAVE_TO_COMPUTER_PROTOCOL,
} from '../../shared/contracts/save-to-computer.ts';
import type { MainSide } from '../main-side.ts';
import { isSuccess } from './closed-answers.ts';
import { htmlToPdf } from './html-to-pdf.ts';
import { saveToComputer } from './save-to-computer.ts';

export function createFilesBridge(main: MainSide): FilesBridge {
  const { request, send } = main;
  return {
    // Both values cross as one object, so the main side finds them by field name and not by
    // position.
    saveFile: (filename, data) => request(FILE_CHANNELS.save, { filename, data }),
    saveToComputerProtocol: SAVE_TO_COMPUTER_PROTOCOL,
    saveToComputerBlob: true,
    saveToComputer: saveToComputer(main),
    startDrag: (filePath, iconPath) => send(FILE_CHANNELS.startDrag, { filePath, iconPath }),
    stageForDrag: (filename, data) => request(FILE_CHANNELS.stageForDrag, { filename, data }),
    openSavedToComputerProtocol: OPEN_SAVED_TO_COMPUTER_PROTOCOL,
    // Resolves in either case: an answer whose ok is true gives { ok: true }, any other answer or
    // a rejection gives { ok: false }. The reason for a failure does not reach the page.
    openSavedToComputer: filePath =>
      request(FILE_CHANNELS.openSavedToComputer, filePath).then(
        answer => ({ ok: isSuccess(answer) }),
        () => ({ ok: false }),
      ),
    revealInFolder: filePath => send(FILE_CHANNELS.revealInFolder, filePath),
    copyPath: filePath => send(FILE_CHANNELS.copyPath, filePath),
    fileCache: {
      get: key => request(REFUSED_CHANNELS.fileCacheGet, key),
      put: input => request(REFUSED_CHANNELS.fileCachePut, input),
      deleteByPrefix: prefix => request(REFUSED_CHANNELS.fileCacheDeleteByPrefix, prefix),
      clear: () => request(REFUSED_CHANNELS.fileCacheClear),
      stats: () => request(REFUSED_CHANNELS.fileCacheStats),
    },
  };
}

export function createPrintBridge(main: MainSide): PrintBridge {
  const { request } = main;
  return {
    printDocument: options => request(PRINT_CHANNELS.document, options),
    printToPDF: options => request(PRINT_CHANNELS.toPdf, options),
    htmlToPdfProtocol: HTML_TO_PDF_PROTOCOL,
    htmlToPdfHeaderFooterInset: true,
    htmlToPdf: htmlToPdf(main),
    captureScreenshot: () => request(PRINT_CHANNELS.screenshot),
  };
}

/**
 * `request` is taken off its object here, so it has to work without a `this`.
 */
export function createScannerBridge({ request }: MainSide): ScannerBridge {
  return {
    scanner: {
      hasNaps2: () => request(SCAN_CHANNELS.hasNaps2),
      diagnostic: () => request(SCAN_CHANNELS.diagnostic),
      listDevices: () => request(SCAN_CHANNELS.listDevices),
      scan: options => request(SCAN_CHANNELS.scan, options),
      // Returns nothing, so the page has no promise on which to catch a failure; without the catch
      // here it would surface as an unhandled rejection.
      openInstallPage() {
        request(SCAN_CHANNELS.openInstallPage).catch(() => {});
      },
    },
  };
}
