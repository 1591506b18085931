/*
 * Follows the controller that decides which window is visible and which card it shows as the
 * application's state changes. A state goes in through become; shown() then gives the card's
 * screen, or null, followed by the windows on screen. A card stands in the shell window in place
 * of the workspace, or in a window over it, and an emptied card leaves only after its page has
 * reported back, which emptied() plays. Further tests cover a workspace window that is late, fails
 * or was put away, the guarded recovery key, and closing and quitting.
 */
import { describe, expect, it } from 'vitest';
import type { LocalAccessState } from '../../../../src/main/local/access/access-states.ts';
import type { ApplicationState } from '../../../../src/main/local/application/application-state.ts';
import { LOCAL_ORIGIN } from '../../../../src/shared/contracts/local-constants.ts';
import { WINDOW_KEY_SHOWN_CHANNEL } from '../../../../src/shared/contracts/local-window-contract.ts';
import {
  accessSnapshot,
  applicationState,
  DOCUMENTS,
  REMOVAL,
} from '../../../support/application-state.ts';
import { settled } from '../../../support/manual-clock.ts';
import { cardRig, LOCKED, NOTICE, OPEN, PLACE, QUESTION, RESTARTING, RESULT } from './card-rig.ts';

/**
 * An application state that differs from the default just in its access; the default itself is an
 * open workspace.
 */
const access = (state: LocalAccessState) => applicationState({ access: accessSnapshot({ state }) });
const BACKUP = applicationState({ operation: { kind: 'backup', step: 'files' } });
const REMOVING = applicationState({ removal: { ...REMOVAL, step: 'removing', busy: true } });
const UNAVAILABLE = applicationState({
  phase: 'unavailable',
  unavailable: { code: 'crashed-repeatedly', part: 'engine', retryable: true },
});
/**
 * Here the phase of the application stays untouched and the supervisor alone reports the failure,
 * yet the person gets the same 'unavailable' card.
 */
const FAILED = applicationState({
  supervisor: { phase: 'failed', failure: { child: 'pages', reason: 'crashed-repeatedly' } },
});

describe('which window shows what', () => {
  // Every case starts from an open workspace. 'shell' means that the card replaces the workspace's
  // window, 'over' that it lies above it while 'main' stays visible.
  it.each<[string, ApplicationState, (string | null)[]]>([
    ['a start', applicationState({ phase: 'starting', access: null }), ['starting', 'shell']],
    ['an update', applicationState({ phase: 'updating' }), ['updating', 'shell']],
    ['what cannot start', UNAVAILABLE, ['unavailable', 'shell']],
    ['a key that is lost', applicationState({ phase: 'recover-key' }), ['recover-key', 'shell']],
    ['a new recovery key', applicationState({ recoveryKey: 'AB' }), ['recovery-key', 'shell']],
    ['a first run', access('first-run'), ['first-run', 'shell']],
    [
      'documents to agree to',
      applicationState({ ...access('first-run'), documents: DOCUMENTS }),
      ['documents', 'shell'],
    ],
    [
      'documents that changed',
      applicationState({ documents: { ...DOCUMENTS, mode: 'changed' } }),
      ['documents', 'shell'],
    ],
    ['an account to confirm', access('confirm-account'), ['confirm-account', 'shell']],
    ['a PIN to choose', access('pin-setup'), ['pin-setup', 'shell']],
    ['an unreadable PIN', access('pin-unreadable'), ['pin-unreadable', 'shell']],
    ['a locked workspace', LOCKED, ['locked', 'shell']],
    ['an open one', OPEN, [null, 'main']],
    ['a notice', NOTICE, ['notice', 'over', 'main']],
    ['a result', RESULT, ['result', 'over', 'main']],
    ['programs that start again', RESTARTING, ['restarting', 'over', 'main']],
    ['a backup', BACKUP, ['backing-up', 'shell']],
    [
      'a restore',
      applicationState({ operation: { kind: 'restore', step: 'reading' } }),
      ['restoring', 'shell'],
    ],
    ['a removal', applicationState({ removal: REMOVAL }), ['remove-workspace', 'over', 'main']],
    ['a removal under way', REMOVING, ['removing-workspace', 'shell']],
    [
      'a removal that stopped half-way',
      applicationState({ phase: 'removal-unfinished' }),
      ['removal-unfinished', 'shell'],
    ],
    ['the stop', applicationState({ phase: 'stopping' }), [null]],
  ])('%s', async (_, state, expected) => {
    const rig = await cardRig(LOCKED);
    await rig.openWorkspace();
    await rig.become(state);
    // With no card left, the window goes only once its page has confirmed that it is empty.
    if (expected[0] === null) await rig.emptied();
    expect(rig.shown()).toEqual(expected);
    // Whatever was shown, opening the workspace has to lead back to the plain window, and that
    // window must take input again after a card lay over it.
    await rig.openWorkspace();
    expect(rig.shown()).toEqual([null, 'main']);
    expect(rig.mainWindow.port.native()?.isEnabled()).toBe(true);
  });

  it('takes the focus for a new card, not for the same one drawn again', async () => {
    const { become, host } = await cardRig(LOCKED);
    // Counts the focus requests made to the desktop so far, so that a test can compare before and
    // after.
    const focused = () => host.asked('window.do').filter(({ action }) => action === 'focus').length;
    await become(BACKUP);
    const before = focused();
    await become(BACKUP);
    expect(focused()).toBe(before);
    await become(LOCKED);
    expect(focused()).toBe(before + 1);
  });

  it.each(['hide', 'minimize'] as const)(
    'lets a card wait while the workspace is away (%s), and comes up with a question',
    async closed => {
      let told = 0;
      const rig = await cardRig(LOCKED, {
        closedWindows: async () => closed,
        onCardWaits() {
          told += 1;
        },
      });
      // A minimized window still counts as shown, a hidden one does not, hence the two
      // expectations for the same situation.
      const away = closed === 'hide' ? [null] : [null, 'main'];
      await rig.openWorkspace();
      expect(await rig.controller.putMainAway()).toBe(closed);
      await rig.become(RESTARTING);
      // Programs that start again need nothing from the person, so this card waits without a word.
      // The result below is announced, but once, although its state comes twice.
      expect([told, rig.shown()]).toEqual([0, away]);
      await rig.become(RESULT);
      await rig.become(RESULT);
      expect([told, rig.shown()]).toEqual([1, away]);
      rig.controller.bringToFront();
      await settled();
      expect(rig.shown()).toEqual(['result', 'over', 'main']);

      await rig.become(OPEN);
      await rig.controller.putMainAway();
      // A question cannot wait like the other cards: it brings the workspace's window back up by
      // itself.
      void rig.controller.ask(QUESTION);
      expect(rig.shown()).toEqual(['question', 'over', 'main']);
      expect(rig.mainWindow.port.windowShown()).toBe(true);
    },
  );

  // A failure has to replace the workspace with the shell window, but the person had put the
  // program away, so that window comes up minimized and the card is announced.
  it.each(['hide', 'minimize'] as const)(
    'lies over no other program when the workspace fails while it is away (%s)',
    async closed => {
      let told = 0;
      const rig = await cardRig(LOCKED, {
        closedWindows: async () => closed,
        onCardWaits() {
          told += 1;
        },
      });
      await rig.openWorkspace();
      await rig.controller.putMainAway();
      // The second round repeats the same state and must neither announce the card again nor raise
      // the window.
      for (const _ of [1, 2]) {
        await rig.become(FAILED);
        expect([told, rig.shown(), rig.shell().isMinimized()]).toEqual([
          1,
          ['unavailable', 'shell'],
          true,
        ]);
      }
      rig.controller.bringToFront();
      await rig.become(LOCKED);
      await rig.become(FAILED);
      // Having been brought to the front, the window is no longer away: the next failure shows it
      // normally and adds no announcement.
      expect([told, rig.shell().isMinimized()]).toEqual([1, false]);
    },
  );

  it.each([
    ['with a way out', applicationState({ removal: REMOVAL }), [['cancelRemoval']]],
    ['without one', RESTARTING, []],
  ])('puts a card %s away when the page below has something to ask', async (_, state, asked) => {
    const rig = await cardRig(LOCKED);
    await rig.openWorkspace();
    await rig.become(state);
    // A card with a way out is cancelled through the application, so that its state does not bring
    // the card back; one without is just taken off the screen, and nothing is asked.
    rig.controller.putCardAway();
    expect([rig.shown(), rig.asked]).toEqual([[null, 'main'], asked]);
  });

  it('stays out of sight when started with the computer, until it matters', async () => {
    const rig = await cardRig(LOCKED, { startHidden: true });
    // The card exists and has its screen, but no window follows it in the list because none is
    // visible.
    expect(rig.shown()).toEqual(['locked']);
    // A program that is unavailable is reason enough to appear without being called; the second
    // rig below shows the other way, by bringToFront.
    await rig.become(UNAVAILABLE);
    expect(rig.shown()).toEqual(['unavailable', 'shell']);

    const asked = await cardRig(LOCKED, { startHidden: true });
    asked.controller.bringToFront();
    expect(asked.shown()).toEqual(['locked', 'shell']);
  });

  it('leaves a card at work where the person has put it, until a lock', async () => {
    const { become, shell, controller } = await cardRig(LOCKED);
    await become(BACKUP);
    shell().minimize();
    // Even a card for a new state leaves the minimized window down. A lock is the exception,
    // because showForLock restores it.
    await become(UNAVAILABLE);
    expect(shell().isMinimized()).toBe(true);
    controller.showForLock(PLACE);
    expect(shell().isMinimized()).toBe(false);
  });

  it('loads the page again once its programs have come back', async () => {
    const { become, mainWindow } = await cardRig(LOCKED);
    await become(OPEN);
    await become(RESTARTING);
    // Coming back from RESTARTING triggers the reload. The first OPEN had nothing to recover from
    // and the last one repeats a state, so one reload is expected in all.
    await become(OPEN);
    await become(OPEN);
    expect(mainWindow.asked.filter(name => name === 'reload')).toHaveLength(1);
  });
});

describe("the workspace's window", () => {
  it('is announced until it comes, for two minutes at most', async () => {
    const rig = await cardRig(LOCKED, { arrives: false });
    await rig.become(OPEN);
    expect(rig.shown()).toEqual(['opening-workspace', 'shell']);
    rig.mainWindow.arrive();
    await rig.emptied();
    expect(rig.shown()).toEqual([null, 'main']);

    const late = await cardRig(LOCKED, { arrives: false });
    await late.become(OPEN);
    // 119 seconds plus the one below make the full two minutes. Then the announcement ends even
    // though the workspace's window has not arrived.
    await late.clock.advance(119_000);
    expect(late.shown()).toEqual(['opening-workspace', 'shell']);
    await late.clock.advance(1_000);
    await late.emptied();
    expect(late.shown()).toEqual([null]);
    // The window is shown on demand although it still has not reported that it is ready.
    late.controller.bringToFront();
    expect(late.shown()).toEqual([null, 'main']);
  });

  it('takes the place of a card at work without another in between, unless it is late', async () => {
    const rig = await cardRig(LOCKED, { arrives: false });
    // A locked card at work is one whose PIN is being checked. It stays for up to a second after
    // the workspace opens, so that a quick arrival does not flash the 'opening-workspace' card in
    // between.
    await rig.become({ ...LOCKED, busy: true });
    await rig.become(OPEN);
    expect(rig.shown()).toEqual(['locked', 'shell']);
    await rig.clock.advance(1000);
    expect(rig.shown()).toEqual(['opening-workspace', 'shell']);
    rig.mainWindow.arrive();
    await rig.emptied();
    expect(rig.shown()).toEqual([null, 'main']);
  });

  it('is waited for by a card that is to lie above it', async () => {
    const rig = await cardRig(LOCKED, { arrives: false });
    // A result belongs above the workspace, which is not there yet. So the announcement stands
    // first and the result follows once the window has arrived.
    await rig.become(RESULT);
    expect(rig.shown()).toEqual(['opening-workspace', 'shell']);
    rig.mainWindow.arrive();
    await rig.emptied();
    expect(rig.shown()).toEqual(['result', 'over', 'main']);
  });

  it('gives its place to a card when its page fails, until the next unlock', async () => {
    const rig = await cardRig(LOCKED);
    await rig.openWorkspace();
    // Gives the window a place of its own, so that the check further down proves that the card
    // took over these bounds.
    rig.mainWindow.port.native()?.setBounds(PLACE.bounds);
    // The id is read once, before the lock. Each later fail() therefore speaks for this same page,
    // also after the lock.
    const page = rig.mainWindow.port.native()?.page.id ?? 0;
    const url = `${LOCAL_ORIGIN}/desktop`;
    const fail = () => rig.host.fire('page.failed', { page, code: -102, url });
    fail();
    await settled();
    expect(rig.shown()).toEqual(['page-unavailable', 'shell']);
    expect(rig.shell().bounds()).toEqual(PLACE.bounds);

    expect(await rig.act('retry')).toEqual({ accepted: true });
    await rig.emptied();
    // Retry on this card reloads the workspace's page and brings its window back. The application
    // is not involved, so nothing is asked of it.
    expect([rig.shown(), rig.mainWindow.asked.at(-2)]).toEqual([[null, 'main'], 'reload']);
    expect(rig.asked).toEqual([]);

    // A lock wipes out the failure: after the next unlock the workspace is shown and not the card
    // of the failed page.
    fail();
    await rig.become(LOCKED);
    await rig.openWorkspace();
    expect(rig.shown()).toEqual([null, 'main']);
    // The last word of a window that the lock has taken away.
    fail();
    await settled();
    expect(rig.shown()).toEqual([null, 'main']);
  });

  it('keeps its place while a lost page comes back, but not for long', async () => {
    const rig = await cardRig(LOCKED);
    await rig.openWorkspace();
    const page = rig.mainWindow.port.native()?.page;
    const lose = () =>
      rig.host.fire('page.gone', { page: page?.id ?? 0, reason: 'crashed', code: 1 });
    lose();
    // The page is loaded again right after the loss, so the card stays away however long the clock
    // then runs.
    await page?.load(`${LOCAL_ORIGIN}/desktop`);
    await rig.clock.advance(5000);
    expect(rig.shown()).toEqual([null, 'main']);
    lose();
    // No load follows this time, and within two seconds the card takes the window's place.
    await rig.clock.advance(2000);
    expect(rig.shown()).toEqual(['page-unavailable', 'shell']);

    // A late return still counts: loading the workspace's address removes the card without a
    // retry.
    await page?.load(`${LOCAL_ORIGIN}/desktop`);
    await settled();
    await rig.emptied();
    expect(rig.shown()).toEqual([null, 'main']);
    // Another page stands in for it: it comes back only when that finds it again.
    lose();
    await page?.loadFile('/offline.html');
    await settled();
    expect(rig.shown()).toEqual(['page-unavailable', 'shell']);
  });

  it('leaves the card where it stands when its page fails before anybody saw it', async () => {
    const rig = await cardRig(LOCKED, { arrives: false });
    rig.shell().setBounds(PLACE.bounds);
    await rig.become(OPEN);
    const page = rig.mainWindow.port.native()?.page.id ?? 0;
    rig.host.fire('page.failed', { page, code: -102, url: `${LOCAL_ORIGIN}/desktop` });
    await settled();
    expect(rig.shown()).toEqual(['page-unavailable', 'shell']);
    // The workspace's window had no place that the person knew, so the card keeps the bounds set
    // above instead of taking over those of the unseen window.
    expect(rig.shell().bounds()).toEqual(PLACE.bounds);
  });

  it('stays hidden once the person closed it, until they want it back', async () => {
    let closes = 0;
    const rig = await cardRig(LOCKED, {
      // Tells the controller that a close comes from the person; the callback below then puts the
      // window away, as the program would.
      closeIsThePersons: () => true,
      onPersonClosedMain() {
        closes += 1;
        void rig.controller.putMainAway();
      },
    });
    await rig.openWorkspace();
    await rig.close(rig.mainWindow.port.native());
    // A repeated OPEN is no reason to show the window again, because the person's close still
    // holds.
    await rig.become(OPEN);
    expect([closes, rig.shown()]).toEqual([1, [null]]);
    rig.controller.bringToFront();
    expect(rig.shown()).toEqual([null, 'main']);

    await rig.become(RESULT);
    // With a card above the workspace the close is not passed on as the person's, so the count
    // stays at 1 and both windows remain.
    await rig.close(rig.mainWindow.port.native());
    expect([closes, rig.shown()]).toEqual([1, ['result', 'over', 'main']]);
  });
});

// The key is released in steps. The first view carries a token instead of the key, asking again
// with that token yields the key, and the page must then report on its own channel that the key is
// drawn before acknowledging is accepted.
it('gives the recovery key only to a page that is protected and has painted', async () => {
  const key = 'ABCD-EFGH-JKMN-PQRS-TUVW-XYZ2-3456-789A';
  const rig = await cardRig(applicationState({ recoveryKey: key }));
  const { act, view, host, shell, asked } = rig;
  const page = shell().page;
  const first = await view();
  if (first?.screen !== 'recovery-key') throw new Error('no key');
  expect(first).not.toHaveProperty('recoveryKey');
  expect(first.screenShareWarning).toBe(true);
  expect(JSON.stringify(host.sentTo(page))).not.toContain(key);
  // The window's settings have to be applied before anything is said to the page, or a drawing
  // could come ahead of the protection from capture.
  expect(host.order().indexOf('window.set')).toBeLessThan(host.order().indexOf('page.say'));

  const token = first.keyPending;
  // A token from an earlier drawing does not fetch the key; it must be the one currently pending.
  expect(await view(Number(token) - 1)).not.toHaveProperty('recoveryKey');
  expect(await view(token)).toMatchObject({ recoveryKey: key, keyToken: token });
  expect(await act('acknowledgeRecoveryKey')).toEqual({ accepted: false });
  const drawn = await host.from(page).request(WINDOW_KEY_SHOWN_CHANNEL, token);
  expect(drawn).toMatchObject({ keyConfirmable: true });
  expect(await act('acknowledgeRecoveryKey')).toEqual({ accepted: true });
  expect(asked).toEqual([['acknowledgeRecoveryKey']]);

  // A page that crashed has lost what it drew. Both steps start over: the view is without the key
  // again and the acknowledgement is refused.
  host.fire('page.gone', { page: page.id, reason: 'crashed', code: 1 });
  expect(await view()).not.toHaveProperty('recoveryKey');
  expect(await act('acknowledgeRecoveryKey')).toEqual({ accepted: false });

  // The newest setting that mentions capture at all; settings for other things are skipped, since
  // they leave the protection as it was.
  const isProtected = () =>
    host.asked('window.set').findLast(({ hiddenFromCapture }) => hiddenFromCapture !== undefined)
      ?.hiddenFromCapture;
  await rig.become(access('first-run'));
  // The protection outlasts the key's card for a moment, so that a last picture of the key is not
  // captured while the next card is being drawn. After 500 ms it is off.
  expect(isProtected()).toBe(true);
  await rig.clock.advance(500);
  expect(isProtected()).toBe(false);
});

it('keeps the pages back while the recovery key stands in their place', async () => {
  const rig = await cardRig(LOCKED);
  await rig.openWorkspace();
  // This is the function and not its result, so each call below reads the gate as it stands then.
  const isHeld = rig.gate.secretEntryHeld;
  await rig.become(applicationState({ recoveryKey: 'AB' }));
  expect(isHeld()).toBe(true);
  await rig.become(OPEN);
  expect(isHeld()).toBe(false);
});

// The card stays on screen for a moment because it was at work, but the gate follows the state:
// the pages may begin as soon as that is OPEN, even while the card is still visible.
it('lets the workspace begin while the confirmed recovery key still says that it is at work', async () => {
  const rig = await cardRig(LOCKED, { arrives: false });
  await rig.become(applicationState({ recoveryKey: 'AB', busy: true }));
  expect(rig.gate.secretEntryHeld()).toBe(true);
  await rig.become(OPEN);
  expect(rig.shown()).toEqual(['recovery-key', 'shell']);
  expect(rig.gate.secretEntryHeld()).toBe(false);
});

it('brings no window up while the program quits, unless the quit is called off', async () => {
  const rig = await cardRig(LOCKED);
  await rig.openWorkspace();
  rig.mainWindow.port.hide();
  rig.controller.releaseForQuit();
  // After releaseForQuit a close really destroys the shell window, and the notice must not create
  // a new one. The workspace's window is the one left, and it stays hidden.
  await rig.close(rig.shell());
  await rig.become(NOTICE);
  expect(rig.desktop.windows.all()).toHaveLength(1);
  expect(rig.mainWindow.port.windowShown()).toBe(false);
  // With the quit called off, the controller makes a window again for the next state that needs a
  // card.
  rig.controller.holdAfterCancelledQuit();
  await rig.become(LOCKED);
  expect(rig.shown()).toEqual(['locked', 'shell']);
});

// Closing the window does not destroy it in any of these states. The application is asked to quit
// instead, except while a removal is under way, when the close is ignored.
it.each<[string, ApplicationState, unknown[][]]>([
  ['a locked workspace', LOCKED, [['quit']]],
  ['a removal under way', REMOVING, []],
  ['a backup', BACKUP, [['quit']]],
])('takes the close of %s as the person means it', async (_, state, expected) => {
  const rig = await cardRig(state);
  const window = rig.shell();
  await rig.close(window);
  expect([window.isDestroyed(), rig.asked]).toEqual([false, expected]);
});
