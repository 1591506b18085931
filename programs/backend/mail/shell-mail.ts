/*
 * Turns messages on a port into calls that can be awaited. Each ask is posted under a fresh id
 * while its resolver waits in a map; the port listener finds the resolver by the id in the answer,
 * and a time limit ends the wait otherwise. The same listener passes activity and change notices,
 * which belong to no ask, to their subscribers. A full map, a timeout and an unreadable answer
 * each come back as a refusal with its own code.
 */
import {
  type MailAsk,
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
import { type Refusal, refused } from '../../../src/shared/coded-error.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { isRecord, oneOf } from '../../../src/shared/strict-read.ts';
import { type Clock, within } from '../../../src/shared/timers.ts';
import type { ParentPort } from '../../shared/parent-port.ts';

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
  const waiting = new Map<unknown, (answer: unknown) => void>();
  const activity = listenerList<[MailActivityState]>();
  const changed = listenerList();
  let lastId = 0;

  port.onMessage(message => {
    if (!isRecord(message)) return;
    const { type, id, state } = message;
    // An answer that comes after its ask timed out finds no entry and is dropped.
    if (type === LOCAL_MAIL_MESSAGE.answer) waiting.get(id)?.(message);
    else if (type === LOCAL_MAIL_MESSAGE.changed) changed.tell();
    else if (type === LOCAL_MAIL_MESSAGE.activity && isActivity(state)) activity.tell(state);
  });

  return Object.freeze({
    async ask<Op extends MailOp>(op: Op, members: MailAskMembers[Op]) {
      // Checked before an id is taken, so a refused ask posts nothing. No await lies between this
      // check and the new entry, so calls made together cannot pass the limit.
      if (waiting.size >= LOCAL_MAIL_LIMITS.asksInFlightMax) return refused('LOCAL_MAIL_BUSY');
      lastId += 1;
      const ask: MailAsk<Op> = { id: lastId, op, ...members };
      const answered = new Promise<unknown>(resolve => waiting.set(ask.id, resolve));
      port.post({ type: LOCAL_MAIL_MESSAGE.ask, ...ask });
      const raced = await within(answered, LOCAL_MAIL_ASK_TIMEOUT_MS[op], { clock });
      // Needed after a timeout too: entries left behind would count as in flight until every ask
      // was refused as busy.
      waiting.delete(ask.id);
      if (raced.end !== 'done') return refused('LOCAL_MAIL_TIMEOUT');
      const answer = readLocalMailAnswer(ask, raced.value, clock.now());
      return answer ?? refused('LOCAL_MAIL_ANSWER_INVALID');
    },
    onActivity: activity.add,
    onChanged: changed.add,
  });
}

const isActivity = oneOf(LOCAL_MAIL_ACTIVITY_STATES);
