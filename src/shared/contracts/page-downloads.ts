/** The page has a download in its memory until it is kept. */
export const MAX_INTERNAL_DOWNLOAD_BYTES = 150 * 1024 * 1024;

/**
 * What the workspace's page hears of a file that a page from outside downloads: any number of
 * progress reports, the file when it came whole, and the end, always last.
 */
interface DownloadFacts {
  readonly id: string;
  readonly filename: string;
  readonly partition: string;
}

export interface DownloadProgress extends DownloadFacts {
  readonly received: number;
  /** 0 while it is not known. */
  readonly total: number;
  readonly url: string;
  readonly mimeType: string;
}

/**
 * The bytes cross before the file's own message, in slices that go in their order, so that no other
 * message waits for long. The bridge joins them to the `data` of `DownloadForInternalSave`, hands on
 * nothing that isn't whole, and lets them go at the download's end.
 */
export interface DownloadSlice {
  readonly id: string;
  readonly fileSize: number;
  readonly offset: number;
  readonly data: Uint8Array;
}

/** As the main side sends it after the slices, of which an empty file has none. */
export interface DownloadHandOver extends DownloadFacts {
  readonly mimeType: string;
  readonly fileSize: number;
  readonly url: string;
}

/** As the page gets it. A file that the page saved itself comes whole, as a buffer and without an id. */
export interface DownloadForInternalSave extends Partial<DownloadHandOver> {
  readonly filename: string;
  readonly mimeType: string;
  readonly fileSize: number;
  readonly data: Uint8Array<ArrayBuffer> | ArrayBuffer;
}

export interface DownloadComplete extends DownloadFacts {
  readonly state: 'completed' | 'cancelled' | 'interrupted' | 'blocked-too-large';
}
