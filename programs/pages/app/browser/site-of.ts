import { safely } from '../../../../src/shared/guarded.ts';

/** What the person knows the place by where an address leads; else the address itself. */
export function siteOf(address: string): string {
  return safely(() => new URL(address).host, '') || address;
}
