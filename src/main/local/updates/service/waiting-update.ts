import { type Log, succeeds } from '../../../../shared/guarded.ts';
import type { Clock } from '../../../../shared/timers.ts';
import type { AcceptedCheck } from '../checking/update-check.ts';
import type { UpdateOffer } from '../checking/update-decision.ts';
import { downloadPath, removeDownload, verifyUpdateFile } from '../fetching/downloads-folder.ts';
import type { UpdateFile } from '../signed/update-manifest.ts';
import { isNewer, type Version } from '../signed/version.ts';
import { attemptsFor, type KeptState, withAttempt, withoutPending } from './service-state.ts';

/** A version whose installer was started so often is installed only when the person asks for it. */
export const MAX_AUTOMATIC_INSTALL_ATTEMPTS = 2;

/** An installer on the disk, whose size and digest were checked in this run. */
export interface PendingFile {
  readonly version: string;
  readonly file: UpdateFile;
  readonly path: string;
}

/** What the newest accepted check says. */
export interface LatestOffer {
  /** Nothing is installed on its word from then on. */
  readonly validUntil: number;
  /** Null: there is nothing newer. */
  readonly offered: OfferedFile | null;
}

type OfferedFile = Omit<PendingFile, 'path'>;

/** The update that waits to be installed; whoever installs it asks and changes it here alone. */
export type WaitingUpdate = Omit<WaitingUpdateKeeper, 'restore' | 'keep' | 'prolong' | 'giveWay'>;

export type WaitingUpdateKeeper = ReturnType<typeof waitingUpdate>;

export function waitingUpdate({
  kept,
  folder,
  installed,
  newest,
  clock,
  log,
}: {
  readonly kept: KeptState;
  readonly folder: string;
  readonly installed: Version;
  /** The newest accepted check of this run. */
  readonly newest: () => AcceptedCheck | null;
  readonly clock: Clock;
  readonly log: Log;
}) {
  let pending: PendingFile | null = null;
  const remembered = () => kept.current().pending;

  function latestOffer(): LatestOffer | null {
    const accepted = newest();
    if (accepted) return { validUntil: accepted.validUntil, offered: offeredBy(accepted) };
    const record = remembered();
    return record && pending && isSameUpdate(record, pending)
      ? { validUntil: record.validUntilMs, offered: record }
      : null;
  }

  async function forgetPending(refusedSha512?: string) {
    pending = null;
    await kept.change(withoutPending(kept.current(), refusedSha512));
  }

  return Object.freeze({
    pending: () => pending,
    /** Before the first accepted check of this run, what was remembered with the pending file. */
    latestOffer,
    /** The newest check still offers the pending file. */
    readyToInstall() {
      const latest = latestOffer();
      const isOffered = pending && latest?.offered && isSameUpdate(latest.offered, pending);
      return isOffered === true && clock.now() < latest.validUntil;
    },
    /** How often the version's installer was started. */
    attemptsFor: (version: string) => attemptsFor(kept.current(), version),
    /** Resolves once the attempt stands on the disk, with what takes it back. */
    async countAttempt(version: string) {
      const { attempts } = kept.current();
      await kept.change(withAttempt(kept.current(), version, clock.now()));
      return () => kept.change({ attempts });
    },
    /** Its file is the caller's to remove. A digest given here is never downloaded again. */
    forgetPending,
    /** Finds the file of an earlier run again, if it is still what was downloaded. */
    async restore() {
      const record = remembered();
      if (!record) return;
      const { version, file } = record;
      const path = downloadPath(folder, file);
      if (isNewer(version, installed)) {
        if (await succeeds(verifyUpdateFile(path, file))) {
          pending = Object.freeze({ version, file, path });
          log('update: the waiting update was found again (checked)');
          return;
        }
        log(
          'update: the waiting update is not on the disk as it was: it is downloaded again when offered',
        );
      }
      await removeDownload(path);
      await forgetPending();
    },
    /** From now on the downloaded and checked file waits; true: the person doesn't know of it yet. */
    async keep(path: string, { release, file }: UpdateOffer, validUntilMs: number) {
      const version = release.version.text;
      const record = remembered();
      const isKnown = record?.version === version && record.file.sha512 === file.sha512;
      const readyAtMs = isKnown ? record.readyAtMs : clock.now();
      pending = Object.freeze({ version, file, path });
      await kept.change({
        pending: { version, file, validUntilMs, readyAtMs, notes: release.notes },
        ...(!isKnown && { remindedAtMs: null, toldInstallFailed: null }),
      });
      return !isKnown;
    },
    /** A newer check offers the same file. */
    async prolong(validUntil: number) {
      const record = remembered();
      if (record && record.validUntilMs !== validUntil) {
        await kept.change({ pending: { ...record, validUntilMs: validUntil } });
      }
    },
    /** Another file takes its place, once it is there. */
    giveWay() {
      pending = null;
    },
  });
}

export function offeredBy({ decision }: AcceptedCheck): OfferedFile | null {
  return decision.outcome === 'offer' ? offeredFile(decision) : null;
}

export function offeredFile({ release, file }: UpdateOffer): OfferedFile {
  return { version: release.version.text, file };
}

export function isSameUpdate(a: OfferedFile, b: OfferedFile): boolean {
  return a.version === b.version && identityOf(a.file) === identityOf(b.file);
}

/** The order of the certificates says nothing. */
function identityOf({ platform, arch, kind, path, size, sha512, signer }: UpdateFile): string {
  const thumbprints = signer && [...signer.thumbprints].sort();
  return JSON.stringify([platform, arch, kind, path, size, sha512, thumbprints]);
}
