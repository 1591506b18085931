import { Worker } from 'node:worker_threads';

/**
 * Counts the workspace's damaged files while a backup is written. It looks in a thread of its own,
 * since a digest of every byte takes as long as all else that a backup does to it. Both read a file
 * at the same time, so that the disk reads it once.
 */
export function damageCount() {
  let running: ReturnType<typeof startThread> | null = null;
  const added: string[] = [];
  return Object.freeze({
    look(path: string) {
      running ??= startThread();
      running.thread.postMessage(path);
    },
    /** Counts the file whatever the look finds: a bad place may be readable at one time only. */
    add: (path: string) => void added.push(path),
    /** Answers once every file was looked at. */
    async end() {
      running?.thread.postMessage(null);
      return new Set([...added, ...((await running?.damaged) ?? [])]).size;
    },
    close: () => void running?.thread.terminate(),
  });
}

function startThread() {
  const thread = new Worker(new URL('./engine-damage-main.js', import.meta.url));
  const damaged = new Promise<readonly string[]>((resolve, reject) => {
    thread.on('message', resolve).on('error', reject);
    thread.on('exit', () => reject(new Error('The files were not all looked at.')));
  });
  // It may fail before anybody waits for it.
  damaged.catch(() => {});
  return { thread, damaged };
}
