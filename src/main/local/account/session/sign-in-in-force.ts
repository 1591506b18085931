import type { AccountRecord } from '../stored/sign-in-record.ts';
import type { SessionKeeperPorts, SessionToken } from './session-keeper.ts';

/** The one sign-in that counts, on the disk and in memory. */
export interface SignInInForce {
  readonly record: AccountRecord | null;
  /** None while its sign-out waits to be told. */
  readonly signedIn: AccountRecord | null;
  readonly generation: number;
  /** The session token, as long as it surely lives. */
  readonly token: string | null;

  /** Saves a change first; answers false, and logs it, when the disk refuses. */
  save(record: AccountRecord, step: SaveStep): Promise<boolean>;
  /** Throws when the disk refuses. */
  saveNew(record: AccountRecord): Promise<void>;
  /** The same sign-in with other members. */
  update(record: AccountRecord): void;
  /** Another sign-in, or another state of it in which earlier requests no longer speak for it. */
  replace(record: AccountRecord): void;
  setToken(given: SessionToken, issuedAtMs: number): void;
  dropToken(): void;
  forget(): Promise<void>;
  /** Removes what `forget` could not: else the next run would be signed in again. */
  removeForgotten(): Promise<void>;
}

export type SaveStep = 'renewal' | 'sign-in' | 'sign-out';

const MAX_TOKEN_MARGIN_MS = 10_000;

export function signInInForce({
  records,
  scheduler,
  log,
}: Pick<SessionKeeperPorts, 'records' | 'scheduler' | 'log'>): SignInInForce {
  let record: AccountRecord | null = null;
  let token: { readonly text: string; readonly until: number } | null = null;
  let generation = 0;
  let removalOwed = false;

  async function remove() {
    try {
      await records.remove();
      removalOwed = false;
    } catch {
      removalOwed = true;
      log({ event: 'storage-failed', code: 'remove' });
    }
  }

  async function saveNew(next: AccountRecord) {
    await records.save(next);
    removalOwed = false;
  }

  return Object.freeze({
    get record() {
      return record;
    },
    get signedIn() {
      return record?.signOutPending ? null : record;
    },
    get generation() {
      return generation;
    },
    get token() {
      return token !== null && scheduler.now() < token.until ? token.text : null;
    },

    async save(next: AccountRecord, step: SaveStep) {
      try {
        await saveNew(next);
        return true;
      } catch {
        log({ event: 'storage-failed', code: step });
        return false;
      }
    },
    saveNew,
    update(next: AccountRecord) {
      record = next;
    },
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
      await remove();
    },
    async removeForgotten() {
      if (removalOwed) await remove();
    },
  });
}
