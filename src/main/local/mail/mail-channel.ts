import { type Outcome, refusedBecause } from '../../../shared/coded-error.ts';
import { safely } from '../../../shared/guarded.ts';
import { backendLink } from '../connections/channel/backend-link.ts';
import {
  type ConnectionChannel,
  type ConnectionChannelOptions,
  connectionGround,
} from '../connections/connection-ground.ts';
import { runGoogleConnect } from './google-connect.ts';
import { mailActivityMonitor } from './mail-activity.ts';
import type { MailAfterSignIn } from './mail-after-sign-in.ts';
import {
  localMailActivityMessage,
  localMailChangedMessage,
  MAIL_PROTOCOL,
  type MailAsk,
  type MailReply,
} from './mail-channel-messages.ts';
import {
  type MailOp,
  type MailProvider,
  type MailRefusalCode,
  scopesFor,
} from './mail-channel-protocol.ts';
import type { WorkAccount } from './mail-connect.ts';
import { safeMailLog } from './mail-log.ts';
import type { MailSettings } from './mail-provider-settings.ts';
import { factsOf, isWorkAccount, type MailRecord } from './mail-record.ts';
import { createMailTokenKeeper } from './mail-token-renewal.ts';
import { runMicrosoftConnect } from './microsoft-connect.ts';

export interface ShellMailChannelOptions
  extends ConnectionChannelOptions<MailRecord, MailSettings, MailOp> {
  readonly idleSeconds?: (() => number) | undefined;
  readonly afterSignIn?: Pick<MailAfterSignIn, 'take'> | undefined;
}

const CODES = Object.freeze({
  notReady: 'LOCAL_MAIL_NOT_READY',
  cancelled: 'LOCAL_MAIL_CONNECT_CANCELLED',
  timeout: 'LOCAL_MAIL_CONNECT_TIMEOUT',
  unavailable: 'LOCAL_MAIL_PROVIDER_UNAVAILABLE',
  failed: 'LOCAL_MAIL_FAILED',
  'account-exists': 'LOCAL_MAIL_ACCOUNT_EXISTS',
  'other-account': 'LOCAL_MAIL_OTHER_ACCOUNT',
  'not-connected': 'LOCAL_MAIL_NOT_CONNECTED',
} as const);

const KEY_STORE_AWAY = refusedBecause(CODES.notReady, 'keystore-unavailable');
const NOT_AT_WORK = refusedBecause('LOCAL_MAIL_REQUEST_INVALID', 'not-a-work-account');

/** Answers about the person's mailboxes, and tells what the person and the computer do. */
export function createShellMailChannel({
  idleSeconds,
  afterSignIn,
  log: sink,
  limits,
  ...options
}: ShellMailChannelOptions): ConnectionChannel {
  const { settings, power } = options;
  const log = safeMailLog(sink);
  const ground = connectionGround(
    {
      codes: CODES,
      createTokenKeeper: createMailTokenKeeper,
      onNeedsReconnect(provider, accountId) {
        link.tell(localMailChangedMessage({ provider, accountId, state: 'needs-reconnect' }));
      },
      log,
    },
    options,
  );
  const { network, clock } = ground;
  const { refuse, atStart } = ground.refusals;
  const activity = mailActivityMonitor({
    workspaceUnlocked: ground.isUnlocked,
    power,
    network,
    idleSeconds,
    send: notice => link.tell(localMailActivityMessage(notice)),
    pollMs: settings.timing.activityPollMs,
    clock,
    log,
  });
  const link = backendLink({
    word: 'mail',
    protocol: MAIL_PROTOCOL,
    limits,
    carryOut,
    atLimit: ground.atLimit,
    backendReady: activity.resend,
    clock,
    log,
  });

  async function carryOut(ask: MailAsk, limitAtMs: number): Promise<MailReply> {
    switch (ask.op) {
      case 'list':
        return list();
      case 'connect':
        return connect(ask, limitAtMs);
      case 'cancel-connect':
        ground.cancelStep(ask.connectId);
        return { ok: true };
      case 'access-token':
        return ground.accessToken(ask, limitAtMs);
      case 'disconnect':
        return ground.disconnect(ask, limitAtMs);
    }
  }

  async function list(): Promise<MailReply<'list'>> {
    const answer = await ground.held.list();
    return answer.ok ? { ok: true, accounts: answer.held.map(factsOf) } : answer;
  }

  async function connect(
    ask: MailAsk<'connect'>,
    limitAtMs: number,
  ): Promise<MailReply<'connect'>> {
    const { provider, purposes } = ask;
    const refusal = atStart(provider, notOffered(provider, purposes));
    if (refusal) return refusal;
    const colleagues = purposes.includes('colleagues') ? await colleaguesAccount(provider) : null;
    if (colleagues && !colleagues.ok) return colleagues;
    const workAccount = colleagues?.workAccount ?? null;

    return ground.inBrowser(ask, limitAtMs, async options => {
      const connectOptions = {
        ...options,
        asked: scopesFor(provider, purposes),
        workAccount,
        // Taken only now, as it is given once: no connect that is refused before uses it up.
        loginHint: workAccount ? null : safely(() => afterSignIn?.take(provider) ?? null, null),
        log,
      };
      const brought =
        provider === 'microsoft'
          ? await runMicrosoftConnect(settings.microsoft, connectOptions)
          : await runGoogleConnect(settings.google, connectOptions);
      if (!brought.ok) return refuse(provider, brought);
      const { record } = brought.value;
      const kept = await ground.held.keep(brought.value, options.signal, held => {
        if (held === null || held.accountId === record.accountId) return record;
        return held.state === 'connected' ? 'account-exists' : 'other-account';
      });
      return kept.ok ? { ok: true, account: factsOf(kept.record) } : kept;
    });
  }

  function notOffered(
    provider: MailProvider,
    purposes: MailAsk<'connect'>['purposes'],
  ): string | null {
    if (!settings[provider].offered) {
      return provider === 'microsoft' ? 'client-not-registered' : 'provider-not-offered';
    }
    const isContacts = purposes.includes('contacts') || purposes.includes('colleagues');
    return isContacts && !settings.contactsOffered ? 'purpose-not-offered' : null;
  }

  /** The account in whose organisation colleagues are looked for. */
  async function colleaguesAccount(
    provider: MailProvider,
  ): Promise<Outcome<{ readonly workAccount: WorkAccount }, MailRefusalCode>> {
    const held = await ground.read(provider);
    if (held === null) return refuse(provider, KEY_STORE_AWAY);
    if (held.kind !== 'ok' || !isWorkAccount(held.record)) return refuse(provider, NOT_AT_WORK);
    const { directoryId, hostedDomain } = held.record;
    // Reading took its time, in which the workspace may have been locked.
    return atStart(provider, null) ?? { ok: true, workAccount: { directoryId, hostedDomain } };
  }

  return Object.freeze<ConnectionChannel>({
    wrap: link.wrap,
    start() {
      ground.start(() => {
        activity.start();
        return [activity.stop];
      });
    },
    stop() {
      link.stop();
      return ground.stop();
    },
    notifyWorkspaceChanged() {
      ground.followLock();
      activity.refresh();
    },
    notifyWindowChanged: activity.refresh,
  });
}
