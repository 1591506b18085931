/*
 * Checks which requests from a window's page are taken up. A request has to come from the right
 * frame and address, name an action that the current card offers, and carry arguments of the right
 * form; then it is passed on to the application or to the account screens. The big table sends one
 * action into one state and compares both the answer and the recorded calls. The last part uses a
 * fake set of account screens, whose calls are recorded apart from those to the application.
 */
import { describe, expect, it } from 'vitest';
import type { AccountScreens } from '../../../../src/main/local/account-screens/account-screens.ts';
import type {
  ApplicationState,
  SignInFlow,
} from '../../../../src/main/local/application/application-state.ts';
import type { AccountScreensView } from '../../../../src/shared/contracts/account-screens-view.ts';
import {
  WINDOW_CHANNEL_PREFIX,
  WINDOW_VIEW_CHANNEL,
  type WindowAction,
} from '../../../../src/shared/contracts/local-window-contract.ts';
import {
  accessSnapshot,
  applicationState,
  DOCUMENTS,
  REMOVAL,
} from '../../../support/application-state.ts';
import { settled } from '../../../support/manual-clock.ts';
import { accountScreensView } from '../../../support/window-views.ts';
import { cardRig, LOCKED, OPEN } from './card-rig.ts';

const COMPUTER = '0b0ff6a1-2c1e-4d7f-9d0a-6f4f4a1d2b3c';
const FIRST_RUN = applicationState({ access: accessSnapshot({ state: 'first-run' }) });
/**
 * Still a first run, but with the card for restoring from a backup; it turns two actions of the
 * table into differently named requests.
 */
const BACKUP_CHOSEN = applicationState({ ...FIRST_RUN, firstRestore: true });

/**
 * A first run in the middle of signing in, at the given step. Two ways are offered and one
 * removable computer is listed and chosen, so any other way or id in the table has to be refused.
 */
const flow = (step: SignInFlow['step']) =>
  applicationState({
    ...FIRST_RUN,
    signInFlow: {
      ways: ['google', 'email'],
      lastWay: null,
      step,
      way: null,
      waitSeconds: null,
      heldUntilMs: null,
      computers: [
        {
          deviceId: COMPUTER,
          name: 'Old',
          platform: 'windows',
          createdAt: '2025-01-01T00:00:00.000Z',
          lastSeenAt: '2025-01-01T00:00:00.000Z',
          removable: true,
        },
      ],
      chosen: COMPUTER,
      refusal: null,
    },
  });
/**
 * An opened document with a single link, which makes 0 the one valid index for openDocumentLink.
 * Opening it also takes the place of the consent, so acceptDocuments is refused meanwhile.
 */
const READING = {
  kind: 'terms',
  version: '1',
  language: 'en',
  fallback: false,
  blocks: [],
  links: ['https://a.example'],
} as const;
const documents = (reading: typeof READING | null) =>
  applicationState({ ...FIRST_RUN, documents: { ...DOCUMENTS, reading } });
/**
 * Starts from the locked state, so these rows also show that the removal card decides which
 * actions count, not the lock beneath it.
 */
const removal = (step: 'proof' | 'word', proof: 'pin' | 'key' = 'pin') =>
  applicationState({ ...LOCKED, removal: { ...REMOVAL, step, proof } });

/**
 * Action, state, arguments, whether it is accepted, and the name under which the application is
 * asked when that differs from the action.
 */
type Case = [WindowAction, ApplicationState, unknown[], boolean, string?];

// Rows come in pairs or groups that differ in one thing, such as the step, the type or the number
// of arguments. For unlock, an empty string, 257 characters, a number and two arguments are each
// refused, while a short string passes.
it.each<Case>([
  ['unlock', LOCKED, ['123456'], true],
  ['unlock', LOCKED, [''], false],
  ['unlock', LOCKED, ['x'.repeat(257)], false],
  ['unlock', LOCKED, ['1', '2'], false],
  ['unlock', LOCKED, [123456], false],
  ['lockNow', LOCKED, [], false],
  ['quit', LOCKED, [], true],
  ['quit', LOCKED, ['now'], false],
  ['chooseLanguage', LOCKED, ['ar'], true],
  ['chooseLanguage', LOCKED, ['AR'], false],
  ['retry', LOCKED, [], true],
  ['signIn', FIRST_RUN, [], true],
  ['signIn', FIRST_RUN, ['google'], false],
  ['signIn', flow('choose'), ['google', 'CODE'], true],
  ['signIn', flow('choose'), ['email', 'CODE'], false],
  ['signIn', flow('choose'), ['google', ''], false],
  ['signIn', flow('choose'), ['telegram'], false],
  ['continueSignUp', flow('held-code'), ['CODE'], true],
  ['continueSignUp', flow('choose'), ['CODE'], false],
  ['pickWayBackComputer', flow('way-back'), [COMPUTER], true],
  ['pickWayBackComputer', flow('way-back'), ['x'], false],
  ['pickWayBackComputer', flow('choose'), [COMPUTER], false],
  ['pickWayBackComputer', flow('way-back-confirm'), [], true],
  ['takeWayBack', flow('way-back-confirm'), [], true],
  ['restore', FIRST_RUN, [], true],
  ['restore', flow('browser'), [], false],
  ['recoverInstallation', BACKUP_CHOSEN, ['KEY'], true, 'restoreWithKey'],
  ['closeOver', BACKUP_CHOSEN, [], true, 'leaveFirstRestore'],
  ['acceptDocuments', documents(null), [{ adult: true, accepted: true }], true],
  ['acceptDocuments', documents(null), [{ adult: true, accepted: false }], false],
  ['acceptDocuments', documents(null), [{ adult: true, accepted: true, more: 1 }], false],
  ['acceptDocuments', documents(null), [[true, true]], false],
  ['acceptDocuments', documents(READING), [{ adult: true, accepted: true }], false],
  ['openDocumentLink', documents(READING), [0], true],
  ['openDocumentLink', documents(READING), [1.5], false],
  ['openDocumentLink', documents(READING), [-1], false],
  ['openDocumentLink', documents(READING), ['0'], false],
  ['removeWorkspace', removal('word'), ['delete'], true],
  ['removeWorkspace', removal('word'), ['x'.repeat(65)], false],
  ['removeWorkspace', removal('proof'), ['delete'], false],
  ['confirmPin', removal('proof'), ['1'], true, 'confirmRemovalPin'],
  ['confirmPin', removal('proof', 'key'), ['1'], false],
  ['confirmRecoveryKeyProof', removal('proof', 'key'), ['k'], true, 'confirmRemovalKey'],
  ['confirmPin', removal('word'), ['1'], false],
  ['confirmPin', LOCKED, ['1'], false],
  ['acknowledgeRecoveryKey', applicationState({ recoveryKey: 'ABCD' }), [], false],
  ['finishRemoval', applicationState({ phase: 'removal-unfinished' }), [], true],
  ['finishRemoval', LOCKED, [], false],
  // Their cards are not there.
  ['openAccountScreen', LOCKED, ['account'], false],
  ['uncover', LOCKED, ['123456'], false],
  ['stopRecordingAndLock', LOCKED, [], false],
  ['answerQuestion', LOCKED, ['yes'], false],
  ['closeOver', LOCKED, [], false],
])('%s is taken up only on its card and with its arguments', async (...row) => {
  // Without a fifth entry the application is expected to be asked under the action's own name.
  const [action, state, values, accepted, asks = action] = row;
  const { act, asked } = await cardRig(state);
  expect(await act(action, ...values)).toEqual({ accepted });
  // A refusal must leave no trace: it is not enough to answer false if the application was asked
  // all the same.
  expect(asked).toEqual(accepted ? [[asks, ...values]] : []);
});

it('hears only the top frame of its own page at its own address', async () => {
  const { host, shell, url, asked, desktop } = await cardRig(LOCKED);
  const { page } = shell();
  const stranger = desktop.windows.create({ width: 10, height: 10 }).page;
  // A frame inside the right page, the right page at three altered addresses, and a foreign page
  // that gives the right address. Each fails on one point only, so neither the page nor the
  // address is enough alone.
  const strangers = [
    host.from(page, { top: false }),
    ...[`${url}?x`, `${url}#x`, 'data:,'].map(other => host.from(page, { url: other })),
    host.from(stranger, { url }),
  ];
  for (const bridge of strangers) {
    // The two channels refuse differently: an action is answered as not accepted, a view with
    // null.
    expect(await bridge.request(`${WINDOW_CHANNEL_PREFIX}quit`)).toEqual({ accepted: false });
    expect(await bridge.request(WINDOW_VIEW_CHANNEL)).toBeNull();
  }
  expect(asked).toEqual([]);
});

describe('the account screens', () => {
  // Opens the account screens over an open workspace. Passing first shapes the view that the fake
  // shows, so a test can begin on a given screen.
  async function open(first: Partial<AccountScreensView> = {}) {
    const calls: unknown[][] = [];
    let shown: AccountScreensView | null = null;
    const known: Partial<AccountScreens> = {
      isOpen: () => shown !== null,
      view: () => shown,
      open(screen) {
        calls.push(['open', screen]);
        shown = accountScreensView(first);
      },
      close() {
        shown = null;
      },
      // push returns the new length of the list, which is at least 1. Compared with > 0 it gives
      // true, with < 0 false, so the fake records the call and answers in one expression:
      // confirmPin and keepAccount succeed, removeComputer fails.
      confirmPin: async pin => calls.push(['confirmPin', pin]) > 0,
      removeComputer: id => calls.push(['removeComputer', id]) < 0,
      keepAccount: id => calls.push(['keepAccount', id]) > 0,
    };
    const rig = await cardRig(LOCKED, {
      accountScreens: known as AccountScreens,
      buildLabel: 'Kelvora 1.2.3 (dev)',
    });
    // While the workspace is locked the screens must not open; they do after the state becomes
    // OPEN.
    expect(rig.controller.openAccountScreens()).toBe(false);
    await rig.become(OPEN);
    expect(rig.controller.openAccountScreens()).toBe(true);
    await settled();
    await settled();
    // Drops the recorded 'open', so that a test sees just the calls it causes itself.
    calls.length = 0;
    return { ...rig, calls, isOpen: () => shown !== null };
  }

  it('lie above the workspace and close by their button, by the window and by a lock', async () => {
    const { view, press, isOpen, controller, become, close, front } = await open();
    expect(await view()).toMatchObject({ over: true, buildLabel: 'Kelvora 1.2.3 (dev)' });
    await press('closeOver');
    expect([isOpen(), controller.currentView()]).toEqual([false, null]);
    controller.openAccountScreens();
    // Closing the window in front ends the account screens just as their button does, and leaves
    // no card behind.
    await close(front());
    expect([isOpen(), controller.currentView()]).toEqual([false, null]);
    expect(controller.openAccountScreens()).toBe(true);
    await become(LOCKED);
    expect([isOpen(), controller.currentView()?.screen]).toEqual([false, 'locked']);
  });

  it('give way to the removal of the workspace', async () => {
    const { press, act, isOpen, asked } = await open({ removalOffered: true });
    expect(await act('openAccountScreen', 'elsewhere')).toEqual({ accepted: false });
    await press('openAccountScreen', 'remove-workspace');
    // Choosing the removal closes the account screens and asks the application for its own removal
    // card instead.
    expect([isOpen(), asked]).toEqual([false, [['openRemoval']]]);
  });

  it('get their own proofs, and only well-formed ids', async () => {
    const change = await open({ screen: 'change', change: { kind: 'delete' } });
    expect(await change.act('confirmPin', '123456')).toEqual({ accepted: true });
    // The same action name is used by the removal card, but here the PIN goes to the account
    // screens and the application hears nothing.
    expect([change.calls, change.asked]).toEqual([[['confirmPin', '123456']], []]);

    const { act, calls } = await open({ screen: 'computers', deletionDueOn: '1.1.' });
    expect(await act('removeComputer', 'x')).toEqual({ accepted: false });
    // This id is well formed and does reach removeComputer, whose own false becomes the answer.
    // The 'x' before it was stopped earlier, as the recorded calls below show.
    expect(await act('removeComputer', COMPUTER)).toEqual({ accepted: false });
    expect(await act('keepAccount', 'x')).toEqual({ accepted: false });
    // The id may be left out here, and is then handed on as undefined; a malformed one is refused.
    expect(await act('keepAccount')).toEqual({ accepted: true });
    expect(calls).toEqual([
      ['removeComputer', COMPUTER],
      ['keepAccount', undefined],
    ]);
  });
});
