/*
 * Checks how answers of the backend are validated and how the account channel matches them to its
 * requests. The first half passes plain objects to the reader. The second wraps a fake launcher,
 * whose handle stores what the channel sends and lets a test speak or exit as the program. A
 * request needs a launched backend that has said it is ready; after that it ends by its answer, by
 * the loss of that backend or by the clock.
 */
import { describe, expect, it } from 'vitest';
import {
  LocalAccountChannel,
  readAccountAnswer,
} from '../../../../src/main/local/programs/account-channel.ts';
import { exitLatch } from '../../../../src/main/local/programs/child-process-launcher.ts';
import type { ProcessHandle } from '../../../../src/main/local/programs/process-launcher.ts';
import type { AccountOp } from '../../../../src/shared/contracts/account-messages.ts';
import { manualClock } from '../../../support/manual-clock.ts';

const UUID = '0b0e7c52-37c5-4f4e-9d1c-0a4f6e0c7c11';
const HANDLE = 'A'.repeat(43);
const SESSION = { token: 'a.b.c', expiresAt: '2026-01-01T00:00:00.000Z' };
const SIGNED_IN = {
  outcome: 'signed-in',
  accountId: UUID,
  deviceId: UUID,
  previousDeviceId: null,
  session: SESSION,
};
const PENDING = {
  outcome: 'pending',
  pendingId: HANDLE,
  accountId: UUID,
  deviceId: UUID,
  expiresInSeconds: 3600,
};
const CHALLENGE = {
  audience: 'vimra-local',
  windowJkt: HANDLE,
  requestId: HANDLE,
  expiresInSeconds: 600,
};
const BOUND = { person: 'bound', accountId: UUID, issuer: 'https://account.example' };

describe('an answer of the backend', () => {
  // The members are spread last, so a row can replace even ok, as the refusals below do.
  const read = (op: AccountOp, members: object) =>
    readAccountAnswer(op, { type: 'kelvora-local/account-answer', id: 1, ok: true, ...members });

  it.each<[AccountOp, object]>([
    ['status', { person: 'none' }],
    ['status', BOUND],
    ['challenge', CHALLENGE],
    ['sign-in', PENDING],
    [
      'sign-in',
      { outcome: 'reconnected', accountId: UUID, deviceId: UUID, previousDeviceId: UUID },
    ],
    ['sign-in', SIGNED_IN],
    ['confirm', { ...SIGNED_IN, outcome: 'created' }],
    ['cancel', { cancelled: true }],
    ['unlock', { session: SESSION }],
    ['lock', { revoked: 0 }],
  ])('to "%s" is taken in its exact form', (op, value) => {
    // The value is the answer without type, id and ok. One member too many makes the same answer
    // invalid.
    expect(read(op, value)).toEqual({ ok: true, value });
    expect(read(op, { ...value, more: 1 })).toMatchObject({ ok: false });
  });

  // Near misses of the forms above: 601 s where 600 passes, 3601 where 3600 does, a slash after
  // the issuer, a UUID in capitals. The long token has 4093 + 4 = 4097 characters.
  // LOCAL_ACCOUNT_TIMEOUT is a code the channel gives itself, so it is not taken from a backend,
  // and a refusal may carry no further member.
  it.each<[AccountOp, object]>([
    ['status', { ...BOUND, issuer: 'https://account.example/' }],
    ['status', { ...BOUND, accountId: UUID.toUpperCase() }],
    ['status', { person: 'none', accountId: UUID }],
    ['challenge', { ...CHALLENGE, expiresInSeconds: 601 }],
    ['challenge', { ...CHALLENGE, audience: 'vimra' }],
    ['sign-in', { ...PENDING, expiresInSeconds: 3601 }],
    ['sign-in', { ...SIGNED_IN, outcome: 'refreshed' }],
    ['confirm', PENDING],
    ['cancel', { cancelled: false }],
    ['unlock', { session: { ...SESSION, token: 'a.b' } }],
    ['unlock', { session: { ...SESSION, token: `${'a'.repeat(4093)}.b.c` } }],
    ['unlock', { session: { ...SESSION, expiresAt: 'soon' } }],
    ['lock', { ok: 1, revoked: 0 }],
    ['lock', { ok: false, code: 'LOCAL_ACCOUNT_TIMEOUT' }],
    ['lock', { ok: false, code: 'LOCAL_ACCOUNT_NO_PERSON', revoked: 0 }],
  ])('to "%s" is invalid as %j', (op, members) => {
    expect(read(op, members)).toEqual({ ok: false, code: 'LOCAL_ACCOUNT_ANSWER_INVALID' });
  });

  it('passes the backend\u2019s refusals on', () => {
    const refusal = { ok: false, code: 'LOCAL_ACCOUNT_NO_PERSON' };
    expect(read('unlock', refusal)).toEqual(refusal);
  });
});

describe('the account channel', () => {
  const channelled = () => {
    const clock = manualClock();
    const channel = new LocalAccountChannel({ clock });
    const asked: Record<string, unknown>[] = [];
    let opened: { say: (message: unknown) => void; exit: () => void } | undefined;
    // Each launch overwrites opened, so launch() below returns the controls of the newest program,
    // while a test may still hold those of an older one.
    const launcher = channel.wrap({
      kind: 'fake',
      launch: () => {
        const latch = exitLatch();
        const hearers: ((message: unknown) => void)[] = [];
        opened = {
          say: message => hearers.forEach(hear => void hear(message)),
          exit: () => latch.settle({ code: 0, signal: null }),
        };
        return {
          pid: 1,
          // Push returns the new length, so the comparison gives true for a live program; after
          // its exit nothing is stored and the result is false.
          send: message => !latch.settled() && asked.push(message as (typeof asked)[number]) > 0,
          onMessage: hear => hearers.push(hear),
          onExit: latch.onExit,
          onOutput() {},
          kill() {},
        } satisfies ProcessHandle;
      },
    });
    const launch = (name = 'backend') => {
      launcher.launch({ name, entry: '/x', args: [], env: {} });
      if (!opened) throw new Error();
      return opened;
    };
    const answer = (id: number, revoked: number) => ({
      type: 'kelvora-local/account-answer',
      id,
      ok: true,
      revoked,
    });
    return { clock, channel, launcher, launch, asked, answer };
  };
  const READY = { type: 'kelvora-local/ready', port: 1 };
  const unreachable = { ok: false, code: 'LOCAL_ACCOUNT_UNREACHABLE' };

  it('reaches the backend once it serves, and after each of its restarts', async () => {
    const { channel, launcher, launch, asked, answer } = channelled();
    expect(launcher.kind).toBe('fake+account');
    let heard = 0;
    channel.onReady(() => {
      heard += 1;
    });
    launch('engine').say(READY);
    const backend = launch();
    // The engine's ready message does not count for the backend, which is launched but has not
    // spoken yet.
    expect(await channel.status()).toEqual(unreachable);
    backend.say(READY);
    // A repeated ready message must not call the listeners again: heard ends at 2, once for each
    // backend.
    backend.say(READY);
    const locks = [channel.lock('idle'), channel.lock('sleep'), channel.lock('start')];
    // Ids start at 1 here, so the status refused above neither reached the program nor used up an
    // id.
    expect(asked).toEqual([
      { type: 'kelvora-local/account', id: 1, op: 'lock', reason: 'idle' },
      { type: 'kelvora-local/account', id: 2, op: 'lock', reason: 'sleep' },
      { type: 'kelvora-local/account', id: 3, op: 'lock', reason: 'start' },
    ]);
    backend.say(answer(2, 5));
    // Id 2 is already settled by the first answer, so this second one changes nothing and revoked
    // stays 5.
    backend.say(answer(2, 6));
    expect(await locks[1]).toEqual({ ok: true, value: { revoked: 5 } });
    // The exit settles the two locks still waiting, and later calls are refused at once.
    backend.exit();
    expect(await Promise.all([locks[0], locks[2], channel.status()])).toEqual([
      unreachable,
      unreachable,
      unreachable,
    ]);
    launch().say(READY);
    expect(channel.isReady()).toBe(true);
    // One turn of the microtask queue passes before the count, so a listener that is called in
    // that way is counted too.
    await Promise.resolve();
    expect(heard).toBe(2);
  });

  it('gives up what waits on a backend that is replaced while it lives', async () => {
    const { channel, launch, answer } = channelled();
    const old = launch();
    old.say(READY);
    const lock = channel.lock('idle');
    launch().say(READY);
    // The old backend answers the very id that waits, but its request was given up when the new
    // one took over. Its exit must not make the channel unready either.
    old.say(answer(1, 0));
    old.exit();
    expect(await lock).toEqual(unreachable);
    expect(channel.isReady()).toBe(true);
  });

  it('answers also where the port throws', async () => {
    const { channel, launch, asked } = channelled();
    launch().say(READY);
    // Pushing to a frozen array throws, so send throws inside the channel. The caller must still
    // get an answer, not a rejection.
    Object.freeze(asked);
    expect(await channel.status()).toEqual(unreachable);
  });

  it('waits no longer than 30 s', async () => {
    const { clock, channel, launch, answer } = channelled();
    const backend = launch();
    backend.say(READY);
    const lock = channel.lock('idle');
    await clock.advance(30_000);
    expect(await lock).toEqual({ ok: false, code: 'LOCAL_ACCOUNT_TIMEOUT' });
    // The late answer finds no request, and no timer may be left behind by the one that timed out.
    backend.say(answer(1, 0));
    expect(clock.waiting).toBe(0);
  });

  it('sends a sign-in whose purpose it does not know as a plain one', () => {
    const { channel, launch, asked } = channelled();
    launch().say(READY);
    // The text 'true' is not the boolean, so loopbackHttp is sent as false, and the unknown
    // purpose becomes 'sign-in'. The cast lets such values past the types.
    const given = { statement: 's', issuer: 'i', loopbackHttp: 'true', purpose: 'refresh' };
    void channel.signIn(given as never);
    expect(asked[0]).toMatchObject({ loopbackHttp: false, purpose: 'sign-in' });
  });
});
