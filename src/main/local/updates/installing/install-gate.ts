import { whole } from '../../../../shared/strict-read.ts';
import type { StopResult } from '../../quit/local-lifecycle.ts';
import { type ExpectedFile, verifyUpdateFile } from '../fetching/downloads-folder.ts';
import type { SignatureCheck } from '../service/quiet-download.ts';
import type { PendingUpdate } from '../service/service-state.ts';
import {
  isSameUpdate,
  type LatestOffer,
  MAX_AUTOMATIC_INSTALL_ATTEMPTS,
  type PendingFile,
} from '../service/waiting-update.ts';
import type { UpdateFile } from '../signed/update-manifest.ts';
import { isLocalUpdateError, type LocalUpdateCode } from '../update-error.ts';
import type { InstallerMode, StartInstaller } from '../windows/windows-installer.ts';

/** What keeps an install back, for as long as it lasts. */
export type BusyReason = 'document-open-elsewhere' | 'locked';

/** Long enough that the person sees what happens before the program goes. */
export const INSTALLING_SEEN_MS = 1200;

/** The last looks at a file before it runs; each fails with the reason why it must not. */
export interface InstallChecks {
  readonly verifyFile: (path: string, expected: ExpectedFile) => Promise<void>;
  readonly checkSignature: SignatureCheck;
}

/** Since the checks some time has gone by, and any program of the person could have written to it. */
export async function startChecked(
  startInstaller: StartInstaller,
  { path, file }: Pick<PendingFile, 'path' | 'file'>,
  mode: InstallerMode,
  signal?: AbortSignal,
): Promise<void> {
  await verifyUpdateFile(path, file);
  signal?.throwIfAborted();
  await startInstaller(path, mode);
}

export type InstallDecision = InstallNow | InstallRefusal;

interface InstallNow {
  readonly install: true;
  readonly path: string;
  readonly version: string;
}

export interface InstallRefusal {
  readonly install: false;
  readonly code: LocalUpdateCode;
  /** Which test failed. */
  readonly detail: string;
  /** It may be installed another time; else it goes, and the update is forgotten. */
  readonly keepFile: boolean;
  readonly notice: 'none' | 'download-by-hand';
}

interface StopInstall extends InstallChecks {
  readonly pending: PendingFile | null;
  /** Null where no stop began, or nobody knows how it went. */
  readonly stop: StopResult | null;
  readonly latest: LatestOffer | null;
  readonly now: number;
}

/** Whether the waiting update is installed now that everything has stopped. */
async function decideInstallAtStop(input: StopInstall): Promise<InstallDecision> {
  const { pending, stop, latest, now } = input;
  if (!pending) return never('nothing-pending');
  if (!stop) return later('stop-unknown');
  if (stop.reason !== 'quit') return later('not-the-persons-quit');
  if (stop.ended !== 'clean') return later('engine-not-closed-cleanly');
  if (!latest) return later('no-accepted-check');
  if (!(now < latest.validUntil)) return later('check-expired');
  const { offered } = latest;
  if (!offered) return never('no-longer-offered');
  if (!isSameUpdate(offered, pending)) return never('offer-changed');
  return installChecked({ ...offered, path: pending.path }, input);
}

/** The same at a quit that may go on meanwhile: then nothing comes of it. */
export async function installAtWillQuit({
  stopping,
  signal,
  ...input
}: Omit<StopInstall, 'stop'> & {
  readonly stopping: () => Promise<StopResult> | null;
  readonly signal: AbortSignal;
}): Promise<InstallDecision> {
  const stop = await Promise.resolve(stopping()).catch(() => null);
  if (signal.aborted) return later('quit-went-on');
  const decision = await decideInstallAtStop({ ...input, stop });
  return signal.aborted ? later('quit-went-on') : decision;
}

interface StartInstall extends InstallChecks {
  readonly pending: PendingUpdate | null;
  /** Null where the file is gone. */
  readonly path: string | null;
  readonly newerThanInstalled: boolean;
  /** The maker has withdrawn this version since it was downloaded. */
  readonly isWithdrawn: boolean;
  readonly attempts: number;
  readonly now: number;
  readonly busy: readonly BusyReason[];
}

/** Decides whether an update from the last run is installed before anything else starts. */
export async function decideInstallAtStart(input: StartInstall): Promise<InstallDecision> {
  const { pending, path, now } = input;
  if (!pending) return later('nothing-pending');
  if (!input.newerThanInstalled) return never('not-newer');
  // Checked before all reasons to wait, because an update that only waits is installed when the app
  // quits.
  if (input.isWithdrawn) return never('withdrawn');
  if (path === null) return never('no-file');
  if (!mayTryAgain(input.attempts)) return later('too-many-attempts');
  if (!(now < pending.validUntilMs)) return later('check-expired');
  if (input.busy.includes('document-open-elsewhere')) return later('document-open-elsewhere');
  return installChecked({ ...pending, path }, input);
}

/** Of a file whose code signature was refused: it is never downloaded again. */
export function refusedDigest(
  { detail, keepFile }: InstallRefusal,
  { sha512 }: UpdateFile,
): string | undefined {
  return detail === 'signature-check' && !keepFile ? sha512 : undefined;
}

const mayTryAgain = whole(0, MAX_AUTOMATIC_INSTALL_ATTEMPTS - 1);

async function installChecked(
  { version, file, path }: PendingFile,
  { verifyFile, checkSignature }: InstallChecks,
): Promise<InstallDecision> {
  try {
    await verifyFile(path, file);
  } catch (error) {
    return never('file-check', codeIn(error, 'LOCAL_UPDATE_FILE_DIGEST_MISMATCH'));
  }
  try {
    await checkSignature(path, file);
  } catch (error) {
    const code = codeIn(error, 'LOCAL_UPDATE_SIGNATURE_UNCHECKABLE');
    // Nothing was found out about the file: it can be looked at again.
    const keepFile = code === 'LOCAL_UPDATE_SIGNATURE_UNCHECKABLE';
    return refusal({ code, detail: 'signature-check', keepFile, notice: 'download-by-hand' });
  }
  return Object.freeze({ install: true, path, version });
}

function later(detail: string): InstallRefusal {
  return refusal({ code: NOT_NOW, detail, keepFile: true, notice: 'none' });
}

function never(detail: string, code: LocalUpdateCode = NOT_NOW): InstallRefusal {
  return refusal({ code, detail, keepFile: false, notice: 'none' });
}

function refusal(members: Omit<InstallRefusal, 'install'>): InstallRefusal {
  return Object.freeze({ install: false, ...members });
}

function codeIn(error: unknown, fallback: LocalUpdateCode): LocalUpdateCode {
  return isLocalUpdateError(error) ? error.code : fallback;
}

const NOT_NOW = 'LOCAL_UPDATE_INSTALL_NOT_NOW';
