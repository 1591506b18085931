/*
 * Turns the application state into the two account cards of a first run: following a sign-in
 * through its steps, and confirming the account that came of it. For the first, the view is built
 * before the list of actions, because the actions depend on what the view could resolve. The state
 * is only read here, and remaining times are counted against its elapsedMs.
 */
import type {
  ComputerView,
  LocalWindowView,
  SignInView,
  WindowAction,
} from '../../../shared/contracts/local-window-contract.ts';
import { HELD_SIGN_IN_STEPS } from '../../../shared/sign-in-ways.ts';
import type { PendingAccount } from '../access/access-snapshot.ts';
import { doorOfAccountWay } from '../account/service/account-ways.ts';
import type {
  ApplicationState,
  SignInFlow,
  WayBackComputer,
} from '../application/application-state.ts';
import { card, errorUnlessCancelled, firstRunNotices } from './card.ts';
import { dayText, momentOf } from './moments.ts';

/** The first run's sign-in where more than one way is offered. */
export function signInCard(state: ApplicationState, asked: SignInFlow): LocalWindowView {
  // An account that the person refused is let go before another one signs in.
  const flow: SignInFlow = state.busy ? { ...asked, step: 'working' } : asked;
  // The flow with the replaced step goes to both calls, so a busy 'way-back' is drawn as
  // 'working', with neither computers nor actions.
  const signIn = signInView(state, flow);
  return card(state, 'first-run', signInActions(flow, signIn), {
    signIn,
    ...(flow.step === 'choose' && firstRunNotices(state)),
  });
}

/** Asks whether the account that signed in is the person's own. */
export function confirmAccountCard(
  state: ApplicationState,
  pending: PendingAccount | null,
): LocalWindowView {
  const { confirmWho } = state;
  // With no pending account, or with a sign-in flow that has not yet said who is to be confirmed,
  // the card is only busy and offers nothing.
  if (!pending || (state.signInFlow && !confirmWho)) {
    return card(state, 'confirm-account', [], { busy: true });
  }
  // The account service may never answer.
  if (state.busy) return card(state, 'confirm-account', ['cancelSignIn'], { busy: false });
  const { shownEmail, shownName: shownAccountName, expiresAtMs } = pending;
  const door = doorOfAccountWay(confirmWho?.way);
  // An address wins over the account's name, and the name from confirmWho is added only beside an
  // address. With expiresAtMs 90000 and elapsedMs 95000 the remaining time is 0, not -5000.
  return card(state, 'confirm-account', ['confirmAccount', 'refuseAccount'], {
    remainingMs: Math.max(0, expiresAtMs - state.elapsedMs),
    ...(shownEmail ? { shownEmail } : shownAccountName ? { shownAccountName } : {}),
    ...(door && door !== 'email' && { signedInWith: door }),
    ...(shownEmail && confirmWho?.name && { shownName: confirmWho.name }),
    ...(confirmWho?.work && { workAccountNote: true }),
    error: errorUnlessCancelled(state),
  });
}

function signInView(state: ApplicationState, flow: SignInFlow): SignInView {
  const { ways, lastWay, step, way, waitSeconds, heldUntilMs, refusal } = flow;
  const view = (computer: WayBackComputer) => computerView(state, computer);
  // The chosen id counts only while it names a removable computer in the list.
  const chosen = flow.computers?.find(
    computer => computer.deviceId === flow.chosen && computer.removable,
  );
  // A lastWay that is no longer among the ways becomes null. A wait of 0 seconds is still passed
  // on, since only null leaves it out.
  return {
    ways,
    lastWay: lastWay !== null && ways.includes(lastWay) ? lastWay : null,
    step,
    way,
    ...(step === 'waiting' && waitSeconds !== null && { waitSeconds }),
    ...(HELD_SIGN_IN_STEPS.includes(step) &&
      heldUntilMs !== null && { remainingMs: Math.max(0, heldUntilMs - state.elapsedMs) }),
    ...(step === 'way-back' && {
      computers: flow.computers?.map(view) ?? null,
    }),
    ...(step === 'way-back-confirm' && chosen && { chosen: view(chosen) }),
    refusal,
  };
}

function signInActions(flow: SignInFlow, view: SignInView): readonly WindowAction[] {
  switch (flow.step) {
    case 'opening':
    case 'browser':
    case 'opening-again':
    case 'waiting':
      return ['cancelSignIn'];
    case 'working':
      return [];
    case 'held-code':
      return ['continueSignUp', 'dropSignIn'];
    case 'way-back':
      // A list that is still missing counts as having nothing removable, so only dropping the
      // sign-in remains.
      return flow.computers?.some(computer => computer.removable)
        ? ['pickWayBackComputer', 'dropSignIn']
        : ['dropSignIn'];
    case 'way-back-confirm':
      return view.chosen
        ? ['takeWayBack', 'pickWayBackComputer', 'dropSignIn']
        : ['pickWayBackComputer', 'dropSignIn'];
    // 'choose' lands here, and so would a new step without its own case. offersFirstRestore looks
    // for the 'restore' offered here.
    default:
      return ['signIn', 'restore'];
  }
}

function computerView(state: ApplicationState, computer: WayBackComputer): ComputerView {
  const { deviceId, name, platform, createdAt, lastSeenAt, removable } = computer;
  const { language, nowMs } = state;
  // An unreadable instant gives an empty date and a null moment, and the computer is still listed.
  return {
    deviceId,
    name,
    platform,
    addedOn: dayText(createdAt, language),
    lastUsedOn: dayText(lastSeenAt, language),
    added: momentOf(createdAt, nowMs, language),
    lastUsed: momentOf(lastSeenAt, nowMs, language),
    removable,
  };
}
