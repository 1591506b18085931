import { safely } from '../../shared/guarded.ts';

export function parseUrl(text: string): URL | null {
  return safely(() => new URL(text), null);
}

/** Null for what no server of the web answers. */
export function parseWebUrl(text: string): URL | null {
  const address = parseUrl(text);
  return address !== null && isWebUrl(address) ? address : null;
}

export function isWebUrl({ protocol }: URL): boolean {
  return protocol === 'https:' || protocol === 'http:';
}

/** This computer itself, by the names under which a page on trial is served. */
export function isLocalHttpUrl({ protocol, hostname }: URL): boolean {
  return protocol === 'http:' && ['localhost', '127.0.0.1', '[::1]'].includes(hostname);
}
