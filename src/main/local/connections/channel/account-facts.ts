import {
  CONNECTION_PROVIDERS,
  type ConnectionProvider,
} from '../../../../shared/contracts/connection-providers.ts';
import {
  distinctListOf,
  type Guard,
  isInstant,
  isUuid,
  listOf,
  nullable,
  oneOf,
  readRecord,
  text,
} from '../../../../shared/strict-read.ts';

export const isAccountState = oneOf(['connected', 'needs-reconnect']);

/** What the backend program is told of a connected account. */
export type AccountFacts = NonNullable<ReturnType<ReturnType<typeof accountReading>['readFacts']>>;

/** In what the accounts of mailboxes and of drives are read otherwise. */
interface AccountRules {
  /** What neither an address nor a name may hold. */
  readonly unsafe: RegExp;
  readonly googleId: RegExp;
  /** All that is ever asked for. */
  readonly requested: Readonly<Record<ConnectionProvider, readonly string[]>>;
  readonly mostScopes: number;
}

export function accountReading({ unsafe, googleId, requested, mostScopes }: AccountRules) {
  const safe = (isText: Guard<string>): Guard<string> =>
    ((value: unknown) => isText(value) && !unsafe.test(value)) as Guard<string>;
  const isGoogleId = text(MOST_ID_CHARS, { pattern: googleId });
  const forms = {
    provider: oneOf(CONNECTION_PROVIDERS),
    accountId: text(MOST_ID_CHARS),
    /** The directory of a Microsoft account. */
    directoryId: nullable(isUuid),
    /** A drive's may be unknown. */
    address: nullable(safe(isAddressShaped)),
    displayName: nullable(safe(isVisibleName)),
    grantedScopes: listOf(text(MOST_SCOPE_CHARS)),
    connectedAt: isInstant,
    state: isAccountState,
  };

  function isAccountId(provider: ConnectionProvider, value: unknown): value is string {
    return provider === 'microsoft' ? isUuid(value) : isGoogleId(value);
  }

  /** Only scopes that are asked for, each once and in its own spelling. */
  function readGrantedScopes(
    provider: ConnectionProvider,
    value: unknown,
    allowed: readonly string[] = requested[provider],
  ): readonly string[] | null {
    const isGranted = distinctListOf(
      oneOf(requested[provider].filter(scope => allowed.includes(scope))),
      mostScopes,
    );
    return isGranted(value) ? Object.freeze([...value]) : null;
  }

  return Object.freeze({
    isAccountId,
    readGrantedScopes,
    readFacts(value: unknown, allowed?: readonly string[]) {
      const facts = readRecord(value, forms);
      if (facts === null) return null;
      const { provider, accountId, directoryId } = facts;
      if (!isAccountId(provider, accountId)) return null;
      if ((directoryId === null) !== (provider === 'google')) return null;
      const grantedScopes = readGrantedScopes(provider, facts.grantedScopes, allowed);
      return grantedScopes && { ...facts, grantedScopes };
    },
  });
}

export const googleScope = (name: string) => `https://www.googleapis.com/auth/${name}`;

const MOST_ID_CHARS = 255;
const MOST_SCOPE_CHARS = 256;
const isAddressShaped = text(320, {
  least: 3,
  pattern: /^[^\s@<>()[\]\\,;:"]+@[^\s@<>()[\]\\,;:"]+$/,
});
const isVisibleName = text(256, { pattern: /\S/ });
