/*
 * Runs the first sign-in as a small state machine whose current step lives in the store's
 * `signInFlow`. An attempt moves from the choice through the browser to 'working', and ends in the
 * first run of the access, in a refusal at the choice, or in a held sign-in that needs an
 * invitation code or the removal of a computer. Operations first check the step and whether
 * anything else is running, and otherwise do nothing. Access snapshots come in through
 * signInPatchFor, which creates or ends the flow; client events come in through `listen` and only
 * move the step shown.
 */
import type { SignInStep, SignInWay } from '../../../../shared/contracts/local-window-contract.ts';
import { safely } from '../../../../shared/guarded.ts';
import {
  EMAIL_ONLY,
  HELD_SIGN_IN_STEPS,
  isInvitationCodeShape,
  offeredSignInWays,
  takesInvitationCode,
} from '../../../../shared/sign-in-ways.ts';
import type { Clock } from '../../../../shared/timers.ts';
import type { LocalAccessOutcome, LocalAccessSnapshot } from '../../access/access-snapshot.ts';
import type { LocalWorkspaceAccess } from '../../access/workspace-access.ts';
import type {
  HeldSignIn,
  LocalVimraAccountClient,
  SignInRefusal,
  SignInResult,
} from '../../account/account-client.ts';
import { doorOfAccountWay } from '../../account/service/account-ways.ts';
import type { SignInFlow } from '../application-state.ts';
import type { StatePatch, StateStore } from '../state-store.ts';
import {
  NOT_ME,
  newSignInFlow,
  signInFlowAt,
  signInFlowAtWays,
  signInRefusalOf,
  wayBackComputerOf,
} from './flow-records.ts';
import { heldSignInWatch } from './held-sign-in.ts';
import { confirmWhoNow, readConfirmName } from './who-signed-in.ts';

const MAX_WAY_BACK_COMPUTERS = 32;
const MAX_SHOWN_WAIT_SECONDS = 900;

interface SignInFlowPorts {
  readonly store: StateStore;
  readonly client: () => LocalVimraAccountClient | null;
  readonly access: () => LocalWorkspaceAccess | null;
  /** Takes an outcome's snapshot and refusal into the state. */
  readonly afterAccess: (outcome: LocalAccessOutcome) => void;
  /** Runs one call of the access, busy while it runs. */
  readonly withAccess: (
    call: (access: LocalWorkspaceAccess) => Promise<LocalAccessOutcome>,
  ) => Promise<void>;
  /** The workspace belongs to the person's account now. */
  readonly onConfirmed: () => void;
  readonly clock: Clock;
}

/** The first run's sign-in where the account service offers more ways than e-mail. */
export function createSignInFlow(ports: SignInFlowPorts) {
  const { store, client, access, afterAccess, withAccess, clock } = ports;
  const held = heldSignInWatch({ store, client, clock });
  // True while the client's listeners are attached. It decides whether an attempt may begin at
  // 'opening', a step that only an event can move on to 'browser'.
  let hearsBrowser = false;

  const state = () => store.current();
  // Answers the flow only if it stands at one of the given steps. Because it reads the store anew,
  // a late click or event for an earlier step finds null and changes nothing.
  const flowAt = (...steps: readonly SignInStep[]): SignInFlow | null => {
    const { signInFlow } = state();
    return signInFlow && steps.includes(signInFlow.step) ? signInFlow : null;
  };
  const idle = () => !state().signingIn && !state().busy;
  // Does nothing without a flow, so an event that arrives after the first run has ended cannot
  // bring the flow back.
  const move = (step: SignInStep, change: Partial<SignInFlow> = {}) => {
    const { signInFlow } = state();
    if (signInFlow) store.set({ signInFlow: signInFlowAt(signInFlow, step, change) });
  };
  // `change` is stored even when there is no flow left, so an error still reaches the person. An
  // omitted refusal clears the one shown before.
  const backToWays = (refusal?: SignInFlow['refusal'], change: StatePatch = {}) => {
    const { signInFlow } = state();
    store.set({
      ...change,
      ...(signInFlow && { signInFlow: signInFlowAtWays(signInFlow, refusal) }),
    });
  };
  const inForce = () => client()?.current() ?? null;

  function signInWays(): readonly SignInWay[] {
    const account = client();
    // Without a client e-mail is the only way, which also keeps signInPatchFor from creating a
    // flow.
    return account ? offeredSignInWays(account.availableWays()) : EMAIL_ONLY;
  }

  /** What a snapshot changes here, and the reads that follow once it is published. */
  function signInPatchFor(snapshot: LocalAccessSnapshot): {
    readonly patch: StatePatch;
    readonly reads: readonly (() => Promise<void>)[];
  } {
    const { signInFlow: before = null, confirmWho = null } = state();
    const reads: (() => Promise<void>)[] = [];
    let signInFlow = before;
    // Any other access state ends the flow. The client's held sign-in is dropped only from a step
    // that has one; the timer is cancelled in either case.
    if (snapshot.state !== 'first-run' && snapshot.state !== 'confirm-account') {
      if (before && HELD_SIGN_IN_STEPS.includes(before.step)) held.drop();
      held.clear();
      signInFlow = null;
    } else if (!before) {
      const ways = signInWays();
      // With a single way there is nothing to choose: the flow stays null and signIn takes its
      // plain branch.
      if (ways.length > 1) {
        signInFlow = newSignInFlow(ways);
        reads.push(readLastSignInWay);
      }
    } else if (snapshot.state === 'confirm-account' && before.step !== 'choose') {
      held.clear();
      signInFlow = signInFlowAtWays(before);
    }
    const confirming = snapshot.state === 'confirm-account' && signInFlow !== null;
    if (confirming && !confirmWho) reads.push(() => readConfirmName(store, client()));
    // An existing record is preferred to a fresh one; otherwise the next snapshot would undo
    // `workNoticePassed` and show the notice again.
    const who = confirming ? (confirmWho ?? confirmWhoNow(client())) : null;
    return { patch: { signInFlow, confirmWho: who }, reads };
  }

  async function readLastSignInWay() {
    const lastWay = await client()
      ?.lastSignInWay()
      .catch(() => null);
    // The flow is read again after the await, as it may have ended or moved on. A way that is no
    // longer offered is not marked as the last one.
    const { signInFlow } = state();
    if (!lastWay || !signInFlow?.ways.includes(lastWay) || signInFlow.lastWay === lastWay) return;
    store.set({ signInFlow: Object.freeze({ ...signInFlow, lastWay }) });
  }

  /** One attempt: nothing of it may throw, and nothing else signs in beside it. */
  async function attempt(change: StatePatch, run: () => Promise<void>) {
    // Set before anything is awaited, so a second click already fails the idle check. `change`
    // comes last and may overrule the two defaults.
    store.set({ signingIn: true, lastError: null, ...change });
    try {
      await run();
    } catch {
      // After an unexpected throw it is unclear what is still held, so everything is let go and
      // the person begins again at the ways.
      held.drop();
      backToWays(null, { lastError: Object.freeze({ code: 'LOCAL_ACCESS_FAILED' }) });
    }
    // Reached after success and failure alike, and only once the flow has its final step, so no
    // window state is idle while still at 'working'.
    store.set({ signingIn: false });
  }

  function stillFirstRun(): boolean {
    if (access()?.snapshot().state === 'first-run') return true;
    store.set({ lastError: Object.freeze({ code: 'LOCAL_ACCESS_NOT_NOW' }) });
    return false;
  }

  async function signIn(way?: SignInWay, invitationCode?: string): Promise<void> {
    const opened = access();
    // Open documents or a running operation make the request a silent no-op.
    if (!opened || state().documents || state().operation) return;
    if (state().signInFlow) return signInThrough(opened, way, invitationCode);
    // Without a flow there is no choice to honour: a request that names a way or a code is ignored
    // instead of being carried out differently.
    if (way !== undefined || invitationCode !== undefined || state().signingIn) return;
    await attempt({}, async () => afterAccess(await opened.firstRun()));
  }

  async function signInThrough(
    opened: LocalWorkspaceAccess,
    way: SignInWay | undefined,
    code: string | undefined,
  ) {
    const flow = flowAt('choose');
    const account = client();
    if (!flow || !idle() || !account || way === undefined || !flow.ways.includes(way)) return;
    // A code is accepted only for a way that takes one and only in the right shape; otherwise no
    // attempt begins.
    if (code !== undefined && !(takesInvitationCode(way) && isInvitationCodeShape(code))) return;
    if (!stillFirstRun()) return;
    // Without listeners no event would ever replace 'opening', so the attempt then starts at
    // 'browser'.
    const step = hearsBrowser ? 'opening' : 'browser';
    const signInFlow = signInFlowAt(flow, step, { way, refusal: null });
    await attempt({ signInFlow }, async () => {
      const earlier = inForce();
      // A sign-in already in force through the same way is reused and the browser is skipped. One
      // through another way is released first, so that the account matches the way just chosen.
      if (earlier && doorOfAccountWay(earlier.signupCompletedVia) !== way) {
        const released = await opened.releaseFirstRunSignIn();
        if (!released.ok) {
          afterAccess(released);
          backToWays();
          return;
        }
        // Caught by `attempt`, which shows LOCAL_ACCESS_FAILED and returns to the ways.
        if (inForce()) throw new Error('The earlier sign-in is still in force.');
      }
      if (!inForce()) {
        const result = await account.signIn(
          way === 'email' ? undefined : { way, invitationCode: code },
        );
        if (!result.ok) {
          signInRefused(result, way);
          return;
        }
      }
      await continueFirstRun();
    });
  }

  async function continueFirstRun() {
    const opened = access();
    if (!opened) return;
    move('working', { refusal: null, waitSeconds: null });
    const outcome = await opened.firstRun();
    afterAccess(outcome);
    const { signInFlow } = state();
    // If taking in the outcome has ended the flow, or set it to the choice or a held step, the
    // right step is already shown. Only a flow left elsewhere, such as at 'working', must be
    // brought back.
    if (!signInFlow || flowAt('choose', ...HELD_SIGN_IN_STEPS)) return;
    const { way } = signInFlow;
    // An incomplete sign-up is told on the card beside its way. `lastError` is cleared so that the
    // same refusal does not appear twice.
    if (!outcome.ok && outcome.code === 'signup-incomplete' && way && way !== 'email') {
      backToWays(Object.freeze({ code: outcome.code, way }), { lastError: null });
    } else {
      backToWays();
    }
  }

  function signInRefused(result: SignInRefusal, way: SignInWay | null) {
    // The access has left the first run meanwhile: nobody is asked for anything more.
    if (!state().signInFlow) return held.drop();
    const refusal = signInRefusalOf(result, way);
    // Nothing is held, so cancelling the timer is enough and the client has nothing to drop.
    if (!result.held) {
      held.clear();
      backToWays(refusal);
      return;
    }
    // The first request for what the service needs is no refusal; a wrong answer to it is one.
    const opens = { 'invitation-code': 'signup-code-required', 'way-back': 'device-limit-reached' };
    // For 'way-back', the code 'device-limit-reached' merely opens the step and shows no refusal.
    // Any other code there, such as one for a failed removal, is shown.
    holdAt(result.held, result.code === opens[result.held.next] ? null : refusal);
  }

  function holdAt({ way, next, usableUntilMs }: HeldSignIn, refusal: SignInFlow['refusal']) {
    held.holdUntil(usableUntilMs);
    // `computers` null means that the list is not read yet; `chosen` is reset so that an earlier
    // pick cannot be confirmed against a new list.
    move(next === 'way-back' ? 'way-back' : 'held-code', {
      way,
      heldUntilMs: usableUntilMs,
      waitSeconds: null,
      computers: null,
      chosen: null,
      refusal,
    });
    // Not awaited, so the attempt can end while the list loads. readWayBack turns a rejected
    // request into an ordinary refusal itself.
    if (next === 'way-back') void readWayBack();
  }

  async function readWayBack() {
    const account = client();
    const asked = flowAt('way-back');
    if (!account || !asked) return;
    const answer = await account
      .listWayBackDevices()
      .catch(() => ({ ok: false, code: 'unexpected-failure' }) as const);
    // `heldUntilMs` serves as the mark of the held sign-in: a different deadline means that the
    // answer belongs to an earlier one.
    const flow = flowAt('way-back');
    // An answer for a sign-in that was let go says nothing about the one held now.
    if (!flow || flow.heldUntilMs !== asked.heldUntilMs) return;
    if (answer.ok) {
      const computers = answer.value.slice(0, MAX_WAY_BACK_COMPUTERS).map(wayBackComputerOf);
      // The service may ask for an invitation code instead of a removal. The sign-in is then kept
      // and moves to that step.
      move('way-back', { computers: Object.freeze(computers) });
    } else if ('held' in answer && answer.held?.next === 'invitation-code') {
      holdAt(answer.held, null);
    } else {
      held.drop();
      backToWays(signInRefusalOf(answer, flow.way));
    }
  }

  /** Gives the service what it holds the sign-in for. */
  async function present(
    flow: SignInFlow,
    give: (account: LocalVimraAccountClient) => Promise<SignInResult>,
  ) {
    // The check for idleness comes before `attempt` sets `signingIn`, so two answers to the same
    // held sign-in cannot run side by side.
    const account = client();
    if (!account || !idle() || !stillFirstRun()) return;
    await attempt({ signInFlow: signInFlowAt(flow, 'working', { refusal: null }) }, async () => {
      const result = await give(account);
      if (!result.ok) {
        signInRefused(result, flow.way);
        return;
      }
      // The service has accepted, so the deadline no longer applies. Left armed, the timer could
      // fire for a sign-in that is complete.
      held.clear();
      await continueFirstRun();
    });
  }

  async function continueSignUp(invitationCode: string): Promise<void> {
    const flow = flowAt('held-code');
    if (!flow || !isInvitationCodeShape(invitationCode)) return;
    await present(flow, account => account.continueSignUp(invitationCode));
  }

  function pickWayBackComputer(deviceId?: string): void {
    if (!idle()) return;
    // No id means going back from the confirmation. An id is taken only at 'way-back' and only for
    // a listed, removable computer.
    if (deviceId === undefined) {
      if (flowAt('way-back-confirm')) move('way-back', { chosen: null });
    } else if (isRemovable(flowAt('way-back'), deviceId)) {
      move('way-back-confirm', { chosen: deviceId, refusal: null });
    }
  }

  async function takeWayBack(): Promise<void> {
    const flow = flowAt('way-back-confirm');
    const chosen = flow?.chosen;
    // Checked again against the list held now, since this call leads to the removal itself.
    if (!flow || !chosen || !isRemovable(flow, chosen)) return;
    await present(flow, account => account.takeWayBack(chosen));
  }

  function dropSignIn(): void {
    if (!flowAt(...HELD_SIGN_IN_STEPS) || !idle()) return;
    held.drop();
    backToWays();
  }

  async function confirmAccount(): Promise<void> {
    await withAccess(opened => opened.confirmAccount());
    // withAccess returns no outcome, so success is read from the access state: confirmation is
    // over once neither first-run state remains.
    const now = access()?.snapshot().state;
    if (now !== 'first-run' && now !== 'confirm-account') ports.onConfirmed();
  }

  async function refuseAccount(): Promise<void> {
    // Read before the refusal, because the snapshot that follows it clears `confirmWho` and with
    // it the way.
    const door = doorOfAccountWay(state().confirmWho?.way);
    await withAccess(opened => opened.refuseAccount());
    const { access: snapshot, lastError } = state();
    // The 'not-me' hint is shown for these two ways only, and only if the access is back at its
    // first run without an error.
    if ((door === 'google' || door === 'apple') && snapshot?.state === 'first-run' && !lastError) {
      backToWays(Object.freeze({ code: NOT_ME, way: door }));
    }
  }

  function continueWorkAccount(): void {
    const { confirmWho, access: snapshot } = state();
    // Passing the notice counts once and only for a work account; it does not confirm the account.
    if (!confirmWho?.work || confirmWho.workNoticePassed) return;
    if (snapshot?.state !== 'confirm-account') return;
    store.set({ confirmWho: Object.freeze({ ...confirmWho, workNoticePassed: true }) });
  }

  /** Follows the client's attempts; answers the removal of its listeners. */
  function listen(account: LocalVimraAccountClient): () => void {
    const removals = [
      account.onSignInBrowserOpened(() => {
        // The events move the step only during an attempt: 'opening' to 'browser', then 'working'
        // on return, with 'opening-again' as a detour. One arriving after the attempt has ended is
        // ignored.
        if (state().signingIn && flowAt('opening')) move('browser');
      }),
      account.onSignInReturned(() => {
        if (state().signingIn && flowAt('browser', 'opening-again')) move('working');
      }),
      account.onSignInOpeningAgain(() => {
        if (state().signingIn && flowAt('browser')) move('opening-again');
      }),
      account.onSignInWaiting(seconds => {
        if (!flowAt('browser', 'opening-again', 'working')) return;
        // 12.3 seconds show as 13 and 1200 as 900. Once at 'waiting', further reports are not
        // taken, as that step is missing from the check above.
        move('waiting', { waitSeconds: Math.min(MAX_SHOWN_WAIT_SECONDS, Math.ceil(seconds)) });
      }),
    ];
    hearsBrowser = true;
    return () => {
      // Reset together with the listeners, so a later attempt does not wait at 'opening' for an
      // event that cannot come.
      hearsBrowser = false;
      for (const remove of removals) remove();
    };
  }

  return Object.freeze({
    operations: Object.freeze({
      signIn,
      // Only asks the client to cancel. The pending signIn call then ends the attempt and sets the
      // step, so the state is not touched here.
      cancelSignIn: () => safely(() => client()?.cancelSignIn(), undefined),
      continueSignUp,
      pickWayBackComputer,
      takeWayBack,
      dropSignIn,
      continueWorkAccount,
      confirmAccount,
      refuseAccount,
    }),
    signInWays,
    signInPatchFor,
    listen,
    stop: held.clear,
  });
}

function isRemovable(flow: SignInFlow | null, deviceId: string): boolean {
  // A missing flow or an unread list gives undefined, which the comparison turns into false:
  // nothing is removable before the list is there.
  return flow?.computers?.some(one => one.deviceId === deviceId && one.removable) === true;
}
