/*
 * Builds the common base of a connection channel: one change order, one set of browser steps, one
 * token keeper and the held connections, all working on the same store. Asks for tokens and
 * disconnects pass a lock check and get a shortened limit before they reach the keeper or the held
 * connections. Browser work runs through `inBrowser`, which registers a step that a cancel, a lock
 * or the stop can break off. `start` takes effect once and not after `stop`, which closes the
 * store last.
 */
import { type Outcome, type Refusal, refused } from '../../../shared/coded-error.ts';
import type { ConnectionProvider } from '../../../shared/contracts/connection-providers.ts';
import { safely } from '../../../shared/guarded.ts';
import type { AccountHttpTransport } from '../account/service/account-http.ts';
import { nodeAccountHttpTransport } from '../account/service/node-account-http-transport.ts';
import { ALWAYS_ONLINE, type Scheduler, SYSTEM_SCHEDULER } from '../account/session/scheduler.ts';
import type { LoggedEvent } from '../log/event-line.ts';
import type { ToldEvent } from '../log/event-vocabulary.ts';
import type { NetworkState, PowerEvents } from '../parts/part.ts';
import type { ProcessLauncher } from '../programs/process-launcher.ts';
import type { BrowserRoundOptions } from './browser/browser-round.ts';
import { type BrowserStep, browserSteps } from './browser/browser-steps.ts';
import { type StepRefusals, stepRefusals } from './browser/step-refusals.ts';
import {
  type DisconnectAsk,
  type HeldConnections,
  type HeldConnectionsEvent,
  type HeldConnectionsPorts,
  heldConnections,
} from './held-connections.ts';
import { changeOrder } from './stored/change-order.ts';
import type { OpenedConnection } from './stored/connection-envelope.ts';
import type { ConnectionStore } from './stored/connection-store.ts';
import type {
  KeptConnection,
  ServedToken,
  TokenAsk,
  TokenKeeper,
  TokenKeeperEvent,
  TokenKeeperPorts,
  TokenKeeperTiming,
} from './tokens/token-keeper.ts';

/** Answers the backend program about connections of one kind, for one run of the application. */
export interface ConnectionChannel {
  /** A launcher through which the channel meets every backend that is launched. */
  wrap(launcher: ProcessLauncher): ProcessLauncher;
  start(): void;
  /** For good. */
  stop(): Promise<void>;
  notifyWorkspaceChanged(): void;
  /** The main window was shown, hidden, minimized or restored. */
  notifyWindowChanged?(): void;
}

export interface ConnectionChannelOptions<
  Connection extends KeptConnection,
  Settings,
  Op extends string,
> {
  /**
   * Belongs to the ground from here on: `stop` closes it.
   */
  readonly store: ConnectionStore<Connection>;
  readonly settings: Settings;
  readonly openExternal: (address: string) => Promise<void>;
  readonly workspaceUnlocked: () => boolean;
  readonly power?: PowerEvents | undefined;
  readonly network?: NetworkState | undefined;
  readonly log?: ((event: LoggedEvent) => void) | undefined;
  /** Shorter limits than the protocol's own. */
  readonly limits?: Partial<Readonly<Record<Op, number>>> | undefined;
  /**
   * Where it is left out, a Node transport is built with the `allowedOrigins` of the settings.
   */
  readonly transport?: AccountHttpTransport | undefined;
  readonly scheduler?: Scheduler | undefined;
}

/** What such a channel stands on, whatever its connections are for. */
export interface ConnectionGround<Connection extends KeptConnection, Ask, Code extends string> {
  readonly isUnlocked: () => boolean;
  readonly network: NetworkState;
  readonly clock: Scheduler;
  readonly refusals: StepRefusals<Code>;
  /** Runs what the person does in their browser; it can be cancelled until all of it has ended. */
  inBrowser<Reply>(
    step: Pick<BrowserStep, 'connectId' | 'provider'>,
    limitAtMs: number,
    run: (options: StepOptions) => Promise<Reply>,
  ): Promise<Reply>;
  cancelStep(connectId: string): void;
  /** The answer to an ask that was not carried out in time. */
  atLimit(ask: { readonly op: string; readonly connectId?: string }): Refusal<Code>;
  readonly held: Pick<HeldConnections<Connection, Code>, 'list' | 'keep'>;
  /** After the changes under way; null where the key store is out of reach. */
  read(provider: ConnectionProvider): Promise<OpenedConnection<Connection> | null>;
  accessToken(ask: Ask, limitAtMs: number): Promise<Outcome<ServedToken, Code>>;
  disconnect(ask: DisconnectAsk, limitAtMs: number): Promise<Outcome<object, Code>>;
  /** Once; `others` begins what else ends with the channel. */
  start(others: () => readonly (() => void)[]): void;
  stop(): Promise<void>;
  /** Ends what may not outlive a lock. */
  followLock(): void;
}

/**
 * `inBrowser` supplies everything but `onStep`, which is left to whoever writes `run`.
 */
type StepOptions = Omit<BrowserRoundOptions, 'onStep'>;

/** What an ask is given less than its limit, so that its own answer comes in time. */
export const ANSWER_MARGIN_MS = 250;
/** What a step leaves of its ask's time to write the connection. */
const STEP_END_MARGIN_MS = 2_000;
/** How soon asking again makes sense. */
const LATE_SECONDS = 5;

interface Settings {
  readonly google: { readonly revokeUrl: string };
  readonly timing: TokenKeeperTiming;
  readonly allowedOrigins: readonly string[];
}

export interface ConnectionKind<
  Connection extends KeptConnection,
  Given extends Settings,
  Ask extends TokenAsk,
  Code extends string,
> {
  /**
   * `timeout` is added for `atLimit`; the other codes are those the held connections need.
   */
  readonly codes: HeldConnectionsPorts<Connection, Code>['codes'] & { readonly timeout: Code };
  /**
   * `timing` is left out of the ports because the kind's whole settings are passed, and they
   * contain it.
   */
  readonly createTokenKeeper: (
    ports: Omit<TokenKeeperPorts<Connection>, 'timing'> & { readonly settings: Given },
  ) => TokenKeeper<Connection, Ask, Code>;
  readonly onNeedsReconnect: (provider: ConnectionProvider, accountId: string) => void;
  readonly log: (event: ToldEvent<GroundEvent>) => void;
}

export function connectionGround<
  Connection extends KeptConnection,
  Given extends Settings,
  Ask extends TokenAsk,
  Code extends string,
>(
  { codes, createTokenKeeper, onNeedsReconnect, log }: ConnectionKind<Connection, Given, Ask, Code>,
  {
    store,
    settings,
    openExternal,
    workspaceUnlocked,
    power,
    network = ALWAYS_ONLINE,
    transport = nodeAccountHttpTransport({ allowedOrigins: settings.allowedOrigins }),
    scheduler = SYSTEM_SCHEDULER,
  }: Omit<ConnectionChannelOptions<Connection, Given, never>, 'limits' | 'log'>,
): ConnectionGround<Connection, Ask, Code> {
  const { google, timing } = settings;
  // A check that throws counts as locked.
  const isUnlocked = () => safely(workspaceUnlocked, false);
  // Null until `start`, so it also tells whether the channel was started.
  let subscriptions: readonly (() => void)[] | null = null;
  let stopping: Promise<void> | null = null;

  // Shared by the token keeper, the held connections and `read`. With an order for each, a read
  // could overlap a change to the same provider's file.
  const order = changeOrder();
  const steps = browserSteps(log);
  const tokens = createTokenKeeper({
    order,
    store,
    settings,
    transport,
    network,
    scheduler,
    onNeedsReconnect,
    log,
  });
  const { list, keep, disconnect } = heldConnections<Connection, Code>({
    store,
    order,
    steps,
    tokens,
    // Stays false once `stopping` is set, even if the workspace is unlocked, so nothing new is
    // kept while the channel ends.
    workspaceOpen: () => stopping === null && isUnlocked(),
    google,
    transport,
    timing,
    clock: scheduler,
    codes,
    log,
  });
  const { isAsleep } = tokens;
  const cancelStep = (connectId: string) => steps.cancel(step => step.connectId === connectId);

  async function stop(): Promise<void> {
    // The order matters: browser steps and subscriptions end first so that they bring no new work,
    // then the keeper stops and the changes under way settle. Closing the store earlier would take
    // it from a change still being written.
    steps.cancel();
    // Each is ended under its own guard, so one that throws does not keep the rest from ending.
    for (const end of subscriptions ?? []) safely(end, undefined);
    await tokens.stop();
    await order.settled();
    store.close();
    log({ event: 'stopped' });
  }

  return Object.freeze<ConnectionGround<Connection, Ask, Code>>({
    isUnlocked,
    network,
    clock: scheduler,
    refusals: stepRefusals({ isUnlocked, isAsleep, network, codes, log }),
    async inBrowser({ connectId, provider }, limitAtMs, run) {
      const { signal, end } = steps.begin(connectId, provider);
      // With a limit at 120,000 the step must be done by 118,000, which leaves 2,000 ms to write
      // the connection.
      const deadlineAtMs = limitAtMs - STEP_END_MARGIN_MS;
      try {
        // The await is needed: returning the bare promise would run `finally` at once and end the
        // step while the browser work still goes on.
        return await run({
          transport,
          openExternal,
          timing,
          clock: scheduler,
          signal,
          deadlineAtMs,
        });
      } finally {
        end();
      }
    },
    cancelStep,
    // A late `connect` or `pick` is also cancelled, so it cannot finish after its ask was answered
    // with a timeout. A late `access-token` or `disconnect` is told to ask again in 5 seconds, and
    // any other ask simply fails.
    atLimit({ op, connectId }) {
      if (op === 'connect' || op === 'pick') {
        if (connectId !== undefined) cancelStep(connectId);
        return refused(codes.timeout);
      }
      const isOfProvider = op === 'access-token' || op === 'disconnect';
      return isOfProvider ? refused(codes.unavailable, LATE_SECONDS) : refused(codes.failed);
    },
    held: { list, keep },
    // Waits its turn in the provider's order; a rejected read becomes null, which differs from a
    // connection that is absent.
    read: provider => order.run(provider, () => store.read(provider)).catch(() => null),
    // Checks the lock before the keeper is asked, so a locked workspace gets no token, not even
    // one in memory. A limit at 10,000 reaches the keeper as 9,750.
    accessToken: async (ask, limitAtMs) =>
      isUnlocked()
        ? tokens.accessToken(ask, limitAtMs - ANSWER_MARGIN_MS)
        : refused(codes.notReady),
    disconnect: async (ask, limitAtMs) =>
      isUnlocked() ? disconnect(ask, limitAtMs - ANSWER_MARGIN_MS) : refused(codes.notReady),
    start(others) {
      if (subscriptions || stopping) return;
      // The keeper's functions are passed on their own, so they must work without `this`.
      const ofPower = power ? [power.onSuspend(tokens.suspend), power.onResume(tokens.resume)] : [];
      subscriptions = [...ofPower, ...others()];
      log({ event: 'started' });
    },
    stop() {
      // Later calls get the same promise, so the teardown runs once and every caller waits for its
      // end.
      stopping ??= stop();
      return stopping;
    },
    // Does nothing while unlocked, so it can be called on any change of the workspace. Stored
    // connections stay; only steps and access tokens go.
    followLock() {
      if (isUnlocked()) return;
      steps.cancel();
      tokens.dropAccessTokens();
    },
  });
}

/**
 * One log function serves the steps, the keeper and the held connections, so it must accept the
 * events of all of them.
 */
type GroundEvent =
  | HeldConnectionsEvent
  | TokenKeeperEvent
  | 'started'
  | 'stopped'
  | 'connect-started'
  | 'connect-superseded';
