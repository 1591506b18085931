import { win32 } from 'node:path';

/** By its full path: a program of that name elsewhere on the path must not run. */
export function windowsPowerShellPath(systemRoot: string | undefined): string {
  const windows = systemRoot || 'C:\\Windows';
  return win32.join(windows, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe');
}
