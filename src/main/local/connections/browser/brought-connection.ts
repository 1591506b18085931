import type { ConnectionProvider } from '../../../../shared/contracts/connection-providers.ts';
import type { BroughtConnection } from '../held-connections.ts';
import type { Tokens } from '../tokens/token-answer.ts';
import { shownNameOf } from './shown-name.ts';

/** The account that let the workspace in, as far as the provider told of it. */
export interface BroughtAccount {
  readonly provider: ConnectionProvider;
  readonly accountId: string;
  readonly directoryId: string | null;
  readonly grantedScopes: readonly string[];
  /** The first that makes a valid record is the account's. */
  readonly addresses: readonly unknown[];
  /** The first that shows anything is its name. */
  readonly names: readonly unknown[];
}

/** Null where nothing of all this makes a valid record. */
export function broughtConnection<Connection, Account extends BroughtAccount>(
  readRecord: (provider: ConnectionProvider, value: unknown) => Connection | null,
  { addresses, names, ...account }: Account,
  { accessToken, refreshToken, expiresInSeconds }: Tokens,
  { sentAtMs, nowMs }: { readonly sentAtMs: number; readonly nowMs: number },
): BroughtConnection<Connection> | null {
  const displayName = names.map(shownNameOf).find(name => name !== null) ?? null;
  const connectedAt = new Date(nowMs).toISOString();
  for (const address of addresses) {
    const record = readRecord(account.provider, {
      ...account,
      address,
      displayName,
      connectedAt,
      state: 'connected',
      refreshToken,
    });
    if (record) return { record, accessToken, expiresAtMs: sentAtMs + expiresInSeconds * 1000 };
  }
  return null;
}
