import { type Outcome, type Refusal, refused } from '../../../../shared/coded-error.ts';
import type { ConnectionProvider } from '../../../../shared/contracts/connection-providers.ts';
import { leftOf, NO_SPAN, spanFrom } from '../../../../shared/spans.ts';
import { wait } from '../../../../shared/timers.ts';
import type { AccountHttpTransport } from '../../account/service/account-http.ts';
import type { Scheduler } from '../../account/session/scheduler.ts';
import type { ToldEvent } from '../../log/event-vocabulary.ts';
import type { NetworkState } from '../../parts/part.ts';
import type { ProviderError } from '../providers/provider-errors.ts';
import type { ChangeOrder } from '../stored/change-order.ts';
import type { ConnectionStore, StoredConnection } from '../stored/connection-store.ts';
import { calm, createGrants, type FoundGrant, type Grant, type HeldToken } from './grants.ts';
import { grantRenewal, type RenewalRequest } from './renew-grant.ts';
import type { Tokens } from './token-answer.ts';
import { resultWithin, retrySeconds } from './waits.ts';

/**
 * Serves short-lived access tokens out of memory and renews them. None outlives a lock: whoever
 * asked before it is told that the workspace is not ready.
 */
export interface TokenKeeper<
  Connection extends KeptConnection,
  Ask extends TokenAsk,
  Code extends string,
> {
  /** Never rejects, and waits no longer than until the deadline. */
  accessToken(ask: Ask, deadlineAtMs: number): Promise<ServedToken | Refusal<Code>>;
  /** A connect wrote this record, and the workspace was not locked since that connect began. */
  seed(record: Connection, accessToken: string, expiresAtMs: number): void;
  /** A disconnect. */
  forget(provider: ConnectionProvider): void;
  /** The workspace locked. */
  dropAccessTokens(): void;
  suspend(): void;
  resume(): void;
  isAsleep(): boolean;
  /**
   * For good. Gives the renewals under way a moment, since the provider may have changed a refresh
   * token already. A record that could not be written before is then queued to be written once
   * more: the store is closed only after the providers' queues.
   */
  stop(): Promise<void>;
}

export interface KeptConnection extends StoredConnection {
  readonly accountId: string;
  readonly grantedScopes: readonly string[];
  readonly state: 'connected' | 'needs-reconnect';
}

export interface TokenAsk {
  readonly provider: ConnectionProvider;
  readonly accountId: string;
  /** How long the token must still live, at the least. */
  readonly minValidityMs: number;
}

export interface ServedToken {
  readonly ok: true;
  readonly accessToken: string;
  /** In milliseconds since 1970. */
  readonly expiresAt: number;
  readonly grantedScopes: readonly string[];
}

export interface TokenKeeperPorts<Connection extends KeptConnection> {
  readonly store: Pick<ConnectionStore<Connection>, 'read' | 'write'>;
  readonly transport: AccountHttpTransport;
  readonly network: NetworkState;
  readonly scheduler: Scheduler;
  readonly timing: TokenKeeperTiming;
  /** The same by which connects and disconnects change the files. */
  readonly order: Pick<ChangeOrder, 'run' | 'generation'>;
  /** The provider took the grant back, or no longer grants what the connection is for. */
  onNeedsReconnect(provider: ConnectionProvider, accountId: string): void;
  log(event: ToldEvent<TokenKeeperEvent>): void;
}

export type TokenKeeperTiming = Readonly<
  Record<
    | 'requestTimeoutMs'
    | 'backoffBaseMs'
    | 'backoffCapMs'
    | 'resumeSpreadMs'
    /** A token lives so much longer than its asker needs it. */
    | 'validityMarginMs',
    number
  >
>;

export type TokenKeeperEvent =
  | 'token-served'
  | 'renewal-succeeded'
  | 'renewal-failed'
  | 'needs-reconnect'
  | 'record-unreadable'
  | 'storage-failed'
  | 'unexpected-failure';

/** What tells the mailboxes' keeper from the drives'. */
export interface GrantRules<
  Connection extends KeptConnection,
  Ask extends TokenAsk,
  Code extends string,
> {
  readonly codes: Readonly<
    Record<
      'notReady' | 'notConnected' | 'reconnect' | 'scopesMissing' | 'unavailable' | 'failed',
      Code
    >
  >;
  /** The log's word for a grant that no longer covers what the connection is for. */
  readonly lostScopes: string;
  /** They name the account and permit nothing: no renewal takes them away. */
  readonly identityScopes: readonly string[];
  /** What whoever asks is told of a grant's end; null for one that no longer covers the use. */
  codeOfEnd(error: ProviderError | null): Code;
  /** Why a renewal's answer is not used, though its grant goes on. */
  refuseAnswer?(provider: ConnectionProvider, tokens: Tokens): string | null;
  isOffered(provider: ConnectionProvider): boolean;
  /** Whether the scopes suffice for the ask; without one, for the connection to be of any use. */
  covers(provider: ConnectionProvider, scopes: readonly string[], ask?: Ask): boolean;
  /** Null where nothing may be sent. */
  renewalRequest(record: Connection): RenewalRequest | null;
}

export function createTokenKeeper<
  Connection extends KeptConnection,
  Ask extends TokenAsk,
  Code extends string,
>(
  rules: GrantRules<Connection, Ask, Code>,
  ports: TokenKeeperPorts<Connection>,
): TokenKeeper<Connection, Ask, Code> {
  const { codes, isOffered, covers } = rules;
  const { network, scheduler, timing, log } = ports;
  const grants = createGrants(ports);
  const renewGrant = grantRenewal(rules, ports, grants);
  /** By the grant that they renew. */
  const renewals = new Map<Grant<Connection>, Renewal<Code>>();
  /** Counts the locks: what began before the last one serves no token and holds none. */
  let locks = 0;
  let asleep = false;
  let stopped = false;
  let wakeSpread = NO_SPAN;

  function dropAccessTokens() {
    locks += 1;
    grants.dropTokens();
  }

  function beginAnew(provider: ConnectionProvider, token: HeldToken | null) {
    const grant = grants.of(provider);
    grant.token = token;
    grant.newer = null;
    calm(grant);
  }

  async function renew(record: Connection, grant: Grant<Connection>, lock: number) {
    const { provider } = record;
    const putOff = (code: string, seconds: number) => {
      log({ event: 'renewal-failed', provider, code });
      return refused(codes.unavailable, seconds);
    };
    if (asleep) return putOff('asleep', ASLEEP_SECONDS);
    if (!network.isOnline()) return putOff('offline', OFFLINE_SECONDS);
    const pause = leftOf(grant.pause, scheduler.now());
    if (pause > 0) return putOff('backing-off', retrySeconds(pause));
    const spread = leftOf(wakeSpread, scheduler.now());
    if (spread > 0) {
      await wait(scheduler, spread);
      if (asleep || locks !== lock) return refused(codes.unavailable, ASLEEP_SECONDS);
    }
    return renewGrant(record, grant, () => locks === lock);
  }

  /** Whoever asks meanwhile waits for the same renewal. */
  function renewalOf(record: Connection, grant: Grant<Connection>, lock: number): Renewal<Code> {
    const underWay = renewals.get(grant);
    if (underWay) return underWay;
    const end = renew(record, grant, lock).finally(() => renewals.delete(grant));
    const renewal = { lock, end };
    renewals.set(grant, renewal);
    return renewal;
  }

  function usable(
    stored: FoundGrant<Connection>['stored'],
    ask: Ask,
  ): Outcome<{ readonly record: Connection }, Code> {
    if (stored.kind === 'out-of-reach') return refused(codes.notReady);
    if (stored.kind === 'absent') return refused(codes.notConnected);
    if (stored.kind === 'unreadable') return refused(codes.reconnect);
    const { record } = stored;
    if (record.accountId !== ask.accountId) return refused(codes.notConnected);
    if (record.state !== 'connected') return refused(codes.reconnect);
    const isCovered = covers(record.provider, record.grantedScopes, ask);
    return isCovered ? { ok: true, record } : refused(codes.scopesMissing);
  }

  function fromMemory(ask: Ask, { token }: Grant<Connection>): ServedToken | null {
    if (token === null || token.accountId !== ask.accountId) return null;
    const { accessToken, life, grantedScopes } = token;
    const isLasting = leftOf(life, scheduler.now()) >= ask.minValidityMs + timing.validityMarginMs;
    return isLasting && covers(ask.provider, grantedScopes, ask)
      ? Object.freeze({ ok: true, accessToken, expiresAt: life.until, grantedScopes })
      : null;
  }

  /** Null where another try is due: the connection changed or a lock came since the renewal began. */
  async function serveOnce(ask: Ask, lock: number): Promise<ServedToken | Refusal<Code> | null> {
    const { provider } = ask;
    if (stopped || !isOffered(provider)) return refused(codes.notReady);
    const { grant, stored } = await grants.find(provider);
    if (locks !== lock) return refused(codes.notReady);
    const connection = usable(stored, ask);
    if (!connection.ok) return connection;
    const held = fromMemory(ask, grant);
    if (held !== null) {
      log({ event: 'token-served', provider });
      return held;
    }
    const renewal = renewalOf(connection.record, grant, lock);
    const refusal = await renewal.end;
    if (renewal.lock !== locks || !grants.isInForce(provider, grant)) return null;
    if (refusal !== null) return refusal;
    const renewed = fromMemory(ask, grant);
    if (renewed !== null) return renewed;
    if (grant.token && !covers(provider, grant.token.grantedScopes, ask)) {
      return refused(codes.scopesMissing);
    }
    log({ event: 'renewal-failed', provider, code: 'token-too-short' });
    return refused(codes.failed);
  }

  async function serve(ask: Ask, lock: number): Promise<ServedToken | Refusal<Code>> {
    return (
      (await serveOnce(ask, lock)) ??
      (await serveOnce(ask, lock)) ??
      refused(codes.unavailable, OVERTAKEN_SECONDS)
    );
  }

  return Object.freeze<TokenKeeper<Connection, Ask, Code>>({
    async accessToken(ask, deadlineAtMs) {
      const lock = locks;
      const late = refused(codes.unavailable, LATE_SECONDS);
      // What runs late goes on: its token serves the next ask.
      const left = deadlineAtMs - scheduler.now();
      const answer = await resultWithin(serve(ask, lock), left, late, scheduler);
      return locks === lock ? answer : refused(codes.notReady);
    },
    seed({ provider, accountId, grantedScopes }, accessToken, expiresAtMs) {
      const life = { from: scheduler.now(), until: expiresAtMs };
      const token = { accountId, accessToken, life, grantedScopes };
      beginAnew(provider, token);
    },
    forget: provider => beginAnew(provider, null),
    dropAccessTokens,
    suspend() {
      asleep = true;
    },
    resume() {
      if (!asleep) return;
      asleep = false;
      wakeSpread = spanFrom(scheduler.now(), scheduler.random() * timing.resumeSpreadMs);
    },
    isAsleep: () => asleep,
    async stop() {
      stopped = true;
      dropAccessTokens();
      const ends = Promise.all([...renewals.values()].map(({ end }) => end));
      await resultWithin(ends, LAST_RENEWALS_MS, [], scheduler);
      grants.writeNewer();
    },
  });
}

interface Renewal<Code extends string> {
  /** The count of locks when it began. */
  readonly lock: number;
  readonly end: Promise<Refusal<Code> | null>;
}

const LAST_RENEWALS_MS = 2_000;

/** How soon asking again makes sense. */
const ASLEEP_SECONDS = 60;
const OFFLINE_SECONDS = 30;
const LATE_SECONDS = 5;
const OVERTAKEN_SECONDS = 1;
