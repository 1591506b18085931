import {
  LOCAL_MAIL_ASK_TIMEOUT_MS,
  MAIL_PROVIDER_IDS,
  type MailActivityState,
  type MailProvider,
} from '../../../src/main/local/mail/mail-channel-protocol.ts';
import { recordOf } from '../../../src/shared/record-of.ts';
import { type Clock, every } from '../../../src/shared/timers.ts';
import type { ShellMail } from '../main-side/shell-mail.ts';
import { type Followers, followers } from '../web/followers.ts';
import { type HeldMailbox, heldMailbox } from './held-mailbox.ts';

/** The person's mailboxes, with every open page kept in step. */
export interface Mailboxes extends Pick<Followers<never>, 'follow'> {
  of(provider: MailProvider): Pick<HeldMailbox, 'connect' | 'cancelConnect' | 'disconnect'>;
  /** Cuts every page off; what access there was has ended. */
  lock(): void;
}

/** In these nothing is asked of a provider. */
const AT_REST: readonly MailActivityState[] = ['locked', 'asleep', 'offline'];
const LOOK_AGAIN_MS = 10_000;

export function followedMailboxes(shell: ShellMail, clock: Clock): Mailboxes {
  let isKnown = false;
  let isAtRest = true;
  let changes = 0;
  const pages = followers<string>(page => {
    if (isKnown) page.send(shown());
    return mailboxes => page.send(mailboxes);
  });
  const changed = () => {
    changes += 1;
    if (isKnown) pages.tell(shown());
  };
  const mailboxes = recordOf(MAIL_PROVIDER_IDS, provider =>
    heldMailbox(provider, { shell, clock, changed }),
  );
  const all = Object.values(mailboxes);
  const shown = () => JSON.stringify(all.map(({ current }) => current()));

  async function read(): Promise<void> {
    const before = changes;
    const answer = await shell.ask('list', {});
    if (!answer.ok) return;
    // The list may be older than a connect that ended meanwhile.
    if (changes !== before) return read();
    isKnown = true;
    for (const provider of MAIL_PROVIDER_IDS) {
      const mailbox = mailboxes[provider];
      mailbox.become(answer.accounts.find(account => account.provider === provider) ?? null);
      if (!isAtRest) void mailbox.open();
    }
  }

  // This program may have been restarted while the person signs in, and nothing tells it the end.
  const stopLooking = every(clock, LOOK_AGAIN_MS, () => {
    if (!isAtRest) void read();
  });
  clock.after(LOCAL_MAIL_ASK_TIMEOUT_MS.connect, stopLooking);

  shell.onChanged(read);
  shell.onActivity(state => {
    isAtRest = AT_REST.includes(state);
    if (isAtRest) for (const { rest } of all) rest();
    if (!isAtRest || !isKnown) void read();
  });
  return Object.freeze({
    follow: pages.follow,
    of: (provider: MailProvider) => mailboxes[provider],
    lock() {
      pages.drop();
      // A short lock may be over before the main side tells of it.
      isAtRest = true;
      for (const { lock } of all) lock();
    },
  });
}
