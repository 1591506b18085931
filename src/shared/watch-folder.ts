import { watch } from 'node:fs';

/**
 * Hears of changes in the folder itself and never keeps the process alive. It throws, or fails
 * later, where the system has no watcher left.
 */
export function watchFolder(
  folder: string,
  onChange: () => void,
  onError: () => void,
): { close(): void } {
  return watch(folder, { persistent: false }, onChange).on('error', onError);
}
