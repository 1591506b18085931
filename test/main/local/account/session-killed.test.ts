/*
 * Stops a session keeper at one early moment after another in its dealings with the disk and the
 * service, then starts a second keeper on what is left. A sign-in must still work then, and a
 * sign-out must still hold. The first run goes through wrapped ports that can hang for good; both
 * runs share one clock, disk and service, so the second sees just what the first got done.
 */
import { describe, expect, it } from 'vitest';
import { accountRecord } from './account-record.ts';
import { computer, said } from './session-rig.ts';

describe('a kill', () => {
  /** Ends the program before its n-th word to the disk or the service, or right after it. */
  async function livesUntil(n: number, after: boolean, signsOut: boolean) {
    const at = computer();
    let steps = 0;
    const killed = new Promise<never>(() => {});
    const step = () => {
      steps += 1;
      // With n = 1 the first word passes and the second never returns: it is not done at all, or,
      // with `after`, done and its answer lost. A promise that never settles also keeps the
      // caller's catch and finally blocks from running, as a real kill would.
      return steps > n ? killed : Promise.resolve();
    };
    const answered = async <T>(work: () => Promise<T>): Promise<T> => {
      if (!after) await step();
      const answer = await work();
      if (after) await step();
      return answer;
    };
    const { service, disk, clock } = at;
    const keeper = at.run({
      records: {
        save: record => answered(() => disk.save(record)),
        remove: () => answered(() => disk.remove()),
      },
      service: {
        renewSession: (key, given) => answered(() => service.renewSession(key, given)),
        endSession: (key, token) => answered(() => service.endSession(key, token)),
      },
    });
    let signedOutHere = false;
    const live = async () => {
      await keeper.ensureSession();
      if (signsOut) {
        await keeper.signOut(() => {
          signedOutHere = true;
        });
      } else {
        keeper.invalidate('ses_2');
        await keeper.ensureSession();
      }
    };
    void live();
    await clock.advance(0);
    return { ...at, signedOutHere };
  }

  const MOMENTS = Array.from({ length: 6 }, (_, n) => [
    { n, after: false },
    { n, after: true },
  ]).flat();

  it.each(MOMENTS)('leaves a sign-in that works: %o', async ({ n, after }) => {
    const { clock, run } = await livesUntil(n, after, false);
    // Twenty seconds is inside the rig's repeat window of 60, so a handle spent just before the
    // kill still gets its answer again.
    await clock.advance(20_000);
    expect(said(await run().ensureSession())).toMatch(/^ses_/);
  });

  it.each(MOMENTS)('leaves a sign-out that holds: %o', async ({ n, after }) => {
    const { service, disk, signedOutHere, clock, run } = await livesUntil(n, after, true);
    const keeper = run();
    const session = await keeper.ensureSession();
    // The kill came before the mark was saved and before the caller was told, so the sign-in still
    // stands.
    if (!signedOutHere && disk.record?.signOutPending === false)
      return expect(session.ok).toBe(true);
    expect(said(session)).toBe('not-signed-in');
    await clock.advance(60_000);
    expect([service.signedOut, disk.record]).toEqual([true, null]);
  });

  it('that lasted too long leaves a computer that can sign in again', async () => {
    const { service, disk, clock, run } = await livesUntil(1, true, false);
    // The renewal was done and its answer lost. An hour later the repeat window is over, and
    // presenting the spent handle ends the chain.
    await clock.advance(3_600_000);
    const keeper = run();
    expect(said(await keeper.ensureSession())).toBe('sign-in-needed');
    expect(disk.record).toBeNull();
    await keeper.adoptNew(accountRecord(), service.start(), clock.now());
    expect(said(await keeper.ensureSession())).toMatch(/^ses_/);
  });
});
