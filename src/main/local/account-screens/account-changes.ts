/*
 * Carries out one change the person chose on the account screens and turns the account client's
 * answer into a StepEnd, which holds the sentences to show and what may be offered next. carryOut
 * picks the branch by the kind of change, while keepAccount is exported by itself. If the
 * service's answer was lost, the outcome is unknown, so the StepEnd also carries resultFrom, a
 * check to be applied to a later reading of the account. Nothing here does that reading, and no
 * state is kept between calls.
 */
import type {
  AccountChange,
  AccountSentence,
  ComputerName,
} from '../../../shared/contracts/account-screens-view.ts';
import type { AccountRefusal, KeptAccount } from '../account/account-client.ts';
import { DELETION_WORD } from '../account/service/account-codes.ts';
import type { Deletion } from '../account/service/answers/account-answers.ts';
import type { AccountReading, ScreensClient } from './account-reading.ts';
import type { FormatDate } from './account-rows.ts';
import {
  codeSentence,
  isAnswerLost,
  keepRemovalReason,
  removalRefusal,
} from './account-sentences.ts';

/** How a step went, and what the person may do next because of it. */
export interface StepEnd {
  /** None: the next screen shows it by itself. */
  readonly sentences: readonly AccountSentence[];
  /**
   * The computer whose removal was refused because a deletion waits, so that cancelling and
   * removing can be offered as one step. pageView treats a missing value like null.
   */
  readonly keepRemoveOffer?: ComputerName | null;
  /**
   * On the 'done' screen pageView offers the sign-in only if this is exactly true, so a missing
   * value means no offer.
   */
  readonly signInAgainAfter?: boolean;
  /**
   * Only set if the service's answer was lost. Checks whether the account, which is read again
   * afterwards, has changed nevertheless. Returns what to tell the user in that case, otherwise
   * null.
   */
  readonly resultFrom?: (account: AccountReading) => StepEnd | null;
}

export interface ChangePorts {
  readonly client: ScreensClient;
  /**
   * 'cancelled' is kept apart from 'failed' because only a failure is worth a sentence.
   */
  saveExport(text: string, fileName: string): Promise<'saved' | 'cancelled' | 'failed'>;
  readonly formatDate: FormatDate;
  /**
   * Milliseconds since the epoch, as Date takes them; used for the day in the export's file name.
   */
  now(): number;
  /** What to say when the service asks for a recent sign-in although there may have been one. */
  freshRefusal(): AccountSentence;
}

export async function carryOut(change: AccountChange, ports: ChangePorts): Promise<StepEnd> {
  const { client, formatDate } = ports;
  // The port is asked only once a refusal has come, so its sentence fits that moment.
  const refused = ({ code }: AccountRefusal): StepEnd =>
    code === 'fresh-sign-in-required' ? says(ports.freshRefusal()) : says(codeSentence(code));

  switch (change.kind) {
    case 'remove': {
      const { deviceId, name } = change;
      const answer = await client.removeDevice(deviceId);
      // Built before the answer is looked at, because both a confirmed removal and one found later
      // by resultFrom end with it.
      const removed = says({ key: 'removeComputerDone', name });
      if (answer.ok) return removed;
      // Taken out ahead of the other refusals, so that freshRefusal words it and not
      // removalRefusal.
      if (answer.code === 'fresh-sign-in-required') return refused(answer);
      return {
        sentences: [removalRefusal(answer, name)],
        ...ifAnswerLost(answer, account => (isComputerRemoved(deviceId, account) ? removed : null)),
        keepRemoveOffer: answer.code === 'deletion-waiting' ? { deviceId, name } : null,
        signInAgainAfter: answer.code === 'device-signed-in-later',
      };
    }
    case 'keep-remove':
      return keepAndRemove(client, change);
    case 'rename': {
      const { deviceId, name } = change;
      const answer = await client.renameDevice(deviceId, name);
      if (answer.ok) return NOTHING_TO_SAY;
      // Id and name must both match. A computer still listed under its old name gives null, so a
      // lost answer is not turned into a success.
      const isRenamed = ({ computers }: AccountReading) =>
        computers.some(one => one.deviceId === deviceId && one.name === name);
      return {
        ...says(codeSentence(answer.code)),
        ...ifAnswerLost(answer, account => (isRenamed(account) ? NOTHING_TO_SAY : null)),
      };
    }
    case 'delete': {
      const answer = await client.endAccount(DELETION_WORD);
      // Shared by the direct answer and by a deletion found after a lost one. The account's
      // details hold the deletion without a state, so the second use adds 'waiting' itself.
      const asked = (deletion: Deletion) =>
        deletionAsked(deletion, formatDate, 'deletionWaitingBody');
      if (answer.ok) return asked(answer.value);
      // The deletion already stands, and the account view shows its due date from the next
      // reading.
      if (answer.code === 'deletion-waiting') return NOTHING_TO_SAY;
      return {
        ...refused(answer),
        ...ifAnswerLost(answer, ({ details }) =>
          details?.deletion ? asked({ state: 'waiting', ...details.deletion }) : null,
        ),
      };
    }
    case 'delete-suspended': {
      const answer = await client.endAccountByDevice(DELETION_WORD);
      // Unlike 'delete', each refusal here is worded by its code alone, and no later check is
      // attached.
      if (!answer.ok) return says(codeSentence(answer.code));
      return deletionAsked(answer.value, formatDate, 'deletionWaitingSuspendedBody');
    }
    case 'export': {
      const answer = await client.exportAccount();
      return answer.ok ? saveExport(answer.value.text, ports) : refused(answer);
    }
    // These kinds ask nothing of the client here. Naming them instead of using a default lets the
    // compiler, with strict null checks, report a kind that has no case.
    case 'sign-in':
    case 'pin':
    case 'recovery-key':
      return NOTHING_TO_SAY;
  }
}

/** Cancels the deletion of the account. This needs no PIN, because nothing is lost by it. */
export async function keepAccount(client: ScreensClient): Promise<StepEnd> {
  const answer = await client.keepAccount();
  const kept = says({ key: 'deletionCancelledBody' });
  if (answer.ok) return kept;
  return {
    ...says(codeSentence(answer.code)),
    ...ifAnswerLost(answer, account => (isAccountKept(account) ? kept : null)),
  };
}

async function keepAndRemove(
  client: ScreensClient,
  { deviceId, name }: ComputerName,
): Promise<StepEnd> {
  // One request asks for both. A success may still mean that only the keeping worked, which
  // resultOfKeeping tells apart.
  const answer = await client.keepAccount({ removeDeviceId: deviceId });
  if (answer.ok) return resultOfKeeping(answer.value, name);
  // A failed answer can also say why the removal was refused. It is held for resultFrom, since a
  // later reading shows only whether the computer is gone, not why it stayed.
  const refusal = 'removalRefused' in answer ? { removalRefused: answer.removalRefused } : {};
  return {
    ...says(codeSentence(answer.code)),
    ...ifAnswerLost(answer, account => {
      const removed = isComputerRemoved(deviceId, account);
      return isAccountKept(account) ? resultOfKeeping({ ...refusal, removed }, name) : null;
    }),
  };
}

function resultOfKeeping(
  { removalRefused, removed }: Pick<KeptAccount, 'removalRefused' | 'removed'>,
  name: string,
): StepEnd {
  // Reached only when the account is known to be kept. A refused removal is told first, then its
  // reason if that still holds: 'deletion-waiting' gives one sentence, any other code gives two.
  if (removalRefused !== undefined) {
    // If the planned deletion of the account was the reason, it no longer is one: keeping the
    // account has just cancelled the deletion.
    const isObsolete = removalRefused.code === 'deletion-waiting';
    const reason = isObsolete ? [] : [keepRemovalReason(removalRefused, name)];
    return {
      sentences: [{ key: 'keepKeptNotRemoved', name }, ...reason],
      signInAgainAfter: removalRefused.code === 'device-signed-in-later',
    };
  }
  const kept: AccountSentence = { key: 'deletionCancelledBody' };
  // Without a refusal and without a proven removal, for instance when the list of computers could
  // not be read, only the cancelled deletion is claimed.
  return removed ? says(kept, { key: 'removeComputerDone', name }) : says(kept);
}

function ifAnswerLost(
  { code }: AccountRefusal,
  resultFrom: NonNullable<StepEnd['resultFrom']>,
): Pick<StepEnd, 'resultFrom'> {
  // The empty object adds no key when spread, so resultFrom is present only for a lost answer.
  return isAnswerLost(code) ? { resultFrom } : {};
}

function isAccountKept({ details }: AccountReading): boolean {
  // Unread details give undefined, which is not null, so an account that could not be read does
  // not count as kept.
  return details?.deletion === null;
}

/**
 * Returns false for an empty list. It could not be read, because it always contains this computer.
 */
function isComputerRemoved(deviceId: string, { computers }: AccountReading): boolean {
  // The length is tested because every() is true for an empty list, which would report a removal
  // that nobody has seen.
  return computers.length > 0 && computers.every(one => one.deviceId !== deviceId);
}

function deletionAsked(
  deletion: Deletion,
  formatDate: FormatDate,
  meanwhile: 'deletionWaitingBody' | 'deletionWaitingSuspendedBody',
): StepEnd {
  // An account that is already deleted has no due date to show, so only a waiting one goes through
  // formatDate.
  return deletion.state === 'deleted'
    ? says(codeSentence('account-deleted'))
    : says({ key: 'deletionRequestedTitle', date: formatDate(deletion.dueAt) }, { key: meanwhile });
}

async function saveExport(text: string, { saveExport: save, now }: ChangePorts): Promise<StepEnd> {
  // The day is counted in UTC: an export at 00:30 local time, two hours ahead of UTC, carries the
  // day before in its name.
  const day = new Date(now()).toISOString().slice(0, 10);
  const end = await save(text, `vimra-account-${day}.json`);
  if (end === 'cancelled') return NOTHING_TO_SAY;
  return says({ key: end === 'saved' ? 'accountExportSaved' : 'accountExportNotSaved' });
}

export function says(...sentences: readonly AccountSentence[]): StepEnd {
  return { sentences };
}

/**
 * One frozen object is shared by all steps that end silently and by the starting page, so it must
 * not be filled in later.
 */
export const NOTHING_TO_SAY: StepEnd = Object.freeze({ sentences: [] });
