import { type Outcome, type Refusal, refused } from '../../../shared/coded-error.ts';
import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../shared/contracts/connection-providers.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { AccountHttpTransport } from '../account/service/account-http.ts';
import type { ToldEvent } from '../log/event-vocabulary.ts';
import { isLocalShellError } from '../vault/shell-error.ts';
import type { BrowserSteps } from './browser/browser-steps.ts';
import type { ChangeOrder } from './stored/change-order.ts';
import type { OpenedConnection } from './stored/connection-envelope.ts';
import type { ConnectionStore } from './stored/connection-store.ts';
import { revokeAtGoogle } from './tokens/revoke-at-google.ts';
import type { KeptConnection, TokenKeeper } from './tokens/token-keeper.ts';
import { retrySeconds } from './tokens/waits.ts';

/** The connections of one kind that this computer holds, such as its mailboxes. */
export interface HeldConnections<Connection extends KeptConnection, Code extends string> {
  /** Also while the workspace is locked: it tells no more than which there are. */
  list(): Promise<Outcome<{ readonly held: readonly Connection[] }, Code>>;
  /** Refuses where the connect is cancelled or the workspace locked before all is written. */
  keep(
    brought: BroughtConnection<Connection>,
    signal: AbortSignal,
    /** What is written in place of the one that is held. */
    decide: (held: Connection | null) => Connection | KeepRefusal,
  ): Promise<Outcome<{ readonly record: Connection }, Code>>;
  /** A connection whose grant is to be revoked stays where that does not succeed in time. */
  disconnect(ask: DisconnectAsk, deadlineAtMs: number): Promise<Outcome<object, Code>>;
}

/** Just made; nothing of it is stored yet. */
export interface BroughtConnection<Connection> {
  readonly record: Connection;
  readonly accessToken: string;
  readonly expiresAtMs: number;
  /** How much came with it, for the log. */
  readonly count?: number;
}

export interface DisconnectAsk {
  readonly provider: ConnectionProvider;
  readonly accountId: string;
  readonly revokeAtProvider: boolean;
}

/** Another account is held, which is connected or needs reconnecting; or none, where one must be. */
export type KeepRefusal = 'account-exists' | 'other-account' | 'not-connected';

export interface HeldConnectionsPorts<Connection extends KeptConnection, Code extends string> {
  readonly store: Pick<ConnectionStore<Connection>, 'read' | 'write' | 'remove'>;
  readonly order: Pick<ChangeOrder, 'run' | 'begin'>;
  readonly steps: Pick<BrowserSteps, 'cancel'>;
  readonly tokens: Pick<TokenKeeper<Connection, never, Code>, 'seed' | 'forget'>;
  readonly workspaceOpen: () => boolean;
  /** Only Google has an address at which a grant is revoked. */
  readonly google: { readonly revokeUrl: string };
  readonly transport: AccountHttpTransport;
  readonly timing: { readonly requestTimeoutMs: number; readonly backoffBaseMs: number };
  readonly clock: Clock;
  readonly codes: Readonly<
    Record<'notReady' | 'cancelled' | 'unavailable' | 'failed' | KeepRefusal, Code>
  >;
  readonly log: (event: ToldEvent<HeldConnectionsEvent>) => void;
}

export type HeldConnectionsEvent =
  | 'record-unreadable'
  | 'connect-completed'
  | 'connect-failed'
  | 'storage-failed'
  | 'revoked'
  | 'revoke-failed'
  | 'disconnected';

export function heldConnections<Connection extends KeptConnection, Code extends string>({
  store,
  order,
  steps,
  tokens,
  workspaceOpen,
  google,
  transport,
  timing,
  clock,
  codes,
  log,
}: HeldConnectionsPorts<Connection, Code>): HeldConnections<Connection, Code> {
  /** Null once the provider forgot the grant. */
  async function revocationRefused(
    { provider, refreshToken }: { provider: ConnectionProvider; refreshToken: string },
    deadlineAtMs: number,
  ): Promise<Refusal<Code> | null> {
    const timeoutMs = Math.min(timing.requestTimeoutMs, deadlineAtMs - clock.now());
    const result = await revokeAtGoogle(google, transport, refreshToken, timeoutMs, clock.now);
    if (result.kind === 'revoked') {
      log({ event: 'revoked', provider });
      return null;
    }
    const code = result.kind === 'unavailable' ? codes.unavailable : codes.failed;
    log({ event: 'revoke-failed', provider, code });
    return result.kind === 'unavailable'
      ? refused(code, result.retryAfterSeconds ?? retrySeconds(timing.backoffBaseMs))
      : refused(code);
  }

  return Object.freeze({
    async list() {
      const held: Connection[] = [];
      for (const provider of CONNECTION_PROVIDERS) {
        try {
          const found = await store.read(provider);
          if (found.kind === 'ok') held.push(found.record);
          if (found.kind === 'unreadable') {
            log({ event: 'record-unreadable', provider, code: found.failure });
          }
        } catch (error) {
          const code = isLocalShellError(error) ? 'keystore-unavailable' : 'list';
          log({ event: 'record-unreadable', provider, code });
          return refused(codes.notReady);
        }
      }
      return { ok: true, held } as const;
    },

    keep(
      { record, accessToken, expiresAtMs, count }: BroughtConnection<Connection>,
      signal: AbortSignal,
      decide: (held: Connection | null) => Connection | KeepRefusal,
    ) {
      const { provider } = record;
      const isCancelled = () => signal.aborted || !workspaceOpen();
      const refuse = (code: Code, reason: string) => {
        log({ event: 'connect-failed', provider, code: reason });
        return refused(code);
      };
      return order.run(provider, async () => {
        const held = await store.read(provider).catch(() => null);
        if (held === null) return refuse(codes.notReady, 'keystore-unavailable');
        const decided = decide(held.kind === 'ok' ? held.record : null);
        if (typeof decided === 'string') return refuse(codes[decided], decided);
        if (isCancelled()) return refuse(codes.cancelled, 'cancelled');
        try {
          await store.write(decided, () => {
            if (isCancelled()) return false;
            // No sooner: until then a renewal must still be able to keep a new refresh token.
            order.begin(provider);
            return true;
          });
        } catch {
          if (isCancelled()) return refuse(codes.cancelled, 'cancelled');
          log({ event: 'storage-failed', provider, code: 'write' });
          return refused(codes.failed);
        }
        // A lock in the last moment of the write leaves the connection, but no token in memory.
        if (!isCancelled()) tokens.seed(decided, accessToken, expiresAtMs);
        log({ event: 'connect-completed', provider, count });
        return { ok: true, record: decided } as const;
      });
    },

    async disconnect(
      { provider, accountId, revokeAtProvider }: DisconnectAsk,
      deadlineAtMs: number,
    ) {
      const isOthers = (held: OpenedConnection<Connection>) =>
        held.kind === 'ok' && held.record.accountId !== accountId;
      const held = await order.run(provider, () => store.read(provider)).catch(() => null);
      if (held === null) return refused(codes.notReady);
      if (held.kind === 'absent') return DONE;
      if (isOthers(held)) return refused(codes['other-account']);
      steps.cancel(step => step.provider === provider);

      const refreshToken = held.kind === 'ok' ? held.record.refreshToken : null;
      if (revokeAtProvider && refreshToken !== null) {
        const grant = { provider, refreshToken };
        const refusal = await revocationRefused(grant, deadlineAtMs);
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
      tokens.forget(provider);
      if (end === 'other-account') return refused(codes[end]);
      if (end === 'failed') {
        log({ event: 'storage-failed', provider, code: 'remove' });
        return refused(codes.failed);
      }
      log({ event: 'disconnected', provider });
      // The file is gone, but its grant could not be read and so still stands at the provider.
      return revokeAtProvider && held.kind === 'unreadable' ? refused(codes.failed) : DONE;
    },
  });
}

const DONE = Object.freeze({ ok: true });
