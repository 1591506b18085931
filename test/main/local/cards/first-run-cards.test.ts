/*
 * Checks the card shown while someone signs in on the first run, from the choice of a way to the
 * question whether the account is the right one. Each case changes a few fields of one sign-in
 * flow, puts it into a whole application state and compares the view that viewFor makes of it. The
 * list of actions matters most, since it decides what a person can do at that step.
 */
import { describe, expect, it } from 'vitest';
import type { LocalAccessSnapshot } from '../../../../src/main/local/access/access-snapshot.ts';
import type {
  ApplicationState,
  SignInFlow,
  WayBackComputer,
} from '../../../../src/main/local/application/application-state.ts';
import { newSignInFlow } from '../../../../src/main/local/application/sign-in/flow-records.ts';
import { viewFor } from '../../../../src/main/local/cards/local-window-view.ts';
import { accessSnapshot, applicationState, STATE_NOW } from '../../../support/application-state.ts';

/**
 * Last seen one hour before STATE_NOW, which the card tells as 'today'.
 */
const computer: WayBackComputer = {
  deviceId: 'a',
  name: 'Laptop',
  platform: 'windows',
  createdAt: '2026-01-02T10:00:00.000Z',
  lastSeenAt: new Date(STATE_NOW - 3_600_000).toISOString(),
  removable: true,
};
/**
 * The last way is not among the two on offer, so the card must give lastWay: null and not point to
 * a button that is missing.
 */
const flow = { ...newSignInFlow(['google', 'email']), lastWay: 'apple' } as const;
const access = (changes: Partial<LocalAccessSnapshot>) => ({ access: accessSnapshot(changes) });
const ALL = 'chooseLanguage';

describe('signing in on the first run', () => {
  const show = (changes: Partial<SignInFlow>) =>
    viewFor(
      applicationState({
        ...access({ state: 'first-run' }),
        signInFlow: { ...flow, ...changes },
        firstRunNotices: ['n'],
      }),
    );

  // A picked computer with removable: false loses takeWayBack but keeps the way to pick another,
  // so the person is not stuck.
  it.each<[string, Partial<SignInFlow>, object, string[]]>([
    ['the ways', {}, { ways: ['google', 'email'], lastWay: null }, ['signIn', 'restore']],
    ['a wait', { step: 'waiting', waitSeconds: 9 }, { waitSeconds: 9 }, ['cancelSignIn']],
    [
      'a held code',
      { step: 'held-code', heldUntilMs: 7 },
      { remainingMs: 7 },
      ['continueSignUp', 'dropSignIn'],
    ],
    ['a list being read', { step: 'way-back' }, { computers: null }, ['dropSignIn']],
    [
      'the way back',
      { step: 'way-back', computers: [computer] },
      { computers: [{ deviceId: 'a', lastUsed: { day: 'today' } }] },
      ['pickWayBackComputer', 'dropSignIn'],
    ],
    [
      'a computer picked',
      { step: 'way-back-confirm', computers: [computer], chosen: 'a' },
      { chosen: { deviceId: 'a' } },
      ['takeWayBack', 'pickWayBackComputer', 'dropSignIn'],
    ],
    [
      'a picked one that must stay',
      {
        step: 'way-back-confirm',
        computers: [{ ...computer, removable: false }],
        chosen: 'a',
      },
      {},
      ['pickWayBackComputer', 'dropSignIn'],
    ],
  ])('offers for %s', (_, changes, signIn, actions) =>
    expect(show(changes)).toMatchObject({ signIn, actions: [...actions, ALL] }),
  );

  it('says who signed in', () => {
    // The deadline has passed. The time left stops at 0 and does not become negative.
    const pendingAccount = { shownEmail: 'd@x', shownName: null, expiresAtMs: -1 };
    const confirm = (changes: Partial<ApplicationState>) =>
      viewFor(
        applicationState({ ...access({ state: 'confirm-account', pendingAccount }), ...changes }),
      );
    // Until it is known who signed in, the card is busy and can be neither confirmed nor
    // cancelled.
    expect(confirm({ signInFlow: flow })).toMatchObject({ busy: true, actions: [ALL] });
    const who = { way: 'microsoft-work', name: '', work: true, workNoticePassed: false };
    const view = confirm({ signInFlow: flow, confirmWho: who });
    expect(view).toMatchObject({
      shownEmail: 'd@x',
      remainingMs: 0,
      signedInWith: 'microsoft',
      workAccountNote: true,
    });
    // The service to which the answer is told may never say a word.
    const busy = confirm({ signInFlow: flow, confirmWho: who, busy: true });
    // Although the state is busy, the card is not, and cancelSignIn stays as the way out of a wait
    // without end.
    expect(busy).toMatchObject({ busy: false, actions: ['cancelSignIn', ALL] });
    const lastError = { code: 'sign-in-cancelled' };
    // A sign-in the person cancelled is no failure to report.
    expect(confirm({ signInFlow: flow, confirmWho: who, lastError })?.error).toBeNull();
    // A name that is null is left out as a key, not sent as null.
    expect(view).not.toHaveProperty('shownName');
    expect(view).not.toHaveProperty('shownAccountName');
  });
});
