import { FILES_PROTOCOL } from '../../../src/main/local/cloud-files/files-channel-messages.ts';
import {
  type FilesNotice,
  parseLocalFilesNotice,
} from '../../../src/main/local/cloud-files/files-notices.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import type { ParentPort } from '../../shared/parent-port.ts';
import { askShell } from './ask-shell.ts';

export type ShellFiles = ReturnType<typeof shellFiles>;

/**
 * Asks the main side for the person's drives, to which it alone holds the keys, and to open the
 * workspace's documents in the person's own editors.
 */
export function shellFiles(port: ParentPort, clock: Clock) {
  const notices = listenerList<[FilesNotice]>();
  port.onMessage(message => {
    const notice = parseLocalFilesNotice(message);
    if (notice) notices.tell(notice);
  });
  return Object.freeze({
    ask: askShell(FILES_PROTOCOL, port, clock),
    /** What happened to a drive, to an open document, or to all of them at a cover. */
    onNotice: notices.add,
  });
}
