import { BUILD_VALUES } from '../../../shared/build-values.ts';
import { LOOPBACK_ADDRESS } from '../build/local-constants.ts';

/** While false, no plain HTTP ever reaches an account service, not even on this computer. */
export const LOOPBACK_HTTP_BUILT_IN = BUILD_VALUES.loopbackHttp;

export function plainHttpAllowed(hostname: string): boolean {
  return LOOPBACK_HTTP_BUILT_IN && hostname === LOOPBACK_ADDRESS;
}

/** Whether a fresh sign-in of such an account proves who sits at the computer. */
export function pinWayBackBySignInOffered(accountWay: string | null): boolean {
  return accountWay === 'platform-email' || accountWay === 'administrator';
}
