/*
 * Checks a sign-in from its options to the stored record: what is refused beforehand, how it is
 * cancelled or replaced, what a failure leaves behind, and how it treats an earlier sign-out. The
 * tests step into the middle of it through `browser.visit`, `service.arriving` and `disk.fault`.
 * `settled()` lets the client run on until it waits for something, and many steps depend on it
 * having got that far.
 */
import { describe, expect, it } from 'vitest';
import type { SignInOptions } from '../../../../../src/main/local/account/account-client.ts';
import { LocalShellError } from '../../../../../src/main/local/vault/shell-error.ts';
import { settled } from '../../../../support/manual-clock.ts';
import { refusedBy } from '../session-rig.ts';
import { computer, said } from './client-rig.ts';
import { NOA, ORIGIN, OTHER_COMPUTER, SOMEBODY_ELSE, THIS_COMPUTER } from './played-service.ts';

/** The browser stays open until the person is done, or the sign-in is given up. */
function openBrowser(of: ReturnType<typeof computer>) {
  let finish = () => {};
  of.browser.visit = signal =>
    new Promise(resolve => {
      finish = () => resolve(null);
      signal.addEventListener('abort', () => resolve('sign-in-cancelled'));
    });
  // Looks up `finish` when called, since each visit sets a new one. Returning `finish` itself
  // would hand out the empty function from before any visit.
  return () => finish();
}

describe('a sign-in', () => {
  it('binds the computer to the account, and the next run finds it bound', async () => {
    const { run, heard, disk, clock } = computer();
    const client = run();
    expect(await client.start()).toEqual({ signIn: null, code: null });
    const signIn = {
      accountId: NOA,
      deviceId: THIS_COMPUTER,
      issuer: ORIGIN,
      signupCompletedVia: 'platform-email',
      signedInAtMs: clock.now(),
    };
    expect(await client.signIn()).toEqual({ ok: true, signIn });
    expect(heard).toContain(`told: signed-in ${NOA}`);
    expect(said(await client.signIn())).toBe('already-signed-in');
    await client.stop();
    // A stopped client names nobody, but the record stays on the disk, and the next run starts
    // from it.
    expect(client.current()).toBeNull();
    expect(said(await client.signIn())).toBe('closed');

    const next = run();
    expect(await next.start()).toEqual({ signIn, code: null });
    // A sign-in without options goes by email, and that way is remembered.
    expect(disk.way).toBe('email');
  });

  it("to another account than the workspace's is not the one recommended next", async () => {
    const { run, disk } = computer();
    disk.way = 'google';
    // Names the account about to sign in as another one, so its way, email, must not replace the
    // remembered `google`.
    const client = run({ isOtherAccount: accountId => accountId === NOA });
    expect(said(await client.signIn())).toBe('ok');
    expect(await client.lastSignInWay()).toBe('google');
  });

  // Each row is a wrong choice of options with its answer. Apple is missing because the rig does
  // not offer it by default.
  it.each<[string, SignInOptions]>([
    ['invalid-request', { way: 'google', authentication: 'fresh' }],
    ['invalid-request', { way: 'email', invitationCode: 'CODE' }],
    ['invalid-request', { way: 'google', invitationCode: '' }],
    ['invalid-request', { else: 1 } as SignInOptions],
    ['sign-in-way-unavailable', { way: 'apple' }],
    ['sign-in-cannot-be-fresh', { way: 'microsoft', authentication: 'fresh' }],
  ])('answers "%s" before anything happens', async (code, options) => {
    const { run, browser, service } = computer();
    const client = run();
    service.refuse('startSession', refusedBy('signup-code-required'));
    // Leaves a sign-in held for its code, so the test also shows that wrong options do not drop
    // it.
    await client.signIn({ way: 'google' });
    expect(said(await client.signIn(options))).toBe(code);
    // The one visit is that of the first sign-in.
    expect(browser.opened).toEqual(['google']);
    expect(client.heldSignIn()?.next).toBe('invitation-code');
  });

  it('has come about also where whoever hears of it ends it at once', async () => {
    // Writing the way takes a while, which gives the sign-out begun by the listener time to run
    // before `signIn` answers.
    const slowDisk = { read: async () => null, write: settled };
    const client = computer().run({ lastWay: slowDisk });
    client.onChange((_, reason) => {
      if (reason === 'signed-in') void client.signOut();
    });
    expect(await client.signIn()).toMatchObject({ ok: true, signIn: { accountId: NOA } });
  });

  it('gives way to a newer one, and to whoever cancels it', async () => {
    const of = computer();
    const client = of.run();
    const finish = openBrowser(of);
    const first = client.signIn();
    // The first sign-in must be in the browser before the second begins, so that there is an open
    // visit to cut short.
    await settled();
    const second = client.signIn({ way: 'google' });
    expect(said(await first)).toBe('sign-in-superseded');
    await settled();
    client.cancelSignIn();
    expect(said(await second)).toBe('sign-in-cancelled');
    const third = client.signIn();
    await settled();
    finish();
    expect(said(await third)).toBe('ok');
    // All three reached the browser, so two of them were ended there and not before.
    expect(of.browser.opened).toEqual(['email usual', 'google', 'email usual']);
  });

  it('is not cut short once its session is being started', async () => {
    const { run, service, disk } = computer();
    const client = run();
    let newer: Promise<unknown> = Promise.resolve();
    // Cancels and signs in again while the session is being started. The first sign-in is
    // completed nevertheless, and the newer one waits for it and finds the computer signed in.
    service.arriving = async call => {
      if (call !== 'startSession') return;
      client.cancelSignIn();
      newer = client.signIn().then(said);
    };
    expect(said(await client.signIn())).toBe('ok');
    expect(await newer).toBe('already-signed-in');

    service.arriving = async () => {};
    await client.signOut();
    service.arriving = async call => {
      // Quits after the session was started but before the account has been read.
      if (call === 'readAccount') void client.stop();
    };
    expect(said(await client.signIn())).toBe('closed');
    // The caller hears `closed`, yet the record was saved, so the next run can go on with it.
    expect(disk.record?.accountId).toBe(NOA);
  });

  it('opens no browser where its key could not be kept', async () => {
    const { run, disk, browser } = computer();
    const client = run();
    disk.fault = new LocalShellError('LOCAL_KEYSTORE_WEAK');
    expect(await client.start()).toEqual({ signIn: null, code: 'keystore-weak' });
    expect(said(await client.signIn())).toBe('keystore-weak');
    // The key comes first: a person should not go through the browser for a sign-in that cannot be
    // kept.
    expect(browser.opened).toEqual([]);
    disk.fault = null;
    // The same client recovers once the key store works, without a restart.
    expect(said(await client.signIn())).toBe('ok');
  });

  it('leaves no session at the service that is not kept here', async () => {
    // Each case holds the expected code, the options and what goes wrong. The third changes
    // nothing: the account was completed via `platform-email`, which does not fit a Google
    // sign-in.
    const cases: [string, SignInOptions, (of: ReturnType<typeof computer>) => void][] = [
      ['service-answer-invalid', {}, of => (of.service.started = { accountId: SOMEBODY_ELSE })],
      ['service-answer-invalid', {}, of => (of.service.started = { deviceId: OTHER_COMPUTER })],
      ['service-answer-invalid', { way: 'google' }, of => (of.service.started = {})],
      [
        'sign-in-cannot-be-fresh',
        { authentication: 'fresh' },
        of => (of.service.account = { ...of.service.account, signupCompletedVia: 'google' }),
      ],
      [
        'service-unavailable',
        {},
        of => {
          // The session has been started by then, so the client has to end it again.
          of.service.refuse('readAccount', refusedBy('service-unavailable'));
          // Nobody waits for the end's answer, which never comes.
          of.service.arriving = async call => {
            if (call === 'endSession') await new Promise(() => {});
          };
        },
      ],
      [
        'storage-failed',
        {},
        of =>
          (of.service.arriving = async call => {
            // The disk fails this late on purpose. A fault from the beginning would stop the
            // sign-in at the key, before there was a session to end.
            if (call === 'readAccount') of.disk.fault = new Error('The disk is full.');
          }),
      ],
    ];
    for (const [code, options, goWrong] of cases) {
      // A new computer for each case, so that the session to be ended is `session 1`.
      const of = computer();
      goWrong(of);
      const client = of.run();
      expect(said(await client.signIn(options))).toBe(code);
      // The last request ends the session just started, and neither the client, the disk nor a
      // listener knows of the sign-in.
      expect(of.service.asked.at(-1)).toBe('endSession session 1');
      expect(client.current()).toBeNull();
      expect(of.disk.record).toBeNull();
      expect(of.heard.filter(line => line.startsWith('told'))).toEqual([]);
    }
  });

  it('says when the person proved who they are, and what waits for them', async () => {
    const { run, service, browser, disk } = computer();
    browser.authTime = 1_700_000_000;
    const deletion = { requestedAt: '2026-01-01T00:00:00Z', dueAt: '2026-02-01T00:00:00Z' };
    // Both the started session and the account that is read take the deletion from here, so they
    // agree.
    service.account = { ...service.account, deletion };
    expect(await run().signIn({ authentication: 'fresh' })).toMatchObject({
      ok: true,
      authentication: { requested: 'fresh', authTime: 1_700_000_000 },
      deletionDueAt: deletion.dueAt,
    });
    // The next run has to know both facts as well, so they are stored.
    expect(disk.record).toMatchObject({ chainStartFresh: true, deletionDueAt: deletion.dueAt });
  });

  it('succeeds on a computer whose clock is an hour fast', async () => {
    const { run, service } = computer();
    // A Google sign-in asks for no nonce, so the client meets the wrong clock before any answer
    // could correct it.
    service.clockErrorMs = 3_600_000;
    service.account = { ...service.account, signupCompletedVia: 'google' };
    expect(said(await run().signIn({ way: 'google' }))).toBe('ok');
  });

  it('is not presented once the service would not take it any more', async () => {
    const { run, clock, browser, service } = computer();
    browser.visit = async () => {
      // 590 seconds are more than the 585 for which a sign-in stays usable, so the nonce remains
      // the one request.
      await clock.advance(590_000);
      return null;
    };
    expect(said(await run().signIn({ way: 'microsoft' }))).toBe('sign-in-expired');
    expect(service.asked).toEqual(['issueSignInNonce']);
  });

  it('settles an earlier sign-out first, which else would end the new session', async () => {
    const { run, service, network, browser } = computer();
    const client = run();
    await client.signIn();
    // Offline, the sign-out cannot be told to the service. The client forgets the account at once
    // and leaves the rest for later.
    network.online = false;
    await client.signOut();
    expect(client.current()).toBeNull();
    network.online = true;
    // Checked inside the visit, which proves that the old session was ended before the browser
    // opened, and not merely at some time during the sign-in.
    browser.visit = async () => {
      expect(service.asked.at(-1)).toBe('endSession session 1');
      return null;
    };
    expect(said(await client.signIn())).toBe('ok');
  });

  it('can be given up while an earlier sign-out is told, which then stays to be told', async () => {
    const { run, service, network, disk, browser } = computer();
    const client = run();
    await client.signIn();
    network.online = false;
    await client.signOut();
    network.online = true;
    // From here on no request is answered, so the new sign-in gets stuck in telling the earlier
    // sign-out.
    service.arriving = () => new Promise(() => {});
    const signIn = client.signIn();
    await settled();
    client.cancelSignIn();
    expect(said(await signIn)).toBe('sign-in-cancelled');
    // The one visit belongs to the first sign-in, since the second was given up before the
    // browser.
    expect(browser.opened).toHaveLength(1);
    // Stays set because the service never confirmed the end, so a later attempt can still tell it.
    expect(disk.record?.signOutPending).toBe(true);
  });
});
