import { readdirSync } from 'node:fs';
import { codeOf } from '../../../../shared/coded-error.ts';
import { safely } from '../../../../shared/guarded.ts';
import type { BusyReason } from './install-gate.ts';

/** What keeps an install back now. It is asked while a quit begins, so it answers at once. */
export function busyReasons({
  workingCopyRoot,
  locked = () => false,
}: {
  /** Each document that lies open in another program has a folder in it. */
  readonly workingCopyRoot: string;
  readonly locked?: (() => boolean) | undefined;
}): readonly BusyReason[] {
  const reasons: BusyReason[] = [];
  if (holdsFolder(workingCopyRoot)) reasons.push('document-open-elsewhere');
  if (safely(locked, true)) reasons.push('locked');
  return reasons;
}

/** True also where nobody can tell. */
function holdsFolder(root: string): boolean {
  try {
    return readdirSync(root, { withFileTypes: true }).some(entry => entry.isDirectory());
  } catch (error) {
    return codeOf(error, null) !== 'ENOENT';
  }
}
