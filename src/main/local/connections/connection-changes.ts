/*
 * Writes the account a connect brought and removes the one a person disconnects, keeping the
 * tokens in memory in step with the store. Both paths read and change the store inside `order.run`
 * for the provider, so the check of what is held and the change that rests on it share one turn. A
 * disconnect takes two turns with the revocation between them, and therefore checks the held
 * account twice. Expected failures come back as refusals whose codes the ports supply.
 */
import { type Refusal, refused } from '../../../shared/coded-error.ts';
import type { ToldEvent } from '../log/event-vocabulary.ts';
import type { BrowserSteps } from './browser-steps.ts';
import type { ChangeOrder } from './change-order.ts';
import type { OpenedConnection } from './connection-envelope.ts';
import type { ConnectionProvider, ConnectionStore } from './connection-store.ts';
import type { Revocation } from './revoke-at-google.ts';
import type { KeptConnection, TokenKeeper } from './token-keeper.ts';
import { retrySeconds } from './waits.ts';

/** Keeps what a connect brought, and removes what the person disconnects. */
export interface ConnectionChanges<Connection extends KeptConnection, Code extends string> {
  /** Refuses where the connect is cancelled or the workspace locked before all is written. */
  keep(
    brought: BroughtConnection<Connection>,
    signal: AbortSignal,
    decide: (held: Connection | null) => Connection | KeepRefusal,
  ): Promise<Kept<Connection> | Refusal<Code>>;
  /** With a way to revoke the grant, the connection stays where that does not succeed. */
  disconnect(
    account: Pick<Connection, 'provider' | 'accountId'>,
    revoke?: (refreshToken: string) => Promise<Revocation>,
  ): Promise<{ readonly ok: true } | Refusal<Code>>;
}

export interface BroughtConnection<Connection> {
  /**
   * `keep` takes only the provider from here; what it writes and returns is the record that
   * `decide` answers.
   */
  readonly record: Connection;
  readonly accessToken: string;
  readonly expiresAtMs: number;
}

/** Another account is held, which is connected or needs reconnecting. */
export type KeepRefusal = 'account-exists' | 'other-account';

export interface Kept<Connection> {
  readonly ok: true;
  readonly record: Connection;
}

export interface ConnectionChangesPorts<Connection extends KeptConnection, Code extends string> {
  readonly store: Pick<ConnectionStore<Connection>, 'read' | 'write' | 'remove'>;
  readonly order: Pick<ChangeOrder<ConnectionProvider>, 'run' | 'begin'>;
  readonly steps: Pick<BrowserSteps, 'cancel'>;
  readonly tokens: Pick<TokenKeeper<Connection, never, Code>, 'seed' | 'forget'>;
  readonly workspaceOpen: () => boolean;
  /**
   * Sets the wait only where an unavailable provider named none.
   */
  readonly backoffBaseMs: number;
  /**
   * Holds every `KeepRefusal` as a key, so the word that `decide` answers picks its code directly.
   */
  readonly codes: Readonly<
    Record<'notReady' | 'cancelled' | 'unavailable' | 'failed' | KeepRefusal, Code>
  >;
  readonly log: (event: ToldEvent<ConnectionChangesEvent>) => void;
}

export type ConnectionChangesEvent =
  | 'connect-completed'
  | 'connect-failed'
  | 'storage-failed'
  | 'revoked'
  | 'revoke-failed'
  | 'disconnected';

export function connectionChanges<Connection extends KeptConnection, Code extends string>({
  store,
  order,
  steps,
  tokens,
  workspaceOpen,
  backoffBaseMs,
  codes,
  log,
}: ConnectionChangesPorts<Connection, Code>): ConnectionChanges<Connection, Code> {
  /** Null once the provider forgot the grant. */
  async function revocationRefused(
    provider: ConnectionProvider,
    revocation: Promise<Revocation>,
  ): Promise<Refusal<Code> | null> {
    const result = await revocation;
    if (result.kind === 'revoked') {
      log({ event: 'revoked', provider });
      return null;
    }
    const code = result.kind === 'unavailable' ? codes.unavailable : codes.failed;
    log({ event: 'revoke-failed', provider, code });
    // `??` replaces only a missing wait: a provider that asks for 120 seconds gets 120 and one
    // that says 0 keeps 0, while undefined falls back to a wait derived from `backoffBaseMs`.
    return result.kind === 'unavailable'
      ? refused(code, result.retryAfterSeconds ?? retrySeconds(backoffBaseMs))
      : refused(code);
  }

  return Object.freeze({
    keep(
      { record, accessToken, expiresAtMs }: BroughtConnection<Connection>,
      signal: AbortSignal,
      decide: (held: Connection | null) => Connection | KeepRefusal,
    ) {
      const { provider } = record;
      // Asked anew at each use, because the signal and the lock can both change during an await.
      const isCancelled = () => signal.aborted || !workspaceOpen();
      const refuse = (code: Code, reason: string) => {
        log({ event: 'connect-failed', provider, code: reason });
        return refused(code);
      };
      return order.run(provider, async () => {
        const held = await store.read(provider).catch(() => null);
        if (held === null) return refuse(codes.notReady, 'keystore-unavailable');
        // A file that is absent and one that cannot be read both reach `decide` as null, so
        // neither stands in the way of a new connection.
        const decided = decide(held.kind === 'ok' ? held.record : null);
        if (typeof decided === 'string') return refuse(codes[decided], decided);
        if (isCancelled()) return refuse(codes.cancelled, 'cancelled');
        order.begin(provider);
        try {
          // The store is handed the live check rather than its present value, so a cancel or lock
          // during the write can still be noticed.
          await store.write(decided, () => !isCancelled());
        } catch {
          // A throw after a cancel or lock counts as a cancellation, so it is not logged as a
          // storage failure.
          if (isCancelled()) return refuse(codes.cancelled, 'cancelled');
          log({ event: 'storage-failed', provider, code: 'write' });
          return refused(codes.failed);
        }
        // A lock in the last moment of the write leaves the connection, but no token in memory.
        if (!isCancelled()) tokens.seed(decided, accessToken, expiresAtMs);
        log({ event: 'connect-completed', provider });
        return { ok: true, record: decided } as const;
      });
    },

    async disconnect(
      { provider, accountId }: Pick<Connection, 'provider' | 'accountId'>,
      revoke?: (refreshToken: string) => Promise<Revocation>,
    ) {
      const isOthers = (held: OpenedConnection<Connection>) =>
        held.kind === 'ok' && held.record.accountId !== accountId;
      // The catch stands outside the turn, so null means that the read failed; a missing file has
      // its own kind, `absent`, and counts as already disconnected.
      const held = await order.run(provider, () => store.read(provider)).catch(() => null);
      if (held === null) return refused(codes.notReady);
      if (held.kind === 'absent') return DONE;
      if (isOthers(held)) return refused(codes['other-account']);
      steps.cancel(step => step.provider === provider);

      // Null for an unreadable file: the revocation is then skipped, the file is still removed,
      // and the last line decides what to answer.
      const refreshToken = held.kind === 'ok' ? held.record.refreshToken : null;
      if (revoke && refreshToken !== null) {
        // Runs outside `order.run`, so a slow provider does not hold the turn. A refusal returns
        // before anything is removed or forgotten, and the person can try again.
        const refusal = await revocationRefused(provider, revoke(refreshToken));
        if (refusal) return refusal;
      }
      const end = await order
        .run(provider, async () => {
          // The revocation took its time, in which another account may have been connected.
          if (isOthers(await store.read(provider))) return 'other-account';
          order.begin(provider);
          await store.remove(provider);
          return 'removed';
        })
        .catch(() => 'failed' as const);
      // Reached after a failed removal too, so the tokens in memory go even where the file stays.
      tokens.forget(provider);
      if (end === 'other-account') return refused(codes[end]);
      if (end === 'failed') {
        log({ event: 'storage-failed', provider, code: 'remove' });
        return refused(codes.failed);
      }
      log({ event: 'disconnected', provider });
      // The file is gone, but its grant could not be read and so still stands at the provider.
      return revoke && held.kind === 'unreadable' ? refused(codes.failed) : DONE;
    },
  });
}

const DONE = Object.freeze({ ok: true });
