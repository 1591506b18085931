import { serialQueue } from '../../../../shared/queues.ts';
import type { AccountRecord } from '../stored/sign-in-record.ts';
import type { SessionKeeperPorts, SessionToken } from './session-keeper.ts';

export type SignInInForce = ReturnType<typeof signInInForce>;

type SaveStep = 'renewal' | 'sign-in' | 'sign-out';

const MAX_TOKEN_MARGIN_MS = 10_000;

/** The one sign-in that counts, on the disk and in memory. */
export function signInInForce({
  records,
  scheduler,
  log,
}: Pick<SessionKeeperPorts, 'records' | 'scheduler' | 'log'>) {
  let record: AccountRecord | null = null;
  let token: { readonly text: string; readonly until: number } | null = null;
  let generation = 0;
  let removalOwed = false;
  /** A sign-out is written while a renewal is under way: neither may undo what the other wrote. */
  const disk = serialQueue();

  async function remove() {
    try {
      await records.remove();
      removalOwed = false;
    } catch {
      removalOwed = true;
      log({ event: 'storage-failed', code: 'remove' });
    }
  }

  async function write(next: AccountRecord) {
    await records.save(next);
    removalOwed = false;
  }

  /** Within the queue of the disk. */
  async function writeChange(members: Partial<AccountRecord>, step: SaveStep) {
    if (record === null) return false;
    try {
      await write({ ...record, ...members });
    } catch {
      log({ event: 'storage-failed', code: step });
      return false;
    }
    // Forgotten meanwhile: its removal waits for its turn.
    if (record === null) return false;
    record = { ...record, ...members };
    return true;
  }

  const change = (members: Partial<AccountRecord>, step: SaveStep) =>
    disk.run(() => writeChange(members, step));
  const saveNew = (next: AccountRecord) => disk.run(() => write(next));

  return Object.freeze({
    get record() {
      return record;
    },
    /** None while its sign-out waits to be told. */
    get signedIn() {
      return record?.signOutPending ? null : record;
    },
    get generation() {
      return generation;
    },
    /** The session token, as long as it surely lives. */
    get token() {
      return token !== null && scheduler.now() < token.until ? token.text : null;
    },

    /**
     * Gives the sign-in other members, on the disk first; answers false, and logs it, when the disk
     * refuses. Members that another change gave it meanwhile stay.
     */
    change,
    /** The same at once, whatever the disk will say. */
    changeNow(members: Partial<AccountRecord>, step: SaveStep) {
      if (record !== null) record = { ...record, ...members };
      return change(members, step);
    },
    /** Marks it as signed out: from then on earlier requests no longer speak for it. */
    markSignedOut: () =>
      disk.run(async () => {
        if (record === null || record.signOutPending) return 'not-signed-in';
        if (!(await writeChange({ signOutPending: true }, 'sign-out'))) return 'refused';
        generation += 1;
        return 'marked';
      }),
    /**
     * Another chain of sessions for the same sign-in; whoever signs out meanwhile is signed out of it
     * too. Answers false, and logs it, when the disk refuses.
     */
    changeChain: ({ signOutPending: _, ...chain }: AccountRecord) =>
      disk.run(async () => {
        const isChanged = await writeChange(chain, 'sign-in');
        if (isChanged) generation += 1;
        return isChanged;
      }),
    /** Throws when the disk refuses. */
    saveNew,
    /** Another sign-in. */
    replace(next: AccountRecord) {
      record = next;
      generation += 1;
    },
    setToken({ sessionToken, sessionExpiresIn }: SessionToken, issuedAtMs: number) {
      const life = sessionExpiresIn * 1000;
      const until = issuedAtMs + life - Math.min(MAX_TOKEN_MARGIN_MS, life / 10);
      token = { text: sessionToken, until };
    },
    dropToken() {
      token = null;
    },
    async forget() {
      record = null;
      token = null;
      generation += 1;
      await disk.run(remove);
    },
    /** Removes what `forget` could not: else the next run would be signed in again. */
    removeForgotten: () => disk.run(() => (removalOwed ? remove() : undefined)),
  });
}
