/*
 * Walks a whole application through a person's dealings with the account, against a test service
 * that takes commands. A step changes something at the service or who sits at the computer, lets
 * the application find out, and compares the sentences the person would read. Within a test the
 * steps build on each other, so a fault has to be mended by a new sign-in before the next one is
 * tried.
 */
import { expect, test } from 'vitest';
import { wordsIn } from '../../../../src/card-page/words.ts';
import { accountComputer } from '../../../support/account-client.ts';
import { ADA, GRACE } from '../../../support/account-service.ts';
import { PIN, upToSignIn } from '../../../support/first-run.ts';
import { installation, type Run } from './running-application.ts';

const { sentence } = wordsIn('en');

/** What the person reads of all that went wrong. */
function reads({ state }: Run): string {
  const { lastError, signInFlow, access } = state();
  // The order counts, since the patterns below match from the start of the text. Missing codes
  // drop out, so an empty text means that nothing is wrong.
  const codes = [signInFlow?.refusal?.code, lastError?.code, ...(access?.notices ?? [])];
  return codes.flatMap(code => (code ? [sentence(code)] : [])).join(' ');
}

test('a person signs up with an invitation, and reads what becomes of the account', async () => {
  const { rig, sitting, start } = await installation();
  rig.service.command({ do: 'set-rules', rules: { invitationCodes: ['WELCOME'] } });
  const run = await start();
  const { application, shows, state } = run;
  await upToSignIn(run);
  await application.signIn('google');
  expect(state().signInFlow).toMatchObject({ step: 'held-code', refusal: null });
  await application.continueSignUp('WRONG');
  expect(reads(run)).toBe('This invitation code is not accepted. Check it and try again.');
  await application.continueSignUp('WELCOME');
  await shows('confirm-account');
  await application.confirmAccount();
  await application.setPin(PIN);
  await shows(null);
  const account = application.accountClient();
  const signInAgain = async () => {
    const answer = await application.signInAgain(PIN, 'google');
    return answer.ok ? '' : sentence(answer.code);
  };

  await application.signOutReported();
  expect(reads(run)).toMatch(/^You signed out of your Vimra account/);
  await shows('locked');
  await application.unlock(PIN);
  // The workspace belongs to GRACE's account by now, so a sign-in as ADA has to be refused without
  // spoiling the one after it.
  sitting.person = { ...ADA, way: 'google' };
  expect(await signInAgain()).toMatch(
    /^The workspace on this computer belongs to another Vimra account/,
  );
  sitting.person = GRACE;
  await signInAgain();
  expect(reads(run)).toBe('');

  // A second computer of the same account removes this one. This one learns of it by its next call
  // to the service, and the notice may follow a little later, hence the poll.
  const other = (await accountComputer(rig, GRACE)).run();
  await other.signIn({ way: 'google' });
  await other.removeDevice(account?.current()?.deviceId ?? '');
  await account?.readAccount();
  await expect.poll(() => reads(run)).toMatch(/^This computer was removed from your Vimra account/);
  await signInAgain();
  expect(reads(run)).toBe('');

  const { email } = GRACE;
  rig.service.command({ do: 'suspend', account: email });
  await account?.readAccount();
  await expect.poll(() => reads(run)).toMatch(/^Your Vimra account is suspended/);
  rig.service.command({ do: 'restore', account: email });
  // Restoring the account at the service does not bring the sign-in back here; the application
  // still has to ask for one.
  expect(application.signInAgainWanted()).toBe(true);
  await signInAgain();
  expect(reads(run)).toBe('');

  const sessionEnded = { do: 'refuse', route: 'readAccount', code: 'session-refused' } as const;
  rig.service.command(sessionEnded);
  // The refused session calls for a renewal, and the answer to that is lost. Both have to be
  // mended inside the one `readAccount`, so the person reads nothing of it. Further down the
  // renewal itself is refused, and only a new sign-in helps.
  rig.service.command({ do: 'lose-answer', route: 'renewSession' });
  expect(await account?.readAccount()).toMatchObject({ ok: true });
  expect(reads(run)).toBe('');
  rig.service.command(sessionEnded);
  rig.service.command({ do: 'refuse', route: 'renewSession', code: 'renewal-refused' });
  await account?.readAccount();
  await expect.poll(() => reads(run)).toMatch(/^Sign in to your Vimra account again/);
  await signInAgain();

  expect(await account?.endAccount('delete-my-account')).toMatchObject({ ok: true });
  // 32 × 86,400 = 2,764,800 seconds: the service is 32 days on, and by then the account has to be
  // gone for good.
  rig.service.command({ do: 'set-clock', offsetSeconds: 32 * 86_400 });
  await account?.readAccount();
  await expect.poll(() => reads(run)).toMatch(/^Your Vimra account was ended/);
  await application.shutdown();
  // The new run has to know of the end without being told again, and unlike after a suspension it
  // must not ask for another sign-in.
  const next = await start();
  await next.shows('locked');
  await next.application.unlock(PIN);
  expect(reads(next)).toMatch(/^Your Vimra account was ended/);
  expect(next.application.signInAgainWanted()).toBe(false);
});

test('after a lost answer to the first sign-in, the user can continue with another account', async () => {
  const { rig, sitting, start } = await installation();
  sitting.person = { ...ADA, way: 'google' };
  const run = await start();
  await upToSignIn(run);
  rig.service.command({ do: 'lose-answer', route: 'startSession' });
  await run.application.signIn('google');
  // The next try, with another person, still fails once. The one after it has to get through, so
  // that nobody stays tied to the attempt ADA left unfinished.
  sitting.person = GRACE;
  await run.application.signIn('google');
  expect(reads(run)).toBe('The sign-in did not work. Try again.');
  await run.application.signIn('google');
  await run.shows('confirm-account');
});

test('a new computer takes the place of an old one where the account is full', async () => {
  const { rig, start } = await installation();
  const other = (await accountComputer(rig, GRACE)).run();
  await other.signIn({ way: 'google' });
  rig.service.command({ do: 'fill', account: GRACE.email });
  const run = await start();
  const { application, shows, state } = run;
  await upToSignIn(run);
  await application.signIn('google');
  await expect.poll(() => state().signInFlow?.computers?.length).toBe(5);
  const computers = state().signInFlow?.computers ?? [];
  // `used` is the first computer that may not be removed and `spare` the first that may. Picking
  // `used` must leave the flow at its step.
  const [used, spare] = [false, true].map(removable =>
    computers.find(computer => computer.removable === removable),
  );
  application.pickWayBackComputer(used?.deviceId);
  expect(state().signInFlow?.step).toBe('way-back');
  application.pickWayBackComputer(spare?.deviceId);
  await application.takeWayBack();
  await shows('confirm-account');
  // Asked from the other computer, so the list does not rest on what the new one believes.
  const devices = await other.listDevices();
  expect(devices.ok && devices.value.map(({ deviceId }) => deviceId)).not.toContain(
    spare?.deviceId,
  );
});
