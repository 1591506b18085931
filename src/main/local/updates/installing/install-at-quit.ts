import { type Log, safely } from '../../../../shared/guarded.ts';
import { type Clock, wait } from '../../../../shared/timers.ts';
import type { UpdateAtQuit } from '../../quit/local-lifecycle.ts';
import { removeDownload, verifyUpdateFile } from '../fetching/downloads-folder.ts';
import type { SignatureCheck } from '../service/quiet-download.ts';
import type { ServiceNotices } from '../service/service-notices.ts';
import {
  MAX_AUTOMATIC_INSTALL_ATTEMPTS,
  type PendingFile,
  type WaitingUpdate,
} from '../service/waiting-update.ts';
import type { StartInstaller } from '../windows/windows-installer.ts';
import {
  type BusyReason,
  INSTALLING_SEEN_MS,
  type InstallDecision,
  type InstallRefusal,
  installAtWillQuit,
  refusedDigest,
  startChecked,
} from './install-gate.ts';

interface InstallAtQuitPorts {
  readonly waiting: WaitingUpdate;
  readonly notices: Pick<ServiceNotices, 'tell' | 'tellOnce'>;
  readonly checkSignature: SignatureCheck;
  /** At once: the stop that follows changes the answer. */
  readonly busy: () => readonly BusyReason[];
  /** The person's own quit, with its questions; false: they stay. */
  readonly quit: () => Promise<boolean>;
  readonly startInstaller: StartInstaller;
  /** Opens the program again once this run has ended. */
  readonly relaunch: () => void;
  readonly clock: Clock;
  readonly log: Log;
}

/** Installs what waits while the program is closed anyway, or because the person asked for it. */
export function createInstallAtQuit({
  waiting,
  notices,
  checkSignature,
  quit,
  startInstaller,
  relaunch,
  clock,
  log,
  ...ports
}: InstallAtQuitPorts) {
  let restartRequested = false;
  let quitBusy: readonly BusyReason[] = [];
  let early: EarlyChecks | null = null;

  const busy = () => safely(ports.busy, ['document-open-elsewhere']);

  /** Why this quit leaves the update alone, whatever the update is like. */
  function keptBackBy({ version }: PendingFile): string | null {
    const isOpenElsewhere = quitBusy.includes('document-open-elsewhere');
    if (isOpenElsewhere || (quitBusy.length > 0 && !restartRequested)) return quitBusy.join(',');
    const hasFailed = waiting.attemptsFor(version) >= MAX_AUTOMATIC_INSTALL_ATTEMPTS;
    return hasFailed && !restartRequested ? 'too-many-attempts' : null;
  }

  function earlyChecksOf(pending: PendingFile): EarlyChecks | null {
    const isFresh = early !== null && clock.elapsed() - early.begunAt < QUIT_CHECKS_VALID_MS;
    return isFresh && early?.path === pending.path && early.sha512 === pending.file.sha512
      ? early
      : null;
  }

  async function install(
    stopping: Parameters<UpdateAtQuit>[0]['stopping'],
    signal: AbortSignal,
  ): Promise<Ending> {
    const pending = waiting.pending();
    if (!pending) return 'nothing-pending';
    const keptBack = keptBackBy(pending);
    if (keptBack !== null) {
      log(`update: not installed at this quit (${keptBack})`);
      return 'busy';
    }
    const mode = restartRequested ? 'restart' : 'at-quit';
    const decision = await installAtWillQuit({
      pending,
      stopping,
      latest: waiting.latestOffer(),
      now: clock.now(),
      signal,
      ...(earlyChecksOf(pending)?.checks ?? { verifyFile: verifyUpdateFile, checkSignature }),
    });
    const ending = await act(decision, pending, { mode, signal });
    const why = decision.install ? `(${mode})` : `${decision.code} (${decision.detail})`;
    log(`update: at the quit ${ending} ${why}`);
    return ending;
  }

  /** Nothing more is begun once the signal has fired: the system may end at any moment. */
  async function act(
    decision: InstallDecision,
    pending: PendingFile,
    { mode, signal }: { readonly mode: 'restart' | 'at-quit'; readonly signal: AbortSignal },
  ): Promise<Ending> {
    if (signal.aborted) return 'quit-went-on';
    if (!decision.install) {
      await refuse(decision, pending);
      return 'refused';
    }
    // First: an installer that ends this process must not be started without end.
    const takeBack = await waiting.countAttempt(pending.version);
    try {
      await startChecked(startInstaller, pending, mode, signal);
    } catch {
      if (!signal.aborted) return 'not-started';
      await takeBack();
      return 'quit-went-on';
    }
    const kind = mode === 'restart' ? 'installing-restart' : 'installing-at-quit';
    // What the program's own icon shows goes with it.
    if (await notices.tell({ kind })) await wait(clock, INSTALLING_SEEN_MS, signal);
    return 'started';
  }

  async function refuse(refusal: InstallRefusal, { path, file }: PendingFile) {
    if (refusal.notice === 'download-by-hand') await notices.tellOnce('download-by-hand');
    if (refusal.keepFile) return;
    await removeDownload(path);
    await waiting.forgetPending(refusedDigest(refusal, file));
  }

  return Object.freeze({
    /** "Restart to update"; false: nothing can be installed now, and nothing was quit. */
    restartNow() {
      if (!waiting.readyToInstall()) return false;
      if (busy().includes('document-open-elsewhere')) {
        void notices.tell({ kind: 'not-now' });
        return false;
      }
      restartRequested = true;
      void quit().then(goesOn => {
        if (!goesOn) restartRequested = false;
      });
      return true;
    },

    /** At every quit that begins, before anything stops. */
    markQuitStarting() {
      quitBusy = busy();
      const pending = waiting.pending();
      if (!pending || keptBackBy(pending) !== null || earlyChecksOf(pending)) return;
      early = beginChecks(pending, checkSignature, clock.elapsed());
    },

    /** Once everything has stopped. */
    async beforeQuit({ stopping }: Parameters<UpdateAtQuit>[0], signal: AbortSignal) {
      const ending = await install(stopping, signal);
      if (!restartRequested || signal.aborted || ending === 'started') return;
      log(`update: the restart brings this version back (${ending})`);
      relaunch();
    },
  });
}

type Ending = 'started' | 'not-started' | 'refused' | 'quit-went-on' | 'nothing-pending' | 'busy';

/** A quit that is called off and asked for again soon needs no second look. */
const QUIT_CHECKS_VALID_MS = 60_000;

type EarlyChecks = ReturnType<typeof beginChecks>;

/** Begun while the workspace still stops, they have mostly ended when the install asks for them. */
function beginChecks({ path, file }: PendingFile, checkSignature: SignatureCheck, begunAt: number) {
  const verified = verifyUpdateFile(path, file);
  const signed = checkSignature(path, file);
  // Perhaps nobody asks.
  for (const check of [verified, signed]) check.catch(() => {});
  const checks = { verifyFile: () => verified, checkSignature: () => signed };
  return { path, sha512: file.sha512, begunAt, checks };
}
