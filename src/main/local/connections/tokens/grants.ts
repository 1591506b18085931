import type { ConnectionProvider } from '../../../../shared/contracts/connection-providers.ts';
import { NO_SPAN, type Span } from '../../../../shared/spans.ts';
import { isLocalShellError } from '../../vault/shell-error.ts';
import type { OpenedConnection } from '../stored/connection-envelope.ts';
import type { StoredAccount } from '../stored/stored-account.ts';
import type { TokenKeeperPorts } from './token-keeper.ts';

/** What is known of a provider's connection since it was last connected or disconnected. */
export interface Grant<Connection> {
  readonly generation: number;
  /** In memory only, and never through a lock. */
  token: HeldToken | null;
  /** Stands in for the file, which could not be written. */
  newer: Connection | null;
  failuresInARow: number;
  /** No renewal goes out meanwhile. */
  pause: Span;
}

export interface HeldToken {
  readonly accountId: string;
  readonly accessToken: string;
  readonly life: Span;
  readonly grantedScopes: readonly string[];
}

/** Nothing failed of late. */
const CALM = Object.freeze({ failuresInARow: 0, pause: NO_SPAN });

export function calm(grant: Grant<unknown>) {
  Object.assign(grant, CALM);
}

export type Grants<Connection extends StoredAccount> = ReturnType<typeof createGrants<Connection>>;

export interface FoundGrant<Connection> {
  readonly grant: Grant<Connection>;
  readonly stored: OpenedConnection<Connection> | { readonly kind: 'out-of-reach' };
}

/** A connect or a disconnect that overtakes a write wins, and nothing is written. */
type WriteEnd = 'written' | 'failed' | 'overtaken';

/** The grants in force, and their records, which are read and written in the providers' queues. */
export function createGrants<Connection extends StoredAccount>({
  store,
  order,
  log,
}: Pick<TokenKeeperPorts<Connection>, 'store' | 'order' | 'log'>) {
  const grants = new Map<ConnectionProvider, Grant<Connection>>();

  const isInForce = (provider: ConnectionProvider, grant: Grant<Connection>) =>
    grant.generation === order.generation(provider);

  function of(provider: ConnectionProvider): Grant<Connection> {
    const known = grants.get(provider);
    if (known && isInForce(provider, known)) return known;
    const grant = { generation: order.generation(provider), token: null, newer: null, ...CALM };
    grants.set(provider, grant);
    return grant;
  }

  async function read(provider: ConnectionProvider): Promise<FoundGrant<Connection>['stored']> {
    try {
      const stored = await store.read(provider);
      if (stored.kind === 'unreadable') {
        log({ event: 'record-unreadable', provider, code: stored.failure });
      }
      return stored;
    } catch (error) {
      // The key store is away, which its own refusals tell.
      if (!isLocalShellError(error))
        log({ event: 'unexpected-failure', provider, code: 'renewal' });
      return { kind: 'out-of-reach' };
    }
  }

  async function writeNow(record: Connection, grant: Grant<Connection>): Promise<WriteEnd> {
    const { provider } = record;
    if (!isInForce(provider, grant)) return 'overtaken';
    try {
      await store.write(record);
      grant.newer = null;
      return 'written';
    } catch {
      grant.newer = record;
      log({ event: 'storage-failed', provider, code: 'write' });
      return 'failed';
    }
  }

  return Object.freeze({
    /** A fresh one once a connect or a disconnect came between. */
    of,
    isInForce,
    find: (provider: ConnectionProvider) =>
      // In the queue: a file that a connect is just replacing must not be renewed as the new one.
      order.run(provider, async () => {
        const grant = of(provider);
        const { newer } = grant;
        const stored = newer ? ({ kind: 'ok', record: newer } as const) : await read(provider);
        return { grant, stored };
      }),
    write: (record: Connection, grant: Grant<Connection>) =>
      order.run(record.provider, () => writeNow(record, grant)),
    /** Tries once more what could not be written. */
    writeNewer() {
      for (const [provider, grant] of grants) {
        void order.run(provider, async () => grant.newer && writeNow(grant.newer, grant));
      }
    },
    dropTokens() {
      for (const grant of grants.values()) grant.token = null;
    },
  });
}
