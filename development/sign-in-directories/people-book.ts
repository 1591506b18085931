import { randomUUID } from 'node:crypto';
import type { AccountWay } from '../../src/main/local/account/service/account-ways.ts';
import { openBook } from '../book.ts';
import type { Person } from '../sign-in-tokens.ts';

/** Everybody who ever signed in at the played directories. */
export interface PeopleBook {
  /** Those who sign in so, the latest first. */
  of(ways: readonly AccountWay[]): readonly Person[];
  /** The person with this address, new where need be. */
  enter(person: Omit<Person, 'subject'>): Promise<Person>;
}

export async function openPeopleBook(file?: string): Promise<PeopleBook> {
  const { entries: people, save } = await openBook<Person>('people', file);
  return Object.freeze({
    of: (ways: readonly AccountWay[]) => people.filter(({ way }) => ways.includes(way)),
    async enter({ way, email, name }: Omit<Person, 'subject'>) {
      const present = people.find(person => person.email === email && person.way === way);
      if (present) return present;
      const person = { subject: randomUUID(), way, email, name };
      people.unshift(person);
      await save();
      return person;
    },
  });
}
