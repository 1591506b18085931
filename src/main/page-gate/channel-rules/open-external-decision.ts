/*
 * Sorts an address from a page into four outcomes. The order counts: type, length and surrounding
 * blanks come first, then mail and phone, which skip the URL checks, then the public web and the
 * own origin.
 */
import { LOCAL_ORIGIN } from '../../../shared/contracts/local-constants.ts';
import { isPublicWebAddress } from '../../web-safety/network-hosts.ts';

const LOCAL_OPEN_EXTERNAL_MAX_LENGTH = 4096;

export type OpenExternalDecision = 'refuse' | 'mail-or-phone' | 'own-page' | 'outside-web';

/** What becomes of an address that a page wants opened outside the application. */
export function localOpenExternalDecision(address: unknown): OpenExternalDecision {
  if (typeof address !== 'string' || address.length > LOCAL_OPEN_EXTERNAL_MAX_LENGTH) {
    return 'refuse';
  }
  if (address.trim() !== address) return 'refuse';
  if (address.startsWith('mailto:') || address.startsWith('tel:')) return 'mail-or-phone';
  if (!URL.canParse(address)) return 'refuse';
  const url = new URL(address);
  if (isPublicWebAddress(url)) return 'outside-web';
  // An origin leaves out user name and password, so both are checked separately.
  const isOwnPage = url.origin === LOCAL_ORIGIN && url.username === '' && url.password === '';
  return isOwnPage ? 'own-page' : 'refuse';
}
