import { refused } from '../../../shared/coded-error.ts';
import type {
  RecordingNotice,
  SignInWay,
} from '../../../shared/contracts/local-window-contract.ts';
import { safely } from '../../../shared/guarded.ts';
import { oneOf } from '../../../shared/strict-read.ts';
import { pathRules } from '../../utils/path-rules.ts';
import type { LocalAccessSnapshot } from '../access/access-snapshot.ts';
import type { LocalAccessState } from '../access/access-states.ts';
import { applicationCore, codeOf, type Workspace, workspaceOpen } from './application-core.ts';
import type { ApplicationOptions } from './application-options.ts';
import { createDocumentsFlow } from './documents-flow.ts';
import { lockPort } from './lock-port.ts';
import { accessCalls } from './operations/access-calls.ts';
import { backupOperations } from './operations/backup-operations.ts';
import { languageChoice } from './operations/language-choice.ts';
import { stopInOrder } from './operations/ordered-stop.ts';
import { createRecoveryKeyCard } from './recovery-key-card.ts';
import { createRemovalFlow } from './removal/removal-flow.ts';
import { REMOVE_THIS_COMPUTER_WAIT_MS } from './removal/removal-ports.ts';
import { createSignInFlow } from './sign-in/sign-in-flow.ts';
import { createStart } from './start/start-sequence.ts';
import { startStopped } from './start/start-stopped.ts';
import { makeAccess } from './workspace/make-access.ts';
import { makeWorkspace } from './workspace/make-workspace.ts';
import { noticeMemory, supervisorReported } from './workspace/reports.ts';
import { runningParts } from './workspace/running-parts.ts';

const PIN_CHOSEN_STATES: readonly LocalAccessState[] = ['locked', 'pin-unreadable', 'unlocked'];
const SIGN_IN_AGAIN_NOTICES = ['signed-out', 'sign-in-needed', 'device-removed'] as const;
const isRecordingNotice = oneOf<RecordingNotice>([
  'recordingSaved',
  'recordingMaybeNotSaved',
  'recordingNotSaved',
  'recordingLostAtStop',
]);

export type LocalApplication = ReturnType<typeof createLocalApplication>;

/**
 * Owns the run: starts everything in order, holds the one state that every window draws, answers
 * what the windows ask and stops everything in reverse. No operation throws.
 */
export function createLocalApplication(options: ApplicationOptions) {
  let stop: Promise<void> | null = null;
  const core = applicationCore(options, () => stop !== null);
  const { store, made, factories, clock, goOn, log } = core;
  const hooks = options.hooks ?? {};
  const client = () => made.workspace?.client ?? null;
  const access = () => made.access;
  const notices = noticeMemory();
  const parts = runningParts(core);
  const locks = lockPort(access);
  const calls = accessCalls(core, accessChanged);
  let settledTold = false;

  const signIn = createSignInFlow({
    store,
    client,
    access,
    afterAccess: calls.afterAccess,
    withAccess: async call => void (await calls.withAccess(call)),
    clock,
  });
  const documents = createDocumentsFlow({
    store,
    documents: factories.documentsStore,
    folder: pathRules(options.platform).dirname(core.folders.vault),
    client,
    openExternal: options.openExternal,
    now: clock.now,
    log,
  });
  const recoveryKey = createRecoveryKeyCard(core);
  const removal = createRemovalFlow({
    store,
    hooks: hooks.removal ?? null,
    work: factories.removal,
    profile: options.profile.userData,
    access,
    client,
    recoveryConfirmed: () =>
      made.installation && made.installation.status().recovery === 'confirmed',
    workspaceOpen: () => workspaceOpen(core),
    closePageWindows,
    shutdown,
    startAgain: start,
    codeOf,
    clock,
    pid: options.pid ?? process.pid,
    removeThisComputerWaitMs: options.removeThisComputerWaitMs ?? REMOVE_THIS_COMPUTER_WAIT_MS,
    log,
  });
  const backups = backupOperations(core, { closePageWindows, lockNow: calls.lockNow });
  let starting: Promise<void> = Promise.resolve();
  const startOnce = createStart({
    core,
    documents,
    recoveryKey,
    removal,
    makeWorkspace(vault, requestSecret) {
      const workspace = makeWorkspace(core, {
        vault,
        requestSecret,
        signIn,
        onSupervisorState(report) {
          supervisorReported(core, report);
          tellSettled();
        },
      });
      if (vault.created) void parts.collectFirstRunNotices(workspace.parts);
      return workspace;
    },
    async startWorkspace(workspace) {
      if (await startPrograms(workspace)) await startAccess(workspace);
    },
  });

  function start(): Promise<void> {
    starting = startOnce();
    return starting;
  }

  /** True once all programs run. */
  async function startPrograms({ processes }: Workspace): Promise<boolean> {
    store.set({ phase: 'workspace' });
    const phase = await processes.start();
    log(`processes: ${phase}`);
    return phase === 'running';
  }

  /** Starts what needs the running programs. */
  async function startAccess(workspace: Workspace): Promise<void> {
    goOn();
    const { code } = await workspace.client.start();
    goOn();
    if (code) log(`account client: ${code}`);
    made.access ??= openAccess();
    const started = await made.access.start();
    // Where it stands shows by itself; a refusal here was no answer to anything the person did.
    accessChanged(started.snapshot);
    if (!started.ok) log(`access start: ${started.code}`);
    await parts.start();
  }

  function openAccess() {
    const opened = makeAccess(core, accessChanged);
    locks.attach(opened);
    opened.onLockStarted(removal.dropProof);
    return opened;
  }

  function accessChanged(snapshot: LocalAccessSnapshot): void {
    const flow = signIn.signInPatchFor(snapshot);
    store.set({
      access: snapshot,
      freshNotices: notices.freshOf(snapshot),
      pinChosenBefore:
        store.current().pinChosenBefore === true || PIN_CHOSEN_STATES.includes(snapshot.state),
      ...flow.patch,
    });
    tellSettled();
    for (const read of flow.reads) void read();
    void recoveryKey.follow(snapshot);
    removal.follow(snapshot);
    parts.tell(snapshot);
  }

  function tellSettled() {
    const { phase, supervisor, access: snapshot } = store.current();
    if (settledTold || phase !== 'workspace' || supervisor?.phase !== 'running') return;
    if (!snapshot || snapshot.state === 'starting' || snapshot.state === 'unavailable') return;
    settledTold = true;
    store.firstStartIsOver();
    try {
      options.startInfo?.onSettled?.();
    } catch {
      log('the start settled; its record could not be told');
    }
  }

  async function closePageWindows(): Promise<void> {
    try {
      await hooks.closePageWindows?.();
    } catch {
      log('the page windows could not all be closed before the operation');
    }
  }

  /** "Try again": the programs alone where they failed, else the whole start. */
  async function retry(): Promise<void> {
    const { phase, supervisor, access: snapshot } = store.current();
    const { workspace } = made;
    if (supervisor?.phase === 'failed' && workspace) {
      store.set({ busy: true });
      await workspace.processes.stop().catch(() => {});
      store.set({ busy: false });
      await restartPrograms(workspace).catch(error => startStopped(core, error));
    } else if (phase === 'unavailable' || snapshot?.state === 'unavailable') {
      await start();
    }
  }

  /** What already stood over the programs goes on where it was. */
  async function restartPrograms(workspace: Workspace): Promise<void> {
    if ((await startPrograms(workspace)) && !made.access) await startAccess(workspace);
  }

  async function recoverInstallation(typed: string): Promise<void> {
    const { phase, busy } = store.current();
    if (phase !== 'recover-key' || busy) return;
    store.set({ busy: true, lastError: null });
    try {
      await factories.recoverVault({
        directory: core.folders.vault,
        keyStore: options.keyStore,
        recoveryKey: typed,
        platform: options.platform,
      });
    } catch (error) {
      store.set({ busy: false, lastError: Object.freeze({ code: codeOf(error) }) });
      return;
    }
    log('the installation key was recovered');
    store.set({ busy: false });
    await start();
  }

  async function confirmAccount(): Promise<void> {
    await calls.withAccess(opened => opened.confirmAccount());
    const state = access()?.snapshot().state;
    if (state !== 'first-run' && state !== 'confirm-account') void documents.sendAcceptances();
  }

  async function signInAgain(pin: string, way?: SignInWay): Promise<void> {
    if (way !== undefined && !signIn.signInWays().includes(way)) {
      store.set({ lastError: Object.freeze({ code: 'invalid-request' }) });
      return;
    }
    await calls.withAccess(opened => opened.signInAgain(pin, way));
  }

  const signOutReported = () => calls.withAccess(opened => opened.signOut());

  async function signOut(): Promise<void> {
    const { confirmDisconnect } = hooks;
    if (confirmDisconnect) {
      const answer = await confirmDisconnect().catch(() => false);
      if (answer !== true) return;
    }
    await signOutReported();
  }

  /** For a person who has neither the PIN nor the recovery key; nothing is deleted. */
  function showProfileFolder(): void {
    const { phase, operation, access: snapshot } = store.current();
    const asksForKey =
      phase === 'recover-key' ||
      (phase === 'workspace' &&
        (snapshot?.state === 'locked' || snapshot?.state === 'pin-unreadable'));
    if (!hooks.showProfileFolder || operation || removal.underWay() || !asksForKey) return;
    log('neither the PIN nor the recovery key: Kelvora closes and the profile folder is shown');
    hooks.showProfileFolder();
  }

  async function lockBecauseThePageSignedOut(): Promise<void> {
    if (store.current().access?.state !== 'unlocked') return;
    log('the page has no session: locked');
    await calls.lockNow();
  }

  const hasNotice = (...names: readonly string[]) =>
    store.current().access?.notices.some(notice => names.includes(notice)) === true;

  function shutdown(): Promise<void> {
    // Begins a step later, so that whoever hears of its first change finds it begun.
    stop ??= Promise.resolve().then(() =>
      stopInOrder(core, { parts, stopSignIn: signIn.stop, started: () => starting }),
    );
    return stop;
  }

  return Object.freeze({
    current: store.current,
    onState: store.onState,
    workspaceOpen: () => workspaceOpen(core),
    pageGate: () => locks.port,
    start,
    retry,
    shutdown,
    /** The last resort, when the process ends before the stop did. */
    killAllNow() {
      safely(() => made.engine?.stop(), undefined);
      safely(() => made.workspace?.processes.killAllNow(), undefined);
    },
    quit: options.quit,

    signIn: signIn.signIn,
    cancelSignIn: signIn.cancelSignIn,
    continueSignUp: signIn.continueSignUp,
    dropSignIn: signIn.dropSignIn,
    pickWayBackComputer: signIn.pickWayBackComputer,
    takeWayBack: signIn.takeWayBack,
    continueWorkAccount: signIn.continueWorkAccount,
    confirmAccount,
    refuseAccount: signIn.refuseAccount,

    setPin: async (pin: string) => void (await calls.withAccess(opened => opened.setPin(pin))),
    unlock: async (pin: string) => void (await calls.withAccess(opened => opened.unlock(pin))),
    unlockWithRecoveryKey: async (key: string) =>
      void (await calls.withAccess(opened => opened.unlockWithRecoveryKey(key))),
    lockNow: calls.lockNow,
    lockBecauseThePageSignedOut,
    confirmPinToUncover: (pin: string, coverStillOpen: () => boolean) =>
      calls.prove(opened => opened.confirmPin(pin, 'uncover', coverStillOpen)),
    confirmPinForAccount: (pin: string) => calls.prove(opened => opened.confirmPin(pin, 'account')),
    /** A key made in this run proves nothing: whoever sits here has just read it. */
    confirmRecoveryKeyForAccount: async (key: string) =>
      made.recoveryKeyMadeThisRun
        ? refused('LOCAL_ACCESS_NOT_NOW')
        : calls.prove(opened => opened.confirmRecoveryKeyProof(key)),

    acceptDocuments: documents.accept,
    declineDocuments: documents.decline,
    readDocument: documents.read,
    closeDocument: documents.close,
    openDocumentLink: documents.openLink,
    sendDocumentAcceptances: documents.sendAcceptances,
    acknowledgeRecoveryKey: recoveryKey.acknowledge,
    recoverInstallation,
    recoveryKeyMadeInThisRun: () => made.recoveryKeyMadeThisRun,

    signInAgain,
    signInAgainWanted: () => workspaceOpen(core) && hasNotice(...SIGN_IN_AGAIN_NOTICES),
    signOut,
    signOutReported,
    removePreviousDevice: async () =>
      void (await calls.withAccess(opened => opened.removePreviousDevice())),
    accountClient: client,
    accountSuspended: () => hasNotice('account-suspended'),
    mailAfterSignInOffer: () =>
      safely(() => made.workspace?.mailAfterSignIn.pendingOffer() ?? null, null),
    declineMailAfterSignIn: () =>
      safely(() => made.workspace?.mailAfterSignIn.decline() === true, false),

    ...languageChoice(core, documents),
    dismissNotices() {
      notices.seenAll(store.current().access);
      store.set({ freshNotices: Object.freeze([]), recordingNotice: null });
    },
    showRecordingNotice(key: unknown) {
      if (isRecordingNotice(key)) store.set({ recordingNotice: key });
    },
    dismissResult: () => store.set({ result: null }),
    ...backups,
    showProfileFolder,
    windowChanged() {
      for (const part of made.workspace?.parts ?? []) {
        safely(() => part.notifyWindowChanged?.(), undefined);
      }
    },

    removalOffered: removal.offered,
    removalProofWay: removal.proofWay,
    removalAvailable: removal.available,
    openRemoval: removal.open,
    askRemovalAtStart: removal.askAtStart,
    confirmRemovalPin: removal.confirmPin,
    confirmRemovalKey: removal.confirmKey,
    removeWorkspace: removal.removeWorkspace,
    cancelRemoval: removal.cancel,
    finishRemoval: removal.finish,
    keepWhatIsLeft: removal.keepWhatIsLeft,
    removalSettled: removal.settled,
    removalUnderWay: removal.underWay,
  });
}
