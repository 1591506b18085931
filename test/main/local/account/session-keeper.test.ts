/*
 * Checks how the session keeper turns a stored renewal handle into short sessions without losing
 * the sign-in. `computer` supplies a service, a disk and a manual clock, and `run` starts a keeper
 * on them. Answers queued in `service.next` are used up first; after that the service renews as
 * usual, the first time turning `handle(1)` into `ses_2` and `handle(2)`. Much depends on whether
 * a handle may have been spent: if not, it stays as good as before; if so, it may be repeated only
 * for a short time.
 */
import { describe, expect, it } from 'vitest';
import type { UnansweredCall } from '../../../../src/main/local/account/service/account-service.ts';
import { mayPresentAgain } from '../../../../src/main/local/account/session/repeat-window.ts';
import { settled } from '../../../support/manual-clock.ts';
import { accountRecord, handle } from './account-record.ts';
import { ANSWER_LOST, computer, REQUEST_LOST, refusedBy, said } from './session-rig.ts';

/** Nobody gives the new sign-in up. */
const WANTED = new AbortController().signal;

describe('a session', () => {
  // The keeper renews a little before the end: 10 seconds early for a life of 900, 6 for one of
  // 60. At that very millisecond a call already gets a new session.
  it.each([
    [900, 890],
    [60, 54],
  ])('of %i seconds is used for %i', async (life, used) => {
    const { service, clock, run } = computer();
    service.life = life;
    const keeper = run();
    // Two calls at once must share one renewal, which the count of presented handles below
    // confirms.
    const [first, second] = await Promise.all([keeper.ensureSession(), keeper.ensureSession()]);
    expect([said(first), said(second)]).toEqual(['ses_2', 'ses_2']);
    await clock.advance(used * 1000 - 1);
    expect(said(await keeper.ensureSession())).toBe('ses_2');
    expect(service.presented).toHaveLength(1);
    await clock.advance(1);
    expect(said(await keeper.ensureSession())).toBe('ses_3');
  });

  it('is renewed once the service refused its token, and no other', async () => {
    const keeper = computer().run();
    await keeper.ensureSession();
    // `ses_1` is not the token in use, so a late refusal of another token must not cost the
    // current one.
    keeper.invalidate('ses_1');
    expect(said(await keeper.ensureSession())).toBe('ses_2');
    keeper.invalidate('ses_2');
    expect(said(await keeper.ensureSession())).toBe('ses_3');
  });
});

describe('a handle', () => {
  const notService = (status: number): UnansweredCall => ({
    ok: false,
    kind: 'failed',
    reason: 'not-service-answer',
    sent: true,
    status,
  });
  const blocked: UnansweredCall = {
    ok: false,
    kind: 'failed',
    reason: 'edge-blocked',
    sent: false,
    retryAfterSeconds: 120,
  };

  // These cases count as the handle not having been used, so the record goes back to what it was
  // and no repeat window runs. A 403 from something else belongs here, a 502 does not.
  it.each<[string, UnansweredCall, string]>([
    ['never left', REQUEST_LOST, 'service-unreachable'],
    ['was stopped on the way', notService(403), 'service-unreachable'],
    ['was kept back at the edge', blocked, 'network-busy'],
    ['came with a refused proof', refusedBy('proof-refused'), 'proof-refused'],
    ['came too often', refusedBy('rate-limited', 30), 'rate-limited'],
  ])('is as good as before when it %s', async (_, answer, code) => {
    const { service, disk, clock, run } = computer();
    service.next = [answer];
    const keeper = run();
    expect(said(await keeper.ensureSession())).toBe(code);
    expect(disk.record).toEqual(accountRecord());
    // Long after every repeat window.
    await clock.advance(300_000);
    expect(said(await keeper.ensureSession())).toBe('ses_2');
  });

  // Here the service may have taken the handle already, so the same one is presented again after a
  // second. The 40 seconds that come with `service-unavailable` are not waited for.
  it.each<[string, UnansweredCall]>([
    ['its answer was lost', ANSWER_LOST],
    ['something else answered', notService(502)],
    ['the service stumbled over it', refusedBy('service-unavailable', 40)],
  ])('is presented once more when %s', async (_, answer) => {
    const { service, disk, heard, clock, run } = computer();
    service.next = [answer];
    const keeper = run();
    const session = keeper.ensureSession();
    await settled();
    // Marked on disk while the answer is still unknown; a program killed now could otherwise not
    // tell on its next start that the handle may be spent.
    expect(disk.record).toMatchObject({ presenting: true, presentingSinceMs: clock.now() });
    await clock.advance(1000);
    expect(said(await session)).toBe('ses_2');
    expect(service.presented.map(({ handle }) => handle)).toEqual([handle(1), handle(1)]);
    expect(disk.record).toEqual(accountRecord({ renewalHandle: handle(2) }));
    expect(heard.map(line => line.split(' ')[0])).toEqual([
      'renewal-repeated',
      'renewal-succeeded',
    ]);
  });

  it('is given up only when the service no longer knows it', async () => {
    const { service, disk, heard, clock, run } = computer();
    service.next = Array(20).fill(ANSWER_LOST);
    const start = clock.now();
    const session = run().ensureSession();
    await clock.advance(60_000);
    expect(said(await session)).toBe('sign-in-needed');
    const times = service.presented.map(({ at }) => (at - start) / 1000);
    // The pauses are 1, 2 and 4 seconds and then 8 each time. The next try would fall at 55, too
    // late, so the ninth is the last.
    expect(times).toEqual([0, 1, 3, 7, 15, 23, 31, 39, 47]);
    expect(disk.record).toBeNull();
    expect(heard.slice(-3)).toEqual([
      'renewal-lost timeout 9',
      'session-ended sign-in-needed',
      'ended: sign-in-needed',
    ]);
  });

  it.each([
    [20, 'ses_2'],
    [60, 'sign-in-needed'],
  ])('that may be spent waits the %i seconds of a limit if it can', async (seconds, end) => {
    const { service, clock, run } = computer();
    // The limit does not settle whether the first request spent the handle, so the window keeps
    // running. The second request goes out at 1 second; a wait of 20 brings the third at 21, a
    // wait of 60 would bring it at 61, too late.
    service.next = [ANSWER_LOST, refusedBy('rate-limited', seconds)];
    const session = run().ensureSession();
    await clock.advance(60_000);
    expect(said(await session)).toBe(end);
  });

  it('is not sent once the computer has slept through its time', async () => {
    const { service, clock, run } = computer();
    service.next = [ANSWER_LOST];
    const session = run().ensureSession();
    await settled();
    // The timer still has its second to run, but by the clock 3,601 seconds have passed when it
    // fires, so the window must be looked at again before sending.
    clock.setNow(clock.now() + 3_600_000);
    await clock.advance(1000);
    expect(said(await session)).toBe('sign-in-needed');
    expect(service.presented).toHaveLength(1);
  });

  it('is not given up because the clock was put right meanwhile', async () => {
    const { service, clock, run } = computer();
    service.next = [ANSWER_LOST];
    const session = run().ensureSession();
    await settled();
    // When the timer fires, the clock stands 4 seconds before the moment of the first request.
    // `mayPresentAgain` refuses a time before the stored start, so the running keeper cannot go by
    // that comparison alone.
    clock.setNow(clock.now() - 5000);
    await clock.advance(1000);
    expect(said(await session)).toBe('ses_2');
  });

  // A margin is taken off: 60 seconds give 50, and 20 give 15. A long time is cut, so 3600 gives
  // 290, and 0 allows no repeat, not even at once. The end itself is already outside.
  it.each([
    [60, 50],
    [20, 15],
    [3600, 290],
    [0, 0],
  ])('with %i repeat seconds may come again for %i', (renewalRepeatSeconds, allowed) => {
    const presentingSinceMs = 1_000_000;
    const record = accountRecord({ presenting: true, presentingSinceMs, renewalRepeatSeconds });
    const may = (seconds: number) => mayPresentAgain(record, presentingSinceMs + seconds * 1000);
    expect([may(-0.001), may(allowed)]).toEqual([false, false]);
    expect([may(0), may(allowed - 0.001)]).toEqual(Array(2).fill(allowed > 0));
  });

  it.each([
    ['renewal-refused', 'sign-in-needed'],
    ['device-removed', 'device-removed'],
    ['account-suspended', 'account-suspended'],
    ['account-deleted', 'account-deleted'],
  ] as const)('refused as "%s" ends the sign-in as "%s"', async (code, reason) => {
    const { service, disk, heard, run } = computer();
    service.next = [refusedBy(code)];
    const keeper = run();
    expect(said(await keeper.ensureSession())).toBe(reason);
    expect([disk.record, keeper.currentRecord(), heard.at(-1)]).toEqual([
      null,
      null,
      `ended: ${reason}`,
    ]);
    expect(said(await keeper.ensureSession())).toBe('not-signed-in');
  });
});

it('is over without the key that proves it, and so is its sign-out', async () => {
  for (const signOutPending of [false, true]) {
    const { disk, key, run } = computer({ record: accountRecord({ signOutPending }) });
    key.current = null;
    const keeper = run();
    const code = signOutPending ? 'not-signed-in' : 'sign-in-needed';
    expect(said(await keeper.ensureSession())).toBe(code);
    await keeper.settlePendingSignOut(WANTED);
    expect(disk.record).toBeNull();
  }
});

describe('the service is left in peace', () => {
  it('while it asks for a wait, and longer after each failure', async () => {
    const { service, clock, run } = computer();
    service.next = [refusedBy('rate-limited', 30), REQUEST_LOST, REQUEST_LOST];
    const keeper = run();
    expect(await keeper.ensureSession()).toMatchObject({ retryAfterSeconds: 30 });
    await clock.advance(10_500);
    expect(await keeper.ensureSession()).toMatchObject({
      code: 'rate-limited',
      retryAfterSeconds: 20,
    });
    expect(service.presented).toHaveLength(1);
    // 19,500 ms remain of the 30 seconds after the 10,500 above, reported as 20 because they are
    // rounded up. The two lost requests then cost 7.5 and 15 seconds. A call one millisecond too
    // early is turned away without being sent.
    for (const backoff of [19_500, 7_500, 15_000]) {
      await clock.advance(backoff - 1);
      expect((await keeper.ensureSession()).ok).toBe(false);
      await clock.advance(1);
      await keeper.ensureSession();
    }
    expect(said(await keeper.ensureSession())).toBe('ses_2');
    expect(service.presented).toHaveLength(4);
  });

  it('but not for a day because it once asked for one', async () => {
    const { service, clock, run } = computer();
    service.next = [refusedBy('rate-limited', 86_400)];
    const keeper = run();
    await keeper.ensureSession();
    // A day's wait is cut short: after five minutes the service is asked again.
    await clock.advance(300_000);
    expect(said(await keeper.ensureSession())).toBe('ses_2');
  });

  it('but not for days because somebody set the clock back', async () => {
    const { service, clock, run } = computer();
    service.next = [REQUEST_LOST];
    const keeper = run();
    await keeper.ensureSession();
    // Measured against the clock set back, the wait would last a day longer, so it is dropped and
    // the request goes out at once.
    clock.setNow(clock.now() - 86_400_000);
    expect(said(await keeper.ensureSession())).toBe('ses_2');
  });

  it('while there is no network or no disk, without a word to it', async () => {
    const { service, disk, network, run } = computer();
    network.online = false;
    const keeper = run();
    expect(said(await keeper.ensureSession())).toBe('offline');
    network.online = true;
    // The mark has to be on disk before the handle leaves; if it cannot be written, nothing is
    // sent.
    disk.failing = ['save'];
    expect(said(await keeper.ensureSession())).toBe('storage-failed');
    expect(service.presented).toEqual([]);
  });

  it('for a moment after the computer woke', async () => {
    const { service, clock, run } = computer();
    const keeper = run();
    keeper.suspend();
    keeper.resume();
    const session = keeper.ensureSession();
    await clock.advance(1499);
    expect(service.presented).toEqual([]);
    await clock.advance(1);
    expect(said(await session)).toBe('ses_2');
  });
});

describe('a new chain of sessions', () => {
  it('waits for the renewal in flight, and requests wait for it', async () => {
    const { service, disk, clock, run } = computer();
    const keeper = run();
    // Stays empty until the request has arrived, so `settled` must come first; called too early,
    // it would leave the renewal hanging.
    let answer = () => {};
    service.arriving = () =>
      new Promise(resolve => {
        answer = resolve;
      });
    const first = keeper.ensureSession();
    await settled();
    // Queued behind the renewal in flight, so it is handed the record with `handle(2)`. The call
    // made after it waits for the new chain, while the one made before still gets `ses_2`.
    const replaced = keeper.replaceChain(async ({ renewalHandle }) => {
      expect(renewalHandle).toBe(handle(2));
      const credentials = service.start();
      const record = accountRecord({ renewalHandle: credentials.renewalHandle });
      return { value: 'started', adopt: { record, credentials, issuedAtMs: clock.now() } };
    });
    const second = keeper.ensureSession();
    answer();
    expect(await replaced).toEqual({ kind: 'done', value: 'started', adopted: true });
    const [earlier, later] = [await first, await second];
    expect([said(earlier), said(later)]).toEqual(['ses_2', 'ses_3']);
    expect(disk.record?.renewalHandle).toBe(handle(3));

    // What the earlier chain's requests hear concerns nobody any more.
    if (!earlier.ok) expect.fail();
    // Token and generation are those of the replaced chain, so neither call touches the new one;
    // ending that takes the current generation.
    keeper.invalidate(earlier.token);
    await keeper.end('device-removed', earlier.generation);
    expect(said(await keeper.ensureSession())).toBe('ses_3');
    await keeper.end('device-removed', keeper.currentGeneration());
    expect(said(await keeper.ensureSession())).toBe('not-signed-in');
  });

  it('takes the place of a renewal that pauses, whose requests then use it', async () => {
    const { service, clock, run } = computer();
    service.next = [ANSWER_LOST];
    const keeper = run();
    const session = keeper.ensureSession();
    await settled();
    // A renewal that is pausing between tries is not waited for, so the callback sees the mark
    // still set. The waiting call then takes the new session, and the old handle is not presented
    // again.
    await keeper.replaceChain(async record => {
      expect(record.presenting).toBe(true);
      const credentials = service.start();
      return { value: null, adopt: { record, credentials, issuedAtMs: clock.now() } };
    });
    expect(said(await session)).toBe('ses_3');
    expect(service.presented).toHaveLength(1);
  });

  it('leaves the earlier one in force when there is none to adopt, also when its start threw', async () => {
    const { run } = computer();
    const keeper = run();
    const nothing = keeper.replaceChain(async () => ({ value: 'refused' }));
    // The error goes to the caller of `replaceChain`; the next in line still renews the old chain.
    const thrown = keeper.replaceChain(() => Promise.reject(new Error('unexpected')));
    const session = keeper.ensureSession();
    expect(await nothing).toEqual({ kind: 'done', value: 'refused', adopted: false });
    await expect(thrown).rejects.toThrow('unexpected');
    expect(said(await session)).toBe('ses_2');
  });

  it('ends the sign-in when it cannot be kept', async () => {
    const { service, disk, heard, clock, run } = computer();
    disk.failing = ['save'];
    const keeper = run();
    const replaced = await keeper.replaceChain(async record => ({
      value: 'started',
      adopt: { record, credentials: service.start(), issuedAtMs: clock.now() },
    }));
    // The service has started the chain but its record is not on disk, so the sign-in ends and the
    // old record goes too. The caller still gets the value.
    expect(replaced).toEqual({ kind: 'storage-failed', value: 'started' });
    expect([disk.record, heard.at(-1)]).toEqual([null, 'ended: sign-in-needed']);
  });
});

it('stops with the record as it is, and answers nothing more', async () => {
  const { service, disk, clock, run } = computer();
  service.next = [ANSWER_LOST];
  const keeper = run();
  const session = keeper.ensureSession();
  await settled();
  await keeper.stop();
  expect([said(await session), said(await keeper.ensureSession())]).toEqual(['closed', 'closed']);
  expect(await keeper.replaceChain(() => expect.fail())).toEqual({ kind: 'closed' });
  // No timer is left, and the mark stays, so that the next run knows to repeat the handle.
  expect([disk.record?.presenting, clock.waiting]).toEqual([true, 0]);
  // The next run comes in time for the same handle.
  await clock.advance(5000);
  expect(said(await run().ensureSession())).toBe('ses_2');
});
