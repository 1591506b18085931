import { randomBytes } from 'node:crypto';
import type { ConnectionProvider } from '../../src/shared/contracts/connection-providers.ts';
import { openBook } from '../book.ts';
import type { Person } from '../sign-in-tokens.ts';

/** What a person allowed a program, for as long as nobody takes it back. */
export interface Grant {
  readonly provider: ConnectionProvider;
  readonly person: Person;
  readonly scope: string;
  /** The refresh token that ends once this grant's own is used. */
  readonly replaces?: string;
}

/** Mailboxes and drives stay connected from run to run. */
export async function openGrants(file?: string) {
  const { entries, save } = await openBook<readonly [refreshToken: string, Grant]>('grants', file);
  const placeOf = (refreshToken: string) => entries.findIndex(([token]) => token === refreshToken);
  return Object.freeze({
    /** A refresh token for the grant. */
    async add(grant: Grant) {
      const refreshToken = randomBytes(48).toString('base64url');
      entries.push([refreshToken, grant]);
      await save();
      return refreshToken;
    },
    of: (refreshToken: string) => entries[placeOf(refreshToken)]?.[1],
    /** Whether there was one. */
    async remove(refreshToken: string) {
      const place = placeOf(refreshToken);
      if (place >= 0) entries.splice(place, 1);
      await save();
      return place >= 0;
    },
    /** As when the person ends them on the provider's own pages. */
    async clear() {
      entries.length = 0;
      await save();
    },
  });
}
