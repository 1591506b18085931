/*
 * Checks which card the local window shows for a state of the application, and which actions it
 * offers. viewFor picks one card or gives null, and mainWindowShouldShow is true for the plain
 * open state and false while a card stands in front. The account screens, a covered recording and
 * a question have builders of their own. The finished views then pass through small functions that
 * mark them as lying over the pages, note an open page dialog or hold back the recovery key. Most
 * cases start from a ready state and change just the fields that matter.
 */
import { describe, expect, it } from 'vitest';
import type { LocalAccessSnapshot } from '../../../../src/main/local/access/access-snapshot.ts';
import type { ApplicationState } from '../../../../src/main/local/application/application-state.ts';
import { accountView } from '../../../../src/main/local/cards/account-view.ts';
import {
  coveredView,
  mainWindowShouldShow,
  pageUnavailableView,
  questionView,
  viewFor,
} from '../../../../src/main/local/cards/local-window-view.ts';
import { momentOf } from '../../../../src/main/local/cards/moments.ts';
import {
  needsCaptureProtection,
  overCancelAction,
  overView,
  withKeyWithheld,
  withPageDialogs,
} from '../../../../src/main/local/cards/view-decorations.ts';
import type { AccountScreensView } from '../../../../src/shared/contracts/account-screens-view.ts';
import type { LocalWindowView } from '../../../../src/shared/contracts/local-window-contract.ts';
import {
  accessSnapshot,
  applicationState,
  DOCUMENTS,
  REMOVAL,
  STATE_NOW,
} from '../../../support/application-state.ts';
import { accountScreensView } from '../../../support/window-views.ts';

const access = (changes: Partial<LocalAccessSnapshot>) => ({ access: accessSnapshot(changes) });
/**
 * The programs gave up and left no reason. The card then falls back to the code
 * LOCAL_APP_START_FAILED.
 */
const failed = { phase: 'failed', failure: null } as const;
/**
 * Stands last among the actions of the cards in the first table, even when nothing else can be
 * done. The card of a question leaves it out.
 */
const ALL = 'chooseLanguage';
/**
 * An error that no other input can cure: the removal card changes to the step 'refused' and keeps
 * cancelRemoval as its own action.
 */
const REMOVAL_REFUSED = { code: 'LOCAL_REMOVAL_REFUSED' };

describe('the card of a state', () => {
  // Many cases set two things at once to fix which one wins: a removal shows even while stopping,
  // a result comes before an operation, and a recovery key before the start or the first run,
  // though not while stopping. Counts are kept in range: 3 of 0 gives no progress, 5 of 3 becomes
  // 3 of 3, and a start that began 5 ms in the future has lasted 0 ms. Of the fresh notices,
  // 'previous-device' raises a card and those about the connection do not.
  it.each<[string, Partial<ApplicationState>, Partial<LocalWindowView> | null, string[]?]>([
    ['the open workspace', {}, null],
    ['a stop under way', { phase: 'stopping', recoveryKey: 'K' }, null],
    [
      'a removal, also while stopping',
      { phase: 'stopping', removal: { ...REMOVAL, step: 'removing' } },
      { screen: 'removing-workspace', busy: true },
      [],
    ],
    [
      'a result before an operation',
      {
        result: { kind: 'backup', ok: true, code: null },
        operation: { kind: 'backup', step: 'copy' },
      },
      { screen: 'result' },
      ['dismissResult'],
    ],
    [
      'an operation that counts nothing',
      { operation: { kind: 'restore', step: 'copy', done: 3, total: 0 } },
      { screen: 'restoring', step: 'copy', progress: null },
      [],
    ],
    [
      'a start that may be tried again',
      {
        phase: 'unavailable',
        unavailable: { code: 'LOCAL_X', part: null, retryable: true },
      },
      { screen: 'unavailable', unavailableCode: 'LOCAL_X', unavailableSpace: null },
      ['retry', 'quit'],
    ],
    [
      'a start that may not',
      { phase: 'unavailable', unavailable: { code: 'LOCAL_X', part: null, retryable: false } },
      { screen: 'unavailable' },
      ['quit'],
    ],
    [
      'a key lost for good',
      {
        phase: 'unavailable',
        unavailable: { code: 'LOCAL_KEY_MISSING', part: null, retryable: false },
        folderRoad: true,
      },
      { screen: 'unavailable' },
      ['quit', 'showProfileFolder'],
    ],
    [
      'a lost key',
      { phase: 'recover-key', folderRoad: true },
      { screen: 'recover-key' },
      ['recoverInstallation', 'quit', 'showProfileFolder'],
    ],
    [
      'programs given up without a word',
      { supervisor: failed },
      { unavailableCode: 'LOCAL_APP_START_FAILED', unavailablePart: null },
      ['retry', 'quit'],
    ],
    [
      'a removal by PIN',
      { removal: REMOVAL },
      {
        screen: 'remove-workspace',
        takesSecret: true,
        removal: { step: 'proof', proof: 'pin', error: null, keychain: true },
      },
      ['confirmPin', 'startBackup', 'cancelRemoval'],
    ],
    [
      'the removal of nothing',
      { removal: { ...REMOVAL, step: 'word', proof: 'none' }, ...access({ state: 'first-run' }) },
      { removal: { step: 'word', proof: 'none', error: null, keychain: false } },
      ['removeWorkspace', 'cancelRemoval'],
    ],
    [
      'a removal that is refused whatever is typed',
      { removal: { ...REMOVAL, error: REMOVAL_REFUSED } },
      { removal: { step: 'refused', proof: 'pin', error: REMOVAL_REFUSED, keychain: true } },
      ['cancelRemoval'],
    ],
    ['a busy removal', { removal: { ...REMOVAL, busy: true } }, { busy: true }, []],
    [
      'a recovery key before the start goes on',
      { phase: 'starting', recoveryKey: 'KEY' },
      { screen: 'recovery-key', recoveryKey: 'KEY' },
      ['acknowledgeRecoveryKey'],
    ],
    [
      'a second recovery key before there can be backups',
      { recoveryKey: 'KEY', replacesRecoveryKey: true, ...access({ state: 'first-run' }) },
      { replacesEarlier: true, firstRun: true },
      ['acknowledgeRecoveryKey'],
    ],
    [
      'a start that counts too far',
      {
        phase: 'starting',
        starting: {
          step: 'vault',
          progress: { done: 5, total: 3 },
          firstStart: true,
          sinceMs: STATE_NOW + 5,
        },
      },
      {
        start: {
          step: 'vault',
          progress: { done: 3, total: 3 },
          firstStart: true,
          elapsedMs: 0,
        },
      },
      [],
    ],
    ['no access yet', { access: null }, { screen: 'starting' }, []],
    [
      'programs that still start',
      { supervisor: { phase: 'starting', failure: null } },
      { screen: 'starting' },
      [],
    ],
    [
      'the access refused',
      access({ state: 'unavailable' }),
      { unavailableCode: 'LOCAL_ACCESS_FAILED' },
      ['retry', 'quit'],
    ],
    ['a first run', access({ state: 'first-run' }), { screen: 'first-run' }, ['signIn', 'restore']],
    [
      'a backup that waits for its key',
      { ...access({ state: 'first-run' }), firstRestore: true },
      { screen: 'recover-key', ofBackup: true },
      ['recoverInstallation', 'closeOver'],
    ],
    [
      'a first run signing in',
      { ...access({ state: 'first-run' }), signingIn: true, firstRunNotices: ['x'] },
      { firstRunNotices: ['x'] },
      ['cancelSignIn'],
    ],
    [
      'documents to accept',
      { ...access({ state: 'first-run' }), documents: DOCUMENTS },
      { screen: 'documents' },
      ['readDocument', 'acceptDocuments', 'declineDocuments'],
    ],
    [
      'documents declined',
      { ...access({ state: 'first-run' }), documents: { ...DOCUMENTS, declined: true } },
      { screen: 'documents' },
      ['closeDocument', 'quit'],
    ],
    [
      'a PIN to choose',
      { ...access({ state: 'pin-setup', pinSetupAllowed: true }), pinChosenBefore: true },
      { pinSetupAllowed: true, firstPin: false },
      ['setPin'],
    ],
    [
      'a PIN without proof',
      { ...access({ state: 'pin-setup' }), folderRoad: true },
      {},
      ['unlockWithRecoveryKey', 'showProfileFolder'],
    ],
    ['a locked workspace', access({ state: 'locked' }), {}, ['unlock', 'unlockWithRecoveryKey']],
    [
      'programs that restart',
      { supervisor: { phase: 'recovering', failure: null } },
      { screen: 'restarting' },
      [],
    ],
    ['connection notices alone', { freshNotices: ['signed-out', 'device-removed'] }, null],
    [
      'an earlier registration that is not known',
      { freshNotices: ['previous-device', 'signed-out'] },
      { screen: 'notice', freshNotices: ['previous-device'] },
      ['dismissNotices'],
    ],
    [
      'an earlier registration',
      { freshNotices: ['previous-device'], ...access({ previousDeviceId: 'd' }) },
      {},
      ['removePreviousDevice', 'dismissNotices'],
    ],
  ])('%s', (_, changes, expected, actions) => {
    const view = viewFor(applicationState(changes));
    // A null stands for no card at all, so it is checked apart. For a card the actions must match
    // in full and in order, while other fields may be present without being named in the case.
    if (expected === null) expect(view).toBeNull();
    else expect(view).toMatchObject({ ...expected, actions: [...(actions ?? []), ALL] });
  });

  it('shows the main window only while nothing stands before it', () => {
    expect(mainWindowShouldShow(applicationState())).toBe(true);
    // Each change alone must hide the window. A supervisor of null counts as well: not knowing how
    // the programs are is no reason to show their pages.
    for (const changes of [
      { recoveryKey: 'K' },
      { supervisor: failed },
      { supervisor: null },
      { documents: { ...DOCUMENTS, mode: 'changed' as const } },
      access({ state: 'locked' }),
    ]) {
      expect(mainWindowShouldShow(applicationState(changes))).toBe(false);
    }
  });
});

describe('the other cards', () => {
  // Two of these notices concern the account connection and one does not, so the next test can
  // tell a filtered list from a full one.
  const state = applicationState(
    access({ notices: ['signed-out', 'LOCAL_ACCOUNT_OTHER_ACCOUNT', 'previous-device'] }),
  );

  it('keeps what is said of the account connection to the account screens', () => {
    // The card of an unavailable page drops the two about the connection. The account view keeps
    // all three, since that is where a person can act on them.
    expect(pageUnavailableView(state).notices).toEqual(['previous-device']);
    expect(accountView(state, accountScreensView(), 0).notices).toHaveLength(3);
  });

  // Being busy normally takes away the actions, but closeOver stays where the wait may have no
  // end: on the 'working' screen and during a sign-in in the browser. A suspended account can be
  // deleted with the recovery key, except in the run that made the key, where quit takes the place
  // of the proof. The last value of a case says whether its card takes a secret.
  it.each<[string, Partial<AccountScreensView>, string[], boolean?]>([
    ['busy screens', { busy: true }, []],
    ['a service that may never answer', { busy: true, screen: 'working' }, ['closeOver']],
    ['a sign-in in the browser', { busy: true, inBrowser: true }, ['closeOver']],
    [
      'a stranger',
      { signedIn: false, signInOffered: true },
      ['signInToAccount', 'openAccountScreen', 'closeOver'],
    ],
    [
      'a deletion of a suspended account by key',
      {
        signedIn: false,
        screen: 'change',
        change: { kind: 'delete-suspended' },
        proofStep: 'key',
      },
      ['confirmRecoveryKeyProof', 'openAccountScreen', 'closeOver'],
      true,
    ],
    [
      'the same in the run that made the key',
      {
        signedIn: false,
        screen: 'change',
        change: { kind: 'delete-suspended' },
        keyMadeThisRun: true,
      },
      ['quit', 'openAccountScreen', 'closeOver'],
    ],
    [
      'a new PIN, also for a stranger',
      { signedIn: false, screen: 'change', change: { kind: 'pin' } },
      ['changePin', 'openAccountScreen', 'closeOver'],
      true,
    ],
    [
      'a fresh sign-in',
      { screen: 'change', freshStep: true },
      ['startFreshSignIn', 'openAccountScreen', 'closeOver'],
    ],
    [
      'the computers',
      { screen: 'computers', deletionDueOn: '1 July', unread: ['notices'] },
      ['openAccountScreen', 'removeComputer', 'keepAccount', 'readAccountAgain', 'closeOver'],
    ],
    [
      'an account that could not be read',
      { screen: 'done', onlyReads: true },
      ['openAccountScreen', 'readAccountAgain', 'closeOver'],
    ],
  ])('offers for %s', (_, changes, actions, secret = false) => {
    const view = accountView(state, accountScreensView(changes), 1);
    expect(view.actions).toEqual([...actions, ALL]);
    // Both flags must be true for a card with a secret. For the others it is enough that one of
    // them is not, so a false here does not say which.
    expect(view.takesSecret === true && view.pageDialogOpen === true).toBe(secret);
  });

  it('covers a recording and saves it', () => {
    const answer = { error: { code: 'LOCAL_PIN_WRONG' }, busy: false };
    // An error is shown while the recording is merely covered. Once it is being saved, the same
    // answer yields no error, and quit is what remains besides the language.
    expect(coveredView(state, { until: '18:40', saving: false }, answer)).toMatchObject({
      screen: 'covered',
      error: answer.error,
      coverUntil: '18:40',
    });
    expect(coveredView(state, { until: '18:40', saving: true }, answer)).toMatchObject({
      screen: 'covered-saving',
      error: null,
      actions: ['quit', ALL],
    });
  });

  it('asks its own question without any other action', () => {
    const question = { title: 't', message: 'm', detail: null, yes: 'y', no: 'n' };
    // The state is busy, but the question must still be answerable, so busy is false and the
    // notices are emptied.
    const view = questionView(applicationState({ busy: true }), question);
    expect(view).toMatchObject({ actions: ['answerQuestion'], busy: false, notices: [] });
    // Cancelling therefore goes through the same action as answering and cannot leave the question
    // open.
    expect(overCancelAction(view)).toBe('answerQuestion');
  });
});

describe('what the controller adds', () => {
  // Made once and shared by the tests here. It may be null by its type, which is why the test
  // below checks it before use.
  const proof = viewFor(applicationState({ removal: REMOVAL }));

  it('takes no secret without a hold on the pages', () => {
    if (!proof) throw new Error('no card');
    // With a code the card loses confirmPin and its other actions, so no PIN can be typed into it.
    // Closing is what is left.
    const refused = overView(proof, 'LOCAL_HOLD_WITHOUT_OVER_WINDOW');
    expect(refused.actions).toEqual(['closeOver', ALL]);
    expect(overCancelAction(refused)).toBe('closeOver');
    // The same card has no cancel action until overView has marked it. After that it is
    // cancelRemoval, and being busy takes it away again, so a removal under way cannot be
    // cancelled by closing.
    expect(overCancelAction(proof)).toBeNull();
    expect(overCancelAction(overView(proof))).toBe('cancelRemoval');
    expect(overCancelAction({ ...overView(proof), busy: true })).toBeNull();
    expect(withPageDialogs(proof, 1)?.pageDialogOpen).toBe(true);
  });

  it('sends a recovery key only to a protected window', () => {
    const view = viewFor(applicationState({ recoveryKey: 'KEY' }));
    // Narrows the type for the calls below and stops with a clear message if another card was
    // chosen.
    if (view?.screen !== 'recovery-key') throw new Error('no key');
    expect(needsCaptureProtection(view)).toBe(true);
    const held = withKeyWithheld(view, 3);
    // Searches the whole view as text, so the key cannot slip through in some other field. The
    // search heeds case, so field names such as recoveryKey do not match.
    expect(JSON.stringify(held)).not.toContain('KEY');
    // The number passed in comes back as keyPending, so the view tells that a key is being held
    // back.
    expect(held.keyPending).toBe(3);
  });
});

it('tells a moment by the calendar, not by hours', () => {
  // Months count from zero, so this is 15 June, at midnight in the local time zone of the machine.
  const midnight = new Date(2026, 5, 15).getTime();
  // One minute before midnight, read one minute after it: two minutes apart, yet the day is
  // 'yesterday'. A count of 24 hours would call it today.
  const iso = new Date(midnight - 60_000).toISOString();
  expect(momentOf(iso, midnight + 60_000, 'en')).toMatchObject({
    day: 'yesterday',
    date: 'June 14, 2026',
  });
  // Text that is no date gives null and does not throw.
  expect(momentOf('never', midnight, 'he')).toBeNull();
});
