/*
 * Puts drive connections and documents open in other programs behind one channel.
 * connectionChannel hands over a ground, from which the drive steps and the document keeper are
 * both built, so they share one lock check, one way to tell and one log. The document keeper also
 * follows the channel's start, backend readiness and workspace changes.
 */
import {
  ANSWER_MARGIN_MS,
  type ConnectionChannel,
  type ConnectionChannelOptions,
  connectionChannel,
} from '../connections/connection-channel.ts';
import type { StoredAccount } from '../connections/stored/stored-account.ts';
import type { WorkingCopies } from '../office/working-copies.ts';
import { driveSteps } from './drive-steps.ts';
import { DRIVES } from './drives.ts';
import { FILES_PROTOCOL, type FilesAsks } from './files-channel-messages.ts';
import { localFilesNoticeMessage } from './files-notices.ts';
import type { FilesSettings } from './files-provider-settings.ts';
import { filesFactsOf } from './files-record.ts';
import { openDocuments } from './open-documents.ts';

interface ShellFilesChannelOptions
  extends ConnectionChannelOptions<StoredAccount, FilesSettings, FilesAsks> {
  /** Without them no document is opened outside. */
  readonly workingCopies?: WorkingCopies | null | undefined;
}

/** Answers about the person's drives, and about the documents that are open in other programs. */
export function createShellFilesChannel({
  workingCopies = null,
  ...options
}: ShellFilesChannelOptions): ConnectionChannel {
  return connectionChannel(DRIVES, FILES_PROTOCOL, options, ground => {
    const { isUnlocked, tell, log } = ground;
    const documents = openDocuments({ workingCopies, isUnlocked, tell, log });
    // Opening a document gets a deadline ANSWER_MARGIN_MS before the ask's own limit, which leaves
    // that much time for the answer.
    return {
      answers: {
        ...ground.answers,
        ...driveSteps(ground, options.settings),
        list: () => ground.list(filesFactsOf),
        'open-working-copy': (ask, limitAtMs) => documents.open(ask, limitAtMs - ANSWER_MARGIN_MS),
        'probe-working-copy': documents.probe,
        'close-working-copy': documents.close,
      },
      // State comes after the spread, so nothing in drive can replace needs-reconnect.
      lost: drive =>
        localFilesNoticeMessage({ kind: 'changed', ...drive, state: 'needs-reconnect' }),
      backendReady: documents.tellCover,
      start: documents.follow,
      workspaceChanged: documents.workspaceChanged,
    };
  });
}
