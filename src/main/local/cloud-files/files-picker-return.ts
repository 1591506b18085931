import { openLoopbackReturn } from '../account/browser/loopback-return.ts';
import type { OpenReturn } from '../connections/browser/browser-round.ts';

/** In the return's address, the ids of the picked files, with commas between them. */
export const PICKED_FILE_IDS_PARAMETER = 'picked_file_ids';
const MOST_TARGET_CHARS = 65_536;

/** Waits for the return from the page on which files are picked, which brings their ids along. */
export const openPickerReturn: OpenReturn = (wait, clock) =>
  openLoopbackReturn(
    { ...wait, alsoRead: [PICKED_FILE_IDS_PARAMETER], maxTargetChars: MOST_TARGET_CHARS },
    clock,
  );
