import { type FileHandle, open } from 'node:fs/promises';
import type { Page } from '../../../platform/pages.ts';
import { downloadSlices, shell } from '../../../shared/contracts/page-bridge/shell-families.ts';
import {
  type DownloadHandOver,
  MAX_INTERNAL_DOWNLOAD_BYTES,
} from '../../../shared/contracts/page-downloads.ts';
import { onDocumentEnd } from '../../utils/document-end.ts';
import { tellPage } from '../../utils/tell-page.ts';

const SLICE_BYTES = 1024 * 1024;

/** A file that came whole and waits on the disk. */
export interface StagedFile extends Omit<DownloadHandOver, 'fileSize'> {
  readonly path: string;
}

/**
 * Gives the page the file and says that it is complete. Rejects when the file cannot be read;
 * `replaced`: the page went before it had everything.
 */
export async function handOverDownload(
  { path, ...facts }: StagedFile,
  page: Page,
): Promise<'completed' | 'blocked-too-large' | 'replaced'> {
  let isSamePage = true;
  const stopWatching = onDocumentEnd(page, () => {
    isSamePage = false;
  });
  let file: FileHandle | undefined;
  try {
    file = await open(path);
    const { size: fileSize } = await file.stat();
    if (fileSize > MAX_INTERNAL_DOWNLOAD_BYTES) return 'blocked-too-large';
    for (let offset = 0; offset < fileSize; offset += SLICE_BYTES) {
      const data = await readSlice(file, offset, Math.min(SLICE_BYTES, fileSize - offset));
      if (!isSamePage) return 'replaced';
      tellPage(page, downloadSlices, { id: facts.id, fileSize, offset, data });
      // The page answers once it has the slice, and whatever else is to be said goes in between.
      await page.run('').catch(() => {});
    }
    if (!isSamePage) return 'replaced';
    const { id, filename, partition } = facts;
    const whole: DownloadHandOver = { ...facts, fileSize };
    page.send(shell.onDownloadForInternalSave.channel, whole);
    tellPage(page, shell.onDownloadComplete, { id, filename, partition, state: 'completed' });
    return 'completed';
  } finally {
    stopWatching();
    await file?.close();
  }
}

async function readSlice(file: FileHandle, offset: number, length: number): Promise<Uint8Array> {
  const data = new Uint8Array(length);
  for (let filled = 0; filled < length; ) {
    const { bytesRead } = await file.read(data, filled, length - filled, offset + filled);
    if (bytesRead === 0) throw new Error('The file became shorter.');
    filled += bytesRead;
  }
  return data;
}
