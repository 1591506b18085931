/*
 * Builds each flow around one shared core and joins them by callbacks, so that the flows need not
 * know each other. Snapshots of the workspace access come together in `accessChanged`, which first
 * updates the store and then tells the flows that follow the access. The start sequence gets the
 * flows it needs, and the stop gets what the start has begun. The result is one frozen object with
 * the operations of all flows side by side.
 */
import { safely } from '../../../shared/guarded.ts';
import type { LocalAccessSnapshot } from '../access/access-snapshot.ts';
import type { LocalAccessState } from '../access/access-states.ts';
import { applicationCore, askToClosePages, workspaceOpen } from './application-core.ts';
import type { ApplicationOptions } from './application-options.ts';
import { createDocumentsFlow } from './documents-flow.ts';
import { createFirstRestoreFlow } from './first-restore-flow.ts';
import { accessCalls } from './operations/access-calls.ts';
import { accountOperations } from './operations/account-operations.ts';
import { backupOperations } from './operations/backup-operations.ts';
import { languageChoice } from './operations/language-choice.ts';
import { lockOperations } from './operations/lock-operations.ts';
import { lockPort } from './operations/lock-port.ts';
import { noticeFlow } from './operations/notices.ts';
import { createRecoveryKeyFlow } from './recovery-key-flow.ts';
import { createRemovalFlow } from './removal/removal-flow.ts';
import { REMOVAL_WORK, REMOVE_THIS_COMPUTER_WAIT_MS } from './removal/removal-ports.ts';
import { stopInOrder } from './run/ordered-stop.ts';
import { createStart } from './run/start-sequence.ts';
import { workspaceStart } from './run/workspace-start.ts';
import { createSignInFlow } from './sign-in/sign-in-flow.ts';
import { runningParts } from './workspace/running-parts.ts';

/**
 * A snapshot in one of these states sets `pinChosenBefore`, and later snapshots in other states
 * leave it true.
 */
const PIN_CHOSEN_STATES: readonly LocalAccessState[] = ['locked', 'pin-unreadable', 'unlocked'];

export type LocalApplication = ReturnType<typeof createLocalApplication>;

/**
 * Owns the run: starts everything in order, holds the one state that every window draws, answers
 * what the windows ask and stops everything in reverse. No operation throws. What can be asked is
 * spread over the flows: the `operations` of each are the application's own.
 */
export function createLocalApplication(options: ApplicationOptions) {
  // Serves as the promise of the stop and as the sign that one has begun: `stopping()` answers
  // true from the first call of `shutdown`.
  let stop: Promise<void> | null = null;
  const core = applicationCore(options, () => stop !== null);
  const { store, made, factories, clock, log } = core;
  // Read at each call, because the parts in `made` may still be missing while the flows are being
  // created.
  const client = () => made.workspace?.client ?? null;
  const access = () => made.access;

  // `accessChanged` uses `signIn`, `recoveryKey` and `removal`, which are declared further down,
  // so it must not be called before all of them exist.
  const calls = accessCalls(core, accessChanged);
  const lock = lockPort(access);
  const parts = runningParts(core);
  const notices = noticeFlow(core);
  const recoveryKey = createRecoveryKeyFlow(core, start);
  const firstRestore = createFirstRestoreFlow(core);
  const documents = createDocumentsFlow({
    store,
    documents: factories.documentsStore,
    folder: core.folders.local,
    client,
    openExternal: options.openExternal,
    now: clock.now,
    log,
  });
  const signIn = createSignInFlow({
    store,
    client,
    access,
    afterAccess: calls.afterAccess,
    withAccess: calls.withAccess,
    // An acceptance given before there was an account to tell waits in the record; a confirmed
    // sign-in is an occasion to send it.
    onConfirmed: () => void documents.operations.sendDocumentAcceptances(),
    clock,
  });
  const removal = createRemovalFlow({
    store,
    hooks: options.hooks?.removal ?? null,
    work: REMOVAL_WORK,
    profile: options.profile.userData,
    access,
    client,
    recoveryConfirmed: () =>
      made.installation && made.installation.status().recovery === 'confirmed',
    workspaceOpen: () => workspaceOpen(core),
    // Asks first and closes after: the answer is a function that closes the pages, or null, and
    // then nothing is closed here.
    closePageWindows: async () => (await askToClosePages(core, 'removal'))?.(),
    shutdown,
    startAgain: start,
    clock,
    pid: options.pid ?? process.pid,
    removeThisComputerWaitMs: options.removeThisComputerWaitMs ?? REMOVE_THIS_COMPUTER_WAIT_MS,
    log,
  });
  lock.port.onLockStarted(removal.dropProof);
  // The lock port exists before the access does and is attached to it through `accessMade`, so
  // others can register with the port early.
  const run = createStart(core, {
    documents,
    recoveryKey,
    removal,
    workspace: workspaceStart(core, {
      parts,
      listen: signIn.listen,
      accessMade: lock.attach,
      accessChanged,
    }),
  });

  function accessChanged(snapshot: LocalAccessSnapshot): void {
    const flow = signIn.signInPatchFor(snapshot);
    // Has to be compared before the store takes the new snapshot. From `unlocked` to `locked` the
    // last error is cleared; a second `locked` snapshot keeps it. A refusal that arrives together
    // with a move still shows, since `afterAccess` sets it after this function.
    const hasMoved = snapshot.state !== store.current().access?.state;
    store.set({
      access: snapshot,
      // What one card refused is no news on the next, a lock's above all.
      ...(hasMoved && { lastError: null }),
      freshNotices: notices.freshOf(snapshot),
      pinChosenBefore:
        store.current().pinChosenBefore === true || PIN_CHOSEN_STATES.includes(snapshot.state),
      ...flow.patch,
    });
    // Started after the store is set, so these reads and the followers below find the new state
    // there. The reads are not awaited, and a slow one doesn't hold up the others.
    for (const read of flow.reads) void read();
    void recoveryKey.follow(snapshot);
    removal.follow(snapshot);
    parts.tell(snapshot);
  }

  // A function declaration, because the recovery key and removal flows receive it before `run` is
  // assigned.
  function start(): Promise<void> {
    return run.start();
  }

  // Repeated calls get the same promise, so the parts are stopped once however many callers ask.
  function shutdown(): Promise<void> {
    // Begins a step later, so that whoever hears of its first change finds it begun.
    stop ??= Promise.resolve().then(() =>
      stopInOrder(core, { parts, stopSignIn: signIn.stop, started: run.ended }),
    );
    return stop;
  }

  // Operations are spread into one object, so names must differ between flows: a later one would
  // silently replace an earlier one of the same name.
  return Object.freeze({
    current: store.current,
    onState: store.onState,
    workspaceOpen: () => workspaceOpen(core),
    pageGate: () => lock.port,
    start,
    retry: run.retry,
    shutdown,
    /** The last resort, when the process ends before the stop did. */
    killAllNow() {
      // Guarded one by one, so that a failure to stop the engine doesn't keep the workspace's
      // processes from being killed.
      safely(() => made.engine?.stop(), undefined);
      safely(() => made.workspace?.processes.killAllNow(), undefined);
    },
    quit: options.quit,

    ...signIn.operations,
    ...documents.operations,
    ...recoveryKey.operations,
    ...lockOperations(core, calls),
    ...accountOperations(core, calls, signIn.signInWays),
    ...notices.operations,
    ...languageChoice(core, documents),
    ...backupOperations(core, calls.lockNow, firstRestore),
    ...firstRestore.operations,
    ...removal.operations,
    ...parts.operations,
  });
}
