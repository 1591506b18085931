import { safely } from './guarded.ts';

/** Whom a mail or phone address reaches, as a person writes it: without the scheme and what comes along. */
export function reachedBy(address: string): string {
  const [, written = ''] = /^[^:]*:([^?]*)/s.exec(address) ?? [];
  const target = safely(() => decodeURIComponent(written), written);
  return target.replace(/\s+/g, ' ').trim();
}
