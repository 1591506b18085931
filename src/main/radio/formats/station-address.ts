import { isWebUrl } from '../../web-safety/addresses.ts';

/** An address as stations and their lists write it; null for what is none, or names a person too. */
export function readStationAddress(raw: string, base?: URL): URL | null {
  const text = raw.trim();
  if (text === '' || text.length > MAX_LENGTH || !URL.canParse(text, base)) return null;
  const url = new URL(text, base);
  return isWebUrl(url) && url.username === '' && url.password === '' ? url : null;
}

const MAX_LENGTH = 2048;
