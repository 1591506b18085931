import { type Outcome, type Refusal, refused } from '../../../../shared/coded-error.ts';
import type { ConnectionProvider } from '../../../../shared/contracts/connection-providers.ts';
import { leftOf, NO_SPAN, spanFrom } from '../../../../shared/spans.ts';
import { wait } from '../../../../shared/timers.ts';
import type { AccountHttpTransport } from '../../account/service/account-http.ts';
import type { Scheduler } from '../../account/session/scheduler.ts';
import type { NetworkState } from '../../parts/part.ts';
import type { TokenAsk } from '../channel/common-messages.ts';
import { CODES_OF, type ConnectionCode } from '../connection-codes.ts';
import type { ConnectionKind } from '../connection-kind.ts';
import type { ConnectionLog } from '../connection-log.ts';
import type { ChangeOrder } from '../stored/change-order.ts';
import type { ConnectionStore } from '../stored/connection-store.ts';
import type { StoredAccount } from '../stored/stored-account.ts';
import { calm, createGrants, type FoundGrant, type Grant, type HeldToken } from './grants.ts';
import { grantRenewal } from './renew-grant.ts';
import type { RenewalSettings } from './renewal-request.ts';
import { resultWithin, retrySeconds } from './waits.ts';

export type TokenKeeper<Connection extends StoredAccount, Ask extends TokenAsk> = ReturnType<
  typeof createTokenKeeper<Connection, Ask>
>;

export interface ServedToken {
  readonly ok: true;
  readonly accessToken: string;
  readonly expiresAt: number;
  readonly grantedScopes: readonly string[];
}

export interface TokenKeeperPorts<Connection extends StoredAccount> {
  readonly store: Pick<ConnectionStore<Connection>, 'read' | 'write'>;
  readonly transport: AccountHttpTransport;
  readonly network: NetworkState;
  readonly scheduler: Scheduler;
  readonly settings: RenewalSettings;
  /** The same by which connects and disconnects change the files. */
  readonly order: Pick<ChangeOrder, 'run' | 'generation'>;
  /** The provider took the grant back, or no longer grants what the connection is for. */
  onNeedsReconnect(provider: ConnectionProvider, accountId: string): void;
  readonly log: ConnectionLog;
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

/**
 * Serves short-lived access tokens out of memory and renews them. None outlives a lock: whoever
 * asked before it is told that the workspace is not ready.
 */
export function createTokenKeeper<Connection extends StoredAccount, Ask extends TokenAsk>(
  kind: ConnectionKind<Connection, Ask>,
  ports: TokenKeeperPorts<Connection>,
) {
  const { covers } = kind;
  const codes = CODES_OF[kind.word];
  const { network, scheduler, settings, log } = ports;
  const { timing } = settings;
  const grants = createGrants(ports);
  const renewGrant = grantRenewal(kind, ports, grants);
  /** By the grant that they renew. */
  const renewals = new Map<Grant<Connection>, Renewal>();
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
      return refused(`${codes}_PROVIDER_UNAVAILABLE`, seconds);
    };
    if (asleep) return putOff('asleep', ASLEEP_SECONDS);
    if (!network.isOnline()) return putOff('offline', OFFLINE_SECONDS);
    const pause = leftOf(grant.pause, scheduler.now());
    if (pause > 0) return putOff('backing-off', retrySeconds(pause));
    const spread = leftOf(wakeSpread, scheduler.now());
    if (spread > 0) {
      await wait(scheduler, spread);
      if (asleep || locks !== lock) return refused(`${codes}_PROVIDER_UNAVAILABLE`, ASLEEP_SECONDS);
    }
    return renewGrant(record, grant, () => locks === lock);
  }

  /** Whoever asks meanwhile waits for the same renewal. */
  function renewalOf(record: Connection, grant: Grant<Connection>, lock: number): Renewal {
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
  ): Outcome<{ readonly record: Connection }, ConnectionCode> {
    if (stored.kind === 'out-of-reach') return refused(`${codes}_NOT_READY`);
    if (stored.kind === 'absent') return refused(`${codes}_NOT_CONNECTED`);
    if (stored.kind === 'unreadable') return refused(`${codes}_RECONNECT_REQUIRED`);
    const { record } = stored;
    if (record.accountId !== ask.accountId) return refused(`${codes}_NOT_CONNECTED`);
    if (record.state !== 'connected') return refused(`${codes}_RECONNECT_REQUIRED`);
    const isCovered = covers(record.provider, record.grantedScopes, ask);
    return isCovered ? { ok: true, record } : refused(`${codes}_SCOPES_MISSING`);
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
  async function serveOnce(
    ask: Ask,
    lock: number,
  ): Promise<ServedToken | Refusal<ConnectionCode> | null> {
    const { provider } = ask;
    if (stopped || !kind.isServed(settings[provider])) return refused(`${codes}_NOT_READY`);
    const { grant, stored } = await grants.find(provider);
    if (locks !== lock) return refused(`${codes}_NOT_READY`);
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
      return refused(`${codes}_SCOPES_MISSING`);
    }
    log({ event: 'renewal-failed', provider, code: 'token-too-short' });
    return refused(`${codes}_FAILED`);
  }

  async function serve(ask: Ask, lock: number): Promise<ServedToken | Refusal<ConnectionCode>> {
    return (
      (await serveOnce(ask, lock)) ??
      (await serveOnce(ask, lock)) ??
      refused(`${codes}_PROVIDER_UNAVAILABLE`, OVERTAKEN_SECONDS)
    );
  }

  return Object.freeze({
    /** Never rejects, and waits no longer than until the deadline. */
    async accessToken(ask: Ask, deadlineAtMs: number) {
      const lock = locks;
      const late = refused(`${codes}_PROVIDER_UNAVAILABLE`, LATE_SECONDS);
      // What runs late goes on: its token serves the next ask.
      const left = deadlineAtMs - scheduler.elapsed();
      const answer = await resultWithin(serve(ask, lock), left, late, scheduler);
      return locks === lock ? answer : refused(`${codes}_NOT_READY`);
    },
    /** A connect wrote this record, and the workspace was not locked since that connect began. */
    seed(
      { provider, accountId, grantedScopes }: Connection,
      accessToken: string,
      expiresAtMs: number,
    ) {
      const life = { from: scheduler.now(), until: expiresAtMs };
      const token = { accountId, accessToken, life, grantedScopes };
      beginAnew(provider, token);
    },
    /** A disconnect. */
    forget: (provider: ConnectionProvider) => beginAnew(provider, null),
    /** The workspace locked. */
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
    /**
     * For good. Gives the renewals under way a moment, since the provider may have changed a refresh
     * token already. A record that could not be written before is then queued to be written once
     * more: the store is closed only after the providers' queues.
     */
    async stop() {
      stopped = true;
      dropAccessTokens();
      const ends = Promise.all([...renewals.values()].map(({ end }) => end));
      await resultWithin(ends, LAST_RENEWALS_MS, [], scheduler);
      grants.writeNewer();
    },
  });
}

interface Renewal {
  /** The count of locks when it began. */
  readonly lock: number;
  readonly end: Promise<Refusal<ConnectionCode> | null>;
}

const LAST_RENEWALS_MS = 2_000;

/** How soon asking again makes sense. */
const ASLEEP_SECONDS = 60;
const OFFLINE_SECONDS = 30;
const LATE_SECONDS = 5;
const OVERTAKEN_SECONDS = 1;
