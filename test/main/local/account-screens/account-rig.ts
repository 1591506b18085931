/*
 * Builds the account screens over an account held in memory, so that tests need no service and no
 * browser. The client's methods read and change the shared `account` object, and client and ports
 * write the calls that matter to `asked`, in order. A test alters `account` or replaces a method
 * of `client`, acts through `screens`, and compares the view and `asked`. Time comes from `clock`,
 * which a test advances by hand.
 */
import type { AccountChangeReason } from '../../../../src/main/local/account/account-client.ts';
import type { Account } from '../../../../src/main/local/account/service/answers/account-answers.ts';
import type { Computer } from '../../../../src/main/local/account/service/answers/computer-answers.ts';
import type { Notice } from '../../../../src/main/local/account/service/answers/notice-answers.ts';
import type { ScreensClient } from '../../../../src/main/local/account-screens/account-reading.ts';
import {
  type AccountScreensPorts,
  createAccountScreens,
} from '../../../../src/main/local/account-screens/account-screens.ts';
import type { Outcome } from '../../../../src/shared/coded-error.ts';
import { listenerList } from '../../../../src/shared/listeners.ts';
import { manualClock, settled } from '../../../support/manual-clock.ts';

/**
 * The computer of the sign-in. `computerOf` compares with it to decide which computer is the
 * current one.
 */
export const HERE = '00000000-0000-4000-8000-000000000001';
export const OTHER = '00000000-0000-4000-8000-000000000002';
export const THIRD = '00000000-0000-4000-8000-000000000003';

/**
 * Due 30 days after it was asked for. The notice from `deletionAskedOn` uses the same
 * `requestedAt`, so the two belong together.
 */
const DELETION = {
  requestedAt: '2026-01-01T00:00:00Z',
  dueAt: '2026-01-31T00:00:00Z',
};

/** The account is to be deleted, and can still be kept. */
export function waiting(account: { details: Account }) {
  // Replaces the details and does not change them in place, so an answer that was handed out
  // before stays as it was.
  account.details = { ...account.details, deletion: DELETION };
}

export function computerOf(deviceId: string, name: string): Computer {
  return {
    deviceId,
    name,
    platform: 'windows',
    appVersion: '1.0.0',
    createdAt: '2025-12-01T00:00:00Z',
    lastSeenAt: '2025-12-31T00:00:00Z',
    current: deviceId === HERE,
  };
}

/**
 * The id holds the device, so notices from different computers stay apart in one list. A null name
 * stands for a computer that has gone since.
 */
export function deletionAskedOn(deviceId: string, name: string | null): Notice {
  return {
    id: `asked-by-${deviceId}`,
    kind: 'account-deletion-requested',
    createdAt: DELETION.requestedAt,
    removedDevice: null,
    newDevice: null,
    actingDevice: { deviceId, name, platform: 'windows' },
  };
}

/** An account with its computers, whose every call can be answered otherwise. */
export function rig(change: Partial<AccountScreensPorts> = {}) {
  const clock = manualClock();
  const changes = listenerList<[null, AccountChangeReason]>();
  const browserOpened = listenerList();
  const returned = listenerList();
  const asked: string[] = [];
  // The email and the display name carry a text-direction mark (U+202E), and the name a bell
  // character (U+0007) too. The screens must show both without them.
  const account = {
    signedIn: true,
    details: {
      accountId: '0b5f2c52-6d0e-4c5f-9a37-6a2f4f0f6a11',
      state: 'active',
      signupCompletedVia: 'platform-email',
      email: 'da\u202ena@example.org',
      emailVerified: true,
      displayName: 'Dana\u202e\u0007',
      createdAt: '2025-11-01T00:00:00Z',
      documents: [],
      deletion: null,
    } as Account,
    computers: [computerOf(HERE, 'Desk'), computerOf(OTHER, 'Studio')],
    notices: [] as readonly Notice[],
    signedInAfterAsked: false,
  };
  const signIn = {
    accountId: account.details.accountId,
    deviceId: HERE,
    issuer: 'https://account.example.org',
    signupCompletedVia: 'platform-email',
    signedInAtMs: clock.now(),
  };
  const DONE = { ok: true, value: true } as const;

  // Drops `readonly`, so a test can put another answer in place of a method. The screens are given
  // this same object.
  const client: { -readonly [Call in keyof ScreensClient]: ScreensClient[Call] } = {
    current: () => (account.signedIn ? signIn : null),
    onChange: changes.add,
    onSignInBrowserOpened: browserOpened.add,
    onSignInReturned: returned.add,
    cancelSignIn: () => void asked.push('cancel'),
    readAccount: async () => ({ ok: true, value: account.details }),
    listDevices: async () => ({ ok: true, value: account.computers, maxDevices: 5 }),
    listNotices: async () => ({ ok: true, value: account.notices }),
    // A due date here means that this computer signed in after the deletion was asked for, which
    // decides whether it may remove others directly.
    chainStart: () => ({
      ok: true,
      value: { deletionDueAt: account.signedInAfterAsked ? DELETION.dueAt : null, fresh: false },
    }),
    availableWays: () => ['email'],
    lastSignInWay: async () => null,
    async reauthenticate(options) {
      asked.push(`browser ${options?.authentication ?? 'usual'}`);
      return { ok: true, signIn };
    },
    async removeDevice(deviceId) {
      asked.push('remove');
      // The list really shrinks, so the reading after a removal shows the computer gone.
      account.computers = account.computers.filter(one => one.deviceId !== deviceId);
      return DONE;
    },
    // The list keeps the old name, so a rename can be seen in `asked` alone.
    async renameDevice(_, name) {
      asked.push(`rename ${name}`);
      return DONE;
    },
    async keepAccount(options) {
      // One call covers both cases, and the word in `asked` tells them apart. The deletion is
      // cleared either way, but the list of computers is not touched.
      asked.push(options?.removeDeviceId ? 'keep and remove' : 'keep');
      account.details = { ...account.details, deletion: null };
      return { ok: true, value: { kept: true, removed: options?.removeDeviceId !== undefined } };
    },
    async endAccount() {
      asked.push('delete');
      account.details = { ...account.details, deletion: DELETION };
      return { ok: true, value: { state: 'waiting', ...DELETION } };
    },
    // Unlike `endAccount`, this leaves the account's details as they are.
    async endAccountByDevice() {
      asked.push('delete by device');
      return { ok: true, value: { state: 'waiting', ...DELETION } };
    },
    async exportAccount() {
      asked.push('export');
      const { accountId } = account.details;
      return { ok: true, value: { accountId, exportedAt: '', text: '{}' } };
    },
  };

  const screens = createAccountScreens({
    accountClient: () => client,
    confirmPinForAccount: async pin => pinAnswer(pin),
    async changePin(oldPin, newPin) {
      // Recorded before the old PIN is checked, so a refused try is in `asked` as well.
      asked.push(`new PIN ${newPin}`);
      return pinAnswer(oldPin);
    },
    async renewRecoveryKey() {
      asked.push('new recovery key');
      return { ok: false, code: 'LOCAL_RECOVERY_RECORD_UNSUPPORTED' };
    },
    confirmRecoveryKeyForAccount: async key =>
      key === 'the key' ? { ok: true } : { ok: false, code: 'LOCAL_RECOVERY_KEY_MISTYPED' },
    signInAgain: async pin => pinAnswer(pin),
    signInWanted: () => false,
    accountSuspended: () => false,
    boundEmail: () => 'da•••@example.org',
    recoveryKeyMadeInThisRun: () => false,
    removalOffered: () => false,
    sendDocumentAcceptances: async () => {},
    accountHas: () => {},
    async saveExport(_, fileName) {
      asked.push(fileName);
      return 'saved';
    },
    formatDate: iso => iso.slice(0, 10),
    onChange: () => {},
    clock,
    ...change,
  });

  return {
    clock,
    account,
    client,
    asked,
    screens,
    openBrowser: browserOpened.tell,
    comeBack: returned.tell,
    /** The account changed by itself, and everybody has heard of it. */
    async change(reason: AccountChangeReason) {
      // The screens may begin a reading when they hear of the change. `settled` lets it finish
      // before the test looks.
      changes.tell(null, reason);
      await settled();
    },
    // `open` returns while the reading is still under way. This waits for its end, and so gives
    // the finished screen.
    async opened(screen: Parameters<typeof screens.open>[0] = 'account') {
      screens.open(screen);
      await settled();
      return view();
    },
    view,
  };

  // Throws when the screens are closed, so a test that expects null has to ask `screens.view()`
  // itself.
  function view() {
    const shown = screens.view();
    if (shown === null) throw new Error('The screens are closed.');
    return shown;
  }
}

export const PIN = '4815';

/**
 * Wrong tries are not counted: each gets the same answer, and the right PIN works after any number
 * of them.
 */
function pinAnswer(pin: string): Outcome {
  return pin === PIN ? { ok: true } : { ok: false, code: 'LOCAL_PIN_WRONG', retryAfterSeconds: 30 };
}
