import { refused } from '../../coded-error.ts';
import {
  HTML_TO_PDF_PROTOCOL,
  type HtmlToPdfOptions,
  type HtmlToPdfResult,
} from '../html-to-pdf.ts';
import {
  OPEN_SAVED_TO_COMPUTER_PROTOCOL,
  SAVE_TO_COMPUTER_PROTOCOL,
  type SaveToComputerResult,
} from '../save-to-computer.ts';
import { anybody, hears, panels, workspace } from './page-call.ts';

export const files = {
  /** Into the workspace: its main window's page gets the file as it gets a finished download. */
  saveFile: workspace
    .asks<(filename: string, data: ArrayBuffer | ArrayBufferView) => FileKept>(
      'file:save',
      'shaped',
    )
    .othersGet({ saved: false, error: 'Untrusted sender' }),
  saveToComputerProtocol: SAVE_TO_COMPUTER_PROTOCOL,
  /** The bytes may be a Blob, which is read once the person has chosen where to save. */
  saveToComputerBlob: true,
  /** Where the person chooses. Never rejects. */
  saveToComputer: panels
    .asks<
      (
        filename: string,
        bytes: Blob | ArrayBuffer,
        options?: { readonly mimeType?: string },
      ) => SaveToComputerResult
    >('file:save-to-computer', 'shaped')
    .othersGet(refused('write_failed')),
  /** Where a download lies that the page let the person save; null: it broke off. */
  onFileDownloaded: hears<string | null>('file:downloaded'),
  startDrag: workspace.sends<[filePath: string, iconPath: string]>('file:start-drag', 'shaped'),
  /** Answers the path of a copy that can be dragged out of the window. */
  stageForDrag: workspace
    .asks<(filename: string, data: ArrayBuffer | ArrayBufferView) => string | null>(
      'file:stage-for-drag',
      'shaped',
    )
    .othersGet(null),
  openSavedToComputerProtocol: OPEN_SAVED_TO_COMPUTER_PROTOCOL,
  /** Only what this window saved. Never rejects. */
  openSavedToComputer: panels
    .asks<(filePath: string) => { readonly ok: boolean }>('file:open-saved-to-computer', 'shaped')
    .othersGet({ ok: false }),
  revealInFolder: panels.sends<[filePath: string]>('shell:reveal-in-folder', 1),
  copyPath: workspace.sends<[filePath: string]>('clipboard:copy-path', 1),
  /** This edition keeps no previews. */
  fileCache: {
    get: anybody.asks<(key: unknown) => { readonly hit: boolean }>('file-cache:get', 1),
    put: anybody.asks<(input: unknown) => { readonly ok: boolean }>('file-cache:put', 1),
    deleteByPrefix: anybody.asks<(prefix: string) => { readonly ok: boolean }>(
      'file-cache:delete-by-prefix',
      1,
    ),
    clear: anybody.asks<() => { readonly ok: boolean }>('file-cache:clear'),
    stats:
      anybody.asks<() => { readonly entries: number; readonly bytes: number }>('file-cache:stats'),
  },
} as const;

interface FileKept {
  readonly saved: boolean;
  readonly error?: string;
}

export const paper = {
  printDocument: workspace.asks<
    (options?: { readonly silent?: boolean; readonly landscape?: boolean }) => void
  >('print:document', 1),
  printToPDF: workspace
    .asks<(options?: { readonly landscape?: boolean }) => Uint8Array | null>('print:to-pdf', 1)
    .othersGet(null),
  htmlToPdfProtocol: HTML_TO_PDF_PROTOCOL,
  /** The style of a header and footer may have `insetInlinePx`. */
  htmlToPdfHeaderFooterInset: true,
  /** A document that needs nothing from elsewhere, on A4. Never rejects. */
  htmlToPdf: panels
    .asks<(document: string, options: HtmlToPdfOptions) => HtmlToPdfResult>(
      'print:html-to-pdf-stream',
      'shaped',
    )
    .othersGet(refused('render_failed')),
  /** A PNG of the window. */
  captureScreenshot: workspace.asks<() => Uint8Array | null>('capture:screenshot').othersGet(null),
} as const;

/** As older pages say it, in one piece. */
export const wholeHtmlToPdf = panels
  .asks<(document: string, options: HtmlToPdfOptions) => HtmlToPdfResult>('print:html-to-pdf', 2)
  .othersGet(refused('render_failed'));

export const scanner = {
  hasNaps2: workspace.asks<() => boolean>('scan:has-naps2').othersGet(false),
  diagnostic: workspace
    .asks<() => { readonly resolved: string | null; readonly checked: readonly string[] }>(
      'scan:diagnostic',
    )
    .othersGet({ resolved: null, checked: [] }),
  listDevices: workspace
    .asks<() => ScannerList>('scan:list-devices')
    .othersGet({ devices: [], error: 'forbidden', debug: [] }),
  scan: workspace
    .asks<(options: ScanOptions) => ScanResult>('scan:document', 1)
    .othersGet({ pdfBase64: null, error: 'forbidden' }),
  openInstallPage: workspace.asks<() => void>('scan:open-naps2-install', 'shaped'),
};

interface ScannerList {
  readonly devices: readonly unknown[];
  readonly error: string | null;
  readonly debug: unknown;
}

export interface ScanOptions {
  readonly device: string;
  readonly dpi: 100 | 150 | 200 | 300 | 400 | 600 | 1200;
  readonly colorMode: 'Color' | 'Grayscale' | 'BlackWhite';
  readonly source: 'Flatbed' | 'Feeder';
  /** From a feeder only. */
  readonly duplex?: boolean;
  readonly driver?: string;
}

export type ScanResult =
  | { readonly pdfBase64: string; readonly byteLength: number; readonly error: null }
  | { readonly pdfBase64: null; readonly error: string };
