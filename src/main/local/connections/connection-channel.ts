import {
  type Outcome,
  type ReasonedRefusal,
  type Refusal,
  refused,
  refusedBecause,
} from '../../../shared/coded-error.ts';
import type { ConnectionProvider } from '../../../shared/contracts/connection-providers.ts';
import { safely } from '../../../shared/guarded.ts';
import type { AccountHttpTransport } from '../account/service/account-http.ts';
import { ALWAYS_ONLINE, type Scheduler, SYSTEM_SCHEDULER } from '../account/session/scheduler.ts';
import type { LoggedEvent } from '../log/event-line.ts';
import type { NetworkState, PowerEvents } from '../parts/part.ts';
import { type BrowserStep, browserSteps } from './browser/browser-steps.ts';
import type { StepOptions } from './browser/connect-in-browser.ts';
import { type Answers, type AskLimits, backendLink } from './channel/backend-link.ts';
import type { ChannelProtocol, RepliesTo } from './channel/channel-protocol.ts';
import type { CommonAsks, TokenAsk } from './channel/common-messages.ts';
import { CODES_OF, type ConnectionCode, type ConnectionWord } from './connection-codes.ts';
import type { ConnectionKind } from './connection-kind.ts';
import { type ConnectionLog, connectionLog } from './connection-log.ts';
import { type HeldConnections, heldConnections } from './held-connections.ts';
import { changeOrder } from './stored/change-order.ts';
import type { OpenedConnection } from './stored/connection-envelope.ts';
import type { ConnectionStore } from './stored/connection-store.ts';
import type { StoredAccount } from './stored/stored-account.ts';
import type { RenewalSettings } from './tokens/renewal-request.ts';
import { createTokenKeeper, type ServedToken } from './tokens/token-keeper.ts';

export type ConnectionChannel = ReturnType<typeof connectionChannel>;

export interface ConnectionChannelOptions<Connection extends StoredAccount, Settings, Asks> {
  readonly store: ConnectionStore<Connection>;
  readonly settings: Settings;
  readonly openExternal: (address: string) => Promise<void>;
  readonly workspaceUnlocked: () => boolean;
  readonly power?: PowerEvents | undefined;
  readonly network?: NetworkState | undefined;
  readonly log?: ((event: LoggedEvent) => void) | undefined;
  /** Shorter limits than the protocol's own. */
  readonly limits?: AskLimits<Asks> | undefined;
  readonly transport: AccountHttpTransport;
  readonly scheduler?: Scheduler | undefined;
}

/** What each kind's own side of its channel stands on. */
export interface ConnectionGround<Connection extends StoredAccount, Ask extends TokenAsk>
  extends StepRefusals,
    Pick<HeldConnections<Connection>, 'list' | 'keep'> {
  readonly isUnlocked: () => boolean;
  readonly network: NetworkState;
  readonly clock: Scheduler;
  readonly log: ConnectionLog;
  /** Tells a backend that is ready; false when there is none, and the notice is not kept. */
  tell(notice: object): boolean;
  /** Runs what the person does in their browser; it can be cancelled until all of it has ended. */
  inBrowser<Reply>(
    step: Pick<BrowserStep, 'connectId' | 'provider'>,
    limitAtMs: number,
    run: (options: StepOptions) => Promise<Reply>,
  ): Promise<Reply>;
  /** After the changes under way; null where the key store is out of reach. */
  read(provider: ConnectionProvider): Promise<OpenedConnection<Connection> | null>;
  /** What both kinds answer alike. */
  readonly answers: {
    'cancel-connect'(ask: CommonAsks['cancel-connect']): Promise<{ readonly ok: true }>;
    'access-token'(ask: Ask, limitAtMs: number): Promise<Outcome<ServedToken, ConnectionCode>>;
    disconnect(
      ask: CommonAsks['disconnect'],
      limitAtMs: number,
    ): Promise<Outcome<object, ConnectionCode>>;
  };
}

/** What a kind does on its channel beside all that connections have in common. */
interface OwnSide<Asks extends object, Replies extends RepliesTo<Asks>> {
  readonly answers: Answers<Asks, Replies>;
  /** What the backend program is told of a connection whose grant ended. */
  lost(connection: { readonly provider: ConnectionProvider; readonly accountId: string }): object;
  backendReady(): void;
  /** Answers what ends it. */
  start(): readonly (() => void)[];
  workspaceChanged(): void;
  windowChanged?(): void;
}

/** What an ask is given less than its limit, so that its own answer comes in time. */
export const ANSWER_MARGIN_MS = 250;
/** What a step leaves of its ask's time to write the connection. */
const STEP_END_MARGIN_MS = 2_000;
/** How soon asking again makes sense. */
const LATE_SECONDS = 5;

interface Settings extends RenewalSettings {
  readonly allowedOrigins: readonly string[];
}

/** Answers the backend program about connections of one kind, for one run of the application. */
export function connectionChannel<
  Connection extends StoredAccount,
  Ask extends TokenAsk,
  Asks extends object,
  Replies extends RepliesTo<Asks>,
>(
  kind: ConnectionKind<Connection, Ask>,
  protocol: ChannelProtocol<Asks, Replies>,
  {
    store,
    settings,
    openExternal,
    workspaceUnlocked,
    power,
    network = ALWAYS_ONLINE,
    log: sink,
    limits,
    transport,
    scheduler: clock = SYSTEM_SCHEDULER,
  }: ConnectionChannelOptions<Connection, Settings, Asks>,
  ownSide: (ground: ConnectionGround<Connection, Ask>) => OwnSide<Asks, Replies>,
) {
  const { word } = kind;
  const codes = CODES_OF[word];
  const { google, timing } = settings;
  const log = connectionLog(sink);
  const isUnlocked = () => safely(workspaceUnlocked, false);
  let subscriptions: readonly (() => void)[] | null = null;
  let stopping: Promise<void> | null = null;

  const order = changeOrder();
  const steps = browserSteps(log);
  const tokens = createTokenKeeper(kind, {
    order,
    store,
    settings,
    transport,
    network,
    scheduler: clock,
    onNeedsReconnect: (provider, accountId) => link.tell(own.lost({ provider, accountId })),
    log,
  });
  const { list, keep, disconnect } = heldConnections<Connection>({
    word,
    store,
    order,
    steps,
    tokens,
    workspaceOpen: () => stopping === null && isUnlocked(),
    google,
    transport,
    timing,
    clock,
    log,
  });
  const { isAsleep } = tokens;
  const cancelStep = (connectId: string) => steps.cancel(step => step.connectId === connectId);

  const own = ownSide({
    ...stepRefusals({ word, isUnlocked, isAsleep, network, log }),
    list,
    keep,
    isUnlocked,
    network,
    clock,
    log,
    tell: notice => link.tell(notice),
    async inBrowser({ connectId, provider }, limitAtMs, run) {
      const { signal, end } = steps.begin(connectId, provider);
      const deadlineAtMs = limitAtMs - STEP_END_MARGIN_MS;
      try {
        return await run({ transport, openExternal, timing, clock, signal, deadlineAtMs, log });
      } finally {
        end();
      }
    },
    read: provider => order.run(provider, () => store.read(provider)).catch(() => null),
    answers: {
      async 'cancel-connect'({ connectId }) {
        cancelStep(connectId);
        return { ok: true };
      },
      'access-token': async (ask, limitAtMs) =>
        isUnlocked()
          ? tokens.accessToken(ask, limitAtMs - ANSWER_MARGIN_MS)
          : refused(`${codes}_NOT_READY`),
      disconnect: async (ask, limitAtMs) =>
        isUnlocked()
          ? disconnect(ask, limitAtMs - ANSWER_MARGIN_MS)
          : refused(`${codes}_NOT_READY`),
    },
  });
  const link = backendLink({
    protocol,
    limits,
    answers: own.answers,
    atLimit,
    backendReady: own.backendReady,
    clock,
    log,
  });

  function atLimit(ask: { readonly op: keyof Asks }): Refusal<ConnectionCode> {
    // What goes on in the browser has a name.
    if ('connectId' in ask && ask.op !== 'cancel-connect') {
      cancelStep(String(ask.connectId));
      return refused(`${codes}_CONNECT_TIMEOUT`);
    }
    return ask.op === 'access-token' || ask.op === 'disconnect'
      ? refused(`${codes}_PROVIDER_UNAVAILABLE`, LATE_SECONDS)
      : refused(`${codes}_FAILED`);
  }

  async function stop(): Promise<void> {
    link.stop();
    steps.cancel();
    for (const end of subscriptions ?? []) safely(end, undefined);
    await tokens.stop();
    await order.settled();
    store.close();
    log({ event: 'stopped' });
  }

  return Object.freeze({
    /** A launcher through which the channel meets every backend that is launched. */
    wrap: link.wrap,
    start() {
      if (subscriptions || stopping) return;
      const ofPower = power ? [power.onSuspend(tokens.suspend), power.onResume(tokens.resume)] : [];
      subscriptions = [...ofPower, ...own.start()];
      log({ event: 'started' });
    },
    /** For good. */
    stop() {
      stopping ??= stop();
      return stopping;
    },
    notifyWorkspaceChanged() {
      if (!isUnlocked()) {
        steps.cancel();
        tokens.dropAccessTokens();
      }
      own.workspaceChanged();
    },
    /** Breaks off the connecting that is under way; what is connected goes on. */
    endBrowser: () => steps.cancel(),
    /** The main window was shown, hidden, minimized or restored. */
    notifyWindowChanged: () => own.windowChanged?.(),
  });
}

type StepRefusals = ReturnType<typeof stepRefusals>;

interface StepRefusalsPorts {
  readonly isUnlocked: () => boolean;
  readonly isAsleep: () => boolean;
  readonly network: NetworkState;
  readonly word: ConnectionWord;
  readonly log: ConnectionLog;
}

/** Refuses what would show the person their browser, and tells the log why. */
function stepRefusals({ isUnlocked, isAsleep, network, word, log }: StepRefusalsPorts) {
  const codes = CODES_OF[word];

  function reasonNow(missing: string | null): ReasonedRefusal<ConnectionCode> | null {
    if (!isUnlocked()) return refusedBecause(`${codes}_NOT_READY`, 'workspace-locked');
    if (missing !== null) return refusedBecause(`${codes}_NOT_READY`, missing);
    const away = isAsleep() ? 'asleep' : network.isOnline() ? null : 'offline';
    return away && refusedBecause(`${codes}_PROVIDER_UNAVAILABLE`, away, OUT_OF_REACH_SECONDS);
  }

  function refuse(
    provider: ConnectionProvider,
    { code, reason, retryAfterSeconds }: ReasonedRefusal<ConnectionCode>,
  ) {
    log({ event: 'connect-failed', provider, code: reason });
    return refused(code, retryAfterSeconds);
  }

  return Object.freeze({
    refuse,
    /** Null where a step may begin now; `missing` is what this build lacks for it. */
    atStart(provider: ConnectionProvider, missing: string | null) {
      const reason = reasonNow(missing);
      return reason && refuse(provider, reason);
    },
  });
}

/** How soon asking again makes sense. */
const OUT_OF_REACH_SECONDS = 30;
