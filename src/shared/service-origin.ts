import { BUILD_VALUES } from './build-values.ts';
import { LOOPBACK_ADDRESS } from './contracts/local-constants.ts';

/** While false, no plain HTTP ever reaches an account service, not even on this computer. */
export const LOOPBACK_HTTP_BUILT_IN = BUILD_VALUES.loopbackHttp;

export function plainHttpAllowed(hostname: string): boolean {
  return LOOPBACK_HTTP_BUILT_IN && !BUILD_VALUES.packaged && hostname === LOOPBACK_ADDRESS;
}

/** HTTPS or, where the run allows it, plain HTTP to this computer itself. */
export function isSafeTransport(
  { protocol, hostname }: Pick<URL, 'protocol' | 'hostname'>,
  allowLoopbackHttp: boolean,
): boolean {
  const loopback = protocol === 'http:' && allowLoopbackHttp && plainHttpAllowed(hostname);
  return protocol === 'https:' || loopback;
}

/** An account service's own origin, reached safely. */
export function isServiceOrigin(value: string, allowLoopbackHttp: boolean): boolean {
  if (!URL.canParse(value)) return false;
  const address = new URL(value);
  return address.origin === value && isSafeTransport(address, allowLoopbackHttp);
}
