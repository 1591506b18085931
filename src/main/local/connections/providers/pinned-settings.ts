import { LOOPBACK_ADDRESS } from '../../../../shared/contracts/local-constants.ts';
import { entriesOf, recordOf } from '../../../../shared/record-of.ts';
import {
  isSafeTransport,
  LOOPBACK_HTTP_BUILT_IN,
  plainHttpAllowed,
} from '../../../../shared/service-origin.ts';
import { type Fields, type Guard, isBoolean, oneOf, text } from '../../../../shared/strict-read.ts';
import type { ReturnAddressHost } from '../../account/account-settings.ts';
import type { RefuseSetting } from '../../configuration/checked-settings.ts';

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
