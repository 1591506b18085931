/*
 * Follows the pages through a lock and what surrounds it: the time they get before it, their
 * closing for a backup, and what happens to the clipboard and to downloads. Calling lock acts at
 * once on what can be seen, while windows are destroyed and the clipboard cleared only as the host
 * answers, so tests look both before and after settling. A new epoch stands for the next unlock,
 * and work left over from the old one must not touch what belongs to it. To keep a step open, a
 * test gives host.reply a promise that it resolves later or not at all.
 */
import { expect, it } from 'vitest';
import type { PageModule } from '../../../src/main/page-gate/page-modules.ts';
import { OTHER, OWN } from '../../support/page-desktop.ts';
import { desktopShellRig } from './rig.ts';

const WINDOW = { width: 400, height: 300 };

it('takes every page away at a lock, and shows the lock screen in the place of the workspace', async () => {
  const steps: string[] = [];
  const module: PageModule = {
    name: 'test',
    refuseWaiting: () => void steps.push('refuse what waits'),
    closeWindows: () => void steps.push('close windows'),
    forget() {
      // A module that fails must not stop the others or the lock; the remaining hooks still have
      // to run.
      throw new TypeError('no disk');
    },
    lock: () => void steps.push('lock'),
  };
  const rig = await desktopShellRig({
    pageModules: () => [module],
  });
  const { pageDesktop, gate, placements, host, log, lock, settle } = rig;
  const workspace = await rig.showWorkspace();
  const detached = pageDesktop.windows.create({ ...WINDOW, page: OWN });
  const above = pageDesktop.windows.create({ ...WINDOW, parent: detached, page: OTHER });
  pageDesktop.application.setBadge(3);
  const signal = gate.localMessageBoxSignal();

  lock();
  // Checked before settling: the windows are out of sight as soon as lock returns, though not yet
  // destroyed.
  expect([workspace, detached, above].map(window => window.isVisible())).toEqual([
    false,
    false,
    false,
  ]);
  expect(gate.pageTeardownInProgress()).toBe(true);
  // The card gets the place of the workspace, so the bounds must be taken while that window still
  // exists.
  expect(placements).toEqual([{ bounds: workspace.bounds(), fullScreen: false, zoomFactor: null }]);
  // The order counts here, not the order in the module: windows close, the module locks, and
  // waiting calls are refused last.
  expect([steps, signal.aborted]).toEqual([['close windows', 'lock', 'refuse what waits'], true]);
  // The log has the module's name and the type of the error, but not its message, which could hold
  // private details.
  expect(log).toEqual(['local-shell forget (test) failed: TypeError']);
  await settle();
  expect([workspace.isDestroyed(), detached.isDestroyed()]).toEqual([true, true]);
  // The badge was set to 3 before the lock, and the count must not stay visible on a locked
  // program.
  expect([gate.pageTeardownInProgress(), host.asked('app.badge').at(-1)]).toEqual([
    false,
    { count: 0 },
  ]);
});

it('destroys a window that does not close, but not the one of the next unlock', async () => {
  const rig = await desktopShellRig();
  const workspace = await rig.showWorkspace();
  // The page never answers the request to close, so only the time limit can end its window.
  rig.host.reply('page.ask-to-close', () => new Promise(() => {}));
  rig.lock();
  rig.setEpoch(2);
  const next = await rig.showWorkspace();
  // The limit lies at 2000 milliseconds: the window is still there at 1999 and gone one later,
  // while the window of the new epoch stays.
  await rig.clock.advance(1999);
  expect(workspace.isDestroyed()).toBe(false);
  await rig.clock.advance(1);
  expect([workspace.isDestroyed(), next.isVisible()]).toEqual([true, true]);
});

it('gives back the windows beside the workspace when a quit is called off', async () => {
  const { showWorkspace, shell, pageDesktop, settle } = await desktopShellRig();
  await showWorkspace();
  const detached = pageDesktop.windows.create({ ...WINDOW, page: OWN });
  const closedBefore = pageDesktop.windows.create({
    ...WINDOW,
    show: false,
    page: OWN,
  });
  await settle();
  void shell.leave();
  // A second call finds detached hidden already. It must not note it as a window that was hidden
  // before, or comeBack would leave it out.
  void shell.leave();
  expect(detached.isVisible()).toBe(false);
  shell.comeBack();
  expect([detached.isVisible(), closedBefore.isVisible()]).toEqual([true, false]);
});

it('shows no lock screen when the program ends', async () => {
  const { showWorkspace, lock, placements, card } = await desktopShellRig();
  await showWorkspace();
  // With stop as the reason no placement is passed on and the card stays hidden, since nobody is
  // there to unlock.
  lock('stop');
  expect([placements, card.isVisible()]).toEqual([[], false]);
});

it('gives the pages their time before a lock, out of sight and hearing only when the person asked for it', async () => {
  const rig = await desktopShellRig();
  const { shell, clock, gate, host, placements } = rig;
  const workspace = await rig.showWorkspace();
  let isReady = false;
  // The deadline is a point on the rig's clock, not a duration, hence elapsed plus 3000.
  void shell.beforeLock('idle', clock.elapsed() + 3000).then(() => {
    isReady = true;
  });
  // Before an idle lock the workspace stays in sight, but calls from the page are refused from the
  // start.
  expect([workspace.isVisible(), gate.pageCallRefusal('window:minimize')]).toEqual([
    true,
    'LOCAL_GATE_PHASE_ZERO',
  ]);
  // The page never answers, so the wait uses its full time: still open at 2999 milliseconds, over
  // at 3000.
  await clock.advance(2999);
  expect(isReady).toBe(false);
  await clock.advance(1);
  expect(isReady).toBe(true);
  expect(host.sentTo(workspace.page)).toContainEqual({
    channel: 'work-guard:check',
    values: [expect.any(String), 'unattended'],
  });

  const { bounds } = { bounds: workspace.bounds() };
  // Such as that of a document, which outlives the lock.
  const beside = rig.pageDesktop.windows.create({ width: 300, height: 200, page: OTHER });
  const film = rig.pageDesktop.views.create(OTHER);
  workspace.addView(film);
  void shell.beforeLock('request', clock.elapsed() + 3000);
  // A lock that the person asked for hides everything at once, the window beside the workspace
  // included, and places the card already.
  expect([workspace.isVisible(), beside.isVisible(), placements.length]).toEqual([false, false, 1]);
  // Out of sight must also mean out of hearing, for the page itself and for a view embedded in it.
  expect([workspace.page.isMuted(), film.page.isMuted()]).toEqual([true, true]);
  rig.lock();
  // The second placement still has the bounds from before the workspace was hidden.
  expect(placements[1]).toEqual({ bounds, fullScreen: false, zoomFactor: null });
});

it('hears the pages before a lock also when a PIN was being typed above them', async () => {
  const { shell, port, clock, host, openOver, showWorkspace, settle } = await desktopShellRig();
  const { page } = await showWorkspace();
  port.holdPageForSecretEntry(openOver());
  const kept = shell.beforeLock('os-lock', clock.elapsed() + 3000);
  await settle();
  const [id] = host.sentTo(page).at(-1)?.values ?? [];
  host.from(page).send('work-guard:result', id, true);
  // The clock has not moved, so it is the page's answer that ends the wait and not the deadline.
  // The PIN hold must not keep that answer from counting.
  await expect(kept).resolves.toBeUndefined();
});

it('closes the pages for a backup once they kept their work, and saves nothing until the next lock', async () => {
  const rig = await desktopShellRig();
  const { closeForBackup, port, clock, gate, host, log, card } = rig;
  const workspace = await rig.showWorkspace();
  const closed = closeForBackup();
  await rig.settle();
  // While the pages still have their time, the workspace is hidden but alive, and the card stands
  // in its place.
  expect([workspace.isVisible(), workspace.isDestroyed(), card.isVisible()]).toEqual([
    false,
    false,
    true,
  ]);
  // The page gives no answer, so closing goes on only after the full time.
  await clock.advance(3000);
  await closed;
  expect([workspace.isDestroyed(), gate.pageTeardownInProgress()]).toEqual([true, false]);

  // Null is a refusal, a string the place where the download goes.
  const download = () =>
    host.question('session.download', {
      ...{ session: 0, download: 1, page: null, name: 'a', type: 'text/plain' },
      url: 'data:,a',
    });
  // Between the closing and the next lock nothing may be written, so a download is refused and no
  // notice about a missing page may show.
  expect([port.pageUnavailableMayShow(), download()]).toEqual([false, null]);
  rig.lock();
  rig.setEpoch(2);
  await rig.settle();
  expect([port.pageUnavailableMayShow(), typeof download()]).toEqual([true, 'string']);
  expect(log).toContain('local-files download ended: refused (LOCAL_PAGE_DOWNLOAD_DURING_BACKUP)');
  host.fire('download.ended', { download: 1, how: 'cancelled' });
  // Polled, because the end of a download reaches the log some time after the event.
  await expect.poll(() => log.at(-1)).toBe('local-files download ended: cancelled');
});

it('brings no workspace up while its pages close for a backup', async () => {
  const rig = await desktopShellRig();
  const { closeForBackup, port, clock, host, settle } = rig;
  const workspace = await rig.showWorkspace();
  const closed = closeForBackup();
  await settle();
  // The workspace still exists at this point, so show could bring it back if the closing did not
  // prevent it.
  port.show();
  expect(workspace.isVisible()).toBe(false);
  await clock.advance(3000);
  await closed;

  let goOn = () => {};
  // Keeps the showing of a new workspace waiting at its cookies, so that the closing can overtake
  // it halfway.
  host.reply('cookies.set', () => new Promise(resolve => (goOn = () => resolve(null))));
  port.show();
  await settle();
  const closedAgain = closeForBackup();
  await settle();
  goOn();
  await closedAgain;
  // The interrupted showing goes on after goOn, but must not leave a window behind.
  expect(port.native()).toBeNull();
  host.reply('cookies.set', () => null);
  port.show();
  await settle();
  // The closing does not last: a later show works again.
  expect(port.windowShown()).toBe(true);
});

it('clears the clipboard of what the workspace wrote, and of nothing else', async () => {
  const { pageDesktop, host, lock, settle, setEpoch, gate } = await desktopShellRig();
  // What the host says is on the clipboard, changed by hand below to act as the person or another
  // program.
  let held = [{ type: 'text/plain', text: 'secret' }];
  host.reply('clipboard.read', () => held);
  await pageDesktop.clipboard.write(held);
  held = [{ type: 'text/plain', text: 'from elsewhere' }];
  lock();
  await settle();
  // The one write is that of the workspace. Clearing here would destroy what came from elsewhere.
  expect(host.asked('clipboard.write')).toHaveLength(1);

  held = [{ type: 'text/plain', text: 'secret' }];
  setEpoch(2);
  lock();
  await settle();
  // Now the clipboard holds the workspace's own text again, so the lock empties it and then
  // forgets the write.
  expect(host.asked('clipboard.write').at(-1)).toEqual({ items: [] });
  expect(gate.lastOwnClipboardWrite()).toBeNull();

  await pageDesktop.clipboard.write(held);
  let cleared = () => {};
  // Leaves only the clearing open, as that is the write without items; others succeed at once.
  host.reply('clipboard.write', ({ items }) =>
    items.length > 0 ? null : new Promise(resolve => (cleared = () => resolve(null))),
  );
  lock();
  await settle();
  await pageDesktop.clipboard.write([{ type: 'text/plain', text: 'of the next unlock' }]);
  cleared();
  await settle();
  // The clearing of the old lock ends after a newer write. It may forget only its own, or the next
  // lock would not know what to clear.
  expect(gate.lastOwnClipboardWrite()).not.toBeNull();
});

it('watches the sessions that a module opens when it is made', async () => {
  const { host, log, lock } = await desktopShellRig({
    pageModules({ desktop }) {
      // The session is opened while the module is being made, so the shell must be watching for
      // new sessions before that.
      desktop.sessions.fromPartition('persist:browser');
      return [{ name: 'views' }];
    },
  });
  // The last session created is the module's; with -1, which no session has, a missing one would
  // show up as a failure.
  const session = host.asked('session.create').at(-1)?.session ?? -1;
  lock();
  const download = { download: 1, page: null, name: 'a', type: 'text/plain' };
  expect(host.question('session.download', { ...download, session, url: 'data:,a' })).toBeNull();
  expect(log).toContain('local-shell view download refused: LOCAL_VIEW_DOWNLOAD_LOCKED');
});

it('stops a download at a lock, also while the person still chooses its place', async () => {
  const { host, gate, log, lock, settle } = await desktopShellRig();
  let choose = (_path: string | null) => {};
  host.reply('dialog.save', () => new Promise(resolve => (choose = resolve)));
  // Closing the dialog resolves the pending choice with null, as if the person had cancelled it.
  host.reply('dialog.close', () => {
    choose(null);
    return null;
  });
  host.question('session.download', {
    ...{ session: 0, download: 1, page: null, name: 'a', type: 'text/plain' },
    url: 'data:,a',
  });
  await settle();
  expect(gate.openPageDialogs()).toBe(1);
  lock();
  // The lock cancels the download itself without waiting for the dialog's answer.
  expect(host.asked('download.cancel')).toEqual([{ download: 1 }]);
  host.fire('download.ended', { download: 1, how: 'cancelled' });
  await expect.poll(() => log.at(-1)).toBe('local-files download ended: cancelled');
  // The dialog must also leave the count, which was 1 while the person was choosing.
  expect(gate.openPageDialogs()).toBe(0);
});
