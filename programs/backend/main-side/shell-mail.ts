import {
  LOCAL_MAIL_ACTIVITY_STATES,
  LOCAL_MAIL_MESSAGE,
  MAIL_PROTOCOL,
  type MailActivityState,
} from '../../../src/main/local/mail/mail-channel-messages.ts';
import { listenerList } from '../../../src/shared/listeners.ts';
import { isRecord, oneOf } from '../../../src/shared/strict-read.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import type { ParentPort } from '../../shared/parent-port.ts';
import { askShell } from './ask-shell.ts';

export type ShellMail = ReturnType<typeof shellMail>;

/** Asks the main side for the person's mailboxes, which alone holds the keys to them. */
export function shellMail(port: ParentPort, clock: Clock) {
  const activity = listenerList<[MailActivityState]>();
  const changed = listenerList();
  port.onMessage(message => {
    if (!isRecord(message)) return;
    const { type, state } = message;
    if (type === LOCAL_MAIL_MESSAGE.changed) changed.tell();
    else if (type === LOCAL_MAIL_MESSAGE.activity && isActivity(state)) activity.tell(state);
  });
  return Object.freeze({
    ask: askShell(MAIL_PROTOCOL, port, clock),
    /** What the person and the computer do now. */
    onActivity: activity.add,
    /** A mailbox stands otherwise than before. */
    onChanged: changed.add,
  });
}

const isActivity = oneOf(LOCAL_MAIL_ACTIVITY_STATES);
