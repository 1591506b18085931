import { backendLink } from '../connections/channel/backend-link.ts';
import {
  ANSWER_MARGIN_MS,
  type ConnectionChannel,
  type ConnectionChannelOptions,
  connectionGround,
} from '../connections/connection-ground.ts';
import type { WorkingCopies } from '../office/working-copies-port.ts';
import { driveSteps } from './drive-steps.ts';
import { FILES_PROTOCOL, type FilesAsk, type FilesReply } from './files-channel-messages.ts';
import type { FilesOp } from './files-channel-protocol.ts';
import { safeFilesLog } from './files-log.ts';
import { localFilesNoticeMessage } from './files-notices.ts';
import type { FilesSettings } from './files-provider-settings.ts';
import { type FilesRecord, filesFactsOf } from './files-record.ts';
import { createFilesTokenKeeper } from './files-token-renewal.ts';
import { openDocuments } from './open-documents.ts';

export interface ShellFilesChannelOptions
  extends ConnectionChannelOptions<FilesRecord, FilesSettings, FilesOp> {
  /** Without them no document is opened outside. */
  readonly workingCopies?: WorkingCopies | null | undefined;
}

const CODES = Object.freeze({
  notReady: 'LOCAL_FILES_NOT_READY',
  cancelled: 'LOCAL_FILES_CONNECT_CANCELLED',
  timeout: 'LOCAL_FILES_CONNECT_TIMEOUT',
  unavailable: 'LOCAL_FILES_PROVIDER_UNAVAILABLE',
  failed: 'LOCAL_FILES_FAILED',
  'account-exists': 'LOCAL_FILES_ACCOUNT_EXISTS',
  'other-account': 'LOCAL_FILES_OTHER_ACCOUNT',
  'not-connected': 'LOCAL_FILES_NOT_CONNECTED',
} as const);

/** Answers about the person's drives, and about the documents that are open in other programs. */
export function createShellFilesChannel({
  workingCopies = null,
  log: sink,
  limits,
  ...options
}: ShellFilesChannelOptions): ConnectionChannel {
  const log = safeFilesLog(sink);
  const ground = connectionGround(
    {
      codes: CODES,
      createTokenKeeper: createFilesTokenKeeper,
      onNeedsReconnect(provider, accountId) {
        const state = 'needs-reconnect';
        link.tell(localFilesNoticeMessage({ kind: 'changed', provider, accountId, state }));
      },
      log,
    },
    options,
  );
  const browser = driveSteps({ ground, settings: options.settings, log });
  const documents = openDocuments({
    workingCopies,
    isUnlocked: ground.isUnlocked,
    tell: notice => link.tell(notice),
    log,
  });
  const link = backendLink({
    word: 'files',
    protocol: FILES_PROTOCOL,
    limits,
    carryOut,
    atLimit: ground.atLimit,
    backendReady: documents.tellCover,
    clock: ground.clock,
    log,
  });

  async function carryOut(ask: FilesAsk, limitAtMs: number): Promise<FilesReply> {
    switch (ask.op) {
      case 'list':
        return list();
      case 'connect':
        return browser.connect(ask, limitAtMs);
      case 'pick':
        return browser.pick(ask, limitAtMs);
      case 'cancel-connect':
        ground.cancelStep(ask.connectId);
        return { ok: true };
      case 'access-token':
        return ground.accessToken(ask, limitAtMs);
      case 'disconnect':
        return ground.disconnect(ask, limitAtMs);
      case 'open-working-copy':
        return documents.open(ask, limitAtMs - ANSWER_MARGIN_MS);
      case 'probe-working-copy':
        return documents.probe(ask);
      case 'close-working-copy':
        return documents.close(ask);
    }
  }

  async function list(): Promise<FilesReply<'list'>> {
    const answer = await ground.held.list();
    return answer.ok ? { ok: true, accounts: answer.held.map(filesFactsOf) } : answer;
  }

  return Object.freeze<ConnectionChannel>({
    wrap: link.wrap,
    start: () => ground.start(documents.follow),
    stop() {
      link.stop();
      return ground.stop();
    },
    notifyWorkspaceChanged() {
      ground.followLock();
      documents.workspaceChanged();
    },
  });
}
