import { existsSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { codeOf } from '../../../../shared/coded-error.ts';
import { type Log, safely, succeeds } from '../../../../shared/guarded.ts';
import { leftOf, spanFrom } from '../../../../shared/spans.ts';
import { type Clock, systemClock, wait } from '../../../../shared/timers.ts';
import { readUpdateState } from '../checking/update-state.ts';
import { downloadPath, removeDownload, verifyUpdateFile } from '../fetching/downloads-folder.ts';
import type { SignatureCheck } from '../service/quiet-download.ts';
import {
  attemptsFor,
  readServiceState,
  type ServiceState,
  withAttempt,
  withoutPending,
  withState,
  writeServiceState,
} from '../service/service-state.ts';
import type { UpdateChannel } from '../signed/update-manifest.ts';
import { isNewer, type Version } from '../signed/version.ts';
import type { TellPerson } from '../telling/update-notice.ts';
import type { StartInstaller } from '../windows/windows-installer.ts';
import {
  type BusyReason,
  decideInstallAtStart,
  INSTALLING_SEEN_MS,
  type InstallRefusal,
  refusedDigest,
  startChecked,
} from './install-gate.ts';

export interface InstallAtStartOptions {
  /** Of all that updates leave on this computer. */
  readonly folder: string;
  readonly installed: Version;
  /** The update channel that this program follows. */
  readonly channel: UpdateChannel;
  /** The program started with the computer, and shows nothing. */
  readonly hidden: boolean;
  readonly busy: () => readonly BusyReason[];
  readonly checkSignature: SignatureCheck;
  readonly startInstaller: StartInstaller;
  readonly tell: TellPerson;
  /** Says on the first card what happens. */
  readonly showInstalling: () => void;
  readonly clock?: Clock | undefined;
  readonly log: Log;
}

/**
 * Installs the update that the last run has downloaded, before anything of the workspace starts.
 * Returns true if the installer is running, because this process must exit then.
 */
export async function installPendingAtStart(options: InstallAtStartOptions): Promise<boolean> {
  const { folder, installed, channel, hidden, tell, clock = systemClock, log } = options;
  const state = await readServiceState(folder);
  if (!state?.pending || state.version !== installed.text) return false;
  const { pending } = state;
  const { version } = pending;
  const path = downloadPath(folder, pending.file);
  const now = clock.now();
  const decision = await decideInstallAtStart({
    pending,
    path: existsSync(path) ? path : null,
    newerThanInstalled: isNewer(version, installed),
    isWithdrawn: await isWithdrawn(folder, channel, version),
    attempts: attemptsFor(state, version),
    now,
    busy: safely(options.busy, ['document-open-elsewhere']),
    verifyFile: verifyUpdateFile,
    checkSignature: options.checkSignature,
  });
  if (!decision.install) {
    log(`update: at the start ${decision.code} (${decision.detail})`);
    if (!decision.keepFile) await removeDownload(path);
    const next = decision.keepFile
      ? await afterFailedInstalls(state, decision, tell)
      : withoutPending(state, refusedDigest(decision, pending.file));
    if (decision.notice !== 'none') void tell({ kind: decision.notice });
    if (next !== state && !(await succeeds(writeServiceState(folder, next)))) {
      log('update: the service state could not be written');
    }
    return false;
  }

  const next = withAttempt(state, version, now);
  // An attempt that isn't counted could be repeated at every start.
  if (!(await succeeds(writeServiceState(folder, next)))) {
    log('update: at the start LOCAL_UPDATE_INSTALL_NOT_NOW (state-not-written)');
    return false;
  }
  if (hidden) void tell({ kind: 'installing-restart' });
  else options.showInstalling();
  await wait(clock, INSTALLING_SEEN_MS);
  const attempt = `(attempt ${attemptsFor(next, version)}${hidden ? ', beside the clock' : ''})`;
  const mode = hidden ? 'at-start-hidden' : 'at-start';
  const started = startChecked(options.startInstaller, { path, file: pending.file }, mode);
  if (!(await succeeds(started))) {
    log(`update: at the start the installer could not be started ${attempt}`);
    return false;
  }
  log(`update: at the start installing ${attempt}`);
  return true;
}

/**
 * Returns whether an update check has found that the version was withdrawn from this channel. Other
 * channels must not count: this channel may still offer the version, so each update check would
 * download it again and each start would delete it.
 */
async function isWithdrawn(folder: string, channel: UpdateChannel, version: string) {
  const { state } = await readUpdateState(folder);
  const withdrawn = state.channels[channel]?.withdrawn ?? [];
  return withdrawn.some(withdrawal => withdrawal.version === version);
}

/** The person hears once that a version can't be installed. */
async function afterFailedInstalls(
  state: ServiceState,
  { detail }: InstallRefusal,
  tell: TellPerson,
): Promise<ServiceState> {
  const version = state.pending?.version;
  if (detail !== 'too-many-attempts' || !version || state.toldInstallFailed === version) {
    return state;
  }
  const isTold = await tell({ kind: 'install-failed', version });
  return isTold ? withState(state, { toldInstallFailed: version }) : state;
}

/**
 * The person may open the program again before its installer has ended: one that runs would keep its
 * files from being replaced, and start a second installer. True: this process must end.
 */
export async function makeWayForInstaller({
  folder,
  installed,
  hidden,
  tell,
  showInstalling,
  clock = systemClock,
  log,
}: Omit<InstallAtStartOptions, 'busy' | 'checkSignature' | 'startInstaller'>): Promise<boolean> {
  const state = await readServiceState(folder);
  // The new version itself is started by its installer, which ends then.
  if (!state?.pending || state.version !== installed.text) return false;
  if (state.attempts?.version !== state.pending.version) return false;
  // One that hangs must not keep the person out of their workspace, whatever became of the clock.
  const { lastAtMs } = state.attempts;
  if (leftOf(spanFrom(lastAtMs, LONGEST_INSTALL_MS), clock.now()) === 0) return false;
  if (!(await isRunning(downloadPath(folder, state.pending.file)))) return false;
  log('update: at the start the installer was still at work');
  void tell({ kind: 'installing-at-quit' });
  if (!hidden) showInstalling();
  await wait(clock, INSTALLING_SEEN_MS);
  return true;
}

const LONGEST_INSTALL_MS = 600_000;

/** No system lets anybody write to a program that runs. */
async function isRunning(program: string): Promise<boolean> {
  try {
    await (await open(program, 'r+')).close();
    return false;
  } catch (error) {
    return RUNNING.includes(codeOf(error, null));
  }
}

/** As Windows says it, and as others do. */
const RUNNING: readonly (string | null)[] = ['EBUSY', 'ETXTBSY'];
