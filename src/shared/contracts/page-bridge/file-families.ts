import type { HTML_TO_PDF_PROTOCOL, HtmlToPdfOptions, HtmlToPdfResult } from '../html-to-pdf.ts';
import type {
  OPEN_SAVED_TO_COMPUTER_PROTOCOL,
  SAVE_TO_COMPUTER_PROTOCOL,
  SaveToComputerResult,
} from '../save-to-computer.ts';

export interface FilesBridge {
  /** Into the workspace: its main window's page gets the file as it gets a finished download. */
  saveFile(
    filename: string,
    data: ArrayBuffer | ArrayBufferView,
  ): Promise<{ readonly saved: boolean; readonly error?: string }>;
  readonly saveToComputerProtocol: typeof SAVE_TO_COMPUTER_PROTOCOL;
  /** The bytes may be a Blob, which is read once the person has chosen where to save. */
  readonly saveToComputerBlob: true;
  /** Where the person chooses. Never rejects. */
  saveToComputer(
    filename: string,
    bytes: Blob | ArrayBuffer,
    options?: { readonly mimeType?: string },
  ): Promise<SaveToComputerResult>;
  startDrag(filePath: string, iconPath: string): void;
  /** Answers the path of a copy that can be dragged out of the window. */
  stageForDrag(filename: string, data: ArrayBuffer | ArrayBufferView): Promise<string | null>;
  readonly openSavedToComputerProtocol: typeof OPEN_SAVED_TO_COMPUTER_PROTOCOL;
  /** Only what this window saved. Never rejects. */
  openSavedToComputer(filePath: string): Promise<{ readonly ok: boolean }>;
  revealInFolder(filePath: string): void;
  copyPath(filePath: string): void;
  /** This edition keeps no previews. */
  readonly fileCache: {
    get(key: unknown): Promise<{ readonly hit: boolean }>;
    put(input: unknown): Promise<{ readonly ok: boolean }>;
    deleteByPrefix(prefix: string): Promise<{ readonly ok: boolean }>;
    clear(): Promise<{ readonly ok: boolean }>;
    stats(): Promise<{ readonly entries: number; readonly bytes: number }>;
  };
}

export interface PrintBridge {
  printDocument(options?: {
    readonly silent?: boolean;
    readonly landscape?: boolean;
  }): Promise<void>;
  printToPDF(options?: { readonly landscape?: boolean }): Promise<Uint8Array | null>;
  readonly htmlToPdfProtocol: typeof HTML_TO_PDF_PROTOCOL;
  /** The style of a header and footer may have `insetInlinePx`. */
  readonly htmlToPdfHeaderFooterInset: true;
  /** A document that needs nothing from elsewhere, on A4. Never rejects. */
  htmlToPdf(document: string, options: HtmlToPdfOptions): Promise<HtmlToPdfResult>;
  /** A PNG of the window. */
  captureScreenshot(): Promise<Uint8Array | null>;
}

export interface ScannerBridge {
  readonly scanner: {
    hasNaps2(): Promise<boolean>;
    diagnostic(): Promise<{
      readonly resolved: string | null;
      readonly checked: readonly string[];
    }>;
    listDevices(): Promise<{
      readonly devices: readonly unknown[];
      readonly error: string | null;
      readonly debug: unknown;
    }>;
    scan(options: ScanOptions): Promise<ScanResult>;
    openInstallPage(): void;
  };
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
