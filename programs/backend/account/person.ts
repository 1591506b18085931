import { serialQueue } from '../../../src/shared/queues.ts';
import {
  isInstant,
  isUuid,
  listOf,
  readRecord,
  record,
  text,
} from '../../../src/shared/strict-read.ts';
import type { Engine } from '../../shared/engine-calls.ts';
import { ProgramError } from '../../shared/program-error.ts';

/** The workspace's one person: the account it is bound to and the sessions that are open. */
interface Person {
  readonly accountId: string;
  /** The account service that named the account. */
  readonly issuer: string;
  /** The account's registration of this computer. */
  readonly deviceId: string;
  /** The workspace's own language. */
  readonly language: string;
  readonly createdAt: string;
  /** Kept with the person, so that a restart of this program neither ends nor revives one. */
  readonly sessions: readonly OpenSession[];
}

export interface OpenSession {
  readonly id: string;
  readonly expiresAt: string;
}

export type PersonKeeper = Awaited<ReturnType<typeof personKeeper>>;

type Change = (person: Person | null) => Person | null;

export async function personKeeper(engine: Pick<Engine, 'readPerson' | 'writePerson'>) {
  const kept = await engine.readPerson();
  let person: Person | null = kept && readRecord(kept, PERSON);
  if (kept && !person) throw new ProgramError('LOCAL_ACCOUNT_STATE_INVALID');
  const writes = serialQueue();

  return Object.freeze({
    current: () => person,
    /**
     * Changes the person at once and answers when the engine has kept it. A change that could not
     * be kept is taken back by `undo`; without one it holds until this program ends.
     */
    async change(next: Change, undo: Change = same => same) {
      person = next(person);
      try {
        // Each write keeps what holds at its turn: a lock behind a sign-in is never overwritten.
        await writes.run(() => engine.writePerson(person && { ...person }));
      } catch (error) {
        person = undo(person);
        throw error;
      }
    },
  });
}

const PERSON = {
  accountId: isUuid,
  issuer: text(512),
  deviceId: isUuid,
  language: text(35),
  createdAt: isInstant,
  sessions: listOf(record({ id: isUuid, expiresAt: isInstant })),
};
