import { type PlatformPath, posix, win32 } from 'node:path';

/** The path rules of the given system, which need not be the running one. */
export function pathRules(platform: NodeJS.Platform): PlatformPath {
  return platform === 'win32' ? win32 : posix;
}

/** Whether it names one place on the disk, wherever the program runs. */
export function isAbsolutePath(path: unknown, platform: NodeJS.Platform): path is string {
  return typeof path === 'string' && !path.includes('\0') && pathRules(platform).isAbsolute(path);
}

/** The same for two writings of one absolute path. */
export function pathKey(path: string, platform: NodeJS.Platform): string {
  const resolved = pathRules(platform).resolve(path);
  return platform === 'win32' ? resolved.toLowerCase() : resolved;
}

/**
 * The same for two writings of one name: macOS takes no notice of case either, and Windows may put
 * its long-path mark before a drive.
 */
export function lexicalPathKey(path: string, platform: NodeJS.Platform): string {
  const plain = platform === 'win32' ? path.replace(/^\\\\\?\\(?=[a-z]:\\)/i, '') : path;
  const key = pathKey(plain, platform);
  return platform === 'darwin' ? key.toLowerCase() : key;
}

/** Below the folder, which itself is not inside; links are not looked at. */
export function isPathInside(folder: string, path: string, platform: NodeJS.Platform): boolean {
  const { isAbsolute, relative, sep } = pathRules(platform);
  const below = relative(folder, path);
  return below !== '' && below !== '..' && !below.startsWith(`..${sep}`) && !isAbsolute(below);
}
