import {
  MAIL_PROVIDER_IDS,
  type MailActivityState,
  type MailProvider,
} from '../../../src/main/local/mail/mail-channel-protocol.ts';
import { recordOf } from '../../../src/shared/record-of.ts';
import type { Clock } from '../../../src/shared/timers.ts';
import { type Followers, followers } from '../web/followers.ts';
import { type HeldMailbox, heldMailbox } from './held-mailbox.ts';
import type { ShellMail } from './shell-mail.ts';

/** The person's mailboxes, with every open page kept in step. */
export interface Mailboxes extends Pick<Followers<never>, 'follow'> {
  of(provider: MailProvider): Pick<HeldMailbox, 'connect' | 'cancelConnect' | 'disconnect'>;
  /** Cuts every page off; what access there was has ended. */
  lock(): void;
}

/** In these nothing is asked of a provider. */
const AT_REST: readonly MailActivityState[] = ['locked', 'asleep', 'offline'];

export function followedMailboxes(shell: ShellMail, clock: Clock): Mailboxes {
  let isKnown = false;
  let isAtRest = true;
  const pages = followers<string>(page => {
    if (isKnown) page.send(shown());
    return mailboxes => page.send(mailboxes);
  });
  const changed = () => isKnown && pages.tell(shown());
  const mailboxes = recordOf(MAIL_PROVIDER_IDS, provider =>
    heldMailbox(provider, { shell, clock, changed }),
  );
  const shown = () => JSON.stringify(Object.values(mailboxes).map(({ current }) => current()));

  async function read() {
    const answer = await shell.ask('list', {});
    if (!answer.ok) return;
    isKnown = true;
    for (const provider of MAIL_PROVIDER_IDS) {
      const mailbox = mailboxes[provider];
      mailbox.become(answer.accounts.find(account => account.provider === provider) ?? null);
      if (!isAtRest && !mailbox.current().isOpen) void mailbox.open();
    }
  }

  function rest() {
    isAtRest = true;
    for (const mailbox of Object.values(mailboxes)) mailbox.rest();
  }

  shell.onChanged(read);
  shell.onActivity(state => {
    if (AT_REST.includes(state)) rest();
    else isAtRest = false;
    if (!isAtRest || !isKnown) void read();
  });
  return Object.freeze({
    follow: pages.follow,
    of: (provider: MailProvider) => mailboxes[provider],
    lock() {
      pages.drop();
      // A short lock may be over before the main side tells of it.
      rest();
    },
  });
}
