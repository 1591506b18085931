/*
 * Decides whether a path on macOS leads to a NAPS2 binary that can be run. A path from a person is
 * tidied, completed to the binary inside the bundle, resolved through links and tested, and the
 * first failure decides the code. `isProgramFile` is the shorter test, without any look at the
 * name.
 */
import { accessSync, constants, realpathSync, statSync } from 'node:fs';
import { posix } from 'node:path';
import { type Outcome, refused } from '../../../shared/coded-error.ts';
import { safely } from '../../../shared/guarded.ts';

export const NAPS2_MAC_BUNDLE_BINARY = 'NAPS2.app/Contents/MacOS/NAPS2';

type PathRefusal =
  | ('EMPTY' | 'INVALID_PATH' | 'NOT_ABSOLUTE' | 'NOT_NAPS2_CONSOLE')
  | ('NOT_FOUND' | 'NOT_FILE' | 'NOT_EXECUTABLE');

/** Takes what a person may have typed or dropped: the application itself will do. */
export function validateMacNaps2Path(
  input: string,
): Outcome<{ readonly path: string }, PathRefusal> {
  const typed = input.trim().replace(/^["']|["']$/g, '');
  if (typed === '') return refused('EMPTY');
  if (typed.includes('\0') || typed.split('/').includes('..')) return refused('INVALID_PATH');
  if (!posix.isAbsolute(typed)) return refused('NOT_ABSOLUTE');
  // The lookbehind lets a match start only at the first slash of a run, which spares a long run a
  // new attempt from each slash.
  const named = typed.replace(/(?<!\/)\/+$/, '');
  // `/Applications/NAPS2.app/` has lost its last slash by now and becomes
  // `/Applications/NAPS2.app/Contents/MacOS/NAPS2`.
  const path = /\/NAPS2\.app$/i.test(named) ? `${named}/Contents/MacOS/NAPS2` : named;
  if (!isConsole(path)) return refused('NOT_NAPS2_CONSOLE');
  const real = safely(() => realpathSync(path), null);
  if (real === null) return refused('NOT_FOUND');
  // A link may lead to any other program.
  if (!isConsole(real)) return refused('NOT_NAPS2_CONSOLE');
  const isFile = safely(() => statSync(real).isFile(), null);
  if (isFile === null) return refused('NOT_FOUND');
  if (!isFile) return refused('NOT_FILE');
  return isExecutable(real) ? { ok: true, path: real } : refused('NOT_EXECUTABLE');
}

export function isProgramFile(path: string): boolean {
  // Both tests are needed, as a folder can pass the one for execution too.
  return safely(() => statSync(path).isFile(), false) && isExecutable(path);
}

function isConsole(path: string): boolean {
  return path.toLowerCase().endsWith(`/${NAPS2_MAC_BUNDLE_BINARY.toLowerCase()}`);
}

function isExecutable(path: string): boolean {
  return safely(() => {
    accessSync(path, constants.X_OK);
    return true;
  }, false);
}
