import { isReservedDeviceName } from '../../../shared/reserved-file-names.ts';
import { CONTROL_OR_DIRECTION, text } from '../../../shared/strict-read.ts';

/** Where a working copy lies below the folder of them all: a folder of its own, then its name. */
export function isWorkingCopyRelativePath(value: unknown): value is string {
  if (!isShortPath(value)) return false;
  const [folder, name, ...more] = value.split('/');
  return FOLDER.test(folder ?? '') && isWorkingCopyFileName(name) && more.length === 0;
}

/** The name of a document that every computer can keep, and that no lock file has. */
export function isWorkingCopyFileName(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    DOCUMENT_NAME.test(value) &&
    !LOCK_FILE.test(value) &&
    !CONTROL_OR_DIRECTION.test(value) &&
    !isReservedDeviceName(value) &&
    Buffer.byteLength(value) <= MOST_NAME_BYTES
  );
}

/** What every file system takes. */
const MOST_NAME_BYTES = 255;
const isShortPath = text(300);
const FOLDER = /^[a-z2-7]{8}$/;
/** Without the characters that Windows has no names with. */
const DOCUMENT_NAME = /^[^<>:"/\\|?*]+\.(?:docx|xlsx|pptx)$/i;
/** What a program puts beside a document that it has open. */
const LOCK_FILE = /^(?:~\$|\.~lock\.)/;
