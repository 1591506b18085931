/*
 * Locks the workspace during each wait of connecting, getting a token and disconnecting, and
 * checks how the step ends and what remains afterwards. One table gives the expected waits in
 * order together with the ending for each. The first test proves the table against an undisturbed
 * run; the second goes through it place by place, so a wait added to the channel must be added to
 * the table as well.
 */
import { expect, test } from 'vitest';
import type { ConnectionProvider } from '../../../../src/shared/contracts/connection-providers.ts';
import { mailRig, type Wait } from './mail-channel-rig.ts';

type Step = 'connect' | 'accessToken' | 'disconnect';
type End = 'CONNECT_CANCELLED' | 'NOT_READY' | 'done';

/** Of each step with each provider all its waits, and how it ends when the lock comes within one. */
const STEPS: readonly [ConnectionProvider, Step, readonly (readonly [Wait, End])[]][] = [
  [
    'microsoft',
    'connect',
    [
      ['browser', 'CONNECT_CANCELLED'],
      ['token', 'CONNECT_CANCELLED'],
      ['profile', 'CONNECT_CANCELLED'],
      ['read', 'CONNECT_CANCELLED'],
      ['write', 'CONNECT_CANCELLED'],
    ],
  ],
  [
    'google',
    'connect',
    [
      ['browser', 'CONNECT_CANCELLED'],
      ['token', 'CONNECT_CANCELLED'],
      ['read', 'CONNECT_CANCELLED'],
      ['write', 'CONNECT_CANCELLED'],
    ],
  ],
  [
    'microsoft',
    'accessToken',
    [
      ['read', 'NOT_READY'],
      ['token', 'NOT_READY'],
      ['write', 'NOT_READY'],
    ],
  ],
  [
    'google',
    'accessToken',
    [
      ['read', 'NOT_READY'],
      ['token', 'NOT_READY'],
      ['write', 'NOT_READY'],
    ],
  ],
  [
    'microsoft',
    'disconnect',
    [
      ['read', 'done'],
      ['read', 'done'],
      ['remove', 'done'],
    ],
  ],
  [
    'google',
    'disconnect',
    [
      ['read', 'done'],
      ['revoke', 'done'],
      ['read', 'done'],
      ['remove', 'done'],
    ],
  ],
];

/** Right before the step, with no token in memory that would spare a wait. */
async function before(provider: ConnectionProvider, step: Step) {
  const rig = await mailRig(provider);
  // A connect starts from no mailbox, while the other two steps need one that is already there.
  if (step !== 'connect') {
    expect(await rig.connect()).toMatchObject({ ok: true });
    rig.lock();
    rig.unlock();
  }
  return rig;
}

test.each(STEPS)('with %s, %s waits as the table of locks says', async (provider, step, waits) => {
  const rig = await before(provider, step);
  // No wait has the place -1, so nothing locks. The call also empties the list of waits, which
  // keeps the preparing connect out of the comparison.
  rig.lockIn(-1);
  expect(await rig[step]()).toMatchObject({ ok: true });
  expect(rig.waits).toEqual(waits.map(([wait]) => wait));
});

/**
 * The table's 22 waits, each with a lasting and a passing lock, give 44 cases. The place tells
 * apart waits of the same name, such as the two reads of a disconnect.
 */
const LOCKS = STEPS.flatMap(([provider, step, waits]) =>
  waits.flatMap(([wait, end], place) =>
    [false, true].map(opensAgain => ({ provider, step, wait, end, place, opensAgain })),
  ),
);

test.each(LOCKS)(
  'with $provider, a lock in wait $place ($wait) of $step, over at once: $opensAgain: $end',
  async ({ provider, step, place, end, opensAgain }) => {
    const rig = await before(provider, step);
    rig.lockIn(place, { opensAgain });
    const answer = await rig[step]();
    expect(answer).toMatchObject(
      end === 'done' ? { ok: true } : { ok: false, code: `LOCAL_MAIL_${end}` },
    );
    if (!opensAgain) {
      // While the lock lasts, a token is refused whatever the step was; the checks further down
      // need the workspace open again.
      expect(await rig.accessToken()).toMatchObject({ code: 'LOCAL_MAIL_NOT_READY' });
      rig.unlock();
    }

    // Empties the waits once more, so that the later look for "token" concerns the new request
    // alone.
    rig.lockIn(-1);
    // A lock leaves the mailbox in place when it hits a token request. A cancelled connect leaves
    // none, even if the lock came during its write.
    const isConnected = step === 'accessToken' || (step === 'connect' && end === 'done');
    const list = await rig.shell.ask('list', {});
    expect(list).toMatchObject({ accounts: isConnected ? [{ provider, state: 'connected' }] : [] });
    // What came of the locked step serves nobody: the next token is a new one.
    expect(await rig.accessToken()).toMatchObject(
      isConnected ? { ok: true } : { code: 'LOCAL_MAIL_NOT_CONNECTED' },
    );
    expect(rig.waits.includes('token')).toBe(isConnected);
    if (!isConnected) expect(await rig.connect()).toMatchObject({ ok: true });
  },
);
