/*
 * Checks how the account screens lead a user through signing in again, with a rig in place of the
 * account service. Each test sets the rig's account and client, opens a screen and reads
 * screens.view() after each step. The asked list records what the screens requested, such as
 * opening the browser or cancelling. Promises that never settle stand for a silent service or a
 * user who stays away, so those calls are not awaited.
 */
import { describe, expect, it } from 'vitest';
import { failed } from '../../../../src/main/local/account/account-failures.ts';
import { PIN, rig, waiting } from './account-rig.ts';

describe('signing in again', () => {
  const wanted = { signInWanted: () => true };

  it('takes the PIN and one of the ways that are offered', async () => {
    const { account, client, screens, opened } = rig(wanted);
    account.signedIn = false;
    client.availableWays = () => ['email', 'google'];
    client.lastSignInWay = async () => 'google';
    // The way used last moves to the front: email, google becomes google, email.
    expect(await opened()).toMatchObject({
      signInWays: ['google', 'email'],
      lastSignInWay: 'google',
    });
    // With two ways on offer, naming none is refused, and so is naming one that is not offered.
    expect([screens.signInToAccount(), screens.signInToAccount('apple')]).toEqual([false, false]);
    screens.signInToAccount('google');
    expect(screens.view()?.change).toEqual({ kind: 'sign-in', way: 'google' });
    await screens.confirmPin('0000');
    // A wrong PIN leaves the change open, so the right one can follow without choosing the way
    // again.
    expect(screens.view()?.pinError?.retryAfterSeconds).toBe(30);
    // Set before the PIN is confirmed, so that the account screen that follows reads as signed in.
    account.signedIn = true;
    await screens.confirmPin(PIN);
    expect(screens.view()).toMatchObject({ screen: 'account', signedIn: true });
  });

  it('asks for no way where there is one', async () => {
    const { account, screens, opened } = rig(wanted);
    account.signedIn = false;
    // A single way is not listed as a choice. Naming another is refused, and naming the right one
    // leaves it out of the change.
    expect((await opened()).signInWays).toBeUndefined();
    expect(screens.signInToAccount('google')).toBe(false);
    screens.signInToAccount('email');
    expect(screens.view()?.change).toEqual({ kind: 'sign-in' });
  });

  // Two of the codes have a sentence of their own. The third, offline, is passed on under the
  // general key together with its code.
  it.each([
    ['LOCAL_ACCOUNT_OTHER_ACCOUNT', { key: 'signInOtherAccount' }],
    ['signup-code-required', { key: 'signInNoAccountHere' }],
    ['offline', { key: 'code', code: 'offline' }],
  ])('that ends as "%s" says so', async (code, sentence) => {
    const { account, screens, opened } = rig({
      ...wanted,
      signInAgain: async () => ({ ok: false, code }),
    });
    account.signedIn = false;
    await opened();
    screens.signInToAccount();
    await screens.confirmPin(PIN);
    expect(screens.view()).toMatchObject({ screen: 'done', sentences: [sentence] });
  });

  it('can be left from the right PIN on, though the account service stays silent', async () => {
    let prove = () => {};
    const { account, asked, screens, opened } = rig({
      ...wanted,
      signInAgain: (_, __, proved) => {
        // Keeps the callback that reports the PIN as right, so the test decides when that happens.
        // The promise below never settles.
        prove = proved ?? prove;
        return new Promise(() => {});
      },
    });
    account.signedIn = false;
    await opened();
    screens.signInToAccount();
    void screens.confirmPin(PIN);
    expect(screens.view()).toMatchObject({ screen: 'change', busy: true });
    prove();
    expect(screens.view()).toMatchObject({ screen: 'working' });
    screens.close();
    // The callback may still come after the user has left. It must not bring a screen back, so the
    // view stays null.
    prove();
    expect([asked, screens.view()]).toEqual([['cancel'], null]);
  });

  it('lets go of whoever never comes back from the browser', async () => {
    const { client, asked, screens, opened, openBrowser, comeBack } = rig();
    client.reauthenticate = () => new Promise(() => {});
    await opened('computers');
    void screens.signInAgain();
    expect(screens.view()?.inBrowser).toBeUndefined();
    openBrowser();
    expect(screens.view()?.inBrowser).toBe(true);
    comeBack();
    expect(screens.view()?.inBrowser).toBeUndefined();
    screens.close();
    expect(asked).toEqual(['cancel']);
    // A later opening must not inherit the browser state of the sign-in that was given up.
    expect((await opened()).inBrowser).toBeUndefined();
  });

  it('after this computer was removed shows that it is not signed in', async () => {
    const { account, client, screens, opened } = rig();
    await opened('computers');
    client.reauthenticate = async () => {
      // The account is signed out before the failure is returned, so the screen has to read the
      // new state and not merely show the error.
      account.signedIn = false;
      return failed('device-removed');
    };
    await screens.signInAgain();
    expect(screens.view()).toMatchObject({ screen: 'account', signedIn: false, email: null });
  });

  it('on this computer makes it the newest', async () => {
    const { account, asked, screens, opened } = rig();
    waiting(account);
    await opened('computers');
    expect(await screens.signInAgain()).toBe(true);
    // The list holds the browser request alone, so a sign-in that succeeds sends no cancel.
    expect([asked, screens.view()?.screen]).toEqual([['browser usual'], 'computers']);
  });
});
