/*
 * Drives the account screens against an account service started for the test, with one or two
 * signed-in computers, and checks what the user reads. Each test hands its service to computer,
 * which signs a client in, names its device and puts screens over it. Computers made from one
 * service share an account, so what one changes shows on the other when a screen is opened there.
 * The order of signing in matters, because an older session may not remove a newer one. Faults and
 * rules are set through service.command just ahead of the step they are meant for.
 */
import { expect, test } from 'vitest';
import type { FaultyRoute } from '../../../../development/account-service/commands.ts';
import { wordsIn } from '../../../../src/card-page/words.ts';
import { accountComputer } from '../../../support/account-client.ts';
import { ADA, accountServiceForTest } from '../../../support/account-service.ts';
import { PIN, rig } from './account-rig.ts';

type Rig = Awaited<ReturnType<typeof accountServiceForTest>>;
const { t, sentence } = wordsIn('en');

/** A signed-in computer with its account screens. */
async function computer(at: Rig, name: string) {
  const client = (await accountComputer(at)).run();
  await client.signIn();
  // The name given here is what row and remove later search for, so two computers in one test need
  // different names.
  await client.renameDevice(client.current()?.deviceId ?? '', name);
  const { screens } = rig({
    accountClient: () => client,
    // The screens are told of a suspension whenever the client has no current account, whatever
    // ended the session.
    accountSuspended: () => client.current() === null,
  });
  // expect.fail throws, so callers get a view that is not null, and a closed screen fails the test
  // at the place that read it.
  const shown = () => screens.view() ?? expect.fail('The screens are closed.');
  const row = (called: string) => shown().computers.find(one => one.name === called);
  async function open(screen: Parameters<typeof screens.open>[0]) {
    // Closes what is up before opening, then polls until busy is false, so that the returned view
    // is not one that is still loading.
    screens.close();
    screens.open(screen);
    await expect.poll(() => shown().busy).toBe(false);
    return shown();
  }
  /** Returns what the screen tells the user, without the marks around names. */
  const reads = () =>
    shown()
      .sentences.map(one =>
        one.key === 'code'
          ? sentence(one.code)
          : t(one.key, { name: one.name ?? '', date: 'some day' }),
      )
      .join(' ')
      .replace(/[\u2068\u2069]/g, '');
  return {
    client,
    screens,
    shown,
    open,
    row,
    reads,
    // Runs a whole removal from the list to the sentence shown. A name that is not listed becomes
    // an empty device id.
    async remove(called: string) {
      await open('computers');
      screens.removeComputer(row(called)?.deviceId ?? '');
      await screens.confirmPin(PIN);
      return reads();
    },
  };
}

test('two computers of one account, as each shows it', async () => {
  const at = await accountServiceForTest();
  // Desk signs in before Studio, so Studio is the newer session and Desk's first attempt to remove
  // it is turned down.
  const desk = await computer(at, 'Desk');
  const studio = await computer(at, 'Studio');

  await desk.open('computers');
  desk.screens.removeComputer(desk.row('Studio')?.deviceId ?? '');
  await desk.screens.confirmPin(PIN);
  expect(desk.reads()).toMatch(/^Studio signed in to your account more recently/);
  expect(desk.shown().signInAgainOffered).toBe(true);

  await studio.open('delete');
  await studio.screens.confirmPin(PIN);
  expect(studio.reads()).toMatch(/^Your Vimra account will be deleted on/);
  // Desk opens its list anew to learn of the deletion that Studio asked for, and Studio's row now
  // offers to keep the account along with the removal.
  expect(await desk.open('computers')).toMatchObject({ deletionAskedBy: { name: 'Studio' } });
  expect(desk.row('Studio')?.offers).toBe('keep-remove');

  // Signing in again makes Desk the newer session. The same removal then goes through and cancels
  // the deletion too, which is why one PIN yields two messages.
  await desk.screens.signInAgain();
  desk.screens.removeComputer(desk.row('Studio')?.deviceId ?? '');
  await desk.screens.confirmPin(PIN);
  expect(desk.reads()).toBe(
    'Deleting your Vimra account was cancelled. Your account stays. Studio was removed.',
  );
  expect(await studio.open('account')).toMatchObject({ screen: 'account', signedIn: false });
  await desk.client.stop();
  await studio.client.stop();
});

test('after a lost answer, the user reads whether the change was made', async () => {
  const at = await accountServiceForTest();
  const studio = await computer(at, 'Studio');
  const desk = await computer(at, 'Desk');
  at.service.command({ do: 'fill', account: ADA.email });
  const { screens } = desk;
  // Arms one route to lose its answer. The service still makes the change, so the screens have to
  // find out the outcome and report it as if the answer had come.
  const loseAnswer = (route: FaultyRoute) => at.service.command({ do: 'lose-answer', route });

  await studio.open('delete');
  loseAnswer('deleteAccount');
  await studio.screens.confirmPin(PIN);
  expect(studio.reads()).toMatch(/^Your Vimra account will be deleted on/);
  await desk.open('computers');
  await screens.signInAgain();
  // Removing Studio first keeps the account and then removes the computer. Here the answer to the
  // first of these steps is lost, and the second must still follow.
  loseAnswer('keepAccount');
  expect(await desk.remove('Studio')).toBe(
    'Deleting your Vimra account was cancelled. Your account stays. Studio was removed.',
  );

  await desk.open('delete');
  await screens.confirmPin(PIN);
  loseAnswer('keepAccount');
  await screens.keepAccount();
  expect(desk.reads()).toBe('Deleting your Vimra account was cancelled. Your account stays.');

  await desk.open('rename');
  screens.renameComputer('Kitchen');
  loseAnswer('renameDevice');
  await screens.confirmPin(PIN);
  // A rename that worked has no sentence of its own: the user is back at the list, and the text is
  // empty.
  expect([desk.shown().screen, desk.reads()]).toEqual(['computers', '']);

  // A refusal, unlike a lost answer, leaves the computer in place. That is why the same name can
  // be removed two steps further on.
  at.service.command({ do: 'refuse', route: 'removeDevice', code: 'service-unavailable' });
  expect(await desk.remove('Old computer 3')).toMatch(/service can't be reached/);
  loseAnswer('removeDevice');
  expect(await desk.remove('Old computer 3')).toBe('Old computer 3 was removed.');

  // The service has ended the earlier session, but its answer with the new session is lost.
  loseAnswer('startSession');
  await screens.signInAgain();
  expect(desk.shown()).toMatchObject({ screen: 'account', signedIn: false, sentences: [] });
  // The lost session left Desk signed out, and the deletion below needs it signed in.
  await desk.client.signIn();

  // With a wait of 0 days the account is gone at once, so the screen shows a signed-out computer
  // instead of a date of deletion.
  at.service.command({ do: 'set-rules', rules: { deletionWaitDays: 0 } });
  await desk.open('delete');
  loseAnswer('deleteAccount');
  await screens.confirmPin(PIN);
  expect(desk.shown()).toMatchObject({ screen: 'account', signedIn: false, sentences: [] });
  await desk.client.stop();
  await studio.client.stop();
});

test('a computer that was not removed while the account was kept can be removed afterwards', async () => {
  const at = await accountServiceForTest();
  const { client, screens, open, remove } = await computer(at, 'Desk');
  at.service.command({ do: 'fill', account: ADA.email });
  await open('delete');
  await screens.confirmPin(PIN);
  expect(await remove('Old computer 2')).toBe(
    'Your account is kept. Old computer 2 was not removed.',
  );
  // The first attempt used its PIN to cancel the deletion and left the computer listed. The second
  // has no deletion to cancel and removes it.
  expect(await remove('Old computer 2')).toBe('Old computer 2 was removed.');
  await client.stop();
});

test('an account that wants a fresh sign-in, is suspended and then deleted', async () => {
  const at = await accountServiceForTest({ rules: { freshSignInRequired: true } });
  const { client, screens, shown, open, reads } = await computer(at, 'Desk');
  await open('account');
  screens.downloadAccountDetails();
  await screens.confirmPin(PIN);
  // With this rule the PIN alone does not finish the download. The screen stops at a further step
  // until startFreshSignIn has run.
  expect(shown().freshStep).toBe(true);
  await screens.startFreshSignIn();
  expect(reads()).toBe("Your account's details were saved.");

  at.service.command({ do: 'suspend', account: ADA.email });
  expect(await open('account')).toMatchObject({ signedIn: false, suspended: true });
  screens.deleteAccount();
  await screens.confirmPin(PIN);
  // Once suspended, the deletion asks for proof by the recovery key after the PIN.
  await screens.confirmRecoveryKeyProof('the key');
  expect(reads()).toMatch(/While your account is suspended, no computer can keep it/);
  await client.stop();
});
