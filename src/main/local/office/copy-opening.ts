import { type Outcome, refused } from '../../../shared/coded-error.ts';
import { isUuid } from '../../../shared/strict-read.ts';
import { type Clock, within } from '../../../shared/timers.ts';
import type { PageGate } from '../../page-gate/page-gate.ts';
import type { InternetMark } from '../../utils/internet-mark.ts';
import { isWorkingCopyRelativePath } from '../cloud-files/working-copy-names.ts';
import { type AskWindows, checkAttachment, mayOpenAfterCheck } from './attachment-check.ts';
import type { CopiesLog } from './copies-log.ts';
import type { CopyHolds } from './copy-holds.ts';
import { type CopySignature, signatureOf } from './copy-look.ts';
import { isAbsence, type ProofFailure, type ProvenCopy, proveWorkingCopy } from './copy-paths.ts';
import type { KnownCopies } from './known-copies.ts';
import type { WorkingRoot } from './macos-working-root.ts';

interface CopyOpeningPorts {
  readonly root: string;
  readonly platform: NodeJS.Platform;
  readonly clock: Clock;
  readonly gate: Pick<PageGate, 'pageProgramLaunchRefused'>;
  readonly workingRoot: () => Promise<WorkingRoot>;
  readonly holds: Pick<CopyHolds, 'closedBy'>;
  readonly copies: Pick<KnownCopies, 'at' | 'isFull'>;
  /** Answers "" once a program has the file, else why none has it; rejects when that is not known. */
  readonly openFile: (file: string) => Promise<string>;
  readonly markFromInternet: InternetMark;
  /** Windows is asked about a copy only where this is given. */
  readonly askWindows?: AskWindows | undefined;
  /** Watches the copy, as it was before its editor could change it. */
  readonly watch: (
    copyId: string,
    relativePath: string,
    copy: ProvenCopy,
    baseline: CopySignature | null,
  ) => void;
  readonly log: CopiesLog;
}

type OpenedCopy = Outcome<
  /** Whether the computer's own backups leave the copies out: null where they need not be told. */
  { readonly backupExcluded: boolean | null },
  | 'LOCAL_FILES_FAILED'
  | 'LOCAL_FILES_PATH_REFUSED'
  /** No program took the copy: unless one had it before, it may be removed at once. */
  | 'LOCAL_FILES_NO_PROGRAM'
>;

type Refusal = Extract<OpenedCopy, { readonly ok: false }>;
interface Examined {
  readonly ok: true;
  readonly copy: ProvenCopy;
  readonly baseline: CopySignature | null;
}

export function copyOpening(ports: CopyOpeningPorts) {
  const { root, platform, clock, gate, holds, copies, askWindows, log } = ports;

  function refuse(code: string, answer: Refusal['code'] = 'LOCAL_FILES_FAILED'): Refusal {
    log({ event: 'open-refused', code });
    return refused(answer);
  }
  const refusePath = (code: 'shape' | 'replaced' | ProofFailure) =>
    refuse(code, 'LOCAL_FILES_PATH_REFUSED');
  const refuseProof = (code: ProofFailure) => (isAbsence(code) ? refuse(code) : refusePath(code));

  const notNow = () =>
    holds.closedBy() ?? (gate.pageProgramLaunchRefused() ? 'launch-refused' : null);

  /** The path is the copy's folder and name below the working root; the deadline is elapsed time. */
  async function open(
    copyId: string,
    relativePath: string,
    deadlineAtMs: number,
  ): Promise<OpenedCopy> {
    if (!isUuid(copyId) || !isWorkingCopyRelativePath(relativePath)) return refusePath('shape');
    const closed = notNow();
    if (closed) return refuse(closed);
    const { isPrivate, backupExcluded } = await ports.workingRoot();
    if (!isPrivate) return refuse('root-refused');
    const examined = await examine(relativePath, deadlineAtMs);
    if (!examined.ok) return examined;
    const closedMeanwhile = notNow();
    if (closedMeanwhile) return refuse(closedMeanwhile);

    const { copy, baseline } = examined;
    const leftMs = Math.max(0, deadlineAtMs - clock.elapsed());
    const opened = await within(ports.openFile(copy.file), leftMs, { clock }).catch(() => null);
    if (opened === null) return refuse('failed');
    if (opened.end === 'done' && opened.value !== '') {
      log({ event: 'no-program' });
      return refused('LOCAL_FILES_NO_PROGRAM');
    }
    // Also where the answer is late: the editor may still come.
    ports.watch(copyId, relativePath, copy, baseline);
    if (opened.end !== 'done') return refuse('late');
    log({ event: 'opened' });
    return { ok: true, backupExcluded };
  }

  /** Proves the copy twice, since whatever is done to it in between takes its time. */
  async function examine(relativePath: string, deadlineAtMs: number): Promise<Examined | Refusal> {
    const first = await proveWorkingCopy(root, relativePath);
    if (!first.ok) return refuseProof(first.code);
    const { file, identity } = first.copy;
    const isNew = copies.at(relativePath) === undefined;
    if (isNew && copies.isFull()) return refuse('too-many');
    if (platform === 'darwin' && !(await ports.markFromInternet(file))) {
      log({ event: 'quarantine-not-set' });
    }
    if (platform === 'win32' && isNew && askWindows) {
      const verdict = await checkAttachment(file, deadlineAtMs, askWindows);
      log({ event: 'attachment-check', code: verdict });
      if (!mayOpenAfterCheck(verdict)) return refused('LOCAL_FILES_FAILED');
    }
    const baseline = await signatureOf(file);
    const second = await proveWorkingCopy(root, relativePath);
    if (!second.ok) return refuseProof(second.code);
    if (second.copy.identity !== identity) return refusePath('replaced');
    return { ok: true, copy: second.copy, baseline };
  }

  return open;
}
