import { isDiskFull, isHeldElsewhere } from '../../../shared/atomic-file.ts';
import { codeOf } from '../../../shared/coded-error.ts';
import type { SaveToComputerFailure } from '../../../shared/contracts/save-to-computer.ts';

const NO_ACCESS_CODES: readonly string[] = ['EACCES', 'EPERM', 'EROFS'];

/** All that a log line says of a disk's error: its message would hold the person's paths. */
export function errnoOf(error: unknown): string {
  const code = codeOf(error, 'unknown');
  return /^E[A-Z0-9]{1,30}$/.test(code) ? code : 'unknown';
}

/** While writing, or giving a file a name that was free. */
export function writeFailureCode(error: unknown): SaveToComputerFailure {
  return isDiskFull(error) ? 'disk_full' : 'write_failed';
}

/** While looking at a folder or a name. */
export function readFailureCode(error: unknown): SaveToComputerFailure {
  return NO_ACCESS_CODES.includes(errnoOf(error)) ? 'location_refused' : 'write_failed';
}

export function createFailureCode(error: unknown): SaveToComputerFailure {
  const code = readFailureCode(error);
  return code === 'location_refused' ? code : writeFailureCode(error);
}

/** While putting a file in the place of another. */
export function replaceFailureCode(error: unknown): SaveToComputerFailure {
  return isHeldElsewhere(error) ? 'in_use' : writeFailureCode(error);
}
