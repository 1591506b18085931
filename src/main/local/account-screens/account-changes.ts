import type {
  AccountChange,
  AccountSentence,
  ComputerName,
} from '../../../shared/contracts/account-screens-view.ts';
import type { AccountRefusal } from '../account/account-client.ts';
import { DELETION_WORD } from '../account/service/account-codes.ts';
import type { Deletion } from '../account/service/answers/account-answers.ts';
import type { ScreensClient } from './account-reading.ts';
import type { FormatDate } from './account-rows.ts';
import { codeSentence, keepRemovalReason, removalRefusal } from './account-sentences.ts';

/** How a step went, and what the person may do next because of it. */
export interface StepEnd {
  /** None: the next screen shows it by itself. */
  readonly sentences: readonly AccountSentence[];
  readonly keepRemoveOffer?: ComputerName | null;
  readonly signInAgainAfter?: boolean;
}

export interface ChangePorts {
  readonly client: ScreensClient;
  saveExport(text: string, fileName: string): Promise<'saved' | 'cancelled' | 'failed'>;
  readonly formatDate: FormatDate;
  now(): number;
  /** What to say when the service asks for a recent sign-in although there may have been one. */
  freshRefusal(): AccountSentence;
}

export async function carryOut(change: AccountChange, ports: ChangePorts): Promise<StepEnd> {
  const { client, formatDate } = ports;
  const refused = ({ code }: AccountRefusal): StepEnd =>
    code === 'fresh-sign-in-required' ? says(ports.freshRefusal()) : says(codeSentence(code));

  switch (change.kind) {
    case 'remove': {
      const { deviceId, name } = change;
      const answer = await client.removeDevice(deviceId);
      if (answer.ok) return says({ key: 'removeComputerDone', name });
      if (answer.code === 'fresh-sign-in-required') return refused(answer);
      return {
        sentences: [removalRefusal(answer, name)],
        keepRemoveOffer: answer.code === 'deletion-waiting' ? { deviceId, name } : null,
        signInAgainAfter: answer.code === 'device-signed-in-later',
      };
    }
    case 'keep-remove':
      return keepAndRemove(client, change);
    case 'rename': {
      const answer = await client.renameDevice(change.deviceId, change.name);
      return answer.ok ? NOTHING_TO_SAY : says(codeSentence(answer.code));
    }
    case 'delete': {
      const answer = await client.endAccount(DELETION_WORD);
      if (answer.ok) return deletionAsked(answer.value, formatDate, 'deletionWaitingBody');
      return answer.code === 'deletion-waiting' ? NOTHING_TO_SAY : refused(answer);
    }
    case 'delete-suspended': {
      const answer = await client.endAccountByDevice(DELETION_WORD);
      if (!answer.ok) return says(codeSentence(answer.code));
      return deletionAsked(answer.value, formatDate, 'deletionWaitingSuspendedBody');
    }
    case 'export': {
      const answer = await client.exportAccount();
      return answer.ok ? saveExport(answer.value.text, ports) : refused(answer);
    }
    case 'sign-in':
    case 'pin':
    case 'recovery-key':
      return NOTHING_TO_SAY;
  }
}

/** Without a computer to remove: nothing has to be proved to keep what one has. */
export async function keepAccount(client: ScreensClient): Promise<StepEnd> {
  const answer = await client.keepAccount();
  return says(answer.ok ? { key: 'deletionCancelledBody' } : codeSentence(answer.code));
}

async function keepAndRemove(
  client: ScreensClient,
  { deviceId, name }: ComputerName,
): Promise<StepEnd> {
  const answer = await client.keepAccount({ removeDeviceId: deviceId });
  if (!answer.ok) return says(codeSentence(answer.code));
  const { removalRefused, removed } = answer.value;
  if (removalRefused !== undefined) {
    return {
      sentences: [{ key: 'keepKeptNotRemoved', name }, keepRemovalReason(removalRefused, name)],
      signInAgainAfter: removalRefused.code === 'device-signed-in-later',
    };
  }
  const kept: AccountSentence = { key: 'deletionCancelledBody' };
  return removed ? says(kept, { key: 'removeComputerDone', name }) : says(kept);
}

function deletionAsked(
  deletion: Deletion,
  formatDate: FormatDate,
  meanwhile: 'deletionWaitingBody' | 'deletionWaitingSuspendedBody',
): StepEnd {
  return deletion.state === 'deleted'
    ? says(codeSentence('account-deleted'))
    : says({ key: 'deletionRequestedTitle', date: formatDate(deletion.dueAt) }, { key: meanwhile });
}

async function saveExport(text: string, { saveExport: save, now }: ChangePorts): Promise<StepEnd> {
  const day = new Date(now()).toISOString().slice(0, 10);
  const end = await save(text, `vimra-account-${day}.json`);
  if (end === 'cancelled') return NOTHING_TO_SAY;
  return says(end === 'saved' ? { key: 'accountExportSaved' } : codeSentence('unexpected-failure'));
}

export function says(...sentences: readonly AccountSentence[]): StepEnd {
  return { sentences };
}

export const NOTHING_TO_SAY: StepEnd = Object.freeze({ sentences: [] });
