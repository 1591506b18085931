/*
 * Checks that a sign-out takes hold on this computer at once, even when the network, the disk or a
 * request under way stands in its way. `signOut` answers `told` when the service knows and
 * `pending` when it does not. A record marked `signOutPending` carries the unfinished part over to
 * a later try or the next run; when the disk cannot keep that mark, the record is removed instead.
 */
import { describe, expect, it } from 'vitest';
import { settled } from '../../../support/manual-clock.ts';
import { accountRecord, handle } from './account-record.ts';
import { ANSWER_LOST, computer, REQUEST_LOST, said } from './session-rig.ts';

/** Nobody gives the new sign-in up. */
const WANTED = new AbortController().signal;

describe('a sign-out', () => {
  const pending = accountRecord({ signOutPending: true });

  it('holds here at once and is told when the network is back', async () => {
    const { service, disk, network, heard, clock, run } = computer();
    const keeper = run();
    await keeper.ensureSession();
    network.online = false;
    expect(await keeper.signOut(() => heard.push('signed out here'))).toBe('pending');
    expect(heard.slice(-2)).toEqual(['signed out here', 'sign-out-pending']);
    expect(disk.record?.signOutPending).toBe(true);
    expect(said(await keeper.ensureSession())).toBe('not-signed-in');
    await clock.advance(60_000);
    network.online = true;
    // The token is refused by now: a new one is worth one try.
    service.sessions.clear();
    // With its set of tokens empty the rig refuses ses_2. A renewal adds ses_3, which it is
    // willing to end.
    await clock.advance(30_000);
    expect([service.signedOut, disk.record]).toEqual([true, null]);
    expect(heard.at(-1)).toBe('sign-out-completed');
    expect(clock.waiting).toBe(0);
  });

  it('is told by the next run, and again after a failure', async () => {
    const { service, disk, clock, run } = computer({ record: pending });
    service.next = [REQUEST_LOST];
    const keeper = run();
    // Nothing may be sent in the first 14,999 ms; the lost request and the successful ones after
    // it fall in the next 10 seconds. The rig's fixed `random` of 0.5 keeps such delays the same
    // each time.
    await clock.advance(14_999);
    expect(service.presented).toEqual([]);
    await clock.advance(10_000);
    expect([service.signedOut, disk.record, keeper.currentRecord()]).toEqual([true, null, null]);
  });

  it('does not wait for a renewal that pauses between two tries', async () => {
    const { service, clock, run } = computer();
    service.next = [ANSWER_LOST, ANSWER_LOST, ANSWER_LOST];
    const keeper = run();
    const session = keeper.ensureSession();
    // The answers so far were lost, so the keeper knows only handle(1) while the service has moved
    // on to handle(2). The sign-out has to present handle(1) again, within the 60-second window,
    // to get a token it can end.
    await clock.advance(3000);
    const signOut = keeper.signOut(() => {});
    expect(said(await session)).toBe('not-signed-in');
    expect(await signOut).toBe('told');
    expect(service.presented.every(({ handle: sent }) => sent === handle(1))).toBe(true);
  });

  it.each([
    ['kept', []],
    ['refused by the disk', ['save'] as const],
  ])('waits for no request that is under way, and is %s', async (_, failing) => {
    const { service, disk, heard, run } = computer();
    const keeper = run();
    let answer = () => {};
    service.arriving = async request => {
      if (request === 'renew') await new Promise<void>(resolve => (answer = resolve));
    };
    const session = keeper.ensureSession();
    await settled();
    disk.failing = failing;
    const signOut = keeper.signOut(() => heard.push('signed out here'));
    await settled();
    expect(heard.at(-1)).toBe('signed out here');
    // A kept mark reads true, and `failing.length === 0` is true as well. With `['save']` the
    // record is gone, so the left side falls back to 'removed', and `false || 'removed'` gives the
    // same.
    expect(disk.record?.signOutPending ?? 'removed').toBe(failing.length === 0 || 'removed');
    answer();
    // What the late answer brings ends the session, and signs nobody in again.
    expect([said(await session), await signOut]).toEqual(['not-signed-in', 'told']);
    expect([service.signedOut, disk.record, keeper.currentRecord()]).toEqual([true, null, null]);
    expect(service.presented).toHaveLength(1);
  });

  it('counts for a new chain that was being started', async () => {
    const { service, disk, clock, run } = computer();
    const keeper = run();
    let answer = () => {};
    const replaced = keeper.replaceChain(async record => {
      await new Promise<void>(resolve => (answer = resolve));
      const credentials = service.start();
      const next = { ...record, renewalHandle: credentials.renewalHandle };
      return { value: null, adopt: { record: next, credentials, issuedAtMs: clock.now() } };
    });
    await settled();
    const signOut = keeper.signOut(() => {});
    await settled();
    // Released only after the sign-out has begun, so the new chain comes in behind it and has to
    // be ended instead of kept.
    answer();
    await replaced;
    expect(await signOut).toBe('told');
    expect([service.signedOut, disk.record]).toEqual([true, null]);
  });

  it.each([
    ['ends the old sign-in at the service', null, true],
    ['gives up on it', REQUEST_LOST, false],
  ])('before a new sign-in %s', async (_, answer, told) => {
    const { service, disk, run } = computer({ record: pending });
    service.next = [answer];
    const keeper = run();
    // The clock is not moved in this test, so this has to finish without waiting for a timer. The
    // record goes even when the service was not told.
    await keeper.settlePendingSignOut(WANTED);
    expect([service.signedOut, disk.record, keeper.currentRecord()]).toEqual([told, null, null]);
  });

  it.each([
    ['told once when the disk cannot keep its mark', true, 'told'],
    ['not worth a renewal then', false, 'pending'],
  ])('is %s', async (_, hasToken, answer) => {
    const { service, disk, run } = computer();
    const keeper = run();
    if (hasToken) await keeper.ensureSession();
    // This is 1 with a token and 0 without; the same count afterwards shows that no renewal was
    // spent on the sign-out.
    const before = service.presented.length;
    disk.failing = ['save'];
    expect(await keeper.signOut(() => {})).toBe(answer);
    expect([disk.record, service.signedOut]).toEqual([null, hasToken]);
    expect(service.presented).toHaveLength(before);
  });

  it('that the disk refused altogether is kept at the stop', async () => {
    const { disk, run } = computer();
    const keeper = run();
    disk.failing = ['save', 'remove'];
    await keeper.signOut(() => {});
    expect(disk.record).not.toBeNull();
    disk.failing = [];
    // The stop tries the removal again. Without that, the next run would resume from the unmarked
    // record and be signed in.
    await keeper.stop();
    expect(disk.record).toBeNull();
  });

  it('takes no newer sign-in with it at the stop', async () => {
    const { service, disk, clock, run } = computer();
    const keeper = run();
    disk.failing = ['save', 'remove'];
    await keeper.signOut(() => {});
    disk.failing = [];
    const newer = accountRecord({ renewalHandle: handle(7) });
    await keeper.adoptNew(newer, service.start(), clock.now());
    // The removal still owed belongs to the old sign-in; the stop must not apply it to the record
    // adopted since.
    await keeper.stop();
    expect(disk.record).toEqual(newer);
  });
});
