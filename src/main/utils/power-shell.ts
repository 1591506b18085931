import { win32 } from 'node:path';

/** By its full path: a program of that name elsewhere on the path must not run. */
export function windowsPowerShellPath(systemRoot: string | undefined = ''): string {
  // Anybody may have set the variable; a folder of another kind is not where Windows lies.
  const windows = SYSTEM_ROOT.test(systemRoot) ? systemRoot : 'C:\\Windows';
  return win32.join(windows, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe');
}

const SYSTEM_ROOT = /^[A-Za-z]:\\[^\\/:*?"<>|]+$/;
