import { CONTROL_OR_DIRECTION } from '../../shared/strict-read.ts';

const MAX_ADDRESS_LENGTH = 2048;
const ENCODED_DANGEROUS = /%0[ad]|%c2%[89][0-9a-f]|%d8%9c|%e2%80%(?:8[ef]|a[89a-e])|%e2%81%a[6-9]/i;

/** Which program the address is for; null: it is no plain mail or phone address, and none gets it. */
export function externalAddressKind(address: unknown): 'email' | 'phone' | null {
  if (typeof address !== 'string' || address.trim() !== address) return null;
  if (mailOrPhoneFault(address) !== null) return null;
  if (address.startsWith('mailto:')) return 'email';
  return address.startsWith('tel:') ? 'phone' : null;
}

/** Why no program may get such an address, for the console; null: it may. */
export function mailOrPhoneFault(address: string): string | null {
  if (address.length > MAX_ADDRESS_LENGTH) return `mailto/tel URL too long: ${address.length}`;
  if (CONTROL_OR_DIRECTION.test(address)) return 'mailto/tel URL contains control / bidi chars';
  return ENCODED_DANGEROUS.test(address)
    ? 'mailto/tel URL contains URL-encoded CRLF / bidi chars'
    : null;
}
