import {
  type FilesAskMembers,
  type FilesGranted,
  readLocalFilesAnswer,
} from '../../../src/main/local/cloud-files/files-channel-messages.ts';
import {
  type FilesChannelCode,
  type FilesOp,
  type FilesRefusalCode,
  LOCAL_FILES_ASK_TIMEOUT_MS,
  LOCAL_FILES_LIMITS,
  LOCAL_FILES_MESSAGE,
} from '../../../src/main/local/cloud-files/files-channel-protocol.ts';
import {
  type FilesNotice,
  parseLocalFilesNotice,
} from '../../../src/main/local/cloud-files/files-notices.ts';
import type { Refusal } from '../../../src/shared/coded-error.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import type { ParentPort } from '../../shared/parent-port.ts';
import { channelAsks } from './channel-asks.ts';

export type ShellFilesAnswer<Op extends FilesOp> =
  FilesGranted<Op> | Refusal<FilesRefusalCode | FilesChannelCode>;

/**
 * Asks the main side for the person's drives, to which it alone holds the keys, and to open the
 * workspace's documents in the person's own editors.
 */
export interface ShellFiles {
  /** Never rejects. */
  ask<Op extends FilesOp>(op: Op, members: FilesAskMembers[Op]): Promise<ShellFilesAnswer<Op>>;
  /** What happened to a drive, to an open document, or to all of them at a cover. */
  onNotice(listener: (notice: FilesNotice) => void): () => void;
}

export function shellFiles(port: ParentPort, clock: Clock): ShellFiles {
  const put = channelAsks(CHANNEL, port, clock);
  const notices = listenerList<[FilesNotice]>();

  port.onMessage(message => {
    const notice = parseLocalFilesNotice(message);
    if (notice) notices.tell(notice);
  });

  return Object.freeze<ShellFiles>({
    ask: (op, members) => put(id => ({ id, op, ...members }), readLocalFilesAnswer),
    onNotice: notices.add,
  });
}

const CHANNEL = Object.freeze({
  askType: LOCAL_FILES_MESSAGE.ask,
  answerType: LOCAL_FILES_MESSAGE.answer,
  asksInFlightMax: LOCAL_FILES_LIMITS.asksInFlightMax,
  timeoutsMs: LOCAL_FILES_ASK_TIMEOUT_MS,
  busy: 'LOCAL_FILES_BUSY',
  timeout: 'LOCAL_FILES_TIMEOUT',
  answerInvalid: 'LOCAL_FILES_ANSWER_INVALID',
} as const);
