/*
 * Drives the account screens as a person would and checks what they show and which calls reach the
 * account client. A screen is opened first, then a change is chosen, and as a rule it is sent only
 * after `confirmPin`, which some accounts follow with a fresh browser sign-in or the recovery key.
 * A method that returns a boolean answers false when the moment does not allow it. A wrong PIN is
 * no such case: the call is accepted, and the view tells of it in `pinError`. Failures come from
 * replacing one method of the rig's client.
 */
import { describe, expect, it } from 'vitest';
import { failed } from '../../../../src/main/local/account/account-failures.ts';
import type { AccountCode } from '../../../../src/main/local/account/service/account-codes.ts';
import type { Computer } from '../../../../src/main/local/account/service/answers/computer-answers.ts';
import { settled } from '../../../support/manual-clock.ts';
import {
  computerOf,
  deletionAskedOn,
  HERE,
  OTHER,
  PIN,
  rig,
  THIRD,
  waiting,
} from './account-rig.ts';

describe('the screens', () => {
  it('wait at once, then show the account as it was read', async () => {
    const { screens, opened } = rig();
    // Nothing has been read yet when `open` returns, so the view must already say that it is
    // working. Closing then drops it, and the next opening reads afresh.
    screens.open('account');
    expect(screens.view()).toMatchObject({ screen: 'working', busy: true });
    screens.close();
    expect(screens.view()).toBeNull();
    expect(await opened()).toMatchObject({
      screen: 'account',
      signedIn: true,
      busy: false,
      email: 'dana@example.org',
      name: 'Dana',
      createdOn: '2025-11-01',
      computers: [
        { name: 'Desk', offers: null },
        { name: 'Studio', offers: 'remove' },
      ],
      maxDevices: 5,
      unread: [],
    });
  });

  // "delete" shows the screen of a change, because the deletion still has to be proved. Without a
  // sign-in all three lead to the account screen.
  it.each([
    ['computers', 'computers', 'account'],
    ['rename', 'rename', 'account'],
    ['delete', 'change', 'account'],
  ] as const)('open on "%s" only for who is signed in', async (asked, shown, otherwise) => {
    const { account, screens, opened } = rig();
    expect((await opened(asked)).screen).toBe(shown);
    screens.close();
    account.signedIn = false;
    expect((await opened(asked)).screen).toBe(otherwise);
  });

  it('take nothing from a reading that ends after they were closed', async () => {
    const { account, client, screens, opened } = rig();
    // Each reading hangs until its entry in `answers` is called, so the test decides when the
    // first one ends. The second opening is signed out and shows at once. The late answer must not
    // bring the account back into it.
    const answers: (() => void)[] = [];
    const read = client.readAccount;
    client.readAccount = async () => {
      await new Promise<void>(resolve => answers.push(resolve));
      return read();
    };
    screens.open('account');
    await settled();
    screens.close();
    account.signedIn = false;
    expect(await opened()).toMatchObject({ signedIn: false, email: null });
    for (const answer of answers) answer();
    await settled();
    expect(screens.view()).toMatchObject({ signedIn: false, email: null, computers: [] });
  });

  it('show an account of which a part could not be read, and say which', async () => {
    const { client, opened } = rig();
    // `maxDevices` comes with the list of computers, so it is unknown too, while the email from
    // the other reading still shows.
    client.listDevices = async () => failed('service-unavailable');
    expect(await opened()).toMatchObject({
      email: 'dana@example.org',
      unread: ['computers'],
      maxDevices: null,
    });
  });

  it('say why there is no account to show, unless the connection has ended', async () => {
    const { client, screens, opened } = rig();
    // Two failures with different ends: `offline` is told with its code, while `device-removed`
    // means that the sign-in is over, which the account screen shows without a sentence.
    client.readAccount = async () => failed('offline');
    expect(await opened()).toMatchObject({
      screen: 'done',
      onlyReads: true,
      sentences: [{ key: 'code', code: 'offline' }],
    });
    // What needs no reading can be done all the same.
    screens.open('account');
    expect(screens.view()?.unread).not.toEqual([]);
    client.readAccount = async () => failed('device-removed');
    screens.readAgain();
    await settled();
    expect(screens.view()).toMatchObject({ screen: 'account', signedIn: false, sentences: [] });
  });

  it('follow a sign-in that ended elsewhere', async () => {
    const { account, screens, opened, change } = rig();
    await opened('computers');
    await change('signed-in');
    expect(screens.view()?.screen).toBe('computers');
    // Set before the change is told, so that the screens find no sign-in when they hear of it. The
    // earlier `signed-in` must leave the open screen where it is.
    account.signedIn = false;
    await change('device-removed');
    expect(screens.view()).toMatchObject({ screen: 'account', signedIn: false });
  });
});

describe('a change', () => {
  it('is carried out once the PIN proves it, and no other way', async () => {
    const known: (readonly string[])[] = [];
    // Collects the ids the screens report after reading the list. The last entry shows that the
    // list was read again after the removal and holds just this computer.
    const { asked, screens, opened } = rig({ accountHas: ids => void known.push(ids) });
    await opened('computers');
    expect(screens.removeComputer(HERE)).toBe(false);
    expect(screens.removeComputer(OTHER)).toBe(true);
    expect(screens.view()?.change).toEqual({
      kind: 'remove',
      deviceId: OTHER,
      name: 'Studio',
    });
    // True means that the PIN was taken for checking, not that it was right.
    expect(await screens.confirmPin('0000')).toBe(true);
    expect(screens.view()).toMatchObject({
      screen: 'change',
      pinError: { code: 'LOCAL_PIN_WRONG', retryAfterSeconds: 30 },
    });
    // A wrong PIN opens no way round through the browser, and up to here no call has gone out.
    expect(await screens.startFreshSignIn()).toBe(false);
    expect(asked).toEqual([]);
    await screens.confirmPin(PIN);
    expect(asked).toEqual(['remove']);
    expect(screens.view()).toMatchObject({
      screen: 'done',
      sentences: [{ key: 'removeComputerDone', name: 'Studio' }],
      computers: [{ name: 'Desk' }],
    });
    expect(known.at(-1)).toEqual([HERE]);
  });

  it('that shows by itself says nothing', async () => {
    const { asked, screens, opened } = rig();
    await opened('rename');
    // Refused are a space at the start, a name of 65 letters and a control character. None of them
    // may begin a change, so the PIN below proves the rename to "Kitchen" alone. Its result is
    // visible in the list, which is why the screen is `computers` and not `done`.
    for (const name of [' Desk', 'D'.repeat(65), 'De\u0007sk']) {
      expect(screens.renameComputer(name)).toBe(false);
    }
    screens.renameComputer('Kitchen');
    await screens.confirmPin(PIN);
    expect([asked, screens.view()?.screen]).toEqual([['rename Kitchen'], 'computers']);
  });

  it('of the PIN takes the one of now, also from who is not signed in', async () => {
    const { account, screens, opened, asked, view } = rig();
    account.signedIn = false;
    expect((await opened('pin')).change).toEqual({ kind: 'pin' });
    // A bare PIN is refused for this kind of change, because `changePin` takes the old PIN
    // together with the new one and proves itself.
    expect(await screens.confirmPin(PIN)).toBe(false);
    await screens.changePin('000000', '902174');
    expect(view()).toMatchObject({ screen: 'change', pinError: { code: 'LOCAL_PIN_WRONG' } });
    await screens.changePin(PIN, '902174');
    expect(view()).toMatchObject({ screen: 'done', sentences: [{ key: 'pinChanged' }] });
    // The change was finished by the call before, so nothing is left to carry out. `asked` holds
    // two entries: the try with the wrong old PIN and the one that succeeded.
    expect(await screens.changePin(PIN, '902174')).toBe(false);
    expect(asked).toEqual(['new PIN 902174', 'new PIN 902174']);
  });

  it('of the PIN waits for no silent account service', async () => {
    const { client, screens, view } = rig();
    const { readAccount } = client;
    const answers: (() => void)[] = [];
    client.readAccount = async () => {
      await new Promise<void>(resolve => answers.push(resolve));
      return readAccount();
    };
    // This reading hangs. "computers" needs one and has to wait, while "pin" needs none and shows
    // at once.
    screens.open('account');
    await settled();
    screens.open('computers');
    expect(view()).toMatchObject({ screen: 'working', onlyReads: true });
    screens.open('pin');
    expect(view()).toMatchObject({ change: { kind: 'pin' }, busy: false });
    // The readings end late and must not push the PIN change off the screen.
    for (const answer of answers) answer();
    await settled();
    expect(view().change).toEqual({ kind: 'pin' });
    client.readAccount = readAccount;
    screens.open('account');
    await settled();
    expect(view()).toMatchObject({ screen: 'account', email: 'dana@example.org' });
  });

  it('of the recovery key takes the PIN, also from who is not signed in', async () => {
    const { account, screens, opened, asked, view } = rig();
    account.signedIn = false;
    expect((await opened('recovery-key')).change).toEqual({ kind: 'recovery-key' });
    // The wrong PIN never reaches the renewal. The right one does, and the refusal of the renewal
    // itself then stands in `pinError`, with the change still open.
    await screens.confirmPin('000000');
    expect([asked, view().pinError?.code]).toEqual([[], 'LOCAL_PIN_WRONG']);
    await screens.confirmPin(PIN);
    expect(asked).toEqual(['new recovery key']);
    expect(view()).toMatchObject({
      screen: 'change',
      pinError: { code: 'LOCAL_RECOVERY_RECORD_UNSUPPORTED' },
    });
  });

  it('wants a fresh sign-in of the browser where the account asks for it', async () => {
    const { account, asked, clock, screens, opened } = rig();
    account.details = { ...account.details, freshSignInRequired: true };
    await opened();
    screens.downloadAccountDetails();
    await screens.confirmPin(PIN);
    expect(screens.view()).toMatchObject({ screen: 'change', freshStep: true });
    // A proven PIN counts for 60,000 ms. One millisecond later the browser step is refused and
    // withdrawn, and the PIN is wanted again. After the second PIN exactly 60,000 ms pass, which
    // is still in time.
    await clock.advance(60_001);
    expect(await screens.startFreshSignIn()).toBe(false);
    expect(screens.view()?.freshStep).toBeUndefined();
    await screens.confirmPin(PIN);
    await clock.advance(60_000);
    expect(await screens.startFreshSignIn()).toBe(true);
    // The order matters: the browser comes before the export, and the file is saved last.
    expect(asked).toEqual(['browser fresh', 'export', 'vimra-account-2026-01-01.json']);
    expect(screens.view()?.sentences).toEqual([{ key: 'accountExportSaved' }]);
  });

  it.each([
    [120_000, 'reauthNoTime'],
    [120_001, 'reauthStale'],
  ])('refused %i ms after it is told as "%s"', async (late, key) => {
    const { account, client, clock, screens, opened } = rig();
    account.details = { ...account.details, freshSignInRequired: true };
    client.endAccount = async () => {
      // The clock moves while the request is under way, so the fresh sign-in ages before the
      // refusal arrives. At 120,000 ms it still gets the first sentence, and one millisecond more
      // gets `reauthStale`.
      await clock.advance(late);
      return failed('fresh-sign-in-required');
    };
    await opened('delete');
    await screens.confirmPin(PIN);
    await screens.startFreshSignIn();
    expect(screens.view()?.sentences).toEqual([{ key }]);
  });

  it.each([
    ['saved', [{ key: 'accountExportSaved' }]],
    ['failed', [{ key: 'accountExportNotSaved' }]],
    ['cancelled', []],
  ] as const)('tells the user when the account details were %s', async (end, sentences) => {
    // A cancelled save gives an empty list, so no sentence at all, while a failed one is told.
    const { screens, opened } = rig({ saveExport: async () => end });
    await opened();
    screens.downloadAccountDetails();
    await screens.confirmPin(PIN);
    expect(screens.view()?.sentences).toEqual(sentences);
  });

  it('is not carried out any more once the workspace was locked', async () => {
    const { account, client, asked, screens, opened } = rig();
    account.details = { ...account.details, freshSignInRequired: true };
    const signIn = client.reauthenticate;
    client.reauthenticate = options => {
      // Closes the screens in the middle of the browser step. The sign-in still succeeds, yet no
      // "delete" may follow. "cancel" stands first in `asked` because closing cancels the sign-in
      // before the replaced method goes on.
      screens.close();
      return signIn(options);
    };
    await opened('delete');
    await screens.confirmPin(PIN);
    await screens.startFreshSignIn();
    expect([asked, screens.view()]).toEqual([['cancel', 'browser fresh'], null]);
  });

  it('that ends the sign-in leaves the words to the account screen', async () => {
    const { account, client, screens, opened } = rig();
    // The account is deleted at once here, with no waiting time, and the sign-in ends with it. The
    // view is then the signed-out account screen and not `done`.
    client.endAccount = async () => {
      account.signedIn = false;
      return { ok: true, value: { state: 'deleted' } };
    };
    await opened('delete');
    await screens.confirmPin(PIN);
    expect(screens.view()).toMatchObject({ screen: 'account', signedIn: false, sentences: [] });
  });
});

describe('a computer that cannot be removed', () => {
  const offer = { deviceId: OTHER, name: 'Studio' };

  it.each<[AccountCode, object]>([
    [
      'device-signed-in-later',
      { sentences: [{ key: 'computersRemovalRefused', name: 'Studio' }], signInAgainOffered: true },
    ],
    [
      'deletion-waiting',
      { sentences: [{ key: 'removalFrozen', name: 'Studio' }], keepRemoveOffer: offer },
    ],
    ['not-found', { sentences: [{ key: 'keepRemoveGone', name: 'Studio' }] }],
    ['fresh-sign-in-required', { sentences: [{ key: 'reauthNoTime' }] }],
    ['service-unavailable', { sentences: [{ key: 'code', code: 'service-unavailable' }] }],
  ])('because of "%s" leaves a way on', async (code, shown) => {
    const { client, screens, opened } = rig();
    client.removeDevice = async () => failed(code);
    await opened('computers');
    screens.removeComputer(OTHER);
    await screens.confirmPin(PIN);
    // The defaults come first and `shown` overrides them, so each row also proves that no offer
    // appears beyond the one it names.
    expect(screens.view()).toMatchObject({
      screen: 'done',
      signInAgainOffered: false,
      keepRemoveOffer: null,
      ...shown,
    });
  });

  // The kind of limit picks the sentence: `removals-today` has one of its own that names the
  // computer, and `short` falls back to the plain code.
  it.each([
    ['removals-today', { key: 'keepRemoveThisComputerLimit', name: 'Studio', seconds: 0 }],
    ['short', { key: 'code', code: 'rate-limited' }],
  ] as const)('for a limit of the kind "%s" says so', async (kind, sentence) => {
    const { client, screens, opened } = rig();
    client.removeDevice = async () => failed('rate-limited', null, kind);
    await opened('computers');
    screens.removeComputer(OTHER);
    await screens.confirmPin(PIN);
    expect(screens.view()?.sentences).toEqual([sentence]);
  });

  it('can go with the waiting deletion, also when it has left the list', async () => {
    const { account, client, asked, screens, opened } = rig();
    // The deletion begins while the removal is under way, and the computer leaves the list at the
    // same moment. The offer must then rest on what the screens remember of the refused removal.
    client.removeDevice = async () => {
      waiting(account);
      account.computers = [computerOf(HERE, 'Desk')];
      return failed('deletion-waiting');
    };
    await opened('computers');
    screens.removeComputer(OTHER);
    await screens.confirmPin(PIN);
    // The offer holds for the refused computer alone, so another id begins nothing.
    expect(await screens.keepAccount(HERE)).toBe(false);
    expect(await screens.keepAccount(OTHER)).toBe(true);
    await screens.confirmPin(PIN);
    // Keeping and removing go out as one call. The sentences still name "Studio", although the
    // list no longer holds it.
    expect(asked).toEqual(['keep and remove']);
    expect(screens.view()?.sentences).toEqual([
      { key: 'deletionCancelledBody' },
      { key: 'removeComputerDone', name: 'Studio' },
    ]);
  });

  it('can go so also while the account cannot be read', async () => {
    const { client, asked, screens, opened } = rig();
    await opened('computers');
    // Both answers change after the first reading. The account cannot be read again, so the
    // refusal alone has to be enough for the offer.
    client.removeDevice = async () => failed('deletion-waiting');
    client.readAccount = async () => failed('offline');
    screens.removeComputer(OTHER);
    await screens.confirmPin(PIN);
    expect(await screens.keepAccount(OTHER)).toBe(true);
    await screens.confirmPin(PIN);
    expect(asked).toEqual(['keep and remove']);
  });

  it('stays when only the account could be kept', async () => {
    const { account, client, screens, opened } = rig();
    waiting(account);
    // Half a success: the account is kept and the removal is refused. Both must be told, each in
    // its own sentence.
    client.keepAccount = async () => ({
      ok: true,
      value: { kept: true, removed: false, removalRefused: { code: 'fresh-sign-in-required' } },
    });
    await opened('computers');
    screens.removeComputer(OTHER);
    // While a deletion waits, choosing to remove a computer becomes a change that keeps the
    // account as well.
    expect(screens.view()?.change?.kind).toBe('keep-remove');
    await screens.confirmPin(PIN);
    expect(screens.view()?.sentences).toEqual([
      { key: 'keepKeptNotRemoved', name: 'Studio' },
      { key: 'keepRemoveNeedsSignIn', name: 'Studio' },
    ]);
  });
});

describe('a waiting deletion', () => {
  it('is asked for once, and called off without a proof', async () => {
    const { asked, screens, opened } = rig();
    await opened('delete');
    await screens.confirmPin(PIN);
    expect(screens.view()).toMatchObject({
      deletionDueOn: '2026-01-31',
      sentences: [
        { key: 'deletionRequestedTitle', date: '2026-01-31' },
        { key: 'deletionWaitingBody' },
      ],
    });
    // A second deletion is refused while one is waiting. `keepAccount` without an id then runs at
    // once, with no PIN in between.
    expect(screens.deleteAccount()).toBe(false);
    await screens.keepAccount();
    expect(asked).toEqual(['delete', 'keep']);
    expect(screens.view()).toMatchObject({
      deletionDueOn: null,
      sentences: [{ key: 'deletionCancelledBody' }],
    });
  });

  it.each<[string, boolean, (Computer['name'] | null)[]]>([
    ['has not signed in since', false, ['keep-remove', 'keep-remove']],
    ['has', true, ['keep-remove', 'remove']],
  ])('lets a computer that %s remove others so', async (_, signedInAfterAsked, offers) => {
    const { account, opened } = rig();
    waiting(account);
    Object.assign(account, {
      signedInAfterAsked,
      computers: [...account.computers, computerOf(THIRD, 'Kitchen')],
      // The newest was asked on a computer that has gone since.
      notices: [deletionAskedOn(THIRD, null), deletionAskedOn(OTHER, 'Studio')],
    });
    const { computers, deletionAskedBy, signInAgainOffered } = await opened('computers');
    // The current computer comes first and offers nothing. After a later sign-in the third
    // computer can be removed directly, but the one the deletion was asked on still needs
    // `keep-remove`.
    expect(computers?.map(one => one.offers)).toEqual([null, ...offers]);
    // The notice without a name is passed over, though it comes first, and the next one that names
    // its computer is used.
    expect(deletionAskedBy).toEqual({ deviceId: OTHER, name: 'Studio' });
    expect(signInAgainOffered).toBe(!signedInAfterAsked);
  });
});

describe('a suspended account', () => {
  // Spread into the rig's ports. The tests also set `signedIn` to false, so the deletion has to go
  // by the device and not by a sign-in.
  const suspended = { accountSuspended: () => true, signInWanted: () => true };

  it('is deleted with the PIN and the recovery key, one soon after the other', async () => {
    const { account, asked, clock, screens, opened } = rig(suspended);
    account.signedIn = false;
    expect(await opened()).toMatchObject({ suspended: true, signInOffered: true });
    screens.deleteAccount();
    expect(screens.view()).toMatchObject({ proofStep: 'pin', keyMadeThisRun: false });
    // The recovery key is refused before the PIN, even when it is right.
    expect(await screens.confirmRecoveryKeyProof('the key')).toBe(false);
    await screens.confirmPin(PIN);
    // One millisecond past the minute the PIN no longer counts, so the right key is refused and
    // the step goes back to `pin`.
    await clock.advance(60_001);
    expect(await screens.confirmRecoveryKeyProof('the key')).toBe(false);
    expect(screens.view()?.proofStep).toBe('pin');
    await screens.confirmPin(PIN);
    // A mistyped key keeps the step and does not use up the PIN. The minute still runs from that
    // PIN, and the right key arrives exactly at its end.
    await screens.confirmRecoveryKeyProof('mistyped');
    expect(screens.view()).toMatchObject({
      proofStep: 'key',
      pinError: { code: 'LOCAL_RECOVERY_KEY_MISTYPED' },
    });
    await clock.advance(60_000);
    await screens.confirmRecoveryKeyProof('the key');
    expect(asked).toEqual(['delete by device']);
    expect(screens.view()?.sentences).toContainEqual({ key: 'deletionWaitingSuspendedBody' });
  });

  it('stays with a word when the service no longer knows this computer', async () => {
    const { account, client, screens, opened } = rig(suspended);
    account.signedIn = false;
    // The same code that ends a signed-in screen without a word must be told here, because there
    // was no sign-in to lose and the deletion did not happen.
    client.endAccountByDevice = async () => failed('device-removed');
    await opened();
    screens.deleteAccount();
    await screens.confirmPin(PIN);
    await screens.confirmRecoveryKeyProof('the key');
    expect(screens.view()?.sentences).toEqual([{ key: 'code', code: 'device-removed' }]);
  });

  it('stays in a run that made the recovery key, or cannot tell', async () => {
    const { account, screens, opened } = rig({
      ...suspended,
      // An error counts as a yes: the view says that the key was made in this run, and even the
      // right PIN is refused, so the deletion cannot go on.
      recoveryKeyMadeInThisRun() {
        throw new Error('Nobody knows.');
      },
    });
    account.signedIn = false;
    await opened();
    screens.deleteAccount();
    expect(screens.view()?.keyMadeThisRun).toBe(true);
    expect(await screens.confirmPin(PIN)).toBe(false);
  });
});
