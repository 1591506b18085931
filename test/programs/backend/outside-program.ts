/*
 * Joins `outsideDocuments` to `createWorkingCopies` by an object in the same process, where `ask`
 * and `onNotice` become plain calls. The arguments name the folders, the document and the mood;
 * the copy's path goes out on stdout, and a message from the parent opens the document. Both sides
 * read the same lock and cover flags, which a timer flips unless the mood is 'quiet'.
 */
import { followedFiles } from '../../../programs/backend/files/kept-files.ts';
import type { ShellFiles } from '../../../programs/backend/main-side/shell-files.ts';
import { outsideDocuments } from '../../../programs/backend/outside/outside-documents.ts';
import { fileStore } from '../../../programs/shared/files/file-store.ts';
import { createWorkingCopies } from '../../../src/main/local/office/working-copies.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { systemClock } from '../../../src/shared/timers.ts';

/**
 * The backend's and the main side's work on documents that lie open, in one program that can be
 * killed. A minute passes within a second; the workspace locks, is covered and finds its disk full
 * again and again, unless it is to be quiet.
 */
const HURRY = 60;
const [root = '', copiesRoot = '', listDirectory = '', fileId = '', mood] = process.argv.slice(2);
const clock = {
  now: systemClock.now,
  // Timers and elapsed time are hurried alike: a wait of 3,000 ms ends after 50. `now` keeps the
  // true pace and so still agrees with the times the disk gives to files.
  elapsed: () => systemClock.elapsed() * HURRY,
  after: (ms: number, run: () => void) => systemClock.after(ms / HURRY, run),
};
const often = (chance: number) => mood !== 'quiet' && Math.random() < chance;

const KEY = new Uint8Array(32).fill(3);
const store = fileStore(root, KEY);
const files = {
  ...store,
  // The error comes after the last byte but before the stream ends, so the store has taken in all
  // the content and must still drop it.
  write: (id: string, content: AsyncIterable<Uint8Array>, mayReplace?: () => Promise<boolean>) =>
    store.write(
      id,
      (async function* () {
        yield* content;
        if (often(0.2)) throw Object.assign(new Error(), { code: 'ENOSPC' });
      })(),
      mayReplace,
    ),
};

let isUnlocked = false;
let isCovered = false;
const covers = listenerList<[boolean]>();
const copies = createWorkingCopies({
  root: copiesRoot,
  listDirectory,
  gate: {
    coverModeActive: () => isCovered,
    onCoverModeChange: covers.add,
    lockInProgress: () => !isUnlocked || isCovered,
    pageProgramLaunchRefused: () => false,
  },
  openFile: async file => {
    process.stdout.write(`${file}\n`);
    return '';
  },
  markFromInternet: async () => true,
  clock,
  log: () => {},
});
const shell = {
  async ask(op: string, { copyId, relativePath }: { copyId: string; relativePath: string }) {
    if (op === 'open-working-copy') {
      return copies.open(copyId, relativePath, clock.now() + 10_000);
    }
    if (op === 'probe-working-copy') return copies.probe(copyId, relativePath);
    await copies.close(copyId);
    return { ok: true };
  },
  onNotice(listener: (notice: never) => void) {
    const hear = (notice: object) => listener(notice as never);
    copies.onCoverNotice(hear);
    return copies.onNotice(hear);
  },
} as ShellFiles;

const keptFiles = followedFiles(files);
const outside = await outsideDocuments({
  shell,
  files,
  keptFiles,
  root: copiesRoot,
  records: fileStore(copiesRoot, KEY, { isFlat: true }),
  isUnlocked: () => isUnlocked,
  clock,
});

/**
 * The flag changes first, because both sides ask it through their callbacks while they handle the
 * news.
 */
function unlock(to: boolean) {
  isUnlocked = to;
  copies.workspaceChanged(to);
  if (to) outside.unlock();
  else outside.lock();
}
function cover(to: boolean) {
  isCovered = to;
  covers.tell(to);
}
// Unlocking and listening come before 'ready', since the parent may send its order as soon as it
// hears that.
unlock(true);
process.on('message', () => outside.open(fileId));
process.send?.('ready');
// Each flag has a chance of 0.3 per 50 ms, so it flips about every 170 ms, independently of the
// other.
setInterval(() => {
  if (often(0.3)) unlock(!isUnlocked);
  if (often(0.3)) cover(!isCovered);
}, 50);
