import { LOOPBACK_ADDRESS } from '../../../../shared/contracts/local-constants.ts';
import { entriesOf, recordOf } from '../../../../shared/record-of.ts';
import {
  isSafeTransport,
  LOOPBACK_HTTP_BUILT_IN,
  plainHttpAllowed,
} from '../../../../shared/service-origin.ts';
import { type Fields, type Guard, isBoolean, oneOf, text } from '../../../../shared/strict-read.ts';
import type { ReturnAddressHost } from '../../account/account-settings.ts';
import type { Ranges, RefuseSetting } from '../../configuration/checked-settings.ts';
import type { TokenKeeperTiming } from '../tokens/token-keeper.ts';
import { heldGoogleClientValue, withHiddenClientValue } from './google-client-values.ts';
import {
  googleAddresses,
  microsoftAddresses,
  microsoftProfileUrl,
  type PROVIDER_ORIGINS,
} from './provider-addresses.ts';

/** What the build settles. */
interface PinnedValues<Origin extends string, Client extends string, Switch extends string> {
  readonly origins: Readonly<Record<Origin, string>>;
  /** Also clients' second values. The empty text says that there is none. */
  readonly clients: Readonly<Record<Client, string>>;
  readonly switches: Readonly<Record<Switch, boolean>>;
}

/** Each of them, and where the browser comes back to, may be given in place of what is pinned. */
export type PinnedOverrides<Pinned extends PinnedValues<string, string, string>> = Partial<
  Record<
    | keyof Pinned['origins']
    | keyof Pinned['clients']
    | keyof Pinned['switches']
    | 'returnAddressHost',
    unknown
  >
>;

/** How a run may differ from an installed one. */
export interface SettingsContext {
  readonly allowLoopbackHttp?: boolean | undefined;
  readonly timing?: Fields | undefined;
}

interface PinnedSettingsOptions extends Pick<SettingsContext, 'allowLoopbackHttp'> {
  readonly refuse: RefuseSetting;
}

/** Takes what stands in place of the pinned values where a development run plays the providers. */
export function pinnedSettings<Origin extends string, Client extends string, Switch extends string>(
  { origins, clients, switches }: PinnedValues<Origin, Client, Switch>,
  given: Fields,
  { allowLoopbackHttp, refuse }: PinnedSettingsOptions,
) {
  const returnAddress = { returnAddressHost: LOOPBACK_ADDRESS } as const;
  const known = { ...origins, ...clients, ...switches, ...returnAddress };
  const unknown = Object.keys(given).find(name => !Object.hasOwn(known, name));
  if (unknown !== undefined) refuse(unknown);
  const developing = LOOPBACK_HTTP_BUILT_IN && allowLoopbackHttp === true;
  const plainHttp = developing && plainHttpAllowed(LOOPBACK_ADDRESS);

  function replaced<Name extends string, T>(
    pinned: Readonly<Record<Name, T>>,
    isRight: Guard<T>,
  ): Readonly<Record<Name, T>> {
    const names = entriesOf(pinned).map(([name]) => name);
    return recordOf(names, name => {
      const value = given[name];
      if (value === undefined) return pinned[name];
      return isRight(value) ? value : refuse(name);
    });
  }

  /** Only plain HTTP to this computer, written as an origin alone, may replace a provider's. */
  const isPlayedOrigin: Guard<string> = (value): value is string => {
    if (!isAddress(value) || !URL.canParse(value)) return false;
    const address = new URL(value);
    const isPlayed = address.protocol === 'http:' && isSafeTransport(address, developing);
    return isPlayed && address.origin === value;
  };

  return Object.freeze({
    ...replaced(origins, isPlayedOrigin),
    ...replaced(clients, (value): value is string => plainHttp && isClientId(value)),
    ...replaced(switches, (value): value is boolean => developing && isBoolean(value)),
    ...replaced<'returnAddressHost', ReturnAddressHost>(returnAddress, isReturnHost),
  });
}

const isAddress = text(300);
const isClientId = text(200, { least: 0, pattern: /^[\w.-]*$/ });
const isReturnHost = oneOf(['127.0.0.1', 'localhost']);

export const DEFAULT_CONNECTION_TIMING = Object.freeze({
  requestTimeoutMs: 15_000,
  backoffBaseMs: 10_000,
  backoffCapMs: 3_600_000,
  resumeSpreadMs: 3_000,
  validityMarginMs: 30_000,
} satisfies TokenKeeperTiming);

export const CONNECTION_TIMING_RANGES: Ranges<keyof TokenKeeperTiming> = Object.freeze({
  // A renewal ends while the shell may still answer the ask that waits for it.
  requestTimeoutMs: [200, 20_000],
  backoffBaseMs: [10, 3_600_000],
  backoffCapMs: [10, 3_600_000],
  resumeSpreadMs: [0, 60_000],
  validityMarginMs: [0, 120_000],
});

/** What this run goes by, pinned or given in its place. */
interface ResolvedValues extends Readonly<Record<keyof typeof PROVIDER_ORIGINS, string>> {
  readonly returnAddressHost: ReturnAddressHost;
}

export type MicrosoftSettings = ReturnType<typeof microsoftSettings>;

/** Where mailboxes or drives are connected at Microsoft, and as which client. */
export function microsoftSettings(
  {
    microsoftLoginOrigin: loginOrigin,
    microsoftGraphOrigin: graphOrigin,
    microsoftClientId: clientId,
    returnAddressHost,
  }: ResolvedValues & { readonly microsoftClientId: string },
  isSwitchedOn: boolean,
) {
  return {
    provider: 'microsoft',
    offered: isSwitchedOn && clientId !== '',
    clientId,
    loginOrigin,
    ...microsoftAddresses(loginOrigin),
    profileUrl: microsoftProfileUrl(graphOrigin),
    prompt: 'select_account',
    returnAddressHost,
    /** All that its connections may reach. */
    origins: [loginOrigin, graphOrigin],
  } as const;
}

interface GoogleClient {
  readonly clientId: string;
  /** In place of the one that comes with the packaged program; the empty text for that one. */
  readonly clientValue: string;
  /** The client that the maker registered, which Google takes only together with its value. */
  readonly makersOwn: string;
  readonly isSwitchedOn: boolean;
}

export type GoogleSettings = ReturnType<typeof googleSettings<object>>;

export function googleSettings<More extends object>(
  {
    googleAccountsOrigin: accountsOrigin,
    googleOAuthOrigin: oauthOrigin,
    returnAddressHost,
  }: ResolvedValues,
  { clientId, clientValue: given, makersOwn, isSwitchedOn }: GoogleClient,
  more: More,
  furtherOrigins: readonly string[] = [],
) {
  const clientValue = given || heldGoogleClientValue(clientId);
  const isUsable = clientId !== makersOwn || clientValue !== '';
  const settings = {
    provider: 'google',
    offered: isSwitchedOn && clientId !== '' && isUsable,
    clientId,
    ...googleAddresses(accountsOrigin, oauthOrigin),
    returnAddressHost,
    origins: [accountsOrigin, oauthOrigin, ...furtherOrigins],
    ...more,
  } as const;
  return withHiddenClientValue(settings, clientValue);
}

/** Both providers' together, each once. */
export function allowedOrigins(
  ...providers: readonly { readonly origins: readonly string[] }[]
): readonly string[] {
  return [...new Set(providers.flatMap(({ origins }) => origins))];
}
