/*
 * Makes a named set of example cards by running application states through the program's own view
 * functions. Fixed records for a computer, a sign-in and an account are the base, and small
 * helpers lay the differences of one example over them. Most entries go through `viewFor`; the
 * account cards are made from an account screens view as well, and a few cards come from makers of
 * their own. The language asked for goes into the application state, and so reaches the cards from
 * there.
 */
import type { LocalAccessNotice } from '../../src/main/local/access/access-snapshot.ts';
import type {
  ApplicationState,
  SignInFlow,
} from '../../src/main/local/application/application-state.ts';
import { accountView } from '../../src/main/local/cards/account-view.ts';
import { card } from '../../src/main/local/cards/card.ts';
import {
  coveredView,
  openingWorkspaceView,
  pageUnavailableView,
  questionView,
  viewFor,
} from '../../src/main/local/cards/local-window-view.ts';
import { overView } from '../../src/main/local/cards/view-decorations.ts';
import { readingOf } from '../../src/main/local/documents/document-reading.ts';
import type { AccountScreensView } from '../../src/shared/contracts/account-screens-view.ts';
import type { LocalWindowView } from '../../src/shared/contracts/local-window-contract.ts';
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts';
import {
  accessSnapshot,
  applicationState,
  DOCUMENTS,
  REMOVAL,
  STATE_NOW,
} from './application-state.ts';

/**
 * One computer used in several places: it is listed and chosen in `FLOW`, is the second computer
 * in `ACCOUNT`, and is named in the removal and deletion examples. Those places refer to it by
 * `deviceId`, so take the id from here rather than writing it again. `as const` makes the record
 * read-only for the type checker; variants are made by spreading a copy.
 */
const COMPUTER = {
  deviceId: '0b0ff6a1-2c1e-4d7f-9d0a-6f4f4a1d2b3c',
  name: 'Old laptop',
  platform: 'windows',
  createdAt: '2025-03-04T09:30:00.000Z',
  lastSeenAt: '2026-06-14T18:05:00.000Z',
  removable: true,
} as const;

/**
 * A sign-in with its fields filled in, from which the examples change the step and little else.
 * `chosen` must be the id of a listed computer; here it is the removable one, while the second,
 * `Studio`, cannot be removed.
 */
const FLOW: SignInFlow = {
  ways: ['microsoft', 'google', 'apple', 'email'],
  lastWay: 'google',
  step: 'choose',
  way: 'google',
  waitSeconds: null,
  heldUntilMs: 540_000,
  computers: [COMPUTER, { ...COMPUTER, deviceId: 'b', name: 'Studio', removable: false }],
  chosen: COMPUTER.deviceId,
  refusal: null,
};

/**
 * A signed-in account with nothing pending: no deletion, no change under way, no error. Two of
 * five computers are in use, the current one offering nothing and the other offering removal.
 * `createdOn` and `acceptedOn` are finished display text that does not follow the language, while
 * the computers' times are ISO timestamps.
 */
const ACCOUNT: AccountScreensView = {
  screen: 'account',
  signedIn: true,
  busy: false,
  suspended: false,
  signInOffered: false,
  boundEmail: null,
  removalOffered: false,
  deletionDueOn: null,
  deletionAskedBy: null,
  unread: [],
  sentences: [],
  signInAgainOffered: false,
  keepRemoveOffer: null,
  change: null,
  pinError: null,
  email: 'dana@example.org',
  name: 'Dana Levi',
  createdOn: '4.3.2025',
  documents: [{ document: 'terms', version: 'local-1-0', acceptedOn: '4.3.2025' }],
  computers: [
    {
      deviceId: 'a',
      name: 'Desk',
      platform: 'macos',
      current: true,
      offers: null,
      addedAt: COMPUTER.createdAt,
      lastUsedAt: '2026-06-15T09:00:00.000Z',
    },
    {
      deviceId: COMPUTER.deviceId,
      name: COMPUTER.name,
      platform: 'windows',
      current: false,
      offers: 'remove',
      addedAt: COMPUTER.createdAt,
      lastUsedAt: COMPUTER.lastSeenAt,
    },
  ],
  maxDevices: 5,
  notices: [{ title: 'noticeTitle', body: 'noticeUnknownKind' }],
};

/**
 * The merge is shallow: a given `computers` or `change` replaces the whole value, so pass a
 * complete list when only one computer differs. `ACCOUNT` itself stays unchanged, which keeps one
 * test's changes out of the next.
 */
export function accountScreensView(changes: Partial<AccountScreensView> = {}): AccountScreensView {
  return { ...ACCOUNT, ...changes };
}

/** Every card as the program would show it, made from states by the true view model. */
export function exampleViews(
  language: InterfaceLanguage,
): Readonly<Record<string, LocalWindowView>> {
  // `changes` comes after the language, so a caller could replace that as well; the examples below
  // do not.
  const state = (changes: Partial<ApplicationState> = {}) =>
    applicationState({ language, ...changes });
  // For cards that `viewFor` derives from the state alone.
  const show = (changes: Partial<ApplicationState>) => {
    const view = viewFor(state(changes));
    // Throwing here means that a state which no longer leads to a card stops the whole set with an
    // error, instead of leaving an empty entry in it.
    if (!view) throw new Error('This state shows no card.');
    return view;
  };
  // Wraps the snapshot under the key `access`, so that it can be spread into a state's changes.
  // Spreading a second one replaces the first completely; the two are not merged, so put
  // everything into one call, as `confirm-account` does with its state and pending account.
  const access = (name: Parameters<typeof accessSnapshot>[0]) => ({ access: accessSnapshot(name) });
  const firstRun = access({ state: 'first-run' });
  // The layers go from general to particular: the first-run access, then `FLOW`, then the step,
  // then `changes`. `signIn('held-code', { refusal })` therefore keeps the ways and computers of
  // `FLOW` and replaces its null refusal.
  const signIn = (step: SignInFlow['step'], changes: Partial<SignInFlow> = {}) =>
    show({ ...firstRun, signInFlow: { ...FLOW, step, ...changes } });
  // The two kinds of input go to different places: `changes` alters the account screens view,
  // while `notices` go into the access snapshot of the application state. So `'device-removed'` in
  // `account-signed-out` does not touch the `notices` list that `ACCOUNT` carries. The finished
  // view passes through `overView` last.
  const account = (
    changes: Partial<AccountScreensView> = {},
    ...notices: readonly LocalAccessNotice[]
  ) => overView(accountView(state(access({ notices })), accountScreensView(changes), 0));
  // Shared by both covered cards; the second spreads it and turns `saving` on.
  const cover = { until: '18:40', saving: false };
  // Used in two shapes: `updating` takes it whole as `updateProgress`, while `backing-up` spreads
  // it, so that its operation has `done: 3` and `total: 8` beside its kind and step.
  const progress = { done: 3, total: 8 };

  // The keys name examples, not screens, so several may show one screen in different conditions.
  // The recovery key, unavailable page, opening workspace, covered and question cards call their
  // makers directly, since `show` would only give what `viewFor` picks. `documents-reading` needs
  // the language a second time, for the text being read. In `account-computers-while-waiting` the
  // offers are worked out from the base list: the current computer gets null and the other
  // `keep-remove`. A new example belongs here with a key of its own, because a repeated key is a
  // type error.
  return {
    starting: show({
      phase: 'starting',
      starting: { step: 'database', progress: null, firstStart: false, sinceMs: STATE_NOW },
    }),
    documents: show({ ...firstRun, documents: DOCUMENTS }),
    'documents-reading': show({
      ...firstRun,
      documents: { ...DOCUMENTS, reading: readingOf('terms', language) },
    }),
    'documents-declined': show({ ...firstRun, documents: { ...DOCUMENTS, declined: true } }),
    'recovery-key': card(state(), 'recovery-key', ['acknowledgeRecoveryKey', 'closeOver'], {
      recoveryKey: 'ABCD-EFGH-JKMN-PQRS-TUVW-XYZ2-3456-789A',
      replacesEarlier: true,
      keyToken: 1,
      keyConfirmable: true,
    }),
    'first-run': show({ ...firstRun }),
    'first-run-expired': show(access({ state: 'first-run', notices: ['confirmation-expired'] })),
    'first-run-ways': signIn('choose'),
    'first-run-refused': signIn('choose', {
      refusal: { code: 'rate-limited', rateLimit: 'sign-ins-this-hour', retryAfterSeconds: 900 },
    }),
    'first-run-browser': signIn('browser'),
    'first-run-held-code': signIn('held-code', { refusal: { code: 'signup-code-refused' } }),
    'first-run-way-back': signIn('way-back'),
    'first-run-way-back-confirm': signIn('way-back-confirm'),
    'confirm-account': show({
      ...access({
        state: 'confirm-account',
        pendingAccount: {
          shownEmail: 'dana@example.org',
          shownName: null,
          expiresAtMs: 240_000,
        },
      }),
      confirmWho: { way: 'google', name: 'Dana Levi', work: false, workNoticePassed: false },
    }),
    'pin-setup': show(access({ state: 'pin-setup', pinSetupAllowed: true })),
    'pin-setup-proof': show(access({ state: 'pin-setup' })),
    locked: show(access({ state: 'locked' })),
    'locked-pin-not-changed': show(access({ state: 'locked', notices: ['pin-not-changed'] })),
    'locked-wrong-pin': show({
      ...access({ state: 'locked' }),
      lastError: { code: 'LOCAL_PIN_WAIT', retryAfterSeconds: 30 },
    }),
    'pin-unreadable': show({ ...access({ state: 'pin-unreadable' }), folderRoad: true }),
    'recover-key': show({ phase: 'recover-key', folderRoad: true }),
    'recover-key-of-backup': show({ ...firstRun, firstRestore: true }),
    unavailable: show({
      phase: 'unavailable',
      unavailable: { code: 'crashed-repeatedly', part: 'engine', retryable: true },
    }),
    'page-unavailable': pageUnavailableView(state()),
    'opening-workspace': openingWorkspaceView(state()),
    updating: show({ phase: 'updating', updateStep: 'migrating', updateProgress: progress }),
    restarting: show({ supervisor: { phase: 'recovering', failure: null } }),
    'backing-up': show({ operation: { kind: 'backup', step: 'files', ...progress } }),
    restoring: show({ operation: { kind: 'restore', step: 'reading' } }),
    result: show({ result: { kind: 'backup', ok: true, code: null } }),
    'result-damaged': show({
      result: { kind: 'restore', ok: true, code: null, damagedFiles: 3 },
    }),
    'result-failed': show({
      result: { kind: 'restore', ok: false, code: 'LOCAL_RESTORE_ARCHIVE_DAMAGED' },
    }),
    notice: show({
      ...access({ notices: ['previous-device'], previousDeviceId: 'a' }),
      freshNotices: ['previous-device'],
    }),
    covered: coveredView(state(), cover, { error: null, busy: false }),
    'covered-saving': coveredView(
      state(),
      { ...cover, saving: true },
      { error: null, busy: false },
    ),
    question: questionView(state(), {
      title: '',
      message: 'A recording is running. Closing the window stops it and locks Kelvora.',
      detail: null,
      yes: 'Stop and close',
      no: 'Keep recording',
    }),
    'remove-workspace': show({ removal: REMOVAL }),
    'remove-workspace-word': show({ removal: { ...REMOVAL, step: 'word' } }),
    'removing-workspace': show({ removal: { ...REMOVAL, step: 'removing' } }),
    'removal-unfinished': show({ phase: 'removal-unfinished', leftOpens: true }),
    account: account({ removalOffered: true }),
    'account-computers': account({ screen: 'computers' }),
    'account-waits-for-deletion': account({
      deletionDueOn: '4.7.2026',
      deletionAskedBy: { deviceId: COMPUTER.deviceId, name: COMPUTER.name },
    }),
    'account-computers-while-waiting': account({
      screen: 'computers',
      deletionDueOn: '4.7.2026',
      signInAgainOffered: true,
      computers: ACCOUNT.computers.map(one => ({
        ...one,
        offers: one.current ? null : 'keep-remove',
      })),
    }),
    'account-rename': account({ screen: 'rename' }),
    'account-pin': account({ screen: 'change', change: { kind: 'pin' } }),
    'account-change': account({
      screen: 'change',
      change: { kind: 'remove', deviceId: COMPUTER.deviceId, name: COMPUTER.name },
    }),
    'account-delete': account({ screen: 'change', change: { kind: 'delete' } }),
    'account-export': account({ screen: 'change', change: { kind: 'export' } }),
    'account-export-fresh': account({
      screen: 'change',
      change: { kind: 'export' },
      freshStep: true,
    }),
    'account-signed-out': account(
      { signedIn: false, signInOffered: true, signInWays: FLOW.ways, lastSignInWay: 'google' },
      'device-removed',
    ),
    'account-suspended': account(
      {
        signedIn: false,
        suspended: true,
        signInOffered: true,
        boundEmail: 'da•••@example.org',
        lastSignInWay: 'google',
      },
      'account-suspended',
    ),
    'account-suspended-delete': account({
      signedIn: false,
      screen: 'change',
      change: { kind: 'delete-suspended' },
      proofStep: 'key',
    }),
    'account-suspended-key-just-made': account({
      signedIn: false,
      screen: 'change',
      change: { kind: 'delete-suspended' },
      keyMadeThisRun: true,
    }),
    'account-in-browser': account({ screen: 'working', busy: true, inBrowser: true }),
    'account-done': account({
      screen: 'done',
      sentences: [{ key: 'removeComputerDone', name: COMPUTER.name }],
    }),
    'account-not-read': account({
      screen: 'done',
      onlyReads: true,
      sentences: [{ key: 'code', code: 'service-unreachable' }],
    }),
  };
}
