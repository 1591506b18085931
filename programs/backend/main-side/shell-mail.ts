import {
  type MailAskMembers,
  type MailGranted,
  readLocalMailAnswer,
} from '../../../src/main/local/mail/mail-channel-messages.ts';
import {
  LOCAL_MAIL_ACTIVITY_STATES,
  LOCAL_MAIL_ASK_TIMEOUT_MS,
  LOCAL_MAIL_LIMITS,
  LOCAL_MAIL_MESSAGE,
  type MailActivityState,
  type MailChannelCode,
  type MailOp,
  type MailRefusalCode,
} from '../../../src/main/local/mail/mail-channel-protocol.ts';
import type { Refusal } from '../../../src/shared/coded-error.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { isRecord, oneOf } from '../../../src/shared/strict-read.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import type { ParentPort } from '../../shared/parent-port.ts';
import { channelAsks } from './channel-asks.ts';

export type ShellMailAnswer<Op extends MailOp> =
  MailGranted<Op> | Refusal<MailRefusalCode | MailChannelCode>;

/** Asks the main side for the person's mailboxes, which alone holds the keys to them. */
export interface ShellMail {
  /** Never rejects. */
  ask<Op extends MailOp>(op: Op, members: MailAskMembers[Op]): Promise<ShellMailAnswer<Op>>;
  /** What the person and the computer do now. */
  onActivity(listener: (state: MailActivityState) => void): () => void;
  /** A mailbox stands otherwise than before. */
  onChanged(listener: () => void): () => void;
}

export function shellMail(port: ParentPort, clock: Clock): ShellMail {
  const put = channelAsks(CHANNEL, port, clock);
  const activity = listenerList<[MailActivityState]>();
  const changed = listenerList();

  port.onMessage(message => {
    if (!isRecord(message)) return;
    const { type, state } = message;
    if (type === LOCAL_MAIL_MESSAGE.changed) changed.tell();
    else if (type === LOCAL_MAIL_MESSAGE.activity && isActivity(state)) activity.tell(state);
  });

  return Object.freeze<ShellMail>({
    ask: (op, members) => put(id => ({ id, op, ...members }), readLocalMailAnswer),
    onActivity: activity.add,
    onChanged: changed.add,
  });
}

const CHANNEL = Object.freeze({
  askType: LOCAL_MAIL_MESSAGE.ask,
  answerType: LOCAL_MAIL_MESSAGE.answer,
  asksInFlightMax: LOCAL_MAIL_LIMITS.asksInFlightMax,
  timeoutsMs: LOCAL_MAIL_ASK_TIMEOUT_MS,
  busy: 'LOCAL_MAIL_BUSY',
  timeout: 'LOCAL_MAIL_TIMEOUT',
  answerInvalid: 'LOCAL_MAIL_ANSWER_INVALID',
} as const);

const isActivity = oneOf(LOCAL_MAIL_ACTIVITY_STATES);
