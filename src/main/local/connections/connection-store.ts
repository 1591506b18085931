import type { ConnectionFileFailure } from './connection-envelope.ts';

/** What every stored connection has, of a mailbox or of a drive. */
export interface ConnectionRecord<Provider extends string = string> {
  readonly provider: Provider;
  readonly refreshToken: string | null;
}

/**
 * One sealed file for each provider. It orders no calls: its users run all that changes one
 * provider's file in that provider's queue. Reads and writes throw a `LocalShellError` while the
 * key store is away; nothing is changed then.
 */
export interface ConnectionStore<Record extends ConnectionRecord> {
  file(provider: Record['provider']): string;
  /** Makes the folder and sweeps what an interrupted write left there. */
  prepare(): Promise<void>;
  read(provider: Record['provider']): Promise<StoredConnection<Record>>;
  /** Resolves once the disk holds exactly this record. */
  write(record: Record): Promise<void>;
  /** Also when it is gone already. */
  remove(provider: Record['provider']): Promise<void>;
  /** Wipes the key, for good. */
  close(): void;
}

export type StoredConnection<Record> =
  | { readonly kind: 'absent' }
  | { readonly kind: 'unreadable'; readonly failure: ConnectionFileFailure }
  | { readonly kind: 'ok'; readonly record: Record };
