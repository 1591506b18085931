import {
  FILES_PROTOCOL,
  type FilesAsks,
  type FilesReplies,
} from '../../../src/main/local/cloud-files/files-channel-messages.ts';
import {
  type FilesNotice,
  parseLocalFilesNotice,
} from '../../../src/main/local/cloud-files/files-notices.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import type { ParentPort } from '../../shared/parent-port.ts';
import { type AskShell, askShell } from './ask-shell.ts';

/**
 * Asks the main side for the person's drives, to which it alone holds the keys, and to open the
 * workspace's documents in the person's own editors.
 */
export interface ShellFiles {
  readonly ask: AskShell<FilesAsks, FilesReplies>;
  /** What happened to a drive, to an open document, or to all of them at a cover. */
  onNotice(listener: (notice: FilesNotice) => void): () => void;
}

export function shellFiles(port: ParentPort, clock: Clock): ShellFiles {
  const notices = listenerList<[FilesNotice]>();
  port.onMessage(message => {
    const notice = parseLocalFilesNotice(message);
    if (notice) notices.tell(notice);
  });
  return Object.freeze({ ask: askShell(FILES_PROTOCOL, port, clock), onNotice: notices.add });
}
