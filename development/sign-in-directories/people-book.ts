import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { AccountWay } from '../../src/main/local/account/service/account-ways.ts';
import { writeFileAtomic } from '../../src/shared/atomic-file.ts';
import { isRecord, parseJson } from '../../src/shared/strict-read.ts';
import type { Person } from '../sign-in-tokens.ts';

/** Everybody who ever signed in at the played directories. */
export interface PeopleBook {
  /** Those who sign in so, the latest first. */
  of(ways: readonly AccountWay[]): readonly Person[];
  /** The person with this address, new where need be. */
  enter(person: Omit<Person, 'subject'>): Promise<Person>;
}

const FORMAT = 'kelvora-development-people/1';

/** Without a file, all are forgotten with the run. */
export async function openPeopleBook(file?: string): Promise<PeopleBook> {
  const stored = file === undefined ? null : parseJson(await readFile(file).catch(() => ''));
  const known = isRecord(stored) && stored.format === FORMAT;
  const people = known ? (stored.people as Person[]) : [];
  return Object.freeze({
    of: (ways: readonly AccountWay[]) => people.filter(({ way }) => ways.includes(way)),
    async enter({ way, email, name }: Omit<Person, 'subject'>) {
      const present = people.find(person => person.email === email && person.way === way);
      if (present) return present;
      const person = { subject: randomUUID(), way, email, name };
      people.unshift(person);
      if (file !== undefined)
        await writeFileAtomic(file, JSON.stringify({ format: FORMAT, people }, null, 2));
      return person;
    },
  });
}
