import { LOCAL_ORIGIN } from '../../shared/contracts/local-constants.ts';
import { CONTROL_OR_DIRECTION } from '../../shared/strict-read.ts';
import { isPublicWebAddress } from '../web-safety/network-hosts.ts';

const LOCAL_OPEN_EXTERNAL_MAX_LENGTH = 4096;
const MAX_MAIL_OR_PHONE_LENGTH = 2048;
const ENCODED_DANGEROUS = /%0[ad]|%c2%[89][0-9a-f]|%d8%9c|%e2%80%(?:8[ef]|a[89a-e])|%e2%81%a[6-9]/i;

type OpenExternalDecision = 'refuse' | 'mail-or-phone' | 'own-page' | 'outside-web';

/** What becomes of an address that a page wants opened outside the application. */
export function localOpenExternalDecision(address: string): OpenExternalDecision {
  if (address.length > LOCAL_OPEN_EXTERNAL_MAX_LENGTH || address.trim() !== address) {
    return 'refuse';
  }
  if (address.startsWith('mailto:') || address.startsWith('tel:')) return 'mail-or-phone';
  if (!URL.canParse(address)) return 'refuse';
  const url = new URL(address);
  if (isPublicWebAddress(url)) return 'outside-web';
  const isOwnPage = url.origin === LOCAL_ORIGIN && url.username === '' && url.password === '';
  return isOwnPage ? 'own-page' : 'refuse';
}

/** Which program the address is for; null: it is no plain mail or phone address, and none gets it. */
export function externalAddressKind(address: unknown): 'email' | 'phone' | null {
  if (typeof address !== 'string' || address.trim() !== address) return null;
  if (mailOrPhoneFault(address) !== null) return null;
  if (address.startsWith('mailto:')) return 'email';
  return address.startsWith('tel:') ? 'phone' : null;
}

/** Why no program may get such an address, for the console; null: it may. */
export function mailOrPhoneFault(address: string): string | null {
  if (address.length > MAX_MAIL_OR_PHONE_LENGTH) {
    return `mailto/tel URL too long: ${address.length}`;
  }
  if (CONTROL_OR_DIRECTION.test(address)) return 'mailto/tel URL contains control / bidi chars';
  return ENCODED_DANGEROUS.test(address)
    ? 'mailto/tel URL contains URL-encoded CRLF / bidi chars'
    : null;
}
