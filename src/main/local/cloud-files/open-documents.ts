/*
 * Answers a backend program's requests to open, probe and close working copies, and passes notices
 * about them back through `tell`. Opening and probing go through `whileOpen`, which lets work
 * start only while the workspace is unlocked and not covered; closing skips that gate. Failures
 * become fixed replies and log codes instead of exceptions. Notices flow only after `follow` has
 * subscribed, and its result ends the subscriptions.
 */
import { refused } from '../../../shared/coded-error.ts';
import { safely } from '../../../shared/guarded.ts';
import type { ConnectionLog } from '../connections/connection-log.ts';
import type { WorkingCopies } from '../office/working-copies.ts';
import type { FilesAsk, FilesAsks, FilesReply } from './files-channel-messages.ts';
import {
  type FilesNotice,
  localFilesNoticeMessage,
  parseLocalFilesNotice,
} from './files-notices.ts';

interface OpenDocumentsPorts {
  /** Null where this computer opens none. */
  readonly workingCopies: WorkingCopies | null;
  readonly isUnlocked: () => boolean;
  readonly tell: (message: object) => void;
  readonly log: ConnectionLog;
}

/** What the backend program asks and hears about documents that are open in other programs. */
export function openDocuments({ workingCopies, isUnlocked, tell, log }: OpenDocumentsPorts) {
  const refusedFor = (code: string) => log({ event: 'working-copy-refused', code });
  // Without working copies this is false, so `tellCover` sends nothing there.
  const isCovered = () => workingCopies !== null && safely(() => workingCopies.coverHeld(), true);

  function send(notice: FilesNotice) {
    const message = localFilesNoticeMessage(notice);
    // The message must pass the receiving side's own parser before it leaves; one that doesn't is
    // logged and dropped.
    if (parseLocalFilesNotice(message)) tell(message);
    else refusedFor('answer-refused');
  }

  async function whileOpen<Op extends keyof FilesAsks>(
    work: (copies: WorkingCopies) => Promise<FilesReply<Op>>,
  ): Promise<FilesReply<Op>> {
    // A locked workspace is refused without a log entry, while missing working copies are logged,
    // though the caller gets the same reply for both.
    if (!isUnlocked()) return NOT_READY;
    if (workingCopies === null) {
      refusedFor('no-working-copies');
      return NOT_READY;
    }
    return isCovered() ? NOT_READY : guarded(() => work(workingCopies));
  }

  async function guarded<Reply>(work: () => Promise<Reply>) {
    try {
      // The `await` matters: a bare `return work()` would let a rejection pass this `catch` and
      // reach the caller.
      return await work();
    } catch {
      refusedFor(FAILED.code);
      return FAILED;
    }
  }

  return Object.freeze({
    open: ({ copyId, relativePath }: FilesAsk<'open-working-copy'>, deadlineAtMs: number) =>
      whileOpen<'open-working-copy'>(async copies => {
        const answer = await copies.open(copyId, relativePath, deadlineAtMs);
        return answer.ok ? { ...answer, opened: true } : answer;
      }),
    probe: ({ copyId, relativePath }: FilesAsk<'probe-working-copy'>) =>
      whileOpen<'probe-working-copy'>(copies => copies.probe(copyId, relativePath)),
    /** Also while the workspace is locked or covered. */
    close: ({ copyId }: FilesAsk<'close-working-copy'>) =>
      guarded(async () => {
        // With no working copies there is nothing to close, and the answer is still `DONE`.
        await workingCopies?.close(copyId);
        return DONE;
      }),
    /** For a backend program that has only just started. */
    tellCover() {
      if (isCovered()) send({ kind: 'workspace-cover', state: 'covered' });
    },
    workspaceChanged() {
      try {
        workingCopies?.workspaceChanged(isUnlocked());
      } catch {
        log({ event: 'unexpected-failure', code: 'channel' });
      }
    },
    /** Answers the end of it. */
    follow: () =>
      workingCopies ? [workingCopies.onNotice(send), workingCopies.onCoverNotice(send)] : [],
  });
}

const DONE = Object.freeze({ ok: true });
const NOT_READY = refused('LOCAL_FILES_NOT_READY');
const FAILED = refused('LOCAL_FILES_FAILED');
