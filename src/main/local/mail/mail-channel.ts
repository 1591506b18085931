import { type Refusal, refused } from '../../../shared/coded-error.ts';
import { safely } from '../../../shared/guarded.ts';
import type { AccountHttpTransport } from '../account/service/account-http.ts';
import { nodeAccountHttpTransport } from '../account/service/node-account-http-transport.ts';
import { ALWAYS_ONLINE, type Scheduler, SYSTEM_SCHEDULER } from '../account/session/scheduler.ts';
import { browserSteps } from '../connections/browser/browser-steps.ts';
import { backendLink } from '../connections/channel/backend-link.ts';
import { heldConnections } from '../connections/held-connections.ts';
import { changeOrder } from '../connections/stored/change-order.ts';
import type { LoggedEvent } from '../log/event-line.ts';
import type { NetworkState, PowerEvents } from '../parts/part.ts';
import type { ProcessLauncher } from '../programs/process-launcher.ts';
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
import type { MailConnectionStore } from './mail-connection-store.ts';
import { safeMailLog } from './mail-log.ts';
import type { MailSettings } from './mail-provider-settings.ts';
import { factsOf, isWorkAccount, type MailRecord } from './mail-record.ts';
import { createMailTokenKeeper } from './mail-token-renewal.ts';
import { runMicrosoftConnect } from './microsoft-connect.ts';

/** Answers the backend program about the person's mailboxes, for one run of the application. */
export interface ShellMailChannel {
  /** A launcher through which the channel meets every backend that is launched. */
  wrap(launcher: ProcessLauncher): ProcessLauncher;
  start(): void;
  /** For good. */
  stop(): Promise<void>;
  notifyWorkspaceChanged(): void;
  notifyWindowChanged(): void;
}

export interface ShellMailChannelOptions {
  readonly store: MailConnectionStore;
  readonly settings: MailSettings;
  readonly openExternal: (address: string) => Promise<void>;
  readonly workspaceUnlocked: () => boolean;
  readonly power?: PowerEvents | undefined;
  readonly network?: NetworkState | undefined;
  readonly idleSeconds?: (() => number) | undefined;
  readonly log?: ((event: LoggedEvent) => void) | undefined;
  readonly afterSignIn?: Pick<MailAfterSignIn, 'take'> | undefined;
  /** Shorter limits than the protocol's own. */
  readonly limits?: Partial<Readonly<Record<MailOp, number>>> | undefined;
  readonly transport?: AccountHttpTransport | undefined;
  readonly scheduler?: Scheduler | undefined;
}

/** What a connect leaves of its ask's time to write the connection, and others to answer. */
const CONNECT_END_MARGIN_MS = 2_000;
const ANSWER_MARGIN_MS = 250;

/** How soon asking again makes sense. */
const OUT_OF_REACH_SECONDS = 30;
const LATE_SECONDS = 5;

const CODES = Object.freeze({
  notReady: 'LOCAL_MAIL_NOT_READY',
  cancelled: 'LOCAL_MAIL_CONNECT_CANCELLED',
  unavailable: 'LOCAL_MAIL_PROVIDER_UNAVAILABLE',
  failed: 'LOCAL_MAIL_FAILED',
  'account-exists': 'LOCAL_MAIL_ACCOUNT_EXISTS',
  'other-account': 'LOCAL_MAIL_OTHER_ACCOUNT',
  'not-connected': 'LOCAL_MAIL_NOT_CONNECTED',
} as const);

export function createShellMailChannel({
  store,
  settings,
  openExternal,
  workspaceUnlocked,
  power,
  network = ALWAYS_ONLINE,
  idleSeconds,
  log: sink,
  afterSignIn,
  limits,
  transport = nodeAccountHttpTransport({ allowedOrigins: settings.allowedOrigins }),
  scheduler = SYSTEM_SCHEDULER,
}: ShellMailChannelOptions): ShellMailChannel {
  const { timing } = settings;
  const log = safeMailLog(sink);
  const isUnlocked = () => safely(workspaceUnlocked, false);
  let subscriptions: readonly (() => void)[] | null = null;
  let stopping: Promise<void> | null = null;

  const order = changeOrder();
  const steps = browserSteps(log);
  const tokens = createMailTokenKeeper({
    order,
    store,
    settings,
    transport,
    network,
    scheduler,
    onNeedsReconnect(provider, accountId) {
      link.tell(localMailChangedMessage({ provider, accountId, state: 'needs-reconnect' }));
    },
    log,
  });
  const mailboxes = heldConnections<MailRecord, MailRefusalCode>({
    store,
    order,
    steps,
    tokens,
    workspaceOpen: () => stopping === null && isUnlocked(),
    google: settings.google,
    transport,
    timing,
    clock: scheduler,
    codes: CODES,
    log,
  });
  const activity = mailActivityMonitor({
    workspaceUnlocked: isUnlocked,
    power,
    network,
    idleSeconds,
    send: notice => link.tell(localMailActivityMessage(notice)),
    pollMs: timing.activityPollMs,
    clock: scheduler,
    log,
  });
  const link = backendLink({
    word: 'mail',
    protocol: MAIL_PROTOCOL,
    limits,
    carryOut,
    atLimit,
    backendReady: activity.resend,
    clock: scheduler,
    log,
  });

  async function carryOut(ask: MailAsk, limitAtMs: number): Promise<MailReply> {
    const deadlineAtMs = limitAtMs - ANSWER_MARGIN_MS;
    switch (ask.op) {
      case 'list':
        return list();
      case 'connect':
        return connect(ask, limitAtMs);
      case 'cancel-connect':
        steps.cancel(({ connectId }) => connectId === ask.connectId);
        return { ok: true };
      case 'access-token':
        return isUnlocked() ? tokens.accessToken(ask, deadlineAtMs) : refused(CODES.notReady);
      case 'disconnect':
        return isUnlocked() ? mailboxes.disconnect(ask, deadlineAtMs) : refused(CODES.notReady);
    }
  }

  function atLimit(ask: MailAsk): Refusal<MailRefusalCode> {
    switch (ask.op) {
      case 'connect':
        steps.cancel(({ connectId }) => connectId === ask.connectId);
        return refused('LOCAL_MAIL_CONNECT_TIMEOUT');
      case 'access-token':
      case 'disconnect':
        return refused(CODES.unavailable, LATE_SECONDS);
      default:
        return refused(CODES.failed);
    }
  }

  async function list(): Promise<MailReply<'list'>> {
    const answer = await mailboxes.list();
    return answer.ok ? { ok: true, accounts: answer.held.map(factsOf) } : answer;
  }

  async function connect(
    { provider, connectId, purposes }: MailAsk<'connect'>,
    limitAtMs: number,
  ): Promise<MailReply<'connect'>> {
    const refuse = (code: MailRefusalCode, reason: string, retryAfterSeconds?: number) => {
      log({ event: 'connect-failed', provider, code: reason });
      return refused(code, retryAfterSeconds);
    };
    if (!isUnlocked()) return refuse(CODES.notReady, 'workspace-locked');
    const missing = notOffered(provider, purposes);
    if (missing !== null) return refuse(CODES.notReady, missing);
    const away = tokens.isAsleep() ? 'asleep' : network.isOnline() ? null : 'offline';
    if (away !== null) return refuse(CODES.unavailable, away, OUT_OF_REACH_SECONDS);

    let workAccount: WorkAccount | null = null;
    if (purposes.includes('colleagues')) {
      const held = await heldWorkAccount(provider);
      if (held === 'keystore') return refuse(CODES.notReady, 'keystore-unavailable');
      if (held === null) return refuse('LOCAL_MAIL_REQUEST_INVALID', 'not-a-work-account');
      if (!isUnlocked()) return refuse(CODES.notReady, 'workspace-locked');
      workAccount = held;
    }

    const step = steps.begin(connectId, provider);
    try {
      const options = {
        asked: scopesFor(provider, purposes),
        workAccount,
        // Taken only now, as it is given once: no connect that is refused before uses it up.
        loginHint: workAccount ? null : safely(() => afterSignIn?.take(provider) ?? null, null),
        deadlineAtMs: limitAtMs - CONNECT_END_MARGIN_MS,
        signal: step.signal,
        transport,
        openExternal,
        timing,
        clock: scheduler,
        log,
      };
      const brought =
        provider === 'microsoft'
          ? await runMicrosoftConnect(settings.microsoft, options)
          : await runGoogleConnect(settings.google, options);
      if (!brought.ok) return refuse(brought.code, brought.reason, brought.retryAfterSeconds);
      const { record } = brought.value;
      const kept = await mailboxes.keep(brought.value, step.signal, held => {
        if (held === null || held.accountId === record.accountId) return record;
        return held.state === 'connected' ? 'account-exists' : 'other-account';
      });
      return kept.ok ? { ok: true, account: factsOf(kept.record) } : kept;
    } finally {
      step.end();
    }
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
  async function heldWorkAccount(provider: MailProvider): Promise<WorkAccount | null | 'keystore'> {
    const held = await order.run(provider, () => store.read(provider)).catch(() => null);
    if (held === null) return 'keystore';
    if (held.kind !== 'ok' || !isWorkAccount(held.record)) return null;
    const { directoryId, hostedDomain } = held.record;
    return { directoryId, hostedDomain };
  }

  return Object.freeze<ShellMailChannel>({
    wrap: link.wrap,
    start() {
      if (subscriptions || stopping) return;
      subscriptions = power ? [power.onSuspend(tokens.suspend), power.onResume(tokens.resume)] : [];
      activity.start();
      log({ event: 'started' });
    },
    stop() {
      stopping ??= stop();
      return stopping;
    },
    notifyWorkspaceChanged() {
      if (!isUnlocked()) {
        steps.cancel();
        tokens.dropAccessTokens();
      }
      activity.refresh();
    },
    notifyWindowChanged: activity.refresh,
  });

  async function stop(): Promise<void> {
    link.stop();
    steps.cancel();
    for (const end of subscriptions ?? []) safely(end, undefined);
    activity.stop();
    await tokens.stop();
    await order.settled();
    store.close();
    log({ event: 'stopped' });
  }
}
