import { LOOPBACK_ADDRESS } from '../../../../shared/contracts/local-constants.ts';
import {
  isSafeTransport,
  LOOPBACK_HTTP_BUILT_IN,
  plainHttpAllowed,
} from '../../../../shared/service-origin.ts';
import { type Fields, isBoolean, oneOf, text } from '../../../../shared/strict-read.ts';
import type { ReturnAddressHost } from '../../account/account-settings.ts';

export interface PinnedSettingsOptions<Name extends string> {
  /** What may be given in place of a pinned value; another name is refused. */
  readonly names: readonly Name[];
  readonly allowLoopbackHttp: boolean;
  /** Throws the error that names the setting. */
  readonly refuse: (setting: string) => never;
}

/** Reads what stands in place of the pinned values where a development run plays the providers. */
export function pinnedSettings<Name extends string>(
  overrides: Partial<Record<Name, unknown>>,
  { names, allowLoopbackHttp, refuse }: PinnedSettingsOptions<Name>,
) {
  const given: Fields = overrides;
  const unknown = Object.keys(given).find(name => !(names as readonly string[]).includes(name));
  if (unknown !== undefined) refuse(unknown);
  const developing = LOOPBACK_HTTP_BUILT_IN && allowLoopbackHttp;
  const plainHttp = developing && plainHttpAllowed(LOOPBACK_ADDRESS);

  return Object.freeze({
    /** Only plain HTTP to this computer, written as an origin alone, may replace a provider's. */
    originOf(setting: Name, pinned: string): string {
      const value = given[setting];
      if (value === undefined) return pinned;
      if (!isAddress(value) || !URL.canParse(value)) return refuse(setting);
      const address = new URL(value);
      const isPlayed = address.protocol === 'http:' && isSafeTransport(address, developing);
      return isPlayed && address.origin === value ? value : refuse(setting);
    },
    /** Also a client's second value. The empty text says that there is none. */
    clientIdOf(setting: Name, pinned: string): string {
      const value = given[setting];
      if (value === undefined) return pinned;
      return plainHttp && isClientId(value) ? value : refuse(setting);
    },
    switchOf(setting: Name, pinned: boolean): boolean {
      const value = given[setting];
      if (value === undefined) return pinned;
      return developing && isBoolean(value) ? value : refuse(setting);
    },
    returnAddressHost(): ReturnAddressHost {
      const { returnAddressHost: host = LOOPBACK_ADDRESS } = given;
      return isReturnHost(host) ? host : refuse('returnAddressHost');
    },
  });
}

const isAddress = text(300);
const isClientId = text(200, { least: 0, pattern: /^[\w.-]*$/ });
const isReturnHost = oneOf(['127.0.0.1', 'localhost']);
