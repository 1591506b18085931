/*
 * Runs the mail channel as a whole and checks what the backend program hears: answers, refusals,
 * limits and the fate of a connect or disconnect that goes wrong. Most tests use the shell side of
 * the rig; those about ids and timing post raw messages and read everything the program heard.
 * Waits are held by setting a function in `before`, and the order of releasing them, ending the
 * program or stopping the channel is what such a test is about.
 */
import { randomUUID } from 'node:crypto';
import { readdir, truncate } from 'node:fs/promises';
import { describe, expect, test } from 'vitest';
import { shellMail } from '../../../../programs/backend/main-side/shell-mail.ts';
import { isRecord } from '../../../../src/shared/strict-read.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';
import { playedBackend } from '../../../support/played-backend.ts';
import { mailRig } from './mail-channel-rig.ts';

const code = (word: string) => ({ ok: false, code: `LOCAL_MAIL_${word}` });

describe('the asks of the backend program', () => {
  /** The store answers nothing before it is let go. */
  async function stuck() {
    const clock = manualClock();
    // With the manual clock the time limits run out only when the test advances it, and the fixed
    // random number keeps delays repeatable.
    const rig = await mailRig('google', { scheduler: { ...clock, random: () => 0 } });
    let release = () => {};
    const held = new Promise<void>(resolve => {
      release = resolve;
    });
    // All reads wait on one promise, so a single release frees those under way and lets later ones
    // through.
    rig.before.read = () => held;
    // Posts past the shell side, which allows repeated ids, extra members and ids of the wrong
    // type.
    const ask = (id: unknown, members: object = { op: 'list' }) =>
      rig.backend.port.post({ type: 'kelvora-local/mail-ask', id, ...members });
    /** By their ids. */
    const answers = () =>
      rig.backend.heard
        .filter(isRecord)
        .map(({ id, ok, code }) => `${id} ${code ?? ok}`)
        .sort();
    return { ...rig, clock, ask, answers, release };
  }

  test('are answered once each, and no more than eight at a time', async () => {
    const { ask, answers, release, log } = await stuck();
    for (let id = 1; id <= 9; id += 1) ask(id);
    // Ids 3 and 4 are still open, so a second ask under either gets no answer of its own, not even
    // the malformed one. The text "11" is no usable id, and nothing can be sent back for it.
    ask(3);
    ask(4, { op: 'list', more: 1 });
    ask(10, { op: 'connect' });
    ask('11');
    // The answers are sorted as text, which puts 10 before 9. Both asks arrive while eight others
    // are open.
    const refused = ['10 LOCAL_MAIL_REQUEST_INVALID', '9 LOCAL_MAIL_REQUEST_INVALID'];
    expect(answers()).toEqual(refused);
    release();
    const listed = [1, 2, 3, 4, 5, 6, 7, 8].map(id => `${id} true`);
    await expect.poll(answers).toEqual([...listed, ...refused].sort());
    // An id is free again once its ask was answered.
    ask(3);
    await expect.poll(answers).toEqual([...listed, ...refused, '3 true'].sort());
    expect(log.filter(line => line === 'ask-refused limit-reached')).toHaveLength(2);
  });

  test.each([
    ['list', {}, 5_000, code('FAILED')],
    [
      'disconnect',
      { provider: 'google', accountId: '1', revokeAtProvider: false },
      8_000,
      { ...code('PROVIDER_UNAVAILABLE'), retryAfterSeconds: 5 },
    ],
  ] as const)(
    '"%s" is answered at its limit, and what comes later is dropped',
    async (op, members, ms, answer) => {
      const { backend, ask, clock, release } = await stuck();
      ask(1, { op, ...members });
      // One millisecond before the limit nothing may be heard yet.
      await clock.advance(ms - 1);
      expect(backend.heard).toEqual([]);
      await clock.advance(1);
      // The store answers after the limit has passed; the list of heard messages must still hold
      // the one answer.
      release();
      await settled();
      expect(backend.heard).toEqual([{ type: 'kelvora-local/mail-answer', id: 1, ...answer }]);
    },
  );

  test('of a program that ended are not answered, and its successor starts afresh', async () => {
    const { channel, backend, ask, answers, release } = await stuck();
    ask(1);
    // The ask is still waiting for the store here, so its result arrives when its program is gone.
    // Neither the old program nor its successor may hear of it.
    backend.exit();
    const next = playedBackend(channel);
    release();
    next.port.post({ type: 'kelvora-local/ready', port: 1 });
    expect(next.heard).toMatchObject([{ type: 'kelvora-local/mail-activity', state: 'active' }]);
    expect(await shellMail(next.port, systemClock).ask('list', {})).toMatchObject({ accounts: [] });
    expect(answers()).toEqual([]);
  });

  test('have limits that only tests shorten', async () => {
    // 49 and 5,001 lie one beyond either end of what "list" allows. The third value is within
    // bounds, but its name belongs to no limit.
    for (const limits of [{ list: 49 }, { list: 5_001 }, { other: 100 }]) {
      await expect(mailRig('google', { limits })).rejects.toThrow(
        /^The mail limit for \w+ must be between 50 ms and the protocol's own\.$/,
      );
    }
  });
});

describe('a connect', () => {
  test('gives way to a newer one, to its cancelling and to its backend program alone', async () => {
    const rig = await mailRig('microsoft');
    const atBrowser: (() => void)[] = [];
    // Every connect stops at the browser and leaves its release here, so the length tells how many
    // have come that far.
    rig.before.browser = () => new Promise<void>(resolve => atBrowser.push(resolve));
    const first = rig.connect();
    await expect.poll(() => atBrowser.length).toBe(1);
    const connectId = randomUUID();
    const second = rig.connect(connectId);
    expect(await first).toMatchObject(code('CONNECT_CANCELLED'));
    await expect.poll(() => atBrowser.length).toBe(2);
    // This id belongs to no connect; the next call names the one at the browser and ends it.
    await rig.shell.ask('cancel-connect', { connectId: randomUUID() });
    await rig.shell.ask('cancel-connect', { connectId });
    expect(await second).toMatchObject(code('CONNECT_CANCELLED'));

    void rig.connect();
    await expect.poll(() => atBrowser.length).toBe(3);
    rig.backend.exit();
    // All three are let go, but two were cancelled before. The third outlives its program, and the
    // successor finds its mailbox in the list.
    for (const goOn of atBrowser) goOn();
    const next = shellMail(playedBackend(rig.channel).port, systemClock);
    await expect
      .poll(() => next.ask('list', {}))
      .toMatchObject({ accounts: [{ state: 'connected' }] });
  });

  test('opens no browser where it could not end well', async () => {
    let isOnline = true;
    const rig = await mailRig('google', { network: { isOnline: () => isOnline } });
    const { opened } = rig.browser;
    // Contacts are not offered by this rig's settings, so the ask is refused although it is well
    // formed.
    const contacts = {
      provider: 'google',
      connectId: randomUUID(),
      purposes: ['mail', 'contacts'],
    };
    expect(await rig.shell.ask('connect', contacts as never)).toMatchObject(code('NOT_READY'));
    isOnline = false;
    expect(await rig.connect()).toMatchObject({
      ...code('PROVIDER_UNAVAILABLE'),
      retryAfterSeconds: 30,
    });
    // The network is still away, yet the answer is the one for a locked workspace: the lock is
    // looked at first.
    rig.lock();
    expect(await rig.connect()).toMatchObject(code('NOT_READY'));
    expect(opened).toEqual([]);
  });

  test('looks for colleagues in the organisation of the held account alone', async () => {
    const rig = await mailRig('microsoft', {}, { contactsOffered: true });
    const withColleagues = () =>
      rig.shell.ask('connect', {
        provider: 'microsoft',
        connectId: randomUUID(),
        purposes: ['mail', 'colleagues'],
      });
    // No account is held yet, so there is no organisation to look in.
    expect(await withColleagues()).toMatchObject(code('REQUEST_INVALID'));
    expect(await rig.connect()).toMatchObject({ ok: true });
    expect(await withColleagues()).toMatchObject({ ok: true });
    // The first page opened is the common one, so the refused ask opened none. The second path
    // carries an id of 36 characters in place of "common".
    const [asked, bound] = rig.browser.opened.map(address => new URL(address).pathname);
    expect([asked, bound]).toEqual([
      '/common/oauth2/v2.0/authorize',
      expect.stringMatching(/^\/[0-9a-f-]{36}\/oauth2/),
    ]);
  });

  test('renews the same account, and puts no other in its place', async () => {
    const rig = await mailRig('google');
    await rig.connect();
    expect(await rig.connect()).toMatchObject({ ok: true });
    rig.person.email = 'dana@example.org';
    expect(await rig.connect()).toMatchObject(code('ACCOUNT_EXISTS'));

    rig.providers.command({ do: 'end-grants' });
    // Locking drops the access token from memory. Without that the next request could be served
    // from there and would not learn that the grant has ended.
    rig.lock();
    rig.unlock();
    rig.backend.port.post({ type: 'kelvora-local/ready', port: 1 });
    expect(await rig.accessToken()).toMatchObject(code('RECONNECT_REQUIRED'));
    expect(rig.backend.heard).toContainEqual(
      expect.objectContaining({ type: 'kelvora-local/mail-changed', state: 'needs-reconnect' }),
    );
    // The person is still signed in as Dana. A mailbox that needs a reconnect keeps its place for
    // its own account, so the refusal stays and only its code differs.
    expect(await rig.connect()).toMatchObject(code('OTHER_ACCOUNT'));
    rig.person.email = 'noa@example.org';
    expect(await rig.connect()).toMatchObject({ ok: true });
  });
});

test('a connect that cannot be written leaves the mailbox with its newest refresh token', async () => {
  const rig = await mailRig('microsoft');
  await rig.connect();
  rig.lock();
  rig.unlock();
  // The rejection comes before the real write, so the file keeps its old content throughout.
  rig.before.write = () => Promise.reject(new Error('The disk is full.'));
  // The second renewal ends the refresh token that is on the disk.
  for (const step of [rig.accessToken, rig.accessToken, rig.connect]) {
    expect(await step()).toMatchObject(code('FAILED'));
  }
  delete rig.before.write;
  // The refresh token on the disk has been replaced at the provider by now, so success here shows
  // that the newer one was kept in memory.
  expect(await rig.accessToken()).toMatchObject({ ok: true });
});

describe('a disconnect', () => {
  test('keeps the mailbox while Google cannot forget it', async () => {
    const rig = await mailRig('google');
    await rig.connect();
    // The played provider names a wait of 7 seconds, which must come back in the refusal.
    rig.providers.command({ do: 'overload', route: 'revoke', status: 503, retryAfter: '7' });
    expect(await rig.disconnect()).toMatchObject({
      ...code('PROVIDER_UNAVAILABLE'),
      retryAfterSeconds: 7,
    });
    rig.providers.command({ do: 'refuse', route: 'revoke', error: 'invalid_client' });
    expect(await rig.disconnect()).toMatchObject(code('FAILED'));
    // Neither failed revocation has cost the mailbox its connection.
    expect(await rig.accessToken()).toMatchObject({ ok: true });
    const account = { provider: 'google', accountId: 'another', revokeAtProvider: true } as const;
    expect(await rig.shell.ask('disconnect', account)).toMatchObject(code('OTHER_ACCOUNT'));
    expect(await rig.disconnect()).toMatchObject({ ok: true });
    // Nothing is connected any more, and disconnecting again still succeeds.
    expect(await rig.disconnect()).toMatchObject({ ok: true });
    // Five disconnects were asked for, but the one for another account and the one without a
    // mailbox leave no line about revoking.
    expect(rig.log.filter(line => line.startsWith('revoke'))).toHaveLength(3);
  });

  test('removes a file that does not open, and says that its grant still stands', async () => {
    const rig = await mailRig('google');
    await rig.connect();
    await truncate(rig.files.file('google'), 10);
    expect(await rig.shell.ask('list', {})).toMatchObject({ accounts: [] });
    // The cut file gives no account id, so the rig asks with a random one. The file must go all
    // the same, although the answer is a failure.
    expect(await rig.disconnect()).toMatchObject(code('FAILED'));
    expect(await rig.files.read('google')).toEqual({ kind: 'absent' });
  });
});

test('a stopped channel says nothing more, and its connect writes nothing', async () => {
  const rig = await mailRig('google');
  let goOn = () => {};
  rig.before.token = () =>
    new Promise<void>(resolve => {
      goOn = resolve;
    });
  rig.backend.port.post({ type: 'kelvora-local/mail-ask', id: 99, op: 'list' });
  void rig.connect();
  // Waits until the connect is past the browser and held at the token, so that stopping meets it
  // halfway.
  await expect.poll(() => rig.waits).toContain('token');
  const heard = rig.backend.heard.length;
  const stopped = rig.channel.stop();
  // Let go after the stop was called, so the token reaches a connect whose channel is already
  // stopping.
  goOn();
  await stopped;
  await settled();
  expect(rig.backend.heard).toHaveLength(heard);
  expect(rig.waits).not.toContain('write');
  // The empty folder confirms on the disk what the list of waits says: the connect left nothing
  // behind.
  expect(await readdir(rig.folder)).toEqual([]);
});
