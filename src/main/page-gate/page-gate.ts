import { KELVORA_LOCAL } from '../../shared/contracts/page-bridge/local-shell-bridge.ts';
import { workGuardAnswers } from '../../shared/contracts/page-bridge/shell-families.ts';
import { safely } from '../../shared/guarded.ts';
import { listenerList, until } from '../../shared/listeners.ts';
import { once } from '../../shared/queues.ts';
import { laysViews } from './view-laying.ts';

/** Answers a number that is new with every unlock, and null as soon as a lock begins. */
interface PageGateSource {
  unlockedEpoch(): number | null;
}

type PageCallRefusal =
  | 'LOCAL_GATE_LOCKED'
  | 'LOCAL_GATE_SECRET_ENTRY'
  | 'LOCAL_GATE_COVERED'
  | 'LOCAL_GATE_PASS'
  | 'LOCAL_GATE_PHASE_ZERO';

type PageDialogRefusal = 'LOCAL_DIALOG_SECRET_ENTRY' | 'LOCAL_DIALOG_COVERED';

/** What the shell itself last wrote: the SHA-256 in hexadecimal of each written type's text. */
interface OwnClipboardWrite {
  readonly formats: ReadonlyMap<string, string>;
}

export type PageGate = ReturnType<typeof createPageGate>;

const { report, outcome } = KELVORA_LOCAL.idleLock;
/** The two answers to the question about unsaved work, which a lock's first phase waits for. */
const LOCK_PHASE_ZERO_CHANNELS: readonly string[] = Object.values(workGuardAnswers).map(
  ({ channel }) => channel,
);

/**
 * Where the workspace's lock stands, as everything that faces a page needs to see it. It decides
 * no lock itself. Every `begin`, `acquire` and `opened` answers its own end, which counts once.
 */
export function createPageGate() {
  let source: PageGateSource | null = null;
  // Marks name the epoch they were made in, so that all of them lapse by themselves at a lock.
  let phaseZeroEpoch: number | null = null;
  let outcomeAdmitted = false;
  let coverEpoch: number | null = null;
  let passEpoch: number | null = null;
  let messageBoxes = new AbortController();
  let beforeLock = new AbortController();
  let ownClipboardWrite: OwnClipboardWrite | null = null;
  let appliedZoom: number | null = null;

  const covers = listenerList<[covered: boolean]>();
  const secretEntries = listenerList<[held: boolean]>();
  const dialogs = listenerList<[open: number]>();
  const viewHolds = listenerList<[held: boolean]>();
  const zooms = listenerList<[factor: number]>();

  const teardownSteps = listenerList();
  const teardowns = counted(() => teardownSteps.tell());
  const reloads = counted(() => {});
  const fileDialogs = counted(open => dialogs.tell(open));
  const browserViews = counted(firstAndLast(viewHolds.tell));
  const secretEntry = counted(
    firstAndLast(held => {
      if (held) abortLocalMessageBoxes();
      secretEntries.tell(held);
    }),
  );

  function pageGateEpoch(): number | null {
    const epoch = safely(() => source?.unlockedEpoch(), null);
    return Number.isSafeInteger(epoch) ? (epoch ?? null) : null;
  }

  function marks() {
    const epoch = pageGateEpoch();
    const stands = (mark: number | null) => epoch !== null && mark === epoch;
    return {
      epoch,
      covered: stands(coverEpoch),
      passing: stands(passEpoch),
      phaseZero: stands(phaseZeroEpoch),
    };
  }

  function pageCallRefusal(channel: string): PageCallRefusal | null {
    const { epoch, covered, passing, phaseZero } = marks();
    if (epoch === null) return 'LOCAL_GATE_LOCKED';
    if (laysViews(channel) && !phaseZero) return null;
    if (secretEntry.count() > 0) return 'LOCAL_GATE_SECRET_ENTRY';
    if (!covered && !passing && !phaseZero) return null;
    if (LOCK_PHASE_ZERO_CHANNELS.includes(channel)) return null;
    if (covered && channel === report.channel) return null;
    const outcomeAwaited = passing || (phaseZero && outcomeAdmitted);
    if (outcomeAwaited && channel === outcome.channel) return null;
    if (covered) return 'LOCAL_GATE_COVERED';
    return passing ? 'LOCAL_GATE_PASS' : 'LOCAL_GATE_PHASE_ZERO';
  }

  function pageDialogRefusal(): PageDialogRefusal | null {
    if (secretEntry.count() > 0) return 'LOCAL_DIALOG_SECRET_ENTRY';
    return marks().covered ? 'LOCAL_DIALOG_COVERED' : null;
  }

  function lockUnderWay(): boolean {
    const { epoch, phaseZero } = marks();
    return epoch === null || phaseZero || teardowns.count() > 0;
  }

  /** As `lockUnderWay`, and also while covered or in an idle-lock pass. */
  function lockInProgress(): boolean {
    const { covered, passing } = marks();
    return covered || passing || lockUnderWay();
  }

  function closePageFileDialogs() {
    beforeLock.abort();
    beforeLock = new AbortController();
  }

  function abortLocalMessageBoxes() {
    const open = messageBoxes;
    // Renewed first: a box that opens in answer to the abort must not be closed by it.
    messageBoxes = new AbortController();
    open.abort();
  }

  return Object.freeze({
    /** Only the first source counts; a later one answers false and changes nothing. */
    installLocalPageGate(next: PageGateSource) {
      if (source !== null) return false;
      source = next;
      return true;
    },
    pageGateEpoch,
    /**
     * The epoch under which a page's call is admitted now, else null. Who waits for anything after
     * this compares the epoch again and drops the call when it changed.
     */
    admitPageCall: (channel: string) =>
      pageCallRefusal(channel) === null ? pageGateEpoch() : null,
    pageCallRefusal,

    /** The first phase of a lock, while pages may still answer; it lapses when the epoch ends. */
    beginLockPhaseZero(options: { readonly outcomeAdmitted?: boolean } = {}) {
      phaseZeroEpoch = pageGateEpoch();
      outcomeAdmitted = options.outcomeAdmitted === true;
      closePageFileDialogs();
    },
    beginCoverMode() {
      const { epoch, covered } = marks();
      if (epoch === null || covered) return;
      coverEpoch = epoch;
      covers.tell(true);
    },
    endCoverMode() {
      if (coverEpoch === null) return;
      coverEpoch = null;
      covers.tell(false);
    },
    coverModeActive: () => marks().covered,
    onCoverModeChange: covers.add,
    beginIdleLockPass() {
      const epoch = pageGateEpoch();
      passEpoch = epoch;
      return once(() => {
        if (passEpoch === epoch) passEpoch = null;
      });
    },
    beginPageTeardown: teardowns.take,
    pageTeardownInProgress: () => teardowns.count() > 0,
    pageTeardownOver: () => until(() => teardowns.count() === 0, [teardownSteps.add]),
    /** While a page is asked whether it may be loaded anew: its embedded views come back with it. */
    beginReload: reloads.take,
    reloadInProgress: () => reloads.count() > 0,
    lockUnderWay,
    lockInProgress,

    pageWindowMayBeMade() {
      const { epoch, passing, phaseZero } = marks();
      return epoch !== null && !passing && !phaseZero;
    },
    pageDialogsRefused: () => pageDialogRefusal() !== null,
    pageDialogRefusal,
    pageProgramLaunchRefused: () => secretEntry.count() > 0 || lockInProgress(),

    /** Held while a PIN or key is typed: no page may act, and the shell's message boxes close. */
    acquireSecretEntryHold: secretEntry.take,
    secretEntryHeld: () => secretEntry.count() > 0,
    onSecretEntryHoldChange: secretEntries.add,
    /** Every message box of the shell closes when this signal aborts; ask anew for each box. */
    localMessageBoxSignal: () => messageBoxes.signal,
    abortLocalMessageBoxes,

    /** A page's file dialogs close as a lock begins: their windows leave the screen already. */
    pageFileDialogSignal: () => beforeLock.signal,
    closePageFileDialogs,
    pageFileDialogOpened: fileDialogs.take,
    openPageDialogs: fileDialogs.count,
    onPageDialogsChanged: dialogs.add,
    /** Held while the embedded browser views must stay hidden. */
    acquireBrowserViewHold: browserViews.take,
    browserViewsHeld: () => browserViews.count() > 0,
    onBrowserViewHoldChange: viewHolds.add,

    recordOwnClipboardWrite(write: OwnClipboardWrite | null) {
      ownClipboardWrite = write;
    },
    lastOwnClipboardWrite: () => ownClipboardWrite,
    recordAppliedZoom(factor: number) {
      if (!Number.isFinite(factor) || factor <= 0) return;
      appliedZoom = factor;
      zooms.tell(factor);
    },
    lastAppliedZoom: () => appliedZoom,
    onZoomApplied: zooms.add,
  });
}

function counted(changed: (count: number, before: number) => void) {
  let count = 0;
  const step = (by: 1 | -1) => {
    const before = count;
    count += by;
    changed(count, before);
  };
  return {
    count: () => count,
    take() {
      step(1);
      return once(() => step(-1));
    },
  };
}

function firstAndLast(tell: (held: boolean) => void) {
  return (count: number, before: number) => {
    if (count === 0 || before === 0) tell(count > 0);
  };
}
