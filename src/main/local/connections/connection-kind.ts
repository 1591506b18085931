import type { ConnectionProvider } from '../../../shared/contracts/connection-providers.ts';
import type { PartKeyPurpose } from '../parts/part-keys.ts';
import type { TokenAsk } from './channel/common-messages.ts';
import type { ConnectionCode, ConnectionWord } from './connection-codes.ts';
import type { ProviderError } from './providers/provider-errors.ts';
import type { StoredAccount } from './stored/stored-account.ts';
import type { Tokens } from './tokens/token-answer.ts';

/** What tells mailboxes from drives, wherever they are kept, sealed and renewed. */
export interface ConnectionKind<
  Connection extends StoredAccount = StoredAccount,
  Ask extends TokenAsk = TokenAsk,
> {
  /** In the names of its files, messages and codes. */
  readonly word: ConnectionWord;
  readonly keyPurpose: PartKeyPurpose;
  /** The valid record, with its members in the order in which they are sealed; or null. */
  readRecord(provider: ConnectionProvider, value: unknown): Connection | null;
  /** Whether tokens are given out where its provider is offered, or not any more. */
  isServed(settings: { readonly provider: ConnectionProvider; readonly offered: boolean }): boolean;
  /** Whether the scopes suffice for the ask; without one, for the connection to be of any use. */
  covers(provider: ConnectionProvider, scopes: readonly string[], ask?: Ask): boolean;
  /** All that a renewal may ask for. */
  renewableScopes(record: Connection): readonly string[];
  /** Why a renewal's answer is not used, though its grant goes on. */
  refuseAnswer?(provider: ConnectionProvider, tokens: Tokens): string | null;
  /** What whoever asks is told of a grant's end; null for one that no longer covers the use. */
  codeOfEnd(error: ProviderError | null): ConnectionCode;
}
