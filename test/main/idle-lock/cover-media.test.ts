/*
 * Checks that a typed PIN or a lock overrules whatever a session would grant for microphone,
 * camera or screen. `viewInCallSite` puts a page into a session guarded by `createCoverMedia`,
 * fires its requests as desktop events and reads the answer sent back. A lock can begin while a
 * handler or the person is still deciding, so the tests also start one inside the handler and
 * expect the grant to be withdrawn.
 */
import { expect, it, vi } from 'vitest';
import { createCoverMedia } from '../../../src/main/idle-lock/cover-media.ts';
import { testDesktop } from '../../support/desktop.ts';
import { settled } from '../../support/manual-clock.ts';
import { openGate } from '../../support/page-desktop.ts';

async function viewInCallSite() {
  const { desktop, host } = await testDesktop();
  const { gate } = openGate();
  const log: string[] = [];
  const media = createCoverMedia({ gate, log: line => log.push(line) });
  const session = desktop.sessions.fromPartition('persist:calls');
  // The session is guarded before a test sets its handler, so the guard has to hold for handlers
  // that come later too.
  media.gateSession(session);
  const { page } = desktop.windows.create({ width: 300, height: 200, page: { session } });
  let request = 0;
  return {
    desktop,
    host,
    gate,
    media,
    session,
    page,
    log,
    /** What the page's wish for a device comes to. */
    async wants(...devices: ('audio' | 'video')[]) {
      // The number finds the answer to this request among the earlier ones, which the host keeps.
      request += 1;
      const asked = { page: page.id, request, origin: 'https://calls', media: devices };
      host.fire('page.permission', { ...asked, permission: 'media' });
      await settled();
      return host.asked('page.permit').find(answer => answer.request === request)?.granted;
    },
  };
}

it('gives no page a microphone while a PIN is typed or once a lock began, whoever grants it', async () => {
  const { gate, session, wants, log } = await viewInCallSite();
  // Without a handler the answer is no. That is not the gate's doing, so it adds nothing to the
  // log, which ends with two lines.
  expect(await wants('audio')).toBe(false);

  const grant = vi.fn(() => true);
  session.setPermissionHandler(grant);
  const release = gate.acquireSecretEntryHold();
  expect(await wants('audio')).toBe(false);
  expect(grant).not.toHaveBeenCalled();
  release();
  expect(await wants('audio')).toBe(true);

  // The handler says yes after the lock has begun, so asking the gate only beforehand would let
  // the camera through.
  session.setPermissionHandler(() => {
    gate.beginLockPhaseZero();
    return true;
  });
  expect(await wants('video')).toBe(false);
  expect(log).toEqual(
    Array(2).fill('local-shell capture request refused: LOCAL_CAPTURE_WHILE_COVERED_OR_LOCKED'),
  );
});

it('knows a page in a call by its microphone, until it shows another document', async () => {
  const { media, session, page, wants } = await viewInCallSite();
  session.setPermissionHandler(() => true);
  // A camera alone does not make a call.
  await wants('video');
  expect(media.inCall(page)).toBe(false);
  await wants('audio', 'video');
  expect(media.inCall(page)).toBe(true);
  await page.load('https://elsewhere/');
  expect(media.inCall(page)).toBe(false);
});

it('shows no page the screen when a lock began while the person chose', async () => {
  const { gate, session, page, host } = await viewInCallSite();
  session.setPermissionHandler(() => true);
  const shared = { screen: { id: 'screen:1' }, sound: false };
  const asked = { page: page.id, origin: 'https://calls', gesture: true, sound: false };
  // The first choice goes through, which shows that the null for the second comes from the lock.
  session.setScreenChooser(async () => shared);
  host.fire('page.wants-screen', { ...asked, request: 1 });
  await settled();
  session.setScreenChooser(async () => {
    gate.beginLockPhaseZero();
    return shared;
  });
  host.fire('page.wants-screen', { ...asked, request: 2 });
  await settled();
  expect(host.asked('page.share-screen').map(({ screen }) => screen)).toEqual(['screen:1', null]);
});
