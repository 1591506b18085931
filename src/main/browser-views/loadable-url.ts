import { isLocalHttpUrl, parseUrl } from '../web-safety/addresses.ts';

/** The address as the engine takes it, or null: no page of a view loads it. */
export function loadableUrl(value: unknown): string | null {
  const isBlank = typeof value === 'string' && value.trim().toLowerCase() === 'about:blank';
  return isBlank ? 'about:blank' : siteUrl(value);
}

/** The same, but never an empty page. */
export function siteUrl(value: unknown): string | null {
  const address = typeof value === 'string' ? parseUrl(value) : null;
  if (address === null) return null;
  return address.protocol === 'https:' || isLocalHttpUrl(address) ? address.href : null;
}
