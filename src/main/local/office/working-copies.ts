import { type Outcome, type Refusal, refused } from '../../../shared/coded-error.ts';
import type { Log } from '../../../shared/guarded.ts';
import { listenerList } from '../../../shared/listeners.ts';
import { isUuid } from '../../../shared/strict-read.ts';
import { type Clock, systemClock } from '../../../shared/timers.ts';
import type { PageGate } from '../../page-gate/page-gate.ts';
import type { InternetMark } from '../../utils/internet-mark.ts';
import type { WorkingCopyNotice, WorkspaceCoverNotice } from '../cloud-files/files-notices.ts';
import type { AskWindows } from './attachment-check.ts';
import { copiesLog } from './copies-log.ts';
import { copyHolds } from './copy-holds.ts';
import type { CopySignature } from './copy-look.ts';
import { copyOpening } from './copy-opening.ts';
import { isAbsence, type ProvenCopy, proveWorkingCopy } from './copy-paths.ts';
import { releaseTest } from './copy-release.ts';
import type { CopyNotice } from './copy-watch-state.ts';
import { copyWatches } from './copy-watches.ts';
import { type KnownCopy, knownCopies, NOTHING_KNOWN } from './known-copies.ts';
import { workingRoot } from './macos-working-root.ts';

export interface WorkingCopiesOptions {
  /** Holds the copies, each in a folder of its own. */
  readonly root: string;
  /** Where the list of the copies still open is kept for the next start. */
  readonly listDirectory: string;
  readonly gate: Pick<
    PageGate,
    'coverModeActive' | 'onCoverModeChange' | 'lockInProgress' | 'pageProgramLaunchRefused'
  >;
  /** Answers "" once a program has the file, else why none has it; rejects when that is not known. */
  readonly openFile: (file: string) => Promise<string>;
  readonly markFromInternet: InternetMark;
  /** Windows examines a copy only where this is given. */
  readonly askWindows?: AskWindows | undefined;
  readonly platform?: NodeJS.Platform | undefined;
  readonly clock?: Clock | undefined;
  readonly log: Log;
}

export type WorkingCopies = ReturnType<typeof createWorkingCopies>;

type ProbeRefusal = 'LOCAL_FILES_FAILED' | 'LOCAL_FILES_PATH_REFUSED';

/**
 * The workspace's documents that lie open in the person's own editors. Each is an ordinary file
 * that the backend program wrote and will remove; here it is opened, watched and told about.
 * Nothing throws for an input that is refused.
 */
export function createWorkingCopies({
  platform = process.platform,
  clock = systemClock,
  ...options
}: WorkingCopiesOptions) {
  const { root, gate } = options;
  const log = copiesLog(options.log);
  const notices = listenerList<[WorkingCopyNotice]>();
  const coverNotices = listenerList<[WorkspaceCoverNotice]>();
  const isOpen = () => holds.closedBy() === null;

  const copies = knownCopies({ ...options, log });
  const watches = copyWatches({ root, platform, clock, copies, isOpen, heard, log });
  const holds = copyHolds({ gate, clock, watches, tell: coverNotices.tell, log });
  const preparedRoot = workingRoot({ root, platform, log });
  const open = copyOpening({
    ...options,
    platform,
    clock,
    workingRoot: preparedRoot,
    holds,
    copies,
    watch,
    log,
  });

  function watch(
    copyId: string,
    relativePath: string,
    place: ProvenCopy,
    baseline: CopySignature | null,
  ) {
    if (holds.closedBy() === 'stopped') return;
    copies.rekey(copyId, relativePath);
    const known = copies.at(relativePath);
    if (known?.watch) return;
    const copy =
      known ?? copies.add(copyId, relativePath, { ...NOTHING_KNOWN, reported: baseline });
    // A lock may have come while the editor was starting.
    if (isOpen()) watches.start(copy, place, { baseline, mayRelease: false });
    copies.save();
  }

  function heard(copy: KnownCopy, notice: CopyNotice) {
    if (gate.lockInProgress()) {
      // Never told later either: the backend program compares all copies once they are released.
      watches.pause(copy, notice === 'saved' ? NOTHING_KNOWN : undefined);
      log({ event: 'not-told', code: notice });
      holds.holdForGate();
      return;
    }
    log({ event: 'told', code: notice });
    notices.tell({ kind: `working-copy-${notice}`, copyId: copy.copyId });
  }

  /** Whether an editor still holds the copy: null where the computer doesn't tell. */
  async function probe(
    copyId: string,
    relativePath: string,
  ): Promise<Outcome<{ readonly held: boolean | null }, ProbeRefusal>> {
    const refuse = (code: string, answer: ProbeRefusal): Refusal<ProbeRefusal> => {
      log({ event: 'probe-refused', code });
      return refused(answer);
    };
    if (holds.closedBy() === 'stopped') return refuse('stopped', 'LOCAL_FILES_FAILED');
    if (!isUuid(copyId)) return refuse('shape', 'LOCAL_FILES_PATH_REFUSED');
    const proof = await proveWorkingCopy(root, relativePath);
    if (!proof.ok) {
      if (!isAbsence(proof.code)) return refuse(proof.code, 'LOCAL_FILES_PATH_REFUSED');
      if (proof.code === 'root-missing') return refuse(proof.code, 'LOCAL_FILES_FAILED');
    }
    copies.rekey(copyId, relativePath);
    if (platform !== 'win32') return { ok: true, held: null };
    const result = proof.ok ? await releaseTest(proof.copy.file) : 'gone';
    if (result === 'failed') return refuse(result, 'LOCAL_FILES_FAILED');
    return { ok: true, held: result === 'held' };
  }

  return Object.freeze({
    /** Saves, releases and disappearances of copies, while the workspace is open. */
    onNotice: notices.add,
    onCoverNotice: coverNotices.add,
    /** While it is true no copy is opened, watched or told about. */
    coverHeld: holds.isHeld,
    workspaceChanged(unlocked: boolean) {
      void preparedRoot();
      holds.workspaceChanged(unlocked);
    },
    open,
    probe,
    /** The backend program is done with the copy, which may be unknown here. */
    async close(copyId: string) {
      const copy = copies.named(copyId);
      if (!copy) return;
      copies.drop(copy);
      log({ event: 'watch-ended', code: 'stopped' });
      copies.save();
    },
    /** For good; the copies still open are found again at the next start. */
    async stop() {
      for (const copy of copies.all()) watches.pause(copy);
      holds.stop();
      notices.clear();
      coverNotices.clear();
      copies.save();
      await watches.settled();
      await copies.saved();
    },
  });
}
