import { serialQueue } from '../../../src/shared/queues.ts';
import {
  type Guarded,
  isInstant,
  isUuid,
  listOf,
  type Read,
  readRecord,
  record,
  text,
} from '../../../src/shared/strict-read.ts';
import type { Engine } from '../../shared/engine-calls.ts';
import { ProgramError } from '../../shared/program-error.ts';

export type OpenSession = Guarded<typeof isOpenSession>;

export type PersonKeeper = Awaited<ReturnType<typeof personKeeper>>;

/** The workspace's one person: the account it is bound to and the sessions that are open. */
type Person = Read<typeof PERSON>;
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

const isOpenSession = record({ id: isUuid, expiresAt: isInstant });
const PERSON = {
  accountId: isUuid,
  /** The account service that named the account. */
  issuer: text(512),
  /** The account's registration of this computer. */
  deviceId: isUuid,
  /** The workspace's own language. */
  language: text(35),
  createdAt: isInstant,
  /** Kept with the person, so that a restart of this program neither ends nor revives one. */
  sessions: listOf(isOpenSession),
};
