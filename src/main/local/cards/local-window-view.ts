/*
 * Decides which card the local window shows for a state, or that none is shown. viewFor asks a
 * chain of functions in order of precedence: the first card returned wins, and null passes the
 * state on to the next. Some of the exported predicates read the outcome of viewFor, so a change
 * of order or of a card's actions changes their answers too. The covered, question, opening and
 * page-unavailable views stand outside the chain and are built directly from what their callers
 * pass.
 */
import type { DocumentsScreen } from '../../../shared/contracts/documents-view.ts';
import type {
  LocalWindowView,
  QuestionCard,
  StartView,
  WindowAction,
} from '../../../shared/contracts/local-window-contract.ts';
import { deepFreeze } from '../../../shared/deep-freeze.ts';
import type { ApplicationState } from '../application/application-state.ts';
import { isKeyLostForGood } from '../vault/lost-key.ts';
import { card, errorUnlessCancelled, firstRunNotices, isPlainNotice } from './card.ts';
import { confirmAccountCard, signInCard } from './first-run-cards.ts';

/** The card that a state shows, or null: then the open workspace itself is shown. */
export function viewFor(state: ApplicationState): LocalWindowView | null {
  // A removal under way is tested even before 'stopping', so its card stays, without actions,
  // while the application stops.
  if (state.removal?.step === 'removing') {
    return card(state, 'removing-workspace', [], { busy: true });
  }
  // Without this line a stopping state that has no supervisor would fall through to accessCard and
  // show 'starting'.
  if (state.phase === 'stopping') return null;
  // The order is the precedence. A waiting recovery key comes before programsCard, so neither
  // 'starting' nor a failed program can hide it. accessCard must stay last: it has a card for
  // every state except an unlocked one with nothing to tell.
  return (
    operationCard(state) ??
    phaseCard(state) ??
    removalCard(state) ??
    recoveryKeyCard(state) ??
    programsCard(state) ??
    accessCard(state)
  );
}

/**
 * True for the phase 'starting' and also for accessCard's fallback, while access or the supervisor
 * is not ready.
 */
export function showsStartingCard(state: ApplicationState): boolean {
  return viewFor(state)?.screen === 'starting';
}

/** Nobody has begun to use this computer's workspace, nor is about to: a backup may take its place. */
export function offersFirstRestore(state: ApplicationState): boolean {
  // Asking the finished view keeps this false while a sign-in is under way, since 'restore' is
  // then missing from the actions, and while documents or a first restore take the card's place.
  const view = viewFor(state);
  return view?.screen === 'first-run' && view.actions.includes('restore');
}

/**
 * This is not the same as viewFor returning null. A 'recovering' supervisor or fresh notices
 * produce a card there but leave this true. A supervisor that is missing counts as not ready.
 */
export function mainWindowShouldShow(state: ApplicationState): boolean {
  const programs = state.supervisor?.phase;
  return (
    state.phase === 'workspace' &&
    state.access?.state === 'unlocked' &&
    programs !== undefined &&
    programs !== 'failed' &&
    programs !== 'idle' &&
    state.recoveryKey === null &&
    state.operation === null &&
    state.documents?.mode !== 'changed' &&
    state.removal?.step !== 'removing'
  );
}

export function openingWorkspaceView(state: ApplicationState): LocalWindowView {
  return card(state, 'opening-workspace', []);
}

export function pageUnavailableView(state: ApplicationState): LocalWindowView {
  return card(state, 'page-unavailable', ['retry', 'lockNow', 'backUp', 'restore']);
}

export function coveredView(
  state: ApplicationState,
  cover: { readonly until: string; readonly saving: boolean },
  answer: { readonly error: LocalWindowView['error']; readonly busy: boolean },
): LocalWindowView {
  // Busy and error come from the caller's answer and not from the state. While saving, the
  // answer's error is replaced by null and quitting is the one action left.
  const facts = { busy: answer.busy, coverUntil: cover.until };
  if (cover.saving) return card(state, 'covered-saving', ['quit'], { ...facts, error: null });
  const actions = ['uncover', 'stopRecordingAndLock', 'quit'] as const;
  return card(state, 'covered', actions, { ...facts, error: answer.error });
}

export function questionView(state: ApplicationState, question: QuestionCard): LocalWindowView {
  // Built without card(), so only the language is taken from the state: its busy flag, error and
  // notices do not reach a question.
  return deepFreeze({
    screen: 'question',
    language: state.language,
    busy: false,
    actions: ['answerQuestion'],
    error: null,
    notices: [],
    question,
  });
}

function operationCard(state: ApplicationState): LocalWindowView | null {
  // A result outranks an operation, so it has to be dismissed before the progress of a later one
  // can be seen.
  if (state.result) {
    return card(state, 'result', ['dismissResult'], { result: state.result });
  }
  const { operation } = state;
  if (!operation) return null;
  const { step, done, total, cancel } = operation;
  // Progress needs a total above zero: 0 of 5 is passed on, while 0 of 0 becomes null.
  const counted = done !== undefined && total !== undefined && total > 0;
  const screen = operation.kind === 'backup' ? 'backing-up' : 'restoring';
  return card(state, screen, cancel ? ['cancelOperation'] : [], {
    step,
    progress: counted ? { done, total } : null,
  });
}

/** The phases before the programs run; "starting" comes later, after a waiting recovery key. */
function phaseCard(state: ApplicationState): LocalWindowView | null {
  switch (state.phase) {
    case 'unavailable': {
      // Without details there is nothing to show here, and the state passes on to the later cards.
      if (!state.unavailable) return null;
      const { code, part, retryable, space = null } = state.unavailable;
      const actions: WindowAction[] = retryable ? ['retry', 'quit'] : ['quit'];
      // The way to the profile folder is added after 'quit', and only where the key is lost for
      // good and the state has such a way.
      if (isKeyLostForGood(state)) actions.push(...folderRoad(state));
      return card(state, 'unavailable', actions, {
        unavailableCode: code,
        unavailablePart: part,
        unavailableSpace: space,
      });
    }
    case 'recover-key':
      return card(state, 'recover-key', ['recoverInstallation', 'quit', ...folderRoad(state)]);
    case 'removal-unfinished':
      // While busy, this shows the same screen as a removal under way. Otherwise it can be
      // finished, or what is left kept, where leftOpens allows that.
      return state.busy
        ? card(state, 'removing-workspace', [], { busy: true })
        : card(state, 'removal-unfinished', [
            'finishRemoval',
            ...(state.leftOpens ? (['keepWhatIsLeft'] as const) : []),
          ]);
    case 'updating':
      return card(state, 'updating', [], {
        step: state.updateStep,
        progress: state.updateProgress ?? null,
      });
    // Phases such as 'starting' and 'workspace' belong to the functions further down the chain.
    default:
      return null;
  }
}

function removalCard(state: ApplicationState): LocalWindowView | null {
  const { removal, access } = state;
  if (!removal || !access) return null;
  const { proof, busy, error } = removal;
  // A refusal overrides the step that the removal is at: a refused 'proof' becomes 'refused', and
  // cancelling is then the only offer. Every step other than 'proof' is otherwise shown as 'word'.
  const isRefused = error?.code === 'LOCAL_REMOVAL_REFUSED';
  const asked = removal.step === 'proof' ? 'proof' : 'word';
  const step = isRefused ? 'refused' : asked;
  const answers = {
    pin: 'confirmPin',
    key: 'confirmRecoveryKeyProof',
    none: 'confirmPin',
  } as const;
  const offer: WindowAction[] = [];
  // At 'word' with an unlocked workspace the offer is removeWorkspace, startBackup, cancelRemoval.
  // At 'proof' with a PIN while locked it is confirmPin, cancelRemoval.
  if (step !== 'refused') offer.push(step === 'proof' ? answers[proof] : 'removeWorkspace');
  if (step !== 'refused' && access.state === 'unlocked') offer.push('startBackup');
  offer.push('cancelRemoval');
  // The error travels inside `removal`, so the card's own error is null. While busy, takesSecret
  // is left out together with the actions; overView and withPageDialogs read that flag to decide
  // whether a secret has to wait.
  return card(state, 'remove-workspace', busy ? [] : offer, {
    busy,
    error: null,
    removal: { step, proof, error, keychain: removal.keychain && proof !== 'none' },
    ...(step === 'proof' && proof !== 'none' && !busy && { takesSecret: true }),
  });
}

function recoveryKeyCard(state: ApplicationState): LocalWindowView | null {
  if (state.recoveryKey === null) return null;
  const actions: WindowAction[] = ['acknowledgeRecoveryKey'];
  // Closing without acknowledging is offered only where the state lets the key be kept for later.
  if (state.mayKeepRecoveryKey) actions.push('closeOver');
  return card(state, 'recovery-key', actions, {
    recoveryKey: state.recoveryKey,
    ...(state.replacesRecoveryKey && { replacesEarlier: true }),
    ...(state.access?.state === 'first-run' && { firstRun: true }),
    ...firstRunNotices(state),
  });
}

function programsCard(state: ApplicationState): LocalWindowView | null {
  if (state.phase === 'starting') return startingCard(state);
  if (state.supervisor?.phase !== 'failed') return null;
  const { failure } = state.supervisor;
  // A missing or an empty reason both fall back to the general code, because || is used here and
  // not ??.
  return card(state, 'unavailable', ['retry', 'quit'], {
    unavailableCode: failure?.reason || 'LOCAL_APP_START_FAILED',
    unavailablePart: failure?.child ?? null,
  });
}

function accessCard(state: ApplicationState): LocalWindowView | null {
  const { access, supervisor } = state;
  // The access state is not acted on until the supervisor is past 'starting'. 'recovering' does go
  // on, so that unlockedCard can show 'restarting'.
  if (!access || !supervisor || supervisor.phase === 'idle' || supervisor.phase === 'starting') {
    return startingCard(state);
  }
  switch (access.state) {
    case 'unavailable':
      return card(state, 'unavailable', ['retry', 'quit'], {
        unavailableCode: access.unavailableCode ?? 'LOCAL_ACCESS_FAILED',
        unavailablePart: null,
      });
    case 'first-run':
      return firstRunCard(state);
    case 'confirm-account':
      return confirmAccountCard(state, access.pendingAccount);
    case 'pin-setup': {
      // Where a PIN may not be set yet, the recovery key has to be given first. firstPin is true
      // unless the state says outright that a PIN was chosen before.
      const allowed = access.pinSetupAllowed;
      const actions: readonly WindowAction[] = allowed
        ? ['setPin']
        : ['unlockWithRecoveryKey', ...folderRoad(state)];
      return card(state, 'pin-setup', actions, {
        pinSetupAllowed: allowed,
        firstPin: state.pinChosenBefore !== true,
      });
    }
    case 'locked':
      return card(state, 'locked', ['unlock', 'unlockWithRecoveryKey', ...folderRoad(state)]);
    case 'pin-unreadable':
      return card(state, 'pin-unreadable', ['unlockWithRecoveryKey', ...folderRoad(state)]);
    case 'unlocked':
      return unlockedCard(state);
    default:
      return startingCard(state);
  }
}

function firstRunCard(state: ApplicationState): LocalWindowView {
  // Documents come before everything else in a first run, then a restore that was begun, then the
  // sign-in. With a single way to sign in, signInCard is skipped and the plain card below is used.
  if (state.documents) return documentsCard(state, state.documents);
  if (state.firstRestore) {
    return card(state, 'recover-key', ['recoverInstallation', 'closeOver'], { ofBackup: true });
  }
  if (state.signInFlow && state.signInFlow.ways.length > 1) {
    return signInCard(state, state.signInFlow);
  }
  const actions: readonly WindowAction[] = state.signingIn
    ? ['cancelSignIn']
    : ['signIn', 'restore'];
  return card(state, 'first-run', actions, firstRunNotices(state));
}

function unlockedCard(state: ApplicationState): LocalWindowView | null {
  // Null from this function means that nothing lies over the open workspace. Documents hold it
  // back only in the mode 'changed', the same mode that mainWindowShouldShow tests.
  if (state.supervisor?.phase === 'recovering') return card(state, 'restarting', []);
  if (state.documents?.mode === 'changed') return documentsCard(state, state.documents);
  const freshNotices = state.freshNotices.filter(isPlainNotice);
  const { recordingNotice } = state;
  if (freshNotices.length === 0 && !recordingNotice) return null;
  // Removing the earlier device takes both the notice and the device's id; with the notice alone,
  // only dismissing is offered.
  const previous =
    freshNotices.includes('previous-device') && Boolean(state.access?.previousDeviceId);
  const facts = {
    freshNotices,
    error: errorUnlessCancelled(state),
    ...(recordingNotice && { recordingNotice }),
  };
  // The busy card below sets busy to false, since overCancelAction returns null for a busy view
  // and Escape could then no longer cancel the sign-in.
  if (!previous) return card(state, 'notice', ['dismissNotices'], facts);
  // The account service, or the browser that it asks for, may never answer.
  return state.busy
    ? card(state, 'notice', ['cancelSignIn'], { ...facts, busy: false, signingIn: state.signingIn })
    : card(state, 'notice', ['removePreviousDevice', 'dismissNotices'], facts);
}

function documentsCard(state: ApplicationState, documents: DocumentsScreen): LocalWindowView {
  return card(state, 'documents', documentsActions(documents), { documents });
}

function documentsActions({ reading, declined }: DocumentsScreen): readonly WindowAction[] {
  // Reading is tested first, so a document opened after declining is closed before the declined
  // card returns.
  if (reading) {
    return reading.links.length > 0 ? ['closeDocument', 'openDocumentLink'] : ['closeDocument'];
  }
  if (declined) return ['closeDocument', 'quit'];
  return ['readDocument', 'acceptDocuments', 'declineDocuments'];
}

function startingCard(state: ApplicationState): LocalWindowView {
  const { starting } = state;
  if (!starting) return card(state, 'starting', []);
  // The elapsed time never goes below zero: sinceMs 5000 with nowMs 4000 gives 0.
  const start = {
    step: starting.step,
    progress: cappedProgress(starting.progress),
    firstStart: starting.firstStart,
    elapsedMs: Math.max(0, state.nowMs - starting.sinceMs),
  };
  return card(state, 'starting', [], { start });
}

function cappedProgress(progress: StartView['progress']): StartView['progress'] {
  // 12 of 10 is capped to 10 of 10. A total of 0, a negative count or NaN gives null, which means
  // no measurable progress.
  if (!progress || !Number.isFinite(progress.done) || !Number.isFinite(progress.total)) return null;
  const { done, total } = progress;
  return total > 0 && done >= 0 ? { done: Math.min(done, total), total } : null;
}

/**
 * Returns a list so that callers can spread it; an empty one adds nothing.
 */
function folderRoad(state: ApplicationState): readonly WindowAction[] {
  return state.folderRoad ? ['showProfileFolder'] : [];
}
