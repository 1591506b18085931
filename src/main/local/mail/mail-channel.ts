/*
 * Builds the mailbox channel on the shared connection channel: it adds its own answers for listing
 * and connecting to the common ones, and ties the activity monitor to the channel's events. A
 * connect passes its gates in a fixed order: what the settings offer, a held work account if
 * colleagues are asked for, the provider's browser round, and last whether the account brought may
 * take the place of the one held. A gate that fails answers with a coded refusal, and the later
 * ones are not reached.
 */
import { type Outcome, refusedBecause } from '../../../shared/coded-error.ts';
import type { ConnectionProvider } from '../../../shared/contracts/connection-providers.ts';
import { safely } from '../../../shared/guarded.ts';
import {
  type ConnectionChannel,
  type ConnectionChannelOptions,
  type ConnectionGround,
  connectionChannel,
} from '../connections/connection-channel.ts';
import type { ConnectionCode } from '../connections/connection-codes.ts';
import { runGoogleConnect } from './google-connect.ts';
import { mailActivityMonitor } from './mail-activity.ts';
import type { MailAfterSignIn } from './mail-after-sign-in.ts';
import {
  LOCAL_MAIL_MESSAGE,
  MAIL_PROTOCOL,
  type MailAsk,
  type MailAsks,
  type MailReply,
} from './mail-channel-messages.ts';
import { scopesFor } from './mail-channel-protocol.ts';
import type { WorkAccount } from './mail-connect.ts';
import type { MailSettings } from './mail-provider-settings.ts';
import { factsOf, isWorkAccount, MAILBOXES, type MailRecord } from './mail-record.ts';
import { runMicrosoftConnect } from './microsoft-connect.ts';

export interface ShellMailChannelOptions
  extends ConnectionChannelOptions<MailRecord, MailSettings, MailAsks> {
  /**
   * Left out, the monitor counts zero idle seconds, so input alone never makes the person idle.
   */
  readonly idleSeconds?: (() => number) | undefined;
  readonly afterSignIn?: Pick<MailAfterSignIn, 'take'> | undefined;
}

/** Answers about the person's mailboxes, and tells what the person and the computer do. */
export function createShellMailChannel({
  idleSeconds,
  afterSignIn,
  ...options
}: ShellMailChannelOptions): ConnectionChannel {
  const { settings, power } = options;
  return connectionChannel(MAILBOXES, MAIL_PROTOCOL, options, ground => {
    const { isUnlocked, network, clock, log } = ground;
    const activity = mailActivityMonitor({
      workspaceUnlocked: isUnlocked,
      power,
      network,
      idleSeconds,
      // The monitor needs the result: only a notice that left starts its wait of one second before
      // the next. One that did not leave is not queued again; `backendReady` later tells the last
      // known state instead.
      send: notice => ground.tell({ type: LOCAL_MAIL_MESSAGE.activity, ...notice }),
      pollMs: settings.timing.activityPollMs,
      clock,
      log,
    });
    return {
      answers: {
        ...ground.answers,
        list: () => ground.list(factsOf),
        connect: mailboxConnect(ground, settings, provider => afterSignIn?.take(provider) ?? null),
      },
      // `state` stands after the spread, so it wins over any state that the mailbox itself brings.
      lost: mailbox => ({ type: LOCAL_MAIL_MESSAGE.changed, ...mailbox, state: 'needs-reconnect' }),
      backendReady: activity.resend,
      start() {
        activity.start();
        return [activity.stop];
      },
      workspaceChanged: activity.refresh,
      windowChanged: activity.refresh,
    };
  });
}

const KEY_STORE_AWAY = refusedBecause('LOCAL_MAIL_NOT_READY', 'keystore-unavailable');
const NOT_AT_WORK = refusedBecause('LOCAL_MAIL_REQUEST_INVALID', 'not-a-work-account');

function mailboxConnect(
  {
    atStart,
    refuse,
    read,
    inBrowser,
    keep,
  }: ConnectionGround<MailRecord, MailAsks['access-token']>,
  settings: MailSettings,
  takeLoginHint: (provider: ConnectionProvider) => string | null,
) {
  // Gives the reason why this ask can't be served, or null. The provider is looked at before the
  // purposes, so a provider that is not offered is named first.
  function notOffered({ provider, purposes }: MailAsk<'connect'>): string | null {
    if (!settings[provider].offered) {
      return provider === 'microsoft' ? 'client-not-registered' : 'provider-not-offered';
    }
    // Contacts and colleagues hang on one setting; an ask for mail and calendar passes even where
    // contactsOffered is false.
    const isContacts = purposes.includes('contacts') || purposes.includes('colleagues');
    return isContacts && !settings.contactsOffered ? 'purpose-not-offered' : null;
  }

  /** The account in whose organisation colleagues are looked for. */
  async function colleaguesAccount(
    provider: ConnectionProvider,
  ): Promise<Outcome<{ readonly workAccount: WorkAccount }, ConnectionCode>> {
    const held = await read(provider);
    if (held === null) return refuse(provider, KEY_STORE_AWAY);
    // A null reading was answered above as a key store that is away. Here a reading that is not ok
    // and a mailbox outside any organisation get the same answer, as neither gives a place to look
    // for colleagues.
    if (held.kind !== 'ok' || !isWorkAccount(held.record)) return refuse(provider, NOT_AT_WORK);
    const { directoryId, hostedDomain } = held.record;
    // Reading took its time, in which the workspace may have been locked.
    return atStart(provider, null) ?? { ok: true, workAccount: { directoryId, hostedDomain } };
  }

  return async (ask: MailAsk<'connect'>, limitAtMs: number): Promise<MailReply<'connect'>> => {
    const { provider, purposes } = ask;
    const refusal = atStart(provider, notOffered(ask));
    if (refusal) return refusal;
    const colleagues = purposes.includes('colleagues') ? await colleaguesAccount(provider) : null;
    if (colleagues && !colleagues.ok) return colleagues;
    const workAccount = colleagues?.workAccount ?? null;

    return inBrowser(ask, limitAtMs, async options => {
      // With a work account the login hint is not even taken, so an offer from the sign-in
      // outlives a connect that asks for colleagues.
      const connectOptions = {
        ...options,
        asked: scopesFor(provider, purposes),
        workAccount,
        // Taken only now, as it is given once: no connect that is refused before uses it up.
        loginHint: workAccount ? null : safely(() => takeLoginHint(provider), null),
      };
      const brought =
        provider === 'microsoft'
          ? await runMicrosoftConnect(settings.microsoft, connectOptions)
          : await runGoogleConnect(settings.google, connectOptions);
      if (!brought.ok) return refuse(provider, brought);
      const { record } = brought.value;
      // Decides by the mailbox that `keep` finds held, not by the one read before the browser
      // round. With nothing held, or the same accountId, the new record goes in, which is how a
      // mailbox is reconnected. With account A held and B brought, the answer is 'account-exists'
      // while A is connected, and 'other-account' while A is in another state.
      const kept = await keep(brought.value, options.signal, held => {
        if (held === null || held.accountId === record.accountId) return record;
        return held.state === 'connected' ? 'account-exists' : 'other-account';
      });
      return kept.ok ? { ok: true, account: factsOf(kept.record) } : kept;
    });
  };
}
