import { type Refusal, refused } from '../../../shared/coded-error.ts';
import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../shared/contracts/connection-providers.ts';
import type { Clock } from '../../../shared/timers.ts';
import type { AccountHttpTransport } from '../account/service/account-http.ts';
import { isLocalShellError } from '../vault/shell-error.ts';
import type { BrowserSteps } from './browser/browser-steps.ts';
import type { CommonAsks } from './channel/common-messages.ts';
import { CODES_OF, type ConnectionCode, type ConnectionWord } from './connection-codes.ts';
import type { ConnectionLog } from './connection-log.ts';
import type { ChangeOrder } from './stored/change-order.ts';
import type { OpenedConnection } from './stored/connection-envelope.ts';
import type { ConnectionStore } from './stored/connection-store.ts';
import type { StoredAccount } from './stored/stored-account.ts';
import { revokeAtGoogle } from './tokens/revoke-at-google.ts';
import type { TokenKeeper } from './tokens/token-keeper.ts';
import { retrySeconds } from './tokens/waits.ts';

export type HeldConnections<Connection extends StoredAccount> = ReturnType<
  typeof heldConnections<Connection>
>;

/** Just made; nothing of it is stored yet. */
export interface BroughtConnection<Connection> {
  readonly record: Connection;
  readonly accessToken: string;
  readonly expiresAtMs: number;
  /** How much came with it, for the log. */
  readonly count?: number;
}

/** Another account is held, which is connected or needs reconnecting; or none, where one must be. */
type KeepRefusal = keyof typeof KEEP_REFUSALS;
const KEEP_REFUSALS = Object.freeze({
  'account-exists': 'ACCOUNT_EXISTS',
  'other-account': 'OTHER_ACCOUNT',
  'not-connected': 'NOT_CONNECTED',
} as const);

interface HeldConnectionsPorts<Connection extends StoredAccount> {
  readonly store: Pick<ConnectionStore<Connection>, 'read' | 'write' | 'remove'>;
  readonly order: Pick<ChangeOrder, 'run' | 'begin'>;
  readonly steps: Pick<BrowserSteps, 'cancel'>;
  readonly tokens: Pick<TokenKeeper<Connection, never>, 'seed' | 'forget'>;
  readonly workspaceOpen: () => boolean;
  /** Only Google has an address at which a grant is revoked. */
  readonly google: { readonly revokeUrl: string };
  readonly transport: AccountHttpTransport;
  readonly timing: { readonly requestTimeoutMs: number; readonly backoffBaseMs: number };
  readonly clock: Clock;
  readonly word: ConnectionWord;
  readonly log: ConnectionLog;
}

/** The connections of one kind that this computer holds, such as its mailboxes. */
export function heldConnections<Connection extends StoredAccount>({
  store,
  order,
  steps,
  tokens,
  workspaceOpen,
  google,
  transport,
  timing,
  clock,
  word,
  log,
}: HeldConnectionsPorts<Connection>) {
  const codes = CODES_OF[word];

  /** Null once the provider forgot the grant. */
  async function revocationRefused(
    { provider, refreshToken }: { provider: ConnectionProvider; refreshToken: string },
    deadlineAtMs: number,
  ): Promise<Refusal<ConnectionCode> | null> {
    const timeoutMs = Math.min(timing.requestTimeoutMs, deadlineAtMs - clock.elapsed());
    const result = await revokeAtGoogle(google, transport, refreshToken, timeoutMs, clock.now);
    if (result.kind === 'revoked') {
      log({ event: 'revoked', provider });
      return null;
    }
    const refusal =
      result.kind === 'unavailable'
        ? refused(
            `${codes}_PROVIDER_UNAVAILABLE`,
            result.retryAfterSeconds ?? retrySeconds(timing.backoffBaseMs),
          )
        : refused(`${codes}_FAILED`);
    log({ event: 'revoke-failed', provider, code: refusal.code });
    return refusal;
  }

  return Object.freeze({
    /** Also while the workspace is locked: it tells no more than which there are. */
    async list<Facts>(factsOf: (record: Connection) => Facts) {
      const accounts: Facts[] = [];
      for (const provider of CONNECTION_PROVIDERS) {
        try {
          const found = await store.read(provider);
          if (found.kind === 'ok') accounts.push(factsOf(found.record));
          if (found.kind === 'unreadable') {
            log({ event: 'record-unreadable', provider, code: found.failure });
          }
        } catch (error) {
          const code = isLocalShellError(error) ? 'keystore-unavailable' : 'list';
          log({ event: 'record-unreadable', provider, code });
          return refused(`${codes}_NOT_READY`);
        }
      }
      return { ok: true, accounts } as const;
    },

    /** Refuses where the connect is cancelled or the workspace locked before all is written. */
    keep(
      { record, accessToken, expiresAtMs, count }: BroughtConnection<Connection>,
      signal: AbortSignal,
      decide: (held: Connection | null) => Connection | KeepRefusal,
    ) {
      const { provider } = record;
      const isCancelled = () => signal.aborted || !workspaceOpen();
      const refuse = (code: ConnectionCode, reason: string) => {
        log({ event: 'connect-failed', provider, code: reason });
        return refused(code);
      };
      return order.run(provider, async () => {
        const held = await store.read(provider).catch(() => null);
        if (held === null) return refuse(`${codes}_NOT_READY`, 'keystore-unavailable');
        const decided = decide(held.kind === 'ok' ? held.record : null);
        if (typeof decided === 'string')
          return refuse(`${codes}_${KEEP_REFUSALS[decided]}`, decided);
        if (isCancelled()) return refuse(`${codes}_CONNECT_CANCELLED`, 'cancelled');
        try {
          await store.write(decided, () => {
            if (isCancelled()) return false;
            // No sooner: until then a renewal must still be able to keep a new refresh token.
            order.begin(provider);
            return true;
          });
        } catch {
          if (isCancelled()) return refuse(`${codes}_CONNECT_CANCELLED`, 'cancelled');
          log({ event: 'storage-failed', provider, code: 'write' });
          return refused(`${codes}_FAILED`);
        }
        // A lock in the last moment of the write leaves the connection, but no token in memory.
        if (!isCancelled()) tokens.seed(decided, accessToken, expiresAtMs);
        log({ event: 'connect-completed', provider, count });
        return { ok: true, record: decided } as const;
      });
    },

    /** A connection whose grant is to be revoked stays where that does not succeed in time. */
    async disconnect(
      { provider, accountId, revokeAtProvider }: CommonAsks['disconnect'],
      deadlineAtMs: number,
    ) {
      const isOthers = (held: OpenedConnection<Connection>) =>
        held.kind === 'ok' && held.record.accountId !== accountId;
      const held = await order.run(provider, () => store.read(provider)).catch(() => null);
      if (held === null) return refused(`${codes}_NOT_READY`);
      if (held.kind === 'absent') return DONE;
      if (isOthers(held)) return refused(`${codes}_OTHER_ACCOUNT`);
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
      if (end === 'other-account') return refused(`${codes}_OTHER_ACCOUNT`);
      if (end === 'failed') {
        log({ event: 'storage-failed', provider, code: 'remove' });
        return refused(`${codes}_FAILED`);
      }
      log({ event: 'disconnected', provider });
      // The file is gone, but its grant could not be read and so still stands at the provider.
      return revokeAtProvider && held.kind === 'unreadable' ? refused(`${codes}_FAILED`) : DONE;
    },
  });
}

const DONE = Object.freeze({ ok: true });
