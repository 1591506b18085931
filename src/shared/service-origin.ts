import { BUILD_VALUES } from './build-values.ts';
import { LOOPBACK_ADDRESS } from './contracts/local-constants.ts';

/** While false, no plain HTTP ever reaches an account service, not even on this computer. */
export const LOOPBACK_HTTP_BUILT_IN = BUILD_VALUES.loopbackHttp;

export function plainHttpAllowed(hostname: string): boolean {
  return LOOPBACK_HTTP_BUILT_IN && !BUILD_VALUES.packaged && hostname === LOOPBACK_ADDRESS;
}

/** An account service's own origin: HTTPS or, where the run allows it, this computer itself. */
export function isServiceOrigin(value: string, allowLoopbackHttp: boolean): boolean {
  if (!URL.canParse(value)) return false;
  const { origin, protocol, hostname } = new URL(value);
  const loopback = protocol === 'http:' && allowLoopbackHttp && plainHttpAllowed(hostname);
  return origin === value && (protocol === 'https:' || loopback);
}
