/*
 * Runs the mail part between a played backend and played providers and checks when it serves.
 * Questions go from the shell through the backend's port to the part, which wraps the launcher.
 * Locks, changes of access and the end of the browser reach it through listener lists that the
 * tests set off by hand. A mailbox has to be connected before a token can be asked for, because
 * its `accountId` comes from that answer.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { shellMail } from '../../../../programs/backend/main-side/shell-mail.ts';
import type { LocalAccessSnapshot } from '../../../../src/main/local/access/access-snapshot.ts';
import { createMailPart } from '../../../../src/main/local/mail/mail-part.ts';
import type { PartContext } from '../../../../src/main/local/parts/part.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { systemClock } from '../../../../src/shared/timers.ts';
import { settled } from '../../../support/manual-clock.ts';
import { memoryKeyStore } from '../../../support/memory-key-store.ts';
import { playedBackend } from '../../../support/played-backend.ts';
import { browserChoosing, mailProvidersForTest, NOA } from '../../../support/providers.ts';
import { temporaryFolder } from '../../../support/temporary-folder.ts';
import { transportTo } from '../../../support/transport-to.ts';

/** The part in an application that is played. */
async function part() {
  const { settings } = await mailProvidersForTest();
  const lockStarted = listenerList();
  const browserEnded = listenerList();
  let { openExternal } = browserChoosing(NOA.google);
  const changed = listenerList<[LocalAccessSnapshot]>();
  // Replaced by a new object in `become` before the listeners are told, so whoever asks
  // `accessSnapshot` meanwhile gets the same state.
  let snapshot = { state: 'unlocked' } as LocalAccessSnapshot;
  const context = {
    accessSnapshot: () => snapshot,
    onAccessChange: changed.add,
    onLockStarted: lockStarted.add,
    onBrowserEnded: browserEnded.add,
  } as unknown as PartContext;
  const made = createMailPart({
    directory: await temporaryFolder(),
    installationId: randomUUID(),
    key: randomBytes(32),
    keyStore: memoryKeyStore(),
    transportTo,
    settings,
    // Looks the variable up at each call, so `coverOnceOpened` can still exchange the browser
    // after the part was made.
    openExternal: address => openExternal(address),
    power: { onSuspend: () => () => {}, onResume: () => () => {} },
    network: { isOnline: () => true },
    idleSeconds: () => 0,
    log: () => {},
  });
  const { port, heard } = playedBackend({
    wrap: launcher => made.wrapLauncher?.(launcher) ?? launcher,
  });
  const shell = shellMail(port, systemClock);
  const provider = 'google';
  return {
    made,
    heard,
    start: async () => made.start?.(context),
    stop: async () => made.stop?.(),
    beginLock: lockStarted.tell,
    /** The person goes away, and leaves the provider's page open. */
    coverOnceOpened() {
      // `setImmediate` lets the opening finish first. The cover then meets a flow that is waiting
      // for the person and not one that is still opening the browser.
      openExternal = async () => void setImmediate(browserEnded.tell);
    },
    become(state: LocalAccessSnapshot['state']) {
      snapshot = { ...snapshot, state };
      changed.tell(snapshot);
    },
    list: () => shell.ask('list', {}),
    connect: () => shell.ask('connect', { provider, connectId: randomUUID(), purposes: ['mail'] }),
    // Gives true or the code of the refusal, so a test compares a single value and never handles
    // the token.
    async accessToken(accountId: string) {
      const ask = { provider, accountId, purpose: 'mail', minValidityMs: 60_000 } as const;
      const answer = await shell.ask('access-token', ask);
      return answer.ok || answer.code;
    },
  };
}

test('mailboxes are served from the start to the stop, and never from the first instant of a lock', async () => {
  const { start, stop, beginLock, become, list, connect, accessToken, heard } = await part();
  // Before the start a connect is refused, while the list is answered and empty.
  expect(await connect()).toMatchObject({ code: 'LOCAL_MAIL_NOT_READY' });
  expect(await list()).toMatchObject({ accounts: [] });
  await start();
  const connected = await connect();
  if (!connected.ok) throw new Error(connected.code);
  const { accountId } = connected.account;
  expect(await accessToken(accountId)).toBe(true);

  // The snapshot still says `unlocked` here, so the refusal must follow from the beginning of the
  // lock and not from the state.
  beginLock();
  expect(await accessToken(accountId)).toBe('LOCAL_MAIL_NOT_READY');
  // After a full lock and unlock the same account serves again without a new connect.
  become('locked');
  become('unlocked');
  expect(await accessToken(accountId)).toBe(true);

  await stop();
  const before = heard.length;
  // Not awaited, since no answer is expected after the stop. The proof is that `heard` has not
  // grown once everything has settled.
  void list();
  await settled();
  expect(heard).toHaveLength(before);
});

test('a cover breaks off the connecting that is under way, and nothing that is connected', async () => {
  const { start, stop, connect, coverOnceOpened, accessToken } = await part();
  await start();
  const connected = await connect();
  if (!connected.ok) throw new Error(connected.code);
  // Exchanged only after the first connect, which needs the browser that answers. The second
  // connect is cancelled, and the first mailbox must still give its token.
  coverOnceOpened();
  expect(await connect()).toMatchObject({ code: 'LOCAL_MAIL_CONNECT_CANCELLED' });
  expect(await accessToken(connected.account.accountId)).toBe(true);
  await stop();
});
