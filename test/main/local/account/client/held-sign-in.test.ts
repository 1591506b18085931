/*
 * Checks what the client does with a sign-in that the service does not complete at once: it is
 * held for a code or for another computer's place, repeated after a wait, or let go. Each refusal
 * queued at the played service serves one request, so the attempt after it succeeds unless a test
 * queues another. Time moves by hand: `advance` lets waits run out, while `setNow` changes the
 * time of day.
 */
import { describe, expect, it } from 'vitest';
import { settled } from '../../../../support/manual-clock.ts';
import { refusedBy } from '../session-rig.ts';
import { computer, said } from './client-rig.ts';
import { NOA, OTHER_COMPUTER, THIRD_COMPUTER } from './played-service.ts';

/** A Google account that the service asks something more of. */
function asking(code: 'signup-code-required' | 'device-limit-reached') {
  const of = computer();
  // Has to agree with the way the tests sign in: a Google sign-in to an account completed via
  // `platform-email` is answered with `service-answer-invalid`.
  of.service.account = { ...of.service.account, signupCompletedVia: 'google' };
  of.service.refuse('startSession', refusedBy(code));
  return { ...of, client: of.run() };
}

describe('a sign-in that the service asks a code for', () => {
  it('goes on with the code, without the browser', async () => {
    const { client, service, clock, browser, doors } = asking('signup-code-required');
    // The end is given in elapsed time and not as a time of day, so setting the clock an hour
    // ahead further down does not use it up.
    const held = {
      way: 'google',
      next: 'invitation-code',
      usableUntilMs: clock.elapsed() + 585_000,
    };
    expect(await client.signIn({ way: 'google' })).toEqual({
      ok: false,
      code: 'signup-code-required',
      held,
    });
    expect(client.heldSignIn()).toEqual(held);
    // Neither an empty code nor the step meant for the other kind of refusal spends the held
    // sign-in.
    expect(said(await client.continueSignUp(''))).toBe('invalid-request');
    expect(said(await client.takeWayBack(OTHER_COMPUTER))).toBe('invalid-request');

    service.refuse('startSession', refusedBy('signup-code-refused'));
    // The same `held` as before: a wrong code neither ends the time left nor prolongs it.
    expect(await client.continueSignUp('WRONG')).toEqual({
      ok: false,
      code: 'signup-code-refused',
      invitationCodeNotUsed: true,
      held,
    });
    // The person finds that the computer's clock is wrong, and sets it.
    clock.setNow(clock.now() + 3_600_000);
    expect(said(await client.continueSignUp('RIGHT'))).toBe('ok');
    expect(service.asked).toContain('startSession RIGHT');
    // One visit served all three attempts.
    expect(browser.opened).toEqual(['google']);
    expect(doors).toEqual([{ way: 'google', accountId: NOA, loginHint: 'noa@example.org' }]);
    // The success used up what was held.
    expect(said(await client.continueSignUp('AGAIN'))).toBe('sign-in-needed');
  });

  it('is let go once the service would not take it any more, or for another sign-in', async () => {
    const { client, service, clock, heard } = asking('signup-code-required');
    await client.signIn({ way: 'google' });
    // Exactly the time that was promised: at its end the sign-in is already gone, and no timer
    // stays behind.
    await clock.advance(585_000);
    expect(client.heldSignIn()).toBeNull();
    expect(heard.at(-1)).toBe('sign-in-held-dropped expired');
    expect(clock.waiting).toBe(0);

    service.refuse('startMicrosoftSession', refusedBy('signup-code-required'));
    // Lets 100 seconds pass before the nonce is answered. The client counts from before it asked,
    // so 585,000 − 100,000 = 485,000 ms are left.
    service.arriving = async call => {
      if (call === 'issueSignInNonce') await clock.advance(100_000);
    };
    await client.signIn({ way: 'microsoft' });
    expect(client.heldSignIn()?.usableUntilMs).toBe(clock.elapsed() + 485_000);
    // Fails for want of a signed-in account, yet still drops what was held, because it counts as a
    // newer sign-in.
    expect(said(await client.reauthenticate())).toBe('not-signed-in');
    expect(heard).toContain('sign-in-held-dropped superseded');
  });
});

it('keeps no sign-in for somebody who gave it up before the service had answered', async () => {
  const { client, service } = asking('signup-code-required');
  // Cancels while the request is under way, so the refusal arrives after the person gave up and
  // must not be held.
  service.arriving = async () => client.cancelSignIn();
  expect(said(await client.signIn({ way: 'google' }))).toBe('sign-in-cancelled');
  expect(client.heldSignIn()).toBeNull();
});

describe('the way back of a new computer', () => {
  it('gives this computer the place of one that the account can spare', async () => {
    const { client, service, heard, doors } = asking('device-limit-reached');
    expect(said(await client.listWayBackDevices())).toBe('sign-in-needed');
    expect(await client.signIn({ way: 'google' })).toMatchObject({ held: { next: 'way-back' } });
    // Even a computer that can be removed is refused until the list has been read.
    expect(said(await client.takeWayBack(OTHER_COMPUTER))).toBe('invalid-request');
    expect(await client.listWayBackDevices()).toMatchObject({ ok: true, value: { length: 2 } });
    // Listed, but marked as not removable.
    expect(said(await client.takeWayBack(THIRD_COMPUTER))).toBe('invalid-request');

    service.refuse('recoverySession', refusedBy('device-recently-active'));
    expect(await client.takeWayBack(OTHER_COMPUTER)).toMatchObject({
      code: 'device-recently-active',
      held: { next: 'way-back' },
    });
    // The refusal by the service made the list out of date, so it must be read again before the
    // next choice.
    expect(said(await client.takeWayBack(OTHER_COMPUTER))).toBe('invalid-request');
    await client.listWayBackDevices();
    expect(said(await client.takeWayBack(OTHER_COMPUTER))).toBe('ok');
    expect(heard).toContain(`told: signed-in ${NOA}`);
    // A sign-in by the way back is not reported to `onDoorSignedIn`, unlike the one completed with
    // a code.
    expect(doors).toEqual([]);
  });

  // The second column is the next step that stays open after the refusal; `undefined` means that
  // nothing is held any more.
  it.each([
    ['not-found', 'invitation-code'],
    ['rate-limited', 'way-back'],
    ['signup-way-mismatch', undefined],
  ] as const)('keeps what its list refused with "%s" leaves', async (code, next) => {
    const { client, service } = asking('device-limit-reached');
    await client.signIn({ way: 'google' });
    service.refuse('listRecoveryDevices', refusedBy(code));
    expect(await client.listWayBackDevices()).toMatchObject({ code });
    expect(client.heldSignIn()?.next).toBe(next);
  });
});

describe('a service that is busy', () => {
  it('sees a Google sign-in once more, after the wait that it asked for', async () => {
    const { client, service, clock, heard } = asking('signup-code-required');
    client.onSignInWaiting(seconds => heard.push(`wait ${seconds}`));
    const busy = refusedBy('service-unavailable', 5);
    // Two refusals, one for the first request and one for its automatic repeat. The client does
    // not try a third time.
    service.refuse('startSession', busy, busy);
    const signIn = client.signIn({ way: 'google' });
    // One millisecond short of the five seconds, so the repeat must not have been sent yet.
    await clock.advance(4_999);
    expect(service.asked).toEqual(['startSession']);
    await clock.advance(1);
    expect(await signIn).toEqual({
      ok: false,
      code: 'service-unavailable',
      retryAfterSeconds: 5,
      afterAutomaticRetry: true,
    });
    expect(heard).toContain('wait 5');

    // A wait as long as the sign-in itself stays usable would be pointless, so the answer comes
    // without the clock moving.
    service.refuse('startSession', refusedBy('service-unavailable', 585));
    expect(said(await client.signIn({ way: 'google' }))).toBe('service-unavailable');
    // A Microsoft sign-in is not repeated, even for the short wait of five seconds.
    service.refuse('startMicrosoftSession', busy);
    expect(said(await client.signIn({ way: 'microsoft' }))).toBe('service-unavailable');
  });

  it('is shown nothing that grew too old while the computer slept', async () => {
    const { client, service, clock } = asking('signup-code-required');
    service.refuse('startSession', refusedBy('service-unavailable', 5));
    const signIn = client.signIn({ way: 'google' });
    // Lets the client reach its wait before the clock jumps.
    await settled();
    // The computer sleeps: an hour goes by on the clock, though the wait itself takes five seconds
    // more. The client must notice and not send the old sign-in.
    clock.setNow(clock.now() + 3_600_000);
    await clock.advance(5000);
    expect(said(await signIn)).toBe('sign-in-expired');
    expect(service.asked).toEqual(['startSession']);
  });

  it('keeps nobody waiting who cancelled, even before the wait began', async () => {
    const { client, service, clock } = asking('signup-code-required');
    service.refuse('startSession', refusedBy('service-unavailable', 60));
    const waiting = client.signIn({ way: 'google' });
    await settled();
    client.cancelSignIn();
    expect(said(await waiting)).toBe('sign-in-cancelled');

    service.refuse('startSession', refusedBy('service-unavailable', 60));
    // Here the cancel comes before the refusal that asks for the wait, so no wait may begin.
    service.arriving = async () => client.cancelSignIn();
    expect(said(await client.signIn({ way: 'google' }))).toBe('sign-in-cancelled');
    expect(clock.waiting).toBe(0);
  });
});
